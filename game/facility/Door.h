// A door that the game opens and closes: the day, terminals, keypads, buttons, and work orders, which know it by
// its id. The server decides; every peer sees it move.
//
//     if (!door->ServerClose()) RetryLater(); // someone stood in the way
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"

#include <string>

class Door : public NetworkComponent {
    COMPONENT(Door, NetworkComponent);

public:
    const std::string& DoorId() const { return _doorId; } // for work orders; may be empty
    virtual bool IsOpen() const = 0;
    Event<> OnOpened, OnClosed; // on every peer, as it begins to move

    // On the server.
    virtual void ServerOpen() = 0;
    virtual bool ServerClose() = 0;       // false when it was closed, or refuses
    void ServerToggle(bool explicitOpen); // `explicitOpen` only ever opens

protected:
    void OnServerStart() override;

private:
    void ServerFollowWorkOrders();
    Routine FollowLater();

    std::string _doorId;
    RoutineHandle _follow;
};
