#include "game/audio/AudioListenerUtil.h"

#include "engine/audio/AudioListener.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

static PeerLocal<Ref<AudioListener>> s_cached;

AudioListener* AudioListenerUtil::Active() {
    Ref<AudioListener>& cached = *s_cached;
    if (cached && cached->IsActive()) return cached.Get();
    cached = nullptr;
    for (AudioListener* listener : GameObject::FindAll<AudioListener>())
        if (listener->IsActive()) {
            cached = listener;
            break;
        }
    return cached.Get();
}
