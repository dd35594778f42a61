// The egg's yolk. Once it lies open, all hear of it; strikes count while the work order asks for them.
#pragma once

#include "game/deposits/StrikeableDeposit.h"

class YolkSpecimen : public StrikeableDeposit {
    COMPONENT(YolkSpecimen, StrikeableDeposit);

public:
    bool CanBeCarried() const override { return false; }

protected:
    void OnServerStart() override;
    int StrikesToBreak() const override { return _strikesToBreak; }
    void ServerOnStruck(const Strike& strike) override;
    void ServerOnBreak(Connection*) override {}

private:
    static bool BreakingIsTheOrder();
    Routine ServerExposedMusicNextFrame();
    void RpcExposed();

    int _strikesToBreak = 8;
    std::string _exposeAnnouncement = "BreakYolk";
};
