// A shop that sells one package at a time from a list.
#pragma once

#include "game/shop/CheckoutApp.h"

class PackageShopApp : public CheckoutApp {
    COMPONENT(PackageShopApp, CheckoutApp);

public:
    void CmdSelectPackage(Connection& sender, int index);

protected:
    struct Offer { // as texts
        std::string name, description, price, details;
    };
    virtual int PackageCount() const = 0;
    virtual Offer Describe(int index) const = 0;
    int SelectedPackage() const { return selectedPackage; }

    void Build() override;
    void Refresh() override;

private:
    void OnSelectionChanged();

    Ref<UiText> detailsNameText, detailsBodyText;
    Sync<int> selectedPackage{this, &PackageShopApp::OnSelectionChanged};
    std::vector<Ref<PackageRow>> _rows;
};
