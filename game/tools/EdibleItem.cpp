#include "game/tools/EdibleItem.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/input/InputPromptHelper.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(EdibleItem) {
    FIELDS(biteCount, biteParticles, biteSound, finishLinger);
    COMMAND(CmdBite, AnyClient);
    RPC(RpcBiteFx);
}

void EdibleItem::Awake() {
    Super::Awake();
    ShowBites();
}

void EdibleItem::OnServerStart() {
    Super::OnServerStart();
    if (itemRigidbody) itemRigidbody->SetKinematic(true); // it stays where it was served
}

void EdibleItem::ShowStage(const std::vector<Ref<GameObject>>& stages) const {
    int last = int(stages.size()) - 1, stage = _bites < biteCount ? std::min(_bites.Get(), last) : -1;
    for (int i = 0; i <= last; ++i)
        if (stages[size_t(i)]) stages[size_t(i)]->SetActive(i == stage);
}

void EdibleItem::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(
        InputPromptHelper::Prompt(Player::Local()->GameplayInput()->LeftHandUse, "Prompt_Pizza_Bite"));
}

void EdibleItem::OnSwingPeak() {
    if (_bites < biteCount) Send<&EdibleItem::CmdBite>();
}

// Nobody can eat from somebody else's hand.
void EdibleItem::CmdBite(Connection& sender) {
    if (!holder || _bites >= biteCount || holder->GetPlayer()->Owner() != &sender) return;
    _bites = _bites + 1;
    Send<&EdibleItem::RpcBiteFx>();
    if (_bites == biteCount) StartRoutine(Finish());
}

void EdibleItem::RpcBiteFx() {
    if (biteParticles) biteParticles->Play();
    SoundFX::PlayAt(biteSound, transform.Position());
}

Routine EdibleItem::Finish() {
    ServerOnEaten();
    ServerTakeFromHolder();
    co_await Seconds{finishLinger};
    Destroy(gameObject);
}
