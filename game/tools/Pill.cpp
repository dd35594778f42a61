#include "game/tools/Pill.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "game/input/ControlGlyphs.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/services/Achievements.h"
#include "game/tools/PillVisual.h"

#include <algorithm>

COMPONENT_CLASS(Pill) {
    FIELDS(swallowEffect, swallowSound, releaseAfterSwing, finishLinger);
    COMMAND(CmdSwallow);
    RPC(RpcSwallowFx);
}

void Pill::OnServerStart() {
    Super::OnServerStart();
    if (!_effectAssigned) ServerSetEffect(PillEffect(Dice().Int(0, 7)));
}

void Pill::OnClientStart() {
    Super::OnClientStart();
    OnVariantChanged();
}

void Pill::OnVariantChanged() {
    if (auto* visual = gameObject.GetInChildren<PillVisual>(true)) visual->Show(_variant);
}

void Pill::ServerSetEffect(PillEffect effect) {
    SERVER_ONLY();
    _effect = effect;
    _effectAssigned = true;
}

void Pill::ServerSetVariant(int variant) {
    SERVER_ONLY();
    _variant = variant;
}

void Pill::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Pill_Swallow"));
}

// Swallowing

void Pill::CmdSwallow() {
    Player* player = holder ? holder->GetPlayer() : nullptr;
    if (!player || std::exchange(_isSwallowed, true)) return;
    PickupLocked = true;
    Send<&Pill::RpcSwallowFx>();
    player->GetPillEffects()->ServerApply(_effect);
    if (const PlayerController* controller = player->playerController.Get())
        Achievements::ServerSetStatBits(controller->steamId, "PILLS_MASK", "PILLS_TRIED", 1 << int(_effect));
    StartRoutine(Finish());
}

void Pill::RpcSwallowFx() {
    if (std::exchange(_effectShown, true)) return; // a modified host could repeat it endlessly
    if (const Player* player = Player::Local(); player && holder == player->GetItemHolder())
        Tips::Withdraw(HoldTip());
    for (Renderer* renderer : gameObject.GetAllInChildren<Renderer>()) renderer->SetEnabled(false);
    for (Collider* collider : gameObject.GetAllInChildren<Collider>()) collider->SetEnabled(false);
    if (swallowEffect) Instantiate(*swallowEffect, transform.Position(), transform.Rotation());
    SoundFX::PlayAt(swallowSound, transform.Position());
}

Routine Pill::Finish() {
    co_await Seconds{double(releaseAfterSwing)};
    ServerTakeFromHolder();
    co_await Seconds{double(finishLinger)};
    Destroy(gameObject);
}

// Saving

HeldItem::SaveData Pill::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["pillEffect"] = TypeOf<PillEffect>().Names()[size_t(_effect)];
    data["pillVariant"] = std::to_string(_variant);
    return data;
}

void Pill::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    Super::ApplyItemSaveData(data);
    if (auto saved = data.find("pillEffect"); saved != data.end()) {
        auto names = TypeOf<PillEffect>().Names();
        auto name = std::ranges::find(names, saved->second);
        if (name != names.end()) ServerSetEffect(PillEffect(name - names.begin()));
    }
    if (auto variant = SavedNumber(data, "pillVariant")) ServerSetVariant(*variant);
}
