#include "game/facility/IdBadge.h"

#include "engine/data/Unicode.h"
#include "engine/math/Ease.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/motor/TetherRope.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(IdBadge) {
    FIELDS(approachDuration, slideDuration, returnDelay, nameText, stowTarget, stowBoneB, tetherRope,
           tetherOrigin, tetherRadius, autoEjectLengthMultiplier, tetherTautSound, tetherTautResoundDelay,
           tetherTipCooldown);
}

namespace {
// The pocket is moved by two bones, like cloth between them.
constexpr float WeightB = 0.561107337474823f;
}

IdBadge* IdBadge::Of(const PlayerItemHolder& holder) {
    auto* player = holder.gameObject.GetInParents<Player>();
    return player ? player->gameObject.GetInChildren<IdBadge>() : nullptr;
}

void IdBadge::Awake() {
    _ownerPlayer = gameObject.GetInParents<Player>();
    if (_ownerPlayer) _ownerPlayer->Placed.Add(this, [this] { TakeAlong(); });
    if (stowTarget && stowBoneB) {
        const Transform &pocket = stowTarget->transform, &bone = stowBoneB->transform;
        _pocketOnBoneB = {bone.ToLocalPoint(pocket.Position()),
                          bone.Rotation().Inverse() * pocket.Rotation()};
    }
    StartRoutine(Init());
}

// Badges that were in readers before this peer knew their players go back there.
Routine IdBadge::Init() {
    co_await Until{[this] { return _ownerPlayer && _ownerPlayer->playerController; }};
    _ownerPlayer->playerController->SteamNameChanged.Add(this, [this] { RefreshName(); });
    LocalizationManager::LanguageChanged().Add(this, [this] { RefreshName(); });
    RefreshName();
    for (BadgeReader* reader : GameObject::FindAll<BadgeReader>())
        reader->ResolveLateJoinerBadge(*_ownerPlayer);
}

void IdBadge::RefreshName() {
    if (!nameText) return;
    const PlayerController& controller = *_ownerPlayer->playerController;
    nameText->text =
        controller.steamName->empty() ? controller.DisplayName() : UpperCase(controller.steamName.Get());
}

// When only the owner's arms can be seen, it would hang in mid-air.
bool IdBadge::IsPocketVisible() const {
    const PlayerCharacter* character = _ownerPlayer ? _ownerPlayer->GetCharacter() : nullptr;
    const PlayerCharacterModel* body = character ? character->GetModel() : nullptr;
    return !body || body->ShowsChest();
}

void IdBadge::Show(bool shown) {
    if (std::exchange(_isShown, shown) == shown) return;
    for (Renderer* part : gameObject.GetAllInChildren<Renderer>()) part->forcedOff = !shown;
    if (nameText) nameText->SetEnabled(shown);
}

// Position

IdBadge::Pose IdBadge::CurrentPose() const { return {transform.Position(), transform.Rotation()}; }
void IdBadge::Place(Pose pose) { transform.SetPose(pose.position, pose.rotation); }

IdBadge::Pose IdBadge::PocketPose() const {
    if (!stowTarget) return CurrentPose();
    Pose onA{stowTarget->transform.Position(), stowTarget->transform.Rotation()};
    if (!stowBoneB) return onA;
    const Transform& bone = stowBoneB->transform;
    return {Lerp(onA.position, bone.ToWorldPoint(_pocketOnBoneB.position), WeightB),
            Slerp(onA.rotation, bone.Rotation() * _pocketOnBoneB.rotation, WeightB)};
}

void IdBadge::Begin(State state) {
    _currentState = state;
    BeginPhase(0, CurrentPose());
}

void IdBadge::InsertIntoReader(BadgeReader& reader) {
    HoldOwner(false); // it could have come straight from another one
    _currentReader = &reader;
    Begin(State::Inserting);
}

void IdBadge::ReturnFromReader() {
    if (_currentReader) Begin(State::Returning);
}

void IdBadge::SnapToReader(BadgeReader& reader) {
    _currentReader = &reader;
    _currentState = State::InReader;
    Place({reader.SlideInEnd()->Position(), reader.SlideInEnd()->Rotation()});
    HoldOwner(true);
}

void IdBadge::SnapToPocket() {
    HoldOwner(false);
    _currentReader = nullptr;
    _currentState = State::Pocketed;
    Place(PocketPose());
}

void IdBadge::LateUpdate() {
    if (!IsPocketed() && !_currentReader) SnapToPocket(); // the reader was destroyed
    Show(!IsPocketed() || IsPocketVisible());
    switch (_currentState) {
    case State::Pocketed: return Place(PocketPose());
    case State::Inserting: return UpdateInserting();
    case State::Returning: return UpdateReturning();
    case State::InReader:
        Place({_currentReader->SlideInEnd()->Position(), _currentReader->SlideInEnd()->Rotation()});
        CheckAutoEject();
        if (IsInReader()) CheckTautCord(); // players who were teleported have lost the badge by now
    }
}

// Movements

void IdBadge::BeginPhase(int phase, Pose from) {
    _tweenPhase = phase;
    _tweenElapsed = 0;
    _tweenStart = from;
}

bool IdBadge::Fly(float seconds, Pose target) {
    _tweenElapsed += Time::Delta();
    float share = seconds > 0 ? Evaluate(Ease::InOutQuad, _tweenElapsed / seconds) : 1;
    Place({Lerp(_tweenStart.position, target.position, share),
           Slerp(_tweenStart.rotation, target.rotation, share)});
    return _tweenElapsed >= seconds;
}

void IdBadge::UpdateInserting() {
    Pose mouth{_currentReader->SlideInStart()->Position(), _currentReader->SlideInStart()->Rotation()};
    Pose end{_currentReader->SlideInEnd()->Position(), _currentReader->SlideInEnd()->Rotation()};
    if (_tweenPhase == 0) {
        if (Fly(approachDuration, mouth)) BeginPhase(1, mouth);
    } else if (Fly(slideDuration, end)) {
        _currentState = State::InReader;
        HoldOwner(true);
        _currentReader->SetDisplayState(true);
    }
}

void IdBadge::UpdateReturning() {
    Pose mouth{_currentReader->SlideInStart()->Position(), _currentReader->SlideInStart()->Rotation()};
    Pose end{_currentReader->SlideInEnd()->Position(), _currentReader->SlideInEnd()->Rotation()};
    if (_tweenPhase == 0) {
        if (Fly(returnDelay, end)) BeginPhase(1, end);
    } else if (_tweenPhase == 1) {
        if (!Fly(slideDuration, mouth)) return;
        BeginPhase(2, mouth);
        _currentReader->SetDisplayState(false);
    } else if (Fly(approachDuration, PocketPose())) {
        SnapToPocket();
    }
}
