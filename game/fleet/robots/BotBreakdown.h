// How worn a robot is. Work wears it down. At the end of its service life it breaks down, somewhere people can get past
// it, sparks, and waits for a wrench. A repair gives it another service life, of a different length. On chill days
// nothing wears.
//
//     BotBreakdown.cpp        on the server: wear, breaking, repair
//     BotBreakdown_Shows.cpp  how it looks on each peer
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Listed.h"
#include "game/fleet/robots/BotLevelCurve.h"
#include "game/player/items/ItemAttribute.h"

class BotBattery;
class BotLevel;
class IFleetBot;
class ParticleSystem;
class WaypointTarget;

class BotBreakdown : public NetworkComponent, public Listed<BotBreakdown> {
    COMPONENT(BotBreakdown, NetworkComponent);

public:
    BotBreakdown() { sendInterval = 0.5f; }

    bool IsBroken() const { return _broken; }
    bool IsPurchased() const;
    bool AtPad() const;
    float Condition01() const { return 1 - Clamp01(_wear / ServiceLife()); } // 0: worn out
    bool NeedsRepair() const;
    void GetBrokenInfoAttributes(std::vector<ItemAttribute>& attributes) const;
    ItemAttribute ConditionMeter() const;

    // On the server. Amounts are shares of its service life.
    void ServerBreak();
    bool ServerDamage(float condition01); // true if that broke it
    bool ServerRepair(float condition01); // true if nothing is left to repair

    void PlayRepairEffect(Vector3 point, bool finished, float condition01); // on this peer

protected:
    void Awake() override;
    void OnDestroy() override;
    void OnServerReload() override;
    void OnClientStart() override;
    void OnClientStop() override;
    void Update() override;

private:
    float ServiceLife() const; // in seconds of work
    float SoundBelow() const;  // below this much wear, a repair isn't worthwhile
    bool Wears() const;
    void Wear();
    void RollServiceLife();

    void RpcJolt() { Spark(); }
    void OnBrokenChanged();
    void ShowFault();
    void ShowWaypoint();
    void Spark();
    void ShowPluses(float condition01);

    float serviceSeconds = 900;           // at level 1
    Vector2 wearRateRange{0.6f, 1.5f};    // seconds of wear for each second of work
    float wearRollSeconds = 8;            // between rate changes
    float joltChance = 0.05f;             // that something in it gives way at each change,
    Vector2 joltCondition{0.02f, 0.07f};  // which costs this much condition
    Vector2 serviceLifeRange{0.6f, 1.4f}; // factors
    BotLevelCurve reliabilityScale{1, 4};
    Ref<ParticleSystem> faultEffect;               // while it is broken
    std::vector<Ref<ParticleSystem>> faultEffects; // the same; each also emits a single spark
    Vector2 sparkInterval{1.5f, 4};
    Ref<ParticleSystem> repairHitEffect, repairHitPluses, repairDoneEffect;
    Vector2Int repairHitPlusCount{1, 4}; // for a worn robot, and for a sound one
    Ref<WaypointTarget> waypoint;        // leads the crew to it

    Sync<bool> _broken{this, &BotBreakdown::OnBrokenChanged};
    Sync<float> _wear{this}; // in seconds
    Sync<float> _lifeRoll{this, 1};

    Ref<IFleetBot> _bot;
    Ref<BotBattery> _battery;
    Ref<BotLevel> _level;
    bool _hasWorked = false;
    float _wearRate = 1, _wearRollTimer = 0, _sparkTimer = 0;
};
