// The egg's yolk. Once it is exposed, everyone is told; strikes count while the work order asks for them. Then what is
// inside gets out, and the story comes to its end.
#pragma once

#include "game/deposits/StrikeableDeposit.h"

class YolkSpecimen : public StrikeableDeposit {
    COMPONENT(YolkSpecimen, StrikeableDeposit);

public:
    bool CanBeCarried() const override { return false; }
    std::string StrikeTip() const override;

protected:
    void OnServerStart() override;
    int StrikesToBreak() const override { return _strikesToBreak; }
    void ServerOnStruck(const Strike& strike) override;
    void ServerOnBreak(Connection* striker) override;
    void ShowHit(Vector3 point, Vector3 normal) override;

private:
    bool ServerCounts(const Strike& strike);
    void SwallowPieces() const;
    static bool BreakingIsTheOrder();
    Routine ServerExposedMusicNextFrame();
    void RpcExposed();
    void RpcReleased();

    int _strikesToBreak = 8;
    std::string _exposeAnnouncement = "BreakYolk", _brokenAnnouncement = "SecureSpecimen";
    Ref<GameObject> _chickenPrefab;
    Vector3 _chickenSpawnOffset{0, 0.5f, 0};

    double _motorsCountFrom = 0; // when a power tool's next blow counts
};
