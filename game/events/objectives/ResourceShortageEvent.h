// For a while, one of the resources that the crew has sold before is worth more.
#pragma once

#include "game/events/objectives/ObjectiveEvent.h"
#include "game/words/ResourceType.h"

class ResourceShortageEvent : public ObjectiveEvent {
    COMPONENT(ResourceShortageEvent, ObjectiveEvent);

public:
    ResourceShortageEvent();
    bool ServerCanRun() const override;

    bool TargetKnown() const override { return _resource.has_value(); }
    float Progress01() const override { return 0; }
    bool ShowsProgress() const override { return false; }
    std::string ProgressText() const override; // how much money it has brought in
    std::vector<FormatArgument> DescriptionExtraArgs() const override;

protected:
    void Awake() override;
    void OnDestroy() override;
    void OnServerBegin() override;
    void ServerTick() override;
    void OnServerEnd() override;
    void OnEventStarted() override;
    void OnEventMessage(WireReader& reader) override;
    void WriteState(WireWriter& writer) const override;
    void ForgetState() override;

private:
    void CountBonus(int cents);
    void Boost() const;

    float multiplier = 2;
    std::string endAnnouncement = "ShortageEnd";

    std::optional<ResourceType> _resource;
    int _bonusCents = 0;
};
