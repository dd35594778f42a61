// What a badge's cord does to its owner, on that player's own peer.
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/IdBadge.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/motor/TetherRope.h"

namespace {
constexpr float Stiffness = 40, Damping = 8;
constexpr int MostTips = 3; // per world
}

bool IdBadge::IsOwn() const { return _ownerPlayer && _ownerPlayer->IsOwner(); }

bool IdBadge::Reaches(const BadgeReader& reader) const {
    constexpr float ForLag = 2;
    return _ownerPlayer &&
           Distance(_ownerPlayer->WorldPosition(), reader.transform.Position()) <= tetherRadius + ForLag;
}

void IdBadge::HoldOwner(bool holds) {
    if (tetherRope) {
        tetherRope->WrappingEnabled = holds;
        if (!holds) tetherRope->ClearWrapPoints();
    }
    PlayerCharacter* character = IsOwn() ? _ownerPlayer->GetCharacter() : nullptr;
    if (!character) return;
    if (!holds) Tips::Withdraw("Tip_BadgeTether"); // even one that a sleeping player hasn't read
    if (holds)
        character->SetTether(_currentReader->transform.Position(), tetherRadius,
                             tetherOrigin ? &tetherOrigin->transform : nullptr, Stiffness, Damping,
                             tetherRope.Get());
    else
        character->ClearTether();
}

bool IdBadge::IsReaderInSight() const {
    static const uint32_t walls = Layers::Mask({"Default", "Ground", "Doors", "OpenDoors"});
    const Camera* eye = Camera::Viewer();
    const Vector3 slot = _currentReader->SlideInStart()->Position();
    return eye && eye->Sees({slot, slot}) &&
           !Physics::Linecast(eye->transform.Position(), slot, walls, Physics::Triggers::Ignore);
}

// Players who have removed a badge before know how to free themselves from the cord, but might have forgotten that it
// holds them.
void IdBadge::CheckTautCord() {
    PlayerCharacter* character = IsOwn() ? _ownerPlayer->GetCharacter() : nullptr;
    bool isTaut = character && character->IsTetherTaut();
    if (std::exchange(_tetherWasTaut, isTaut) || !isTaut) return;
    if (!Tips::HasSeen("Tip_BadgeTether") || !IsReaderInSight())
        Tips::Explain("Tip_BadgeTether", tetherTipCooldown, MostTips);
    if (Time::Now() < _nextTetherTautSoundAt) return;
    _nextTetherTautSoundAt = Time::Now() + double(tetherTautResoundDelay);
    SoundFX::PlayAt(tetherTautSound, transform.Position());
}

void IdBadge::CheckAutoEject() {
    PlayerCharacter* character = IsOwn() ? _ownerPlayer->GetCharacter() : nullptr;
    if (!character) return;
    float longest = autoEjectLengthMultiplier * tetherRadius;
    bool isTooLong = tetherRope && longest > 0 && tetherRope->GetRopeLength() > longest;
    if (!isTooLong && character->GetState().stance != Stance::Ragdoll) return;
    auto* sync = _ownerPlayer->gameObject.Get<PlayerDeviceSync>();
    if (!sync) return;
    ReturnFromReader();
    sync->RequestBadgeRetrieve(*_currentReader);
}

// Teleported players take it with them, however short the distance.
void IdBadge::TakeAlong() {
    auto* sync = _ownerPlayer->gameObject.Get<PlayerDeviceSync>();
    if (!_currentReader || !sync) return;
    sync->RequestBadgeRetrieve(*_currentReader);
    SnapToPocket();
}
