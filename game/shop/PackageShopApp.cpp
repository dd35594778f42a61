#include "game/shop/PackageShopApp.h"

#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"

COMPONENT_CLASS(PackageShopApp) {
    FIELDS(detailsNameText, detailsBodyText);
    COMMAND(CmdSelectPackage, AnyClient);
}

void PackageShopApp::CmdSelectPackage(Connection& sender, int index) {
    if (ServerAccepts(sender) && index >= 0 && index < PackageCount()) selectedPackage = index;
}

void PackageShopApp::OnSelectionChanged() {
    Changed();
    if (IsShown()) PlayAppSound(selectSound);
}

void PackageShopApp::Build() {
    Super::Build();
    _rows = MakeRows(PackageCount(), [this](int index) { Send<&PackageShopApp::CmdSelectPackage>(index); });
}

void PackageShopApp::Refresh() {
    Super::Refresh();
    for (int i = 0; i < int(_rows.size()); ++i) {
        PackageRow& row = *_rows[size_t(i)];
        Offer offer = Describe(i);
        row.nameText->text = offer.name;
        row.descriptionText->text = offer.description;
        row.priceText->text = offer.price;
        row.SetChosen(i == selectedPackage);
        if (i != selectedPackage) continue;
        detailsNameText->text = offer.name;
        detailsBodyText->text = offer.details;
    }
}
