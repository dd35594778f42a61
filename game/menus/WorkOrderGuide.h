// Leads the local player through the current work order with one mark after the other: to a missing tool, to where it
// is needed, and finally to the places that the order names. What to fetch first follows from what the order asks
// for. Players who have already started know the way.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <optional>
#include <string>
#include <vector>

class HeldItem;
struct WorkOrderStep;
enum class ResourceType;

class WorkOrderGuide : public Component {
    COMPONENT(WorkOrderGuide, Component);

public:
    float checkInterval = 0.5f;
    int maxMarks = 3;

protected:
    void Update() override;
    void OnDisable() override { Clear(); }

private:
    struct Errand {
        Vector3 place;
        std::string labelKey;
        Ref<GameObject> thing;   // that the mark follows, if there is one
        float arriveRadius = -1; // within which it is visible without a mark; -1: the usual one
        bool operator==(const Errand&) const = default;
    };
    std::optional<Errand> FindErrand(const WorkOrderStep& step);
    std::optional<Errand> LeadToNearest(std::vector<HeldItem*> items, float arriveRadius) const;
    template <class Tool>
    std::optional<Errand> Fetch() const;
    static std::optional<Errand> LeadTo(const char* place);
    std::optional<Errand> Dig();
    std::optional<Errand> DigOut(ResourceType kind);
    std::optional<Errand> Shred(ResourceType kind);
    static std::optional<Errand> LeadToYolk(std::string labelKey);

    void Follow(const WorkOrderStep& step);
    void Clear();
    void ClearMarks();

    float _timer = 0;
    int _step = -1, _progress = 0;
    bool _hasLed = false; // for this order
    std::optional<Errand> _errand;
    std::vector<std::string> _marks; // of the order's own places
    std::optional<Vector3> _flesh;   // where some is exposed nearby
};
