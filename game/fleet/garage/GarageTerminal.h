// Sells what is behind a shutter: a player leaves a badge in the reader, a bar fills, the money is charged, and the
// doors open. Pulling the badge cancels it. Terminals that a work order opens sell nothing.
//
// On robots' pads, the badge calls home a robot that has been bought; at carts' bays, the terminal goes on to sell
// upgrades: see GarageTerminalPlugins.h.
//
//     GarageTerminal.cpp            what the server decides
//     GarageTerminal_Display.cpp    what each peer shows
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"
#include "game/player/items/IWorldInfo.h"

class BadgeReader;
class Door;
class IFleetBot;
class ITerminalUpgrade;
class IUnlockPriceProvider;
class Player;
class PlayerController;
class UiImage;
class UiText;

struct GarageTerminalSaveData {
    std::string terminalId;
    bool unlocked = false;
    RECORD(GarageTerminalSaveData);
};

class GarageTerminal : public NetworkComponent, public IWorldInfo {
    COMPONENT(GarageTerminal, NetworkComponent);

public:
    const std::string& TerminalId() const { return _terminalId; }
    bool IsUnlocked() const { return _unlocked; }
    bool IsWorkOrderGated() const;
    Event<> OnUnlocked;                 // on every peer
    static Event<>& AnyUnlockChanged(); // prices can depend on what was bought elsewhere
    void RefreshDisplay();

    // The price can be read before the badge is in, also where the screen can't.
    bool ShowInfo() const override;
    std::string GetInfoTitle() const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;

    // On the server
    void ServerForceUnlock(); // free of charge
    void ServerSetTempMessage(std::string key) { _tempMessage = std::move(key); }
    void ServerRefusalEnded(const std::string& key); // a badge refused for this reason needn't come out first
    void ServerRegisterBot(IFleetBot& bot); // one that was bought here
    void ServerUnregisterBot(IFleetBot& bot);
    GarageTerminalSaveData GetSaveData() const { return {_terminalId, _unlocked}; }
    void LoadSaveData(const GarageTerminalSaveData& data);

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnServerStart() override;
    void OnServerReload() override {} // LoadSaveData cancels any purchase
    void OnClientStart() override;

private:
    int UnlockCost() const;
    bool IsOpenAnyway() const; // it is free, or a work order has opened it
    int CurrentPrice() const;
    bool HasUpgradeLeft() const;
    PlayerController* Buyer() const;

    // Selling
    void ServerReadBadge(bool inserted);
    void ServerRecallBot();
    void ServerBeginHold();
    void ServerCancelHold();
    bool ServerCanUpgrade(); // if false, it shows why
    bool ServerCanAfford() const;
    void ServerAskAgain(); // the buyer may have the money by now
    void ServerRefuse(const std::string& key);
    Routine Hold();
    void ServerTryUnlock();
    bool ServerTakeMoney(const PlayerController& buyer, int price);
    void ServerSellUnlock(PlayerController& buyer, int price);
    void ServerSellUpgrade(const PlayerController& buyer, int price);
    void ApplyUnlock();

    // What players see and hear
    void OnUnlockedChanged();
    std::string StatusText() const;
    std::string PriceText() const;
    void RpcBeginFill(float duration);
    void RpcCancelFill();
    void RpcCompleteFill(bool keepFull);
    void MoveBar(float to, float seconds);
    void StartHum(float duration);
    void FadeHum();
    void BendHum(float pitch, float seconds);

    // Set in the scene
    std::string _terminalId;
    std::vector<Ref<Door>> _doors;
    Ref<BadgeReader> _badgeReader;
    Ref<UiText> _statusText, _costText;
    std::string _lockedKey = "Garage_Access_Locked", _unlockedKey = "Garage_Access_Unlocked",
                _insufficientFundsKey = "Garage_Insufficient_Funds",
                _workOrderLockedKey = "Garage_Access_WorkOrder", _botRecalledKey = "Garage_Bot_Recalled";
    std::string _nameKey = "Sign_Garage"; // the name of what it sells, for the buyer's account
    int _cost = 1000;                     // cents, unless a plugin sets the price
    Ref<IUnlockPriceProvider> _priceProvider;
    Ref<ITerminalUpgrade> _upgrade;
    float _unlockHoldDuration = 2;
    Ref<UiImage> _fillBar;
    float _fillResetDuration = 0.2f;
    Sound _chargeLoop;
    Vector2 _chargePitch{0.7f, 1.4f}; // at the start and end of the hold
    Ref<GameObject> _chargeSource;

    Sync<bool> _unlocked{this, &GarageTerminal::OnUnlockedChanged};
    Sync<std::string> _tempMessage{this, &GarageTerminal::RefreshDisplay}; // the key of a text

    RoutineHandle _hold;
    bool _insertSpent = false; // this badge has already bought or called something, and must come out first
    Ref<IFleetBot> _bot;
    SoundHandle _charge;
    float _chargePitchNow = 1;
    Tween _chargePitchTween;
};
