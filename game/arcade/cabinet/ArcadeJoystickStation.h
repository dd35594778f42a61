// The stand at one side of an arcade cabinet: a stick, a button, and a badge reader that decides who pays. The player's
// own peer reacts at once; the server and the others follow.
#pragma once

#include "game/audio/SoundFX.h"
#include "game/player/InteractionStation.h"
#include "game/player/ReportPace.h"
#include "game/player/items/HoldHand.h"

class BadgeReader;

class ArcadeJoystickStation : public InteractionStation {
    COMPONENT(ArcadeJoystickStation, InteractionStation);

public:
    BadgeReader* Reader() const { return badgeReader.Get(); }
    float VerticalInput() const { return IsLocalOccupant() ? _local.vertical : _vertical.Get(); }
    float HorizontalInput() const { return IsLocalOccupant() ? _local.horizontal : _horizontal.Get(); }
    bool ButtonPressed() const { return IsLocalOccupant() ? _local.button : _button.Get(); }
    int TakeDirectionPresses(); // since the last call, on the occupant's peer: 1 up, 2 right, 4 down, 8 left
    bool TakeButtonPress();     // on the server: takes a press, if one is waiting

    bool UsesDefaultLens() const override { return true; }
    void AddPrompts(std::vector<std::string>& prompts) const override;
    void UpdateStation(Player& player, const StationInput& input, float deltaTime) override;
    void UpdateStationRemote(float deltaTime) override;
    std::optional<Pose> GetLeftHandTarget() const override;
    std::optional<Pose> GetRightHandTarget() const override;

protected:
    void Awake() override;
    bool OnCanEnter(Player& player) override;
    void OnPlayerEnter(Player& player) override;
    void OnPlayerExit(Player& player) override;
    void OnServerOccupantReleased() override;

private:
    void CmdSetInput(Connection& sender, float vertical, float horizontal, bool button);
    void SetInput(float vertical, float horizontal, bool button);
    void Show(float vertical, float horizontal, bool button, float deltaTime);

    // Set in content.
    Ref<BadgeReader> badgeReader;
    Ref<GameObject> joystickTransform, joystickHandTarget, buttonHandTarget, buttonTransform;
    HoldHand joystickHand = HoldHand::Left; // the other is on the button
    float joystickTiltAngle = 20, joystickSmooth = 12;
    float buttonPressDepth = 0.005f, buttonSmooth = 20;
    Sound buttonPressSound, buttonReleaseSound;

    Sync<float> _vertical{this}, _horizontal{this}; // -1 to 1
    Sync<bool> _button{this};

    struct {
        float vertical = 0, horizontal = 0;
        bool button = false;
        int presses = 0;
    } _local;
    ReportPace _reports;
    int _buttonPresses = 0; // the server's
    Vector2 _tilt;
    float _depth = 0;
    bool _shownButton = false;
    Vector3 _buttonRest, _buttonWay; // relative to its parent
};
