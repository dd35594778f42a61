// What a robot has learnt. Crystals teach it: a player holding one gives it to the robot. Battery, wear and speed
// depend on the level through their curves:
//
//     float seconds = chargeSeconds * BotLevel::SampleOn(_level, chargeTimeScale);
//
// Saves identify it by the terminal that sells the robot.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "game/audio/SoundFX.h"
#include "game/fleet/robots/BotLevelCurve.h"

class HeldItem;
class IFleetBot;
class ParticleSystem;

struct BotLevelSaveData {
    std::string terminalId;
    int level = 1;
    RECORD(BotLevelSaveData);
};

class BotLevel : public NetworkComponent {
    COMPONENT(BotLevel, NetworkComponent);

public:
    int Level() const { return _level; }
    int MaxLevel() const { return maxLevel; }
    bool CanRaiseLevel() const;
    Event<> LevelChanged; // on every peer
    std::string SaveId() const;

    // For robots that may have no level; those count as new.
    static int LevelOf(const BotLevel* level) { return level ? level->Level() : 1; }
    static float SampleOn(const BotLevel* level, const BotLevelCurve& curve);
    static std::string FormatName(const std::string& baseName, const BotLevel* level);
    static std::string ToRoman(int value);

    bool AcceptsLevelUpItem(const HeldItem* item) const;
    void RequestLevelUp(HeldItem& item);

    // On the server
    void ServerSetLevel(int level);
    static int ServerLevelsLeft(); // for the crew's robots to learn; if there are none yet, for those on sale

protected:
    void Awake() override;
    void OnClientStart() override { LevelChanged.Raise(); }

private:
    void CmdLevelUp(Connection& sender, Ref<HeldItem> crystal);
    void RpcPlayLevelUp(Color color);
    void OnLevelChanged() { LevelChanged.Raise(); }

    int maxLevel = 10;
    Ref<ParticleSystem> levelUpEffect;
    Sound levelUpSound;

    Sync<uint8_t> _level{this, 1, &BotLevel::OnLevelChanged};
    Ref<IFleetBot> _bot;
};
