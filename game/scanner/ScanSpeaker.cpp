/*
 * Plays the scan's sound attached to this object, which is reachable as a singleton after Awake.
 */
#include "game/scanner/ScanSpeaker.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(ScanSpeaker) { FIELDS(sound); }

void ScanSpeaker::Awake() { *s_instance = this; }

void ScanSpeaker::Play() const { SoundFX::PlayAttached(sound, transform); }
