#include "game/audio/FallbackAudioListener.h"

#include "engine/audio/AudioListener.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <algorithm>

COMPONENT_CLASS(FallbackAudioListener) { type.order = 10000; }

static StartUp s_makeListener(StartUp::AfterScene, "FallbackAudioListener", [] {
    GameObject& object = GameObject::Create("FallbackAudioListener");
    object.transform.SetPosition({0, -5000, 0});
    object.Persist();
    object.Add<FallbackAudioListener>();
});

void FallbackAudioListener::Awake() {
    *s_instance = this;
    _listener = &gameObject.Add<AudioListener>();
    _listener->SetEnabled(false);
}

void FallbackAudioListener::Yield() {
    if (*s_instance) (*s_instance)->_listener->SetEnabled(false);
}

void FallbackAudioListener::Resolve() {
    const std::vector<AudioListener*>& all = AudioListener::AllActive();
    bool hasOther = std::any_of(all.begin(), all.end(), [&](auto* each) { return each != _listener; });
    _listener->SetEnabled(!hasOther);
}
