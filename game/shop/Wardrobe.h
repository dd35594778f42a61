// The wardrobe in each crew member's room: two buttons go through its owner's coats, and taking the one on the hanger
// puts it on. It works only for its owner.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"

class Animator;
class Player;
class PlayerItemHolder;
class PushButton;
class Renderer;

class Wardrobe : public NetworkComponent {
    COMPONENT(Wardrobe, NetworkComponent);

public:
    int PlayerIndex() const { return _playerIndex; }
    bool IsAssignedPlayer(const PlayerItemHolder& holder) const;
    bool CanEquip(const PlayerItemHolder& holder) const;
    bool ShowsWorn() const; // the hanger has the coat that its owner is wearing
    void RequestEquip() { Send<&Wardrobe::CmdEquip>(); }

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override { ApplyPreviewVisual(); }
    void Update() override;

private:
    uint64_t OwnerSteamId() const; // 0: nobody lives here
    void ServerShowWorn();
    void ServerShowBought();
    void ServerCycle(const Player* presser, int direction);
    void CmdEquip(Connection& sender);
    void RpcCycle();
    void RpcEquipBump();
    void OnPreviewChanged();
    void ApplyPreviewVisual();
    void PlayAtHanger(const Sound& sound) const;
    void PunchHanger();

    int _playerIndex = -1;                    // whose room it is in
    uint64_t _lastOwner = 0, _coatsOwned = 0; // on the server

    // Set by the template.
    Ref<PushButton> _cycleLeftButton, _cycleRightButton;
    Ref<Animator> _animator; // its trigger "Change" swaps coats
    Ref<GameObject> _hanger;
    Ref<Renderer> _outfitRenderer;
    float _changeDelay = 0.25f; // until the old one is out of sight
    Vector3 _punchAxis{0, 0, 1};
    float _punchAmplitude = 15, _punchDuration = 0.5f;
    Sound _changeSound, _equipSound;

    Sync<int> _previewCoatIndex{this, -1, &Wardrobe::OnPreviewChanged};
    Tween _colourDelay, _punchDelay, _punch;
};
