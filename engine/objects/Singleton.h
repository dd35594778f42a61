// For components that a peer has only one of, such as its directors and managers. Their Awake says which one it is,
// with `*s_instance = this`, and what becomes of a second.
//
//     class KillBox : public Component, public Singleton<KillBox> {
//     if (KillBox* box = KillBox::Instance())
#pragma once

#include "engine/objects/Peer.h"
#include "engine/objects/References.h"

template <class T>
class Singleton {
public:
    static T* Instance() { return s_instance->Get(); } // null in scenes without one

protected:
    static inline PeerLocal<Ref<T>> s_instance;
};
