/*
 * Fills one row with the name in its colour and the share as a whole percentage, so 0.126 is shown
 * as 13.
 */
#include "game/scanner/ScannerLayerRow.h"

#include "engine/ui/canvas/UiText.h"
#include "game/words/LocalizedFormat.h"

COMPONENT_CLASS(ScannerLayerRow) { FIELDS(label, percent); }

void ScannerLayerRow::Set(const std::string& layerName, float share, Color color) {
    label->text = layerName;
    label->color = color;
    percent->text = LocalizedFormat::Percent(Round(share * 100));
}
