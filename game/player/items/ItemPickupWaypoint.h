// Leads the player to things that should be picked up, until they have been.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>
#include <vector>

class HeldItem;
class WaypointTarget;

class ItemPickupWaypoint : public Component {
    COMPONENT(ItemPickupWaypoint, Component);

public:
    enum class ClearWhen : int32_t { AnyItemTaken, AllItemsTaken };
    enum class CountsFor : int32_t { LocalPlayer, AnyPlayer };

    Ref<WaypointTarget> target;
    std::vector<Ref<HeldItem>> items;
    ClearWhen clearWhen = ClearWhen::AnyItemTaken;
    CountsFor countsFor = CountsFor::LocalPlayer;
    float checkInterval = 0.25f;
    std::string tipKey;

    void Raise();
    void Cancel();
    static std::string MarkOfLost(const HeldItem& item); // which leads its player back to it
    bool IsAnswered() const { return _finished; }
    bool IsLeading() const { return _raised && !_finished; }

protected:
    void OnEnable() override;
    void OnDisable() override { Drop(); }
    void Update() override;

private:
    bool CheckTaken();
    void Answer();
    void Drop();

    std::vector<bool> _taken;
    bool _raised = false, _finished = false;
    float _timer = 0;
    std::string _key;
};
ENUM(ItemPickupWaypoint::ClearWhen);
ENUM(ItemPickupWaypoint::CountsFor);
