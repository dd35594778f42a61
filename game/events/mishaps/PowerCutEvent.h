// The lights go out, and lanterns come out of the hatch. A planned cut lasts until the evening; one caused by the egg,
// a few minutes.
#pragma once

#include "engine/objects/Routine.h"
#include "game/events/WorldEvent.h"

class Flashlight;
class ShopDispenser;
struct ShopItemData;

class PowerCutEvent : public WorldEvent {
    COMPONENT(PowerCutEvent, WorldEvent);

protected:
    void Awake() override;
    bool ReadsAsHazard() const override { return FromShake(); }
    void OnServerBegin() override;
    void ServerTick() override;
    void OnServerEnd() override;
    void OnEventStarted() override;
    void OnEventStopped() override;

private:
    float RestoreMinutes() const { return float(restoreHour * 60 + restoreMinute); }
    double SecondsUntilRestored() const; // 0 if unknown
    Routine EndLater(float seconds);
    GameObject* Lantern() const;
    int ServerDispenseLanterns(); // so that everybody can have one
    static std::vector<Flashlight*> UsableLanterns(const GameObject& lantern);

    // Set in the scene
    float shakeOutageSeconds = 180;
    int restoreHour = 18, restoreMinute = 0;
    bool dispenseLights = false;
    Ref<ShopDispenser> dispenser;
    std::shared_ptr<ShopItemData> lanternItem;
    int maxLanterns = 4;
    std::string scheduledAnnouncement = "PowerCutScheduled", unscheduledAnnouncement = "PowerCutUnscheduled",
                kitAnnouncement = "PowerCutKit", restoredAnnouncement = "PowerRestored";

    bool _restoresAtBell = false; // it began too late in the day
};
