// What it does in the last scene. It never returns to normal afterwards.
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/creatures/chicken/Chicken.h"

void Chicken::EnterScripted() {
    StopAgent();
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
    _state = ChickenState::Scripted;
    _silent = true;
    _scripted.reset();
}

void Chicken::ServerHoldStill(Vector3 lookAt) {
    SERVER_ONLY();
    EnterScripted();
    FaceTowards(lookAt);
}

void Chicken::ServerRunTo(Vector3 target, float speed, std::function<void()> onArrived) {
    SERVER_ONLY();
    EnterScripted();
    _scripted = ScriptedRun{.target = target, .speed = speed, .onArrived = std::move(onArrived)};
}

void Chicken::ServerCharge(Vector3 target, float speed, std::function<void()> onArrived) {
    SERVER_ONLY();
    ServerRunTo(target, speed, std::move(onArrived));
    Send<&Chicken::RpcChargeBeat>(ChargeBeat::Charge);
}

void Chicken::ServerLeapTo(Vector3 target, float speed, float height, std::function<void()> onArrived) {
    SERVER_ONLY();
    ServerRunTo(target, speed, std::move(onArrived));
    _scripted->leapHeight = height;
    _scripted->from = _scripted->ground = transform.Position();
    Send<&Chicken::RpcChargeBeat>(ChargeBeat::Leap);
}

void Chicken::TickScripted() {
    constexpr float Arrived = 0.05f;
    if (!_scripted) return;
    ScriptedRun& run = *_scripted;
    FaceTowards(run.target);
    float step = run.speed * Time::Delta();
    Vector3 place;
    if (run.leapHeight > 0) {
        run.ground = MoveTowards(run.ground, run.target, step);
        float whole = Distance(run.from, run.target);
        float share = whole > 1e-4f ? Distance(run.from, run.ground) / whole : 1;
        transform.SetPosition(run.ground + Vector3(0, 4 * run.leapHeight * share * (1 - share), 0));
        place = run.ground;
    } else {
        place = MoveTowards(transform.Position(), run.target, step);
        transform.SetPosition(place);
    }
    if (Distance(place, run.target) > Arrived) return;
    std::function<void()> onArrived = std::move(run.onArrived);
    _scripted.reset();
    if (onArrived) onArrived(); // this can start the next run
}

void Chicken::FaceTowards(Vector3 point) {
    Vector3 way = point - transform.Position();
    way.y = 0;
    if (way.Length() > 0.01f) transform.SetRotation(Quaternion::LookRotation(way));
}
