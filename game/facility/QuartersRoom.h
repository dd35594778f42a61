// A crew member's own room, identified by the player's index: where the player appears, whose name is on the door,
// and whose badge opens it.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/session/SpawnRoom.h"

#include <optional>

class Collider;
class QuartersDoor;
class UiText;

class QuartersRoom : public Component, public SpawnRoom {
    COMPONENT(QuartersRoom, Component);

public:
    static std::vector<QuartersRoom*> All(); // on this peer, in the order of creation
    static QuartersRoom* Get(int playerIndex);
    static bool AnyDoorOpen();
    static bool IsInAnyQuarters(Vector3 position);
    // If the room's owner has left, no badge opens it from outside. For things that mustn't be lost in there, returns
    // the place in front of its door.
    static std::optional<Vector3> WayOutOfDeserted(Vector3 position);

    int PlayerIndex() const override { return _playerIndex; }
    const Transform* SpawnPoint() const override;
    QuartersDoor* Door() const { return _door.Get(); }
    bool ContainsPosition(Vector3 position) const;

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;

private:
    // Set in the scene.
    int _playerIndex = 0;
    Ref<GameObject> _spawnPoint;
    Ref<Collider> _roomBounds;
    Ref<QuartersDoor> _door;
    Ref<UiText> _nameLabel;
    std::string _emptyLabelKey = "Quarters_Unassigned";

    std::string _lastDisplayedName;
};
