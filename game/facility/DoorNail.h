// A nail in a board, which the hammer knocks out hit by hit.
#pragma once

#include "engine/objects/Component.h"

class BoardedDoor;

class DoorNail : public Component {
    COMPONENT(DoorNail, Component);

public:
    int Index() const { return _index; } // among its door's nails; -1 until it has one
    BoardedDoor* Door() const { return _door.Get(); }
    bool CanPull() const;
    float Progress() const; // 0..1

    void Bind(BoardedDoor& door, int index);
    void SetPulled(float distance); // how far it sticks out, along its x axis

protected:
    void Awake() override;

private:
    Ref<BoardedDoor> _door;
    int _index = -1;
    Vector3 _restLocalPos;
};
