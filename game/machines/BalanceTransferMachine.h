// Moves money from one player to another while both badges are inserted: slowly at first, then faster. Removing a
// badge stops it where it is.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"

class BadgeReader;
class PlayerController;
class UiImage;
class UiText;

class BalanceTransferMachine : public NetworkComponent {
    COMPONENT(BalanceTransferMachine, NetworkComponent);

public:
    enum class State : uint8_t { Idle, Arming, Transferring, Complete };

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Party {
        uint64_t steamId = 0;
        std::string name;
        uint64_t tipped = 0; // the last player who was told how the machine works
    };

    static PlayerController* At(const Ref<BadgeReader>& reader);
    float Progress() const; // 0 to 1
    int SentNow() const;    // whole dollars

    void ServerStep(PlayerController* sender, PlayerController* receiver);
    void ServerTip(Party& party, PlayerController* player);
    Routine ServerMoveMoney(Ref<PlayerController> sender);
    void ServerEndSession();
    void ServerCommit(int dollars);

    void Show(PlayerController* sender, PlayerController* receiver);
    void ShowParty(const Ref<UiText>& name, const Ref<UiText>& balance, PlayerController* player,
                   const char* waitingKey, int moved);
    void Hear();

    // Set by the template.
    Ref<BadgeReader> _senderReader, _receiverReader;
    Ref<GameObject> _displayOn, _displayOff;
    Ref<UiText> _senderNameText, _receiverNameText, _amountSentText, _senderBalanceText, _receiverBalanceText;
    Ref<UiImage> _sentFill;
    float _armDelay = 1.5f, _transferSeconds = 30;
    int _teamPlayerDollars = 1000; // for the achievement
    Sound _transferLoop;
    Vector2 _loopPitch{0.8f, 1.6f}; // at the beginning and the end

    Sync<State> _state{this};
    Sync<double> _startTime{this};
    Sync<int> _baseDollars{this}, _finalDollars{this}; // to be moved, and actually moved

    Party _sender, _receiver; // in this session, on the server
    RoutineHandle _session;
    SoundHandle _loop;
};
