// The messages that the two sides of a session exchange on their own.
#pragma once

#include "engine/net/Message.h"

namespace SessionMessage {
// From the server.
inline const MessageId Scene = RegisterMessage("SceneMessage");     // load it; "" to stay in the current one
inline const MessageId Spawn = RegisterMessage("SpawnMessage");     // objects with their complete state
inline const MessageId Start = RegisterMessage("StartMessage");     // the same for the host's own client
inline const MessageId State = RegisterMessage("StateMessage");     // changes to one object's state
inline const MessageId Owner = RegisterMessage("OwnerMessage");     // the client owns an object, or no longer
inline const MessageId Destroy = RegisterMessage("DestroyMessage"); // an object is removed
inline const MessageId Poses = RegisterMessage("PosesMessage");     // of moving objects
// From a client.
inline const MessageId Loaded = RegisterMessage("LoadedMessage"); // the scene is loaded
// From either.
inline const MessageId Call = RegisterMessage("CallMessage");
inline const MessageId Ping = RegisterMessage("PingMessage");
inline const MessageId Pong = RegisterMessage("PongMessage");
}
