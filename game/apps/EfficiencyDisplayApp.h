// Ranks the crew by what they have done in this world so far.
#pragma once

#include "game/computer/ComputerApp.h"

struct Standing {
    std::string name;
    int points = 0;
    bool operator==(const Standing&) const = default;
    RECORD(Standing);
};

class EfficiencyDisplayApp : public ComputerApp {
    COMPONENT(EfficiencyDisplayApp, ComputerApp);

protected:
    void OnClientStart() override;
    void Update() override;
    void OnLanguageChanged() override { ShowRows(); }

    // The figure to rank by, for screens that rank by something else.
    virtual int ServerPointsOf(uint64_t player) const;
    virtual std::string Figure(int points) const;

private:
    void ServerRank();
    void ShowRows();

    // Set by the template.
    Ref<GameObject> rowPrefab; // with texts named Rank, Name and Score; its copies go beside it
    int maxRows = 8;
    float refreshInterval = 0.5f;

    SyncList<Standing> standings{this, &EfficiencyDisplayApp::ShowRows}; // the best first
    std::vector<Ref<GameObject>> _rows;
    float _timer = 0;
};
