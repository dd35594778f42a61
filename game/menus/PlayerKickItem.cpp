#include "game/menus/PlayerKickItem.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/controls/Slider.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/menus/SteamAvatar.h"
#include "game/player/PlayerController.h"
#include "game/settings/Settings.h"

COMPONENT_CLASS(PlayerKickItem) {
    PRIVATE_FIELDS(avatar, name, kickButton, voiceVolume);
    OPERATION(Kick);
}

void PlayerKickItem::Awake() {
    _voiceVolume->changed.Add(this, [this](float volume) {
        SettingsManager::Instance()->SetPlayerVoiceVolume(_volumeFor, volume);
    });
}

void PlayerKickItem::Bind(PlayerController& player, bool canKick) {
    _player = player;
    _kickButton->SetActive(canKick);
    _name->text = player.DisplayName();
    _avatar->Show(player.steamId);
    if (std::exchange(_volumeFor, player.steamId) != _volumeFor)
        _voiceVolume->SetValueSilently(SettingsManager::Instance()->PlayerVoiceVolumeOf(_volumeFor));
}

void PlayerKickItem::Kick() { MyNetworkManager::Instance()->ServerKick(_player.Get()); }
