// How a robot's wear looks on each peer: smoke, sparks, a mark on the screen, and the effect of a wrench.
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"

// Shows the state as it is now, without the tip, which belongs to the moment of breaking.
void BotBreakdown::OnClientStart() {
    ShowFault();
    ShowWaypoint();
}

void BotBreakdown::OnClientStop() {
    if (waypoint) HudWaypoints::Clear(waypoint->Key());
}

void BotBreakdown::OnBrokenChanged() {
    ShowFault();
    ShowWaypoint();
    if (_broken) Tips::Show("Tip_RobotBroke");
}

// Starts or stops the lasting effects to match _broken, so it can be called again at any time.
void BotBreakdown::ShowFault() {
    auto show = [this](const Ref<ParticleSystem>& effect) {
        if (effect) _broken ? effect->Play() : effect->Stop();
    };
    show(faultEffect);
    for (const auto& effect : faultEffects) show(effect);
    // The first spark waits 1.5 to 4 seconds by default, like those after it.
    if (_broken) _sparkTimer = ParticleSystem::Pick(sparkInterval);
}

void BotBreakdown::ShowWaypoint() {
    if (!waypoint || !IsClient()) return;
    if (_broken && IsPurchased())
        HudWaypoints::Show(*waypoint);
    else
        HudWaypoints::Clear(waypoint->Key());
}

void BotBreakdown::Update() {
    // Each peer runs its own timer, so sparks needn't coincide between players. The timer counts
    // down only while the robot is broken.
    if (_broken && (_sparkTimer -= Time::Delta()) <= 0) {
        _sparkTimer = ParticleSystem::Pick(sparkInterval);
        Spark();
    }
    // Wears is false on everything but the server, so this step does nothing on clients.
    if (Wears()) Wear();
}

// RpcJolt calls this too, so a robot that still works gives off a spark when it takes a knock.
void BotBreakdown::Spark() {
    if (faultEffects.empty()) return;
    // Relies on Int leaving out its upper bound: with three effects, the index is 0, 1 or 2. An
    // empty list has no valid index, hence the return above.
    int index = Dice().Int(0, int(faultEffects.size()));
    if (const auto& spark = faultEffects[size_t(index)]) spark->Play();
}

void BotBreakdown::PlayRepairEffect(Vector3 point, bool finished, float condition01) {
    // Both the opacity and the number of pluses are computed from this, so it has to stay between
    // 0 and 1.
    condition01 = Clamp01(condition01);
    if (repairHitEffect) {
        repairHitEffect->transform.SetPosition(point);
        repairHitEffect->Play();
    }
    if (repairHitPluses) ShowPluses(condition01);
    // Plays where it is placed on the robot, unlike the hit effect, which moves to the point that
    // was struck.
    if (finished && repairDoneEffect) repairDoneEffect->Play();
}

// The sounder the robot, the more there are, and the brighter. They face the viewer.
void BotBreakdown::ShowPluses(float condition01) {
    const Camera* eye = Camera::Viewer();
    Random& random = Dice();
    float least = float(repairHitPlusCount.x), most = float(repairHitPlusCount.y);
    // Half opaque for a worn out robot, 0.75 at half condition, fully opaque for a sound one.
    repairHitPluses->color.a = 0.5f + 0.5f * condition01;
    // With the default of 1 to 4 and a condition of 0.7, the value is 3.1, which gives three
    // pluses.
    for (int i = RoundToInt(Lerp(least, most, condition01)); i > 0; --i) {
        Vector3 aside = random.InSphere() * 0.3f;
        // Each starts up to 0.3 from the centre and rises at its own speed, so they don't overlap
        // exactly. Without a camera they get the default rotation.
        repairHitPluses->Emit(repairHitPluses->transform.Position() + aside, {0, random.Float(0.5f, 0.9f), 0},
                              eye ? eye->transform.Rotation() : Quaternion());
    }
}

ItemAttribute BotBreakdown::ConditionMeter() const {
    // Only the text is rounded: at 0.456 it says 46 percent, while the bar gets the exact value.
    return ItemAttribute::Meter("Attr_Condition", Condition01(),
                                LocalizedFormat::Percent(Round(Condition01() * 100)));
}

void BotBreakdown::GetBrokenInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    attributes.push_back(ItemAttribute::Plain(LocalizationManager::Get("Bot_Broken_UseWrench")));
    attributes.push_back(ConditionMeter());
}
