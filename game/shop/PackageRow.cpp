#include "game/shop/PackageRow.h"

#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ScreenMotion.h"

COMPONENT_CLASS(PackageRow) { FIELDS(nameText, descriptionText, priceText, swatch, highlight, button); }

void PackageRow::SetChosen(bool chosen) {
    if (std::exchange(_isChosen, chosen) != chosen) ScreenMotion::Fade(*highlight, chosen, 0.2f);
}
