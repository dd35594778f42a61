// Gives tests access to what is private to the engine: an explicit instantiation can name private members, so
// no header needs to know about tests. `(component.*Open(Fields()))` are a component's fields.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/SyncCollection.h"

namespace { // one for each file that includes this
template <class Name, auto Member>
struct Opened {
    friend auto Open(Name) { return Member; }
};
struct Fields {
    friend auto Open(Fields);
};
struct Collections {
    friend auto Open(Collections);
};
struct WriteField {
    friend auto Open(WriteField);
};
struct WriteContents {
    friend auto Open(WriteContents);
};
template struct Opened<Fields, &NetworkComponent::_fields>;
template struct Opened<Collections, &NetworkComponent::_collections>;
template struct Opened<WriteField, &NetworkIdentity::WriteField>;
template struct Opened<WriteContents, &SyncCollection::WriteContents>;
}
