// A door that the game opens and closes: the day, terminals, keypads, buttons, and work orders, which refer to it by
// its id. The server decides; every peer sees it move.
//
//     if (!door->ServerClose()) RetryLater(); // somebody was in the way
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"

#include <string>

class Door : public NetworkComponent {
    COMPONENT(Door, NetworkComponent);

public:
    const std::string& DoorId() const { return _doorId; } // for work orders; can be empty
    virtual bool IsOpen() const = 0;
    Event<> OnOpened, OnClosed; // on every peer, when it starts moving

    // On the server.
    virtual void ServerOpen() = 0;
    virtual bool ServerClose() = 0;       // false if it was already closed, or refuses
    void ServerToggle(bool explicitOpen); // `explicitOpen` never closes it

protected:
    void OnServerStart() override;

private:
    void ServerFollowWorkOrders();
    Routine FollowLater();

    std::string _doorId;
    RoutineHandle _follow;
};
