// Keeps texts readable in fonts that lack some letters: right before a text is laid out, characters that its font can't
// draw become plain ones. "é" becomes "e", and a curly quote a straight one; a font that only has capitals uses those.
// Turkish gets the right dotted and dotless i where letters change their case.
#pragma once

#include "engine/ui/canvas/UiText.h"

namespace FontGlyphFallback {

// Makes the text use it. False for what a player types, and for texts that already have a preprocessor.
bool Attach(UiText& text);

std::string Rewrite(const UiText& text, const std::string& written);
}
