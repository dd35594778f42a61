/*
 * Calls each binding's operation on the first component of its target whose class lists that name,
 * and passes over bindings whose target is missing or has no such component.
 */
#include "engine/objects/SceneEvent.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

DESCRIBE_RECORD(BoundOperation, target, operation)

void SceneEvent::Raise() const {
    for (const BoundOperation& bound : bindings) {
        if (!bound.target) continue;
        for (Component* component : bound.target->Components()) {
            auto& operations = component->GetClass().operations;
            auto found = operations.find(bound.operation);
            if (found == operations.end()) continue;
            Peer::Current().Run(bound.operation.c_str(), component, [&] { found->second(*component); });
            break;
        }
    }
}
