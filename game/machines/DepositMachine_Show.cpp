#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/render/MeshRenderer.h"
#include "game/machines/DepositMachine.h"
#include "game/machines/MachineIndicator.h"
#include "game/player/GameManager.h"
#include "game/words/LocalizedText.h"

void DepositMachine::OnClientStart() {
    PayingMachine::OnClientStart();
    ShowStates();
}

void DepositMachine::OnCardStateChanged() {
    for (const auto& indicator : {_inputIndicator, _outputIndicator})
        if (indicator) indicator->SetReady(CardIn());
}

void DepositMachine::ShowStates() {
    if (_inputText) _inputText->SetKey(_inputProcessing ? "Deposit_Input_Processing" : "Deposit_Input_Idle");
    if (_outputText)
        _outputText->SetKey(_outputDispensing ? "Deposit_Output_Dispensing" : "Deposit_Output_Idle");
}

// An item is being taken; the lamps show when the next one can be.
void DepositMachine::RpcStartInput() {
    FillBulb(_inputBulb, acceptDelay);
    if (_inputIndicator) _inputIndicator->Blink(acceptDelay);
}

void DepositMachine::RpcStartDeposit(uint32_t itemNetId) {
    NetworkIdentity* item = GameManager::GetIdentityFromNetId(itemNetId);
    if (auto* bucket = item ? item->gameObject.Get<IDepositable>() : nullptr)
        SwingFlap(enterFlapAnimator, bucket->EnterFlapState(), bucket->EnterFlapStateDelay());
    CallLater(gameObject, conveyorInDuration, [this] { ++_itemsInCenter; });
}

void DepositMachine::RpcStartExit(uint32_t itemNetId) {
    FillBulb(_outputBulb, exitDelay);
    if (_outputIndicator) _outputIndicator->Blink(exitDelay);
    NetworkIdentity* item = GameManager::GetIdentityFromNetId(itemNetId);
    if (auto* bucket = item ? item->gameObject.Get<IDepositable>() : nullptr)
        SwingFlap(exitFlapAnimator, bucket->ExitFlapState(), bucket->ExitFlapStateDelay());
    _itemsInCenter = std::max(_itemsInCenter - 1, 0);
}

void DepositMachine::FillBulb(const Ref<MeshRenderer>& bulb, float seconds) {
    if (!bulb) return;
    CancelTweens(bulb->gameObject);
    auto fill = [bulb](float share) { bulb->Overrides().Set("_Fill", share); };
    StartTween(bulb->gameObject, seconds, fill, {.done = [fill] { fill(0); }});
}

void DepositMachine::SwingFlap(const Ref<Animator>& flap, std::string state, float delay) {
    if (!flap || state.empty()) return;
    CallLater(flap->gameObject, delay, [this, flap, state] {
        flap->Play(AnimationName(state));
        SoundFX::PlayAt(flapSound, flap->transform.Position());
    });
}

void DepositMachine::Update() {
    Hear(_enterConveyor, _inputProcessing, enterStart);
    Hear(_exitConveyor, _outputDispensing, exitStart);
    if (IsIdle()) _itemsInCenter = 0; // even after a world has been loaded in the meantime
    if (_itemsInCenter > 0 && !_processing.IsPlaying())
        _processing = SoundFX::PlayLoopAttached(processingLoopSound, transform);
    if (_itemsInCenter == 0) std::exchange(_processing, {}).Stop(0.2f);
}

void DepositMachine::Hear(Conveyor& conveyor, bool runs, const Ref<GameObject>& place) {
    conveyor.run = MoveTowards(conveyor.run, runs ? 1 : 0, conveyorTransitionSpeed * Time::Delta());
    if (conveyor.run == 0) return std::exchange(conveyor.sound, {}).Stop();
    if (!conveyor.sound.IsPlaying())
        conveyor.sound = SoundFX::PlayLoopAttached(conveyorLoopSound, place ? place->transform : transform);
    conveyor.sound.SetVolume(Lerp(conveyorVolumeRange.x, conveyorVolumeRange.y, conveyor.run));
    conveyor.sound.SetPitch(Lerp(conveyorPitchRange.x, conveyorPitchRange.y, conveyor.run));
}

void DepositMachine::OnDisable() {
    PayingMachine::OnDisable();
    for (SoundHandle* sound : {&_enterConveyor.sound, &_exitConveyor.sound, &_processing})
        std::exchange(*sound, {}).Stop();
}
