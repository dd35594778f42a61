#include "game/creatures/chicken/ExitDoor.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/effects/CameraShaker.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/day/Day.h"
#include "game/daycycle/GameEndController.h"
#include "game/player/Player.h"
#include "game/player/camera/CinematicSequence.h"

COMPONENT_CLASS(ExitDoor) {
    FIELDS(gate, shatteredGate, explosion, impactFlash, glowLight, shatterSound, endingSound,
           impactFlashDuration, glowFadeDuration, shakeMagnitude, shakeRoughness, shakeFadeOut,
           chickenStandPoint, chickenHitPoint, chickenExitPoint, chickenRunSpeed, chargeSpeed,
           takeoffDistance, leapDistance, leapHeight, cutscene, stageRadius, crewPlaces, pauseBeforeCharge,
           escapedAnnouncement, announcementDelay);
    RPC(RpcPlayCutscene);
    RPC(RpcExplode);
    RPC(RpcPlayEnding);
}

void ExitDoor::Awake() {
    auto check = [&](bool isThere, const char* what) {
        if (!isThere) LogError("[ExitDoor] '{}' has no {}", gameObject.name, what);
    };
    check(bool(gate), "Gate assigned."), check(bool(shatteredGate), "Shattered Gate");
    check(bool(shatterSound), "Shatter Sound"), check(bool(endingSound), "Ending Sound.");
    check(bool(impactFlash), "Impact Flash"), check(bool(glowLight), "Glow Light assigned.");
    check(bool(chickenStandPoint), "Chicken Stand Point."), check(bool(chickenHitPoint), "Chicken Hit Point");
    check(bool(chickenExitPoint), "Chicken Exit Point."), check(bool(explosion), "Explosion");
    check(bool(cutscene), "Cutscene.");
    if (takeoffDistance >= leapDistance)
        LogError("[ExitDoor] '{}': Leap Distance ({}) <= Takeoff Distance ({})", gameObject.name,
                 leapDistance, takeoffDistance);
    if (impactFlash) _flashPeak = impactFlash->intensity;
    if (glowLight) _fullGlow = std::exchange(glowLight->intensity, 0);
    GameEndController::ServerOnDebugEnd().Add(this, [this](GameEnding ending, bool& isOnItsWay) {
        if (ending != GameEnding::Escaped || _taken) return;
        ServerDebugRun();
        isOnItsWay = true;
    });
}

void ExitDoor::OnClientStart() {
    if (!_open) return;
    ShowBroken();
    if (glowLight) glowLight->intensity = _fullGlow;
}

// A chicken arrives

const Transform* ExitDoor::ChickenNavPoint() const {
    return chickenStandPoint ? &chickenStandPoint->transform : nullptr;
}
Vector3 ExitDoor::ApproachCentre() const {
    return (chickenStandPoint ? chickenStandPoint->transform : transform).Position();
}
bool ExitDoor::AcceptingChicken() const { return !_taken && !Day::IsGameOver(); }

void ExitDoor::ServerReceiveChicken(Chicken& chicken) {
    SERVER_ONLY();
    if (std::exchange(_taken, true)) return;
    chicken.ServerHoldStill((chickenExitPoint ? chickenExitPoint->transform : transform).Position());
    StartRoutine(ServerSequence(&chicken));
}

void ExitDoor::ServerDebugRun() {
    SERVER_ONLY();
    if (!std::exchange(_taken, true)) StartRoutine(ServerSequence({}));
}

// The scene, on the server

Routine ExitDoor::ServerSequence(Ref<Chicken> chicken) {
    Send<&ExitDoor::RpcPlayCutscene>();
    if (GameEndController* end = GameEndController::Instance())
        end->ServerEndGame(GameEnding::Escaped);
    else
        LogError("[ExitDoor] No GameEndController in the scene.");
    float dark = cutscene ? cutscene->DarkAfterSeconds() : 0;
    co_await Seconds{dark};
    ServerClearStage(); // unseen
    co_await Seconds{(cutscene ? cutscene->TransitionInSeconds() : 0) - dark + pauseBeforeCharge};

    if (chicken && chickenHitPoint && chickenExitPoint) co_await ServerBreakThrough(chicken);
    if (!_open) ServerBlow({});
    if (chicken && chickenExitPoint)
        co_await ServerRunChicken(chicken, chickenExitPoint->transform.Position(), chickenRunSpeed, false);
    if (chicken) Destroy(chicken->gameObject);
}

void ExitDoor::ServerClearStage() const {
    std::vector<Player*> inTheWay = Player::All();
    std::erase_if(inTheWay, [this](const Player* player) {
        return (player->WorldPosition() - ApproachCentre()).Flat().Length() >= stageRadius;
    });
    Player::ServerPlace(inTheWay, crewPlaces);
}

