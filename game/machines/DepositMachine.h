// Buys what players mine, by the bucket: a belt takes it in, it is weighed and emptied, and another belt returns it.
//
//     DepositMachine.cpp       a bucket's way through, and what it is worth
//     DepositMachine_Show.cpp  effects, sounds and lamps
#pragma once

#include "engine/animation/Animator.h"
#include "game/audio/SoundFX.h"
#include "game/machines/PayingMachine.h"
#include "game/player/items/IDepositable.h"

class LocalizedText;
class MeshRenderer;

class DepositMachine : public PayingMachine {
    COMPONENT(DepositMachine, PayingMachine);

public:
    static bool InAnyPipeline(uint32_t itemNetId); // inside any machine
    static bool& AcceptWithoutBadge();             // for simulated crews, in which case nobody is paid

protected:
    bool ServerAccepts(HeldItem& item) override;
    Routine ServerProcess(Ref<HeldItem> item, uint32_t itemNetId, Seller seller) override;
    void OnServerReload() override;
    bool WorksWithoutBadge() const override { return AcceptWithoutBadge(); }
    void OnCardStateChanged() override;
    void OnClientStart() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Pose {
        Vector3 position;
        Quaternion rotation;
    };
    struct Sale {
        DepositedGoods goods;
        int payout = 0;
    };

    static Pose PoseAt(const GameObject& point, const IDepositable& item);
    static void Slide(HeldItem& item, Pose from, Pose to, float seconds, Ease ease);
    void Move(const Ref<HeldItem>& item, const Ref<GameObject>& from, const Ref<GameObject>& to,
              float seconds, Ease ease);
    std::optional<Pose> MoveOut(const Ref<HeldItem>& item); // returns where it will stand
    static int CalculatePayout(const DepositedGoods& goods);
    void ServerSell(const Sale& sale, const Seller& seller);
    void AwardDeposit(const Sale& sale, const Seller& seller);
    void ServerRemarkTunnelMaterial(const DepositedGoods& goods);
    void ServerRelease(HeldItem& item, const std::optional<Pose>& place);

    // On every peer.
    void RpcStartInput();
    void RpcStartDeposit(uint32_t itemNetId);
    void RpcStartExit(uint32_t itemNetId);
    void RpcFinishDeposit() { MarkWaypointDone(); }
    void ShowStates();
    static void FillBulb(const Ref<MeshRenderer>& bulb, float seconds);
    void SwingFlap(const Ref<Animator>& flap, std::string state, float delay);

    // A belt's sound, which speeds up and slows down.
    struct Conveyor {
        SoundHandle sound;
        float run = 0; // 0 to 1
    };
    void Hear(Conveyor& conveyor, bool runs, const Ref<GameObject>& place);

    // Set by the template.
    Ref<GameObject> exitStart, exitEnd;
    float processDelay = 1, conveyorOutDuration = 2, exitDelay = 0.5f;
    float _bucketCountMinFill = 0.5f; // to count for work orders
    Ref<LocalizedText> _inputText, _outputText;
    Ref<MeshRenderer> _inputBulb, _outputBulb;
    Ref<MachineIndicator> _inputIndicator, _outputIndicator;
    Ref<Animator> enterFlapAnimator, exitFlapAnimator;
    Sound flapSound, conveyorLoopSound, processingLoopSound;
    Vector2 conveyorVolumeRange{0, 1}, conveyorPitchRange{0.5f, 1}; // when stopped and when running
    float conveyorTransitionSpeed = 4;

    // On the server.
    int _tunnelRemarkDay = -1;
    double _readyTime = 0, _exitReadyTime = 0; // when the next item can use the belt
    int _inputActiveCount = 0, _outputActiveCount = 0;

    Sync<bool> _inputProcessing{this, &DepositMachine::ShowStates};
    Sync<bool> _outputDispensing{this, &DepositMachine::ShowStates};

    int _itemsInCenter = 0; // as this peer has seen them go in and out
    Conveyor _enterConveyor, _exitConveyor;
    SoundHandle _processing;
};
