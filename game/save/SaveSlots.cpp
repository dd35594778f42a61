#include "game/save/SaveSlots.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "game/session/WorldSeed.h"

static PeerLocal<SaveSlots> s_slots;

SaveSlots& SaveSlots::Current() { return *s_slots; }

bool SaveSlots::PrepareSlot(int) {
    NOT_BUILT("save files; every game is a new one");
    return true;
}

void SaveSlots::ResolveWorldSeed(int, bool) { WorldSeed::Set(WorldSeed::Roll(), false); }

void SaveSlots::LoadWorld() { NOT_BUILT("save files"); }