// A run-up, then a leap through the gate, which breaks where the chicken meets it.
Routine ExitDoor::ServerBreakThrough(Ref<Chicken> chicken) {
    Vector3 hit = chickenHitPoint->transform.Position(), start = chicken->transform.Position();
    Vector3 way = (hit - start).Flat();
    if (way.SqrLength() <= 1e-6f) way = chicken->transform.Forward().Flat();
    way = way.Normalized();
    float runUp = (hit - start).Flat().Length() - takeoffDistance;
    if (runUp > 0.01f) co_await ServerRunChicken(chicken, start + way * runUp, chargeSpeed, true);
    if (!chicken) co_return;

    Vector3 takeoff = chicken->transform.Position();
    float toHit = (hit - takeoff).Flat().Length();
    auto landed = std::make_shared<bool>(false);
    chicken->ServerLeapTo(takeoff + way * leapDistance, chargeSpeed, leapHeight,
                          [landed] { *landed = true; });
    double latest = Time::Now() + double(leapDistance / chargeSpeed) + 3;
    while (chicken && Time::Now() < latest) {
        if (!_open && (chicken->transform.Position() - takeoff).Flat().Length() >= toHit) ServerBlow(chicken);
        if (*landed) break;
        co_await NextFrame{};
    }
}

// A chicken that gets stuck doesn't hold up the scene.
Routine ExitDoor::ServerRunChicken(Ref<Chicken> chicken, Vector3 target, float speed, bool charge) {
    auto arrived = std::make_shared<bool>(false);
    auto onArrived = [arrived] { *arrived = true; };
    charge ? chicken->ServerCharge(target, speed, onArrived) : chicken->ServerRunTo(target, speed, onArrived);
    double latest = Time::Now() + double(Distance(chicken->transform.Position(), target) / speed) + 3;
    co_await Until{[&] { return *arrived || !chicken || Time::Now() >= latest; }};
}

void ExitDoor::ServerBlow(const Ref<Chicken>& chicken) {
    Send<&ExitDoor::RpcExplode>(chicken);
    _open = true;
    Send<&ExitDoor::RpcPlayEnding>();
    StartRoutine(AnnounceEscape());
}

Routine ExitDoor::AnnounceEscape() {
    if (escapedAnnouncement.empty()) co_return;
    co_await Seconds{announcementDelay};
    if (PADirector* announcer = PADirector::Instance())
        announcer->ServerAnnounce(escapedAnnouncement);
    else
        LogError("[ExitDoor] No PADirector.");
}

// On every peer

void ExitDoor::RpcPlayCutscene() {
    if (cutscene) cutscene->Play();
    MusicDirector::PlayMoment(MusicMoment::EscapedEnding);
}

void ExitDoor::RpcPlayEnding() {
    SoundFX::PlayAt(endingSound, (chickenExitPoint ? chickenExitPoint->transform : transform).Position());
}

void ExitDoor::RpcExplode(Ref<Chicken> chicken) { StartRoutine(BlowWhenReached(chicken)); }

// This peer may see the chicken arrive a little later.
Routine ExitDoor::BlowWhenReached(Ref<Chicken> chicken) {
    constexpr double MaxBlowWait = 0.5;
    if (chicken && chickenHitPoint && chickenStandPoint) {
        Vector3 hit = chickenHitPoint->transform.Position();
        Vector3 way = (hit - chickenStandPoint->transform.Position()).Flat().Normalized();
        double latest = Time::Now() + MaxBlowWait;
        co_await Until{[&] {
            return !chicken || Dot(chicken->transform.Position() - hit, way) >= 0 || Time::Now() >= latest;
        }};
    }
    if (chicken) chicken->PlayImpact();
    Blow();
}

void ExitDoor::Blow() {
    if (explosion) explosion->SetActive(true);
    SoundFX::PlayAt(shatterSound, (gate ? gate->transform : transform).Position());
    ShowBroken();
    if (impactFlash) {
        GameObject& flash = impactFlash->gameObject;
        flash.SetActive(true);
        StartTween(flash, _flashPeak, 0, impactFlashDuration,
                   [light = impactFlash](float intensity) { light->intensity = intensity; },
                   {.ease = Ease::OutQuad, .done = [&flash] { flash.SetActive(false); }});
    }
    if (CameraShaker* shaker = CameraShaker::Current(); shaker && shakeMagnitude > 0)
        shaker->Shake(shakeMagnitude, shakeRoughness, 0.02f, shakeFadeOut);
    if (glowLight)
        StartTween(glowLight->gameObject, glowLight->intensity, _fullGlow, glowFadeDuration,
                   [light = glowLight](float intensity) { light->intensity = intensity; });
}

void ExitDoor::ShowBroken() {
    if (gate) gate->SetActive(false);
    if (!shatteredGate) return;
    shatteredGate->SetActive(true);
    constexpr float Speed = 6, Reach = 6;
    Vector3 behind = transform.ToWorldPoint({0, 0.9f, 0.6f}); // so the pieces fly towards the camera
    for (Rigidbody* piece : shatteredGate->GetAllInChildren<Rigidbody>())
        piece->AddExplosion(Speed, behind, Reach, 0, ForceMode::VelocityChange);
}
