// One peer's movers and characters, which take their steps before the bodies.
#pragma once

#include <vector>

class CharacterMotor;
class Mover;

class Characters {
public:
    static Characters& Current();
    std::vector<Mover*> movers;
    std::vector<CharacterMotor*> motors;

    void Step();
    void Draw();
};
