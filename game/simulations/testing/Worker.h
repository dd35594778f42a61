// Somebody who works in the facility, day after day: gets up, does what the day asks for, and goes to bed. A worker
// lives on a member's own peer, sees what its player sees there, and does everything with keyboard and mouse. Its
// decisions depend on its seed.
//
//     Worker& ann = Worker::Begin(crew[1], seed);
//     crew.Run(60);
//     ann.Doing(); // "digs"
//
//     Worker.cpp         the day: morning, work, evening
//     Worker_Body.cpp    looking, walking, using and taking what is there
//     Worker_Steps.cpp   where the navigation map ends
//     Worker_Senses.cpp  what it remembers of scans and of chattering grubs
//     Worker_Desk.cpp    computers
//     Chore.h, chores    what there is to do
//
// Workers who find no way to do something give up and do something else. Only stuck bodies are errors.
#pragma once

#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/objects/Component.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Routine.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"

#include <set>

class ComputerStation;
class RectTransform;

class Worker : public Component {
    COMPONENT(Worker, Component);

public:
    template <class Kind = Worker>
    static Kind& Begin(PlayingMember& member, uint32_t seed) {
        return member.Do([&]() -> Kind& {
            Kind& worker = GameObject::Create("worker").Add<Kind>();
            worker.random = Random(seed);
            worker.StartRoutine(worker.Live());
            return worker;
        });
    }

    const std::string& Doing() const { return _doing; }
    bool mayGetUp = true; // otherwise it continues reading the night's results

    // What chores are made of. Steps that can fail report that in their last argument.
    Random random{1};
    float eggSide = 0; // degrees: where it works around the egg
    struct Chatter {
        Vector3 place;
        double time;
    };
    std::vector<Chatter> grubs;        // the ones it remembers hearing
    std::set<int> finds;               // deposits that a scan has shown it
    std::vector<Vector3> vainAttempts; // to reach grubs and finds
    void Note(std::string doing) { _doing = std::move(doing); }

    bool IsFit() const; // awake, on its feet, and free to go
    Vector3 Feet() const;
    Vector3 Eyes() const;
    PlayerItemHolder& Hands() const;
    bool CanReach(Vector3 place) const;
    static bool IsInSight(Vector3 eyes, Vector3 place); // from there

    float TurnTo(Vector3 place); // one frame's mouse movement; returns the angle that was left
    Routine LookAt(Vector3 place);
    Routine WalkTo(Vector3 place, float near = 0.3f);
    Routine Tap(Key key);
    Routine HoldFor(Key key, double seconds);
    void Hold(Key key, bool down = true);
    void HoldButton(const std::string& button, bool down = true); // of the mouse
    Routine Click(std::string button = "leftButton");
    Routine Strike(Vector3 place, std::string button, float seconds); // holds the button while looking there
    Routine Scroll(float notches);
    Routine Use(Ref<Component> thing, bool& done);
    Routine StepTo(Vector3 place, bool& isThere); // straight ahead, beyond the navigation map
    Routine ComeDown();                           // from a scaffold, over its edge
    Routine TakeBadge();                          // out of whatever reader it is in
    using Choice = std::function<bool(HeldItem&)>;
    Routine Take(Choice choice, bool& has); // gets such an item into its hands, wherever it is
    Routine Keep(Choice choice);            // drops everything else
    Routine FreeHands();
    template <class Item>
    Routine Take(bool& has) {
        return Take([](HeldItem& item) { return dynamic_cast<Item*>(&item); }, has);
    }

    // At a desk
    Routine SitDown(Ref<ComputerStation> desk, bool& sits); // with the badge in its reader, if it has one
    Routine StandUp();
    ComputerStation* Computer() const;                     // the one it is sitting at
    RectTransform* Find(const std::string& element) const; // if it is visible, and for a control, usable
    Routine ClickOn(Ref<RectTransform> element, Vector2 place = {0.5f, 0.5f});
    Routine ClickOn(std::string element); // does nothing if there isn't one

protected:
    void Awake() override;
    void Update() override;

    void RememberFinds();

    // The day
    Routine Live();
    Routine LeaveRoom();
    Routine StartShift();
    virtual Routine Work();
    Routine Do(std::string chore);
    Routine GoToBed();
    Routine ReadResults();

    // The body
    using Meant = std::function<bool(const AimTarget&)>;
    Routine Press(Vector3 place, Meant isMeant, bool& done);
    void GiveUpWay(Vector3 place);
    Routine StepAside(int tries);
    Routine OpenDoorTo(Vector3 place, bool& isOpen);
    void LetGo(); // releases all keys and buttons

    std::string _doing = "sleeps";
    Vector3 _jam; // where it last got stuck
    int _jams = 0;
    std::vector<Vector3> _footholds; // how it got beyond the navigation map
    bool _comesDown = false;
    double _listensAgain = 0;
    std::vector<Ref<HeldItem>> _outOfReach; // the ones it has failed to take
    InputDevice *_keyboard = nullptr, *_mouse = nullptr;
};
