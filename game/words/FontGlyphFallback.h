// Keeps texts readable in fonts that lack some letters: right before a text is laid out, characters that its
// font cannot draw become plain ones. "é" becomes "e", a curly quote a straight one; a font that only has
// capitals borrows them; and Turkish gets its dotted and dotless i right where letters change their case.
#pragma once

#include "engine/ui/canvas/UiText.h"

namespace FontGlyphFallback {

// Makes the text use it. False for what a player types, and for texts with another preprocessor.
bool Attach(UiText& text);

std::string Rewrite(const UiText& text, const std::string& written);
}
