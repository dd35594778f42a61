// Shows players who insert a badge how much money is in the accounts.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class BadgeReader;
class UiText;
struct PlayerAccount;

class BalanceMachine : public Component {
    COMPONENT(BalanceMachine, Component);

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    void OnDisplayStateChanged(bool on);
    void Show(const PlayerAccount& account);

    // Set by the template.
    Ref<BadgeReader> badgeReader;
    Ref<GameObject> displayOn, displayOff;
    Ref<UiText> playerNameText, balanceText, incomeText, expensesText;

    uint64_t pendingSteamId = 0; // the account it is waiting for
};
