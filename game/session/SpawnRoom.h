// A room that belongs to one player index, with the point where that player appears.
#pragma once

class Transform;

class SpawnRoom {
public:
    virtual ~SpawnRoom() = default;
    virtual int PlayerIndex() const = 0;
    virtual const Transform* SpawnPoint() const = 0; // null if the room has no such point
};
