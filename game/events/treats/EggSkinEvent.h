// Dresses the egg up for a one-day holiday. The costume comes off while the crew sleeps.
#pragma once

#include "game/events/WorldEvent.h"
#include "game/session/Season.h"

class EggSkin;
class Texture;

class EggSkinEvent : public WorldEvent {
    COMPONENT(EggSkinEvent, WorldEvent);

public:
    Ref<EggSkin> skin;
    std::shared_ptr<Texture> texture;
    Holiday holiday = Holiday::None;

    bool ServerCanRun() const override;
    bool IsWorn() const; // by the egg, whichever event put it on

protected:
    void Awake() override;
    std::string BeginAnnouncementId() const override { return beginAnnouncement; }
    float LeadInSeconds() const override { return 0; }
    bool ReadsAsHazard() const override { return false; }
    bool ServerRidesAlongToday() const override { return IsHolidayToday(); }
    void OnServerDayStart() override;
    void OnServerBegin() override;
    void OnServerEnd() override;
    void OnEventStarted() override;
    void OnEventMessage(WireReader& reader) override;
    void ServerReplayLeftoversTo(Connection& client) override;

private:
    bool IsHolidayToday() const;
    void ServerUndress();

    std::string beginAnnouncement;
    bool _removalPending = false; // on the server, until nightfall
};
