// Somebody who works in the facility, day after day: gets up, does what the day asks, and goes to bed. A worker
// lives on a member's own peer, sees what its player sees there, and does everything with keys, buttons and the
// mouse. What it decides follows from its seed.
//
//     Worker& ann = Worker::Begin(crew[1], seed);
//     crew.Run(60);
//     ann.Doing(); // "digs"
//
//     Worker.cpp         the day: morning, work, evening
//     Worker_Body.cpp    looking, walking, using what is there
//     Worker_Egg.cpp     breaking, peeling, digging, selling
//     Worker_Errands.cpp  desks, scaffolds and pipes
//
// Who finds no way to do something gives that up, says so in the peer's log, and does something else. Only bodies
// that are stuck are errors.
#pragma once

#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"

class Worker : public Component {
    COMPONENT(Worker, Component);

public:
    static Worker& Begin(PlayingMember& member, uint32_t seed);

    const std::string& Doing() const { return _doing; }
    bool mayGetUp = true; // else it goes on reading the night's results

protected:
    void Awake() override;

private:
    // The day
    Routine Live();
    Routine LeaveRoom();
    Routine StartShift();
    Routine Work();
    Routine GoToBed();
    Routine ReadResults();

    // What there is to do
    Routine Stroll();
    Routine BreakShell();
    Routine PeelShell();
    Routine Dig();
    Routine FillBucket();
    Routine SellBucket();
    Routine UseDesk();
    Routine BuildScaffold();
    Routine PatchPipe();

    // The body
    bool IsFit() const; // awake, on its feet, and free to go
    Vector3 Feet() const;
    Vector3 Eyes() const;
    bool CanReach(Vector3 place) const;
    Routine LookAt(Vector3 place);
    Routine WalkTo(Vector3 place, float near = 0.3f);
    using Meant = std::function<bool(const PlayerItemHolder::Target&)>;
    Routine Press(Vector3 place, Meant isMeant, bool& done);
    Routine Use(Ref<Component> thing, bool& done);
    Routine Tap(Key key);
    Routine Click(std::string button);
    using Choice = std::function<bool(HeldItem&)>;
    Routine Take(Choice choice, bool& has); // such an item into the hands, wherever it is
    bool FindSpot(bool ofShell, Vector3& target);
    Routine WalkToEgg(Vector3 target, bool& isNear);
    Routine Strike(Vector3 target, std::string button, float seconds);
    float TurnTo(Vector3 place); // a frame's movement of the mouse; gives the angle that was left
    void LetGo();                // of all keys and buttons
    void Note(std::string doing) { _doing = std::move(doing); }

    Random _random{1};
    std::string _doing = "sleeps";
    float _side = 0; // of the egg, where it works
    InputDevice *_keyboard = nullptr, *_mouse = nullptr;
};
