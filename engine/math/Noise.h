// Smooth random hills over the plane, about 0..1 and 0.5 on average, for sway, flicker and shake.
// Neighbouring points have similar values; places a few units apart are unrelated.
#pragma once

float GradientNoise(float x, float y);
