#include "game/creatures/chicken/ChickenPiece.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/daycycle/GameEndController.h"

COMPONENT_CLASS(ChickenPiece) { FIELDS(meshStages); }

void ChickenPiece::Awake() {
    Super::Awake();
    if (!itemRigidbody) LogError("ChickenPiece '{}': Rigidbody reference not assigned.", gameObject.name);
}

void ChickenPiece::OnServerStart() {
    Super::OnServerStart();
    if (GameEndController* end = GameEndController::Instance()) end->ServerRegisterPiece();
}

void ChickenPiece::ServerOnEaten() {
    if (GameEndController* end = GameEndController::Instance()) end->ServerReportPieceEaten();
}
