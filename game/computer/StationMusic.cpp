#include "game/computer/StationMusic.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/music/MusicSource.h"
#include "game/computer/ComputerApp.h"

COMPONENT_CLASS(StationMusic) { FIELDS(app, music); }

void StationMusic::Awake() {
    if (!app) LogError("[StationMusic] '{}' has no App", gameObject.name);
    if (!music) LogError("[StationMusic] '{}' has no Music", gameObject.name);
    if (!app || !music) SetEnabled(false);
}

void StationMusic::Update() { music->SetPlaying(app->OwnerStation() && app->IsBadgeInserted()); }

void StationMusic::OnDisable() {
    if (music) music->SetPlaying(false);
}
