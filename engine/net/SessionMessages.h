// The messages that the two sides of a session exchange by themselves.
#pragma once

#include "engine/net/Message.h"

namespace SessionMessage {
constexpr MessageId
    // From the server.
    Scene = HashMessageName("SceneMessage"),     // load this scene; "" to stay in the present one
    Spawn = HashMessageName("SpawnMessage"),     // objects with all their state
    State = HashMessageName("StateMessage"),     // changes of one object's state
    Destroy = HashMessageName("DestroyMessage"), //
    Owner = HashMessageName("OwnerMessage"),     // an object has become the client's, or is no longer
    Start = HashMessageName("StartMessage"),     // for the host's own client, in place of Spawn
    // From a client.
    Loaded = HashMessageName("LoadedMessage"), // the scene is there
    // From either.
    Call = HashMessageName("CallMessage"), Ping = HashMessageName("PingMessage"),
    Pong = HashMessageName("PongMessage"), Pose = HashMessageName("PoseMessage");
}
