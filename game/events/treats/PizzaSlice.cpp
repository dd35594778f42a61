#include "game/events/treats/PizzaSlice.h"

#include "engine/data/Format.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/Player.h"
#include "game/player/input/InputPromptHelper.h"

DESCRIBE_RECORD(PizzaSlice::SliceVariant, root, meshStages)

COMPONENT_CLASS(PizzaSlice) {
    FIELDS(biteCount, variants, biteParticles, biteSound, finishLinger);
    COMMAND(CmdBite, AnyClient);
    RPC(RpcBiteFx);
}

void PizzaSlice::Awake() {
    Super::Awake();
    Show();
}

void PizzaSlice::OnServerStart() {
    Super::OnServerStart();
    itemRigidbody->SetKinematic(true); // it stays on its plate
}

void PizzaSlice::ServerSetVariant(int now) { variant = Clamp(now, 0, std::max(0, VariantCount() - 1)); }

// Nothing is left after the last bite.
void PizzaSlice::Show() {
    for (int i = 0; i < VariantCount(); ++i) {
        const auto& [root, stages] = variants[size_t(i)];
        bool shown = i == variant && _bites < biteCount;
        if (root) root->SetActive(shown);
        size_t stage = std::min(size_t(_bites.Get()), stages.size() - 1);
        for (size_t each = 0; each < stages.size(); ++each)
            if (stages[each]) stages[each]->SetActive(shown && each == stage);
    }
}

// ---- Eating

void PizzaSlice::OnSwingPeak() {
    if (_bites < biteCount) Send<&PizzaSlice::CmdBite>();
}

// Nobody eats from another's hand.
void PizzaSlice::CmdBite(Connection& sender) {
    if (!holder || _bites >= biteCount || holder->GetPlayer()->Owner() != &sender) return;
    _bites = _bites + 1;
    Send<&PizzaSlice::RpcBiteFx>();
    if (_bites == biteCount) StartRoutine(Finish());
}

void PizzaSlice::RpcBiteFx() {
    if (biteParticles) biteParticles->Play();
    SoundFX::PlayAt(biteSound, transform.Position());
}

Routine PizzaSlice::Finish() {
    ServerTakeFromHolder();
    co_await Seconds{finishLinger};
    Destroy(gameObject);
}

// ---- What it tells

void PizzaSlice::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetItemAttributes(attributes);
    attributes.push_back(ItemAttribute::Meter("Attr_BitesLeft", biteCount - _bites, biteCount));
}

void PizzaSlice::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(
        InputPromptHelper::Prompt(Player::Local()->GameplayInput()->LeftHandUse, "Prompt_Pizza_Bite"));
}

HeldItem::SaveData PizzaSlice::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["pizzaBites"] = std::to_string(_bites);
    data["pizzaVariant"] = std::to_string(variant);
    return data;
}

void PizzaSlice::ApplyItemSaveData(const SaveData& data) {
    Super::ApplyItemSaveData(data);
    auto saved = [&](const char* key) {
        auto entry = data.find(key);
        return entry == data.end() ? std::nullopt : Parse<int32_t>(entry->second);
    };
    if (auto number = saved("pizzaVariant")) ServerSetVariant(*number);
    if (auto number = saved("pizzaBites")) _bites = Clamp(*number, 0, biteCount);
}
