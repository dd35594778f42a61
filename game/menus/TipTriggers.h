// Watches the local player, and gives tips when they help: for the work order on the card, for a crew that is stuck
// on it, for what the player is holding, and for things that happen for the first time.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <map>
#include <memory>
#include <optional>
#include <string>

class Collider;
struct ShopItemData;
class TerrainTypeRegistry;

class TipTriggers : public Component {
    COMPONENT(TipTriggers, Component);

public:
    float checkInterval = 0.25f;
    float firstStepsSeconds = 20;        // until the way out of the room is explained again
    float startTipAgainSeconds = 60;     // what an order asks for, while nobody has started on it
    float stuckTipFirstSeconds = 120;    // on an order, with or without progress
    float stuckTipIntervalSeconds = 300; // without progress
    int pingTipDay = 2, inventoryTipDay = 1;
    float pingTipDelaySeconds = 90;
    int inventoryTipMinute = 570;     // half past nine
    int hotSwingsBeforeWarning = 6;   // in places that the egg is sensitive about,
    float hotSwingForgetSeconds = 12; // with no pause longer than this
    float hotWarningCooldown = 60;
    float stoppedSeconds = 1.25f; // of walking against an opening that is too low or too high
    Ref<Collider> workArea;       // players elsewhere have other things in mind
    Ref<TerrainTypeRegistry> eggLayers;
    std::shared_ptr<ShopItemData> terrainScannerItem;

protected:
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    void CheckOrder();
    void NoteDone(const std::string& tip);
    bool IsAtWork() const;
    void CheckStuck(int step, int progress, const std::string& tip);
    void CheckDay();
    void CheckQuarters() const;
    static void CheckBreak();
    static void CheckHands();
    void CheckPieces() const;
    void CheckCaves();
    void CheckSac() const;
    void CheckFriends();
    static void LeadToTools(bool isFirstDay);
    void OnScan() const;
    void OnWork(Vector3 place);

    float _timer = 0;
    int _step = -1, _progress = 0;
    float _onStep = 0, _withoutProgress = 0;
    bool _saidEarly = false;
    std::string _doneLast; // with the order's tip that explains it
    float _pingDaySeconds = 0;
    int _hotSwings = 0;
    float _stopped = 0;
    std::optional<std::map<uint64_t, std::string>> _friends; // their names, once the local player exists
    double _lastHotSwing = 0;
};
