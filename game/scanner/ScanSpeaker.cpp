#include "game/scanner/ScanSpeaker.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(ScanSpeaker) { FIELDS(sound); }

static PeerLocal<Ref<ScanSpeaker>> s_instance;
ScanSpeaker* ScanSpeaker::Instance() { return s_instance->Get(); }
void ScanSpeaker::Awake() { *s_instance = this; }

void ScanSpeaker::Play() const { SoundFX::PlayAttached(sound, transform); }
