// How computers' screens draw attention and let things come and go. A motion replaces the one before it.
#pragma once

class CanvasGroup;
class Component;

namespace ScreenMotion {
void Fade(CanvasGroup& group, float alpha, float seconds = 0.15f);
void Pulse(Component& element, float scale = 1.25f, float seconds = 0.25f); // grows, and shrinks back
}
