#include "game/creatures/chicken/ChickenPiece.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/daycycle/GameEndController.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/Player.h"
#include "game/player/input/InputPromptHelper.h"

COMPONENT_CLASS(ChickenPiece) {
    FIELDS(biteCount, meshStages, biteParticles, biteSound, finishLinger);
    COMMAND(CmdBite, AnyClient);
    RPC(RpcBiteFx);
}

void ChickenPiece::Awake() {
    Super::Awake();
    if (!itemRigidbody) LogError("ChickenPiece '{}': Rigidbody reference not assigned.", gameObject.name);
    Show();
}

void ChickenPiece::OnServerStart() {
    Super::OnServerStart();
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
    if (GameEndController* end = GameEndController::Instance()) end->ServerRegisterPiece();
}

// Nothing is left after the last bite.
void ChickenPiece::Show() {
    int last = int(meshStages.size()) - 1, stage = _bites < biteCount ? Clamp(_bites, 0, last) : -1;
    for (int i = 0; i <= last; ++i)
        if (meshStages[size_t(i)]) meshStages[size_t(i)]->SetActive(i == stage);
}

void ChickenPiece::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(
        InputPromptHelper::Prompt(Player::Local()->GameplayInput()->LeftHandUse, "Prompt_Pizza_Bite"));
}

void ChickenPiece::OnSwingPeak() {
    if (_bites < biteCount) Send<&ChickenPiece::CmdBite>();
}

// Nobody eats from another's hand.
void ChickenPiece::CmdBite(Connection& sender) {
    if (!holder || _bites >= biteCount || holder->GetPlayer()->Owner() != &sender) return;
    _bites = _bites + 1;
    Send<&ChickenPiece::RpcBiteFx>();
    if (_bites == biteCount) StartRoutine(Finish());
}

void ChickenPiece::RpcBiteFx() {
    if (biteParticles) biteParticles->Play();
    SoundFX::PlayAt(biteSound, transform.Position());
}

Routine ChickenPiece::Finish() {
    if (GameEndController* end = GameEndController::Instance()) end->ServerReportPieceEaten();
    ServerTakeFromHolder();
    co_await Seconds{finishLinger};
    Destroy(gameObject);
}
