#include "game/player/voice/PlayerVoiceChat.h"

#include "engine/audio/voice/VoicePlayer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/audio/AudioEffectController.h"
#include "game/day/Day.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/settings/Settings.h"

COMPONENT_CLASS(PlayerVoiceChat) {
    PRIVATE_FIELDS(voice, dreamVoiceGroup);
    COMMAND(CmdSpeak, Unreliable);
    RPC(RpcHear, ExcludeOwner | Unreliable);
}

void PlayerVoiceChat::Awake() {
    _player = gameObject.Get<Player>();
    _effects = _voice->gameObject.Get<AudioEffectController>();
}

void PlayerVoiceChat::OnClientStart() { _voice->gameObject.SetActive(!IsOwner()); }

bool PlayerVoiceChat::IsSpeaking() const { return IsOwner() ? VoiceAmplitude() > 0 : _voice->IsSpeaking(); }

float PlayerVoiceChat::VoiceAmplitude() const {
    if (IsOwner()) return _recorder ? _recorder->Loudness() : 0;
    return _voice->Loudness();
}

void PlayerVoiceChat::SetVoiceOverride(std::shared_ptr<VoiceEffectProfile> profile, bool preserveZoneReverb,
                                       float maxDistance) {
    _effects->SetOverride(std::move(profile), preserveZoneReverb, maxDistance);
}

void PlayerVoiceChat::Update() {
    if (IsOwner()) return Speak();
    const Player* listener = Player::Local();
    bool areBothAsleep = _player->IsAsleep() && listener && listener->IsAsleep();
    _effects->SetDreamChannel(areBothAsleep || CinematicSequence::AnyPlaying(), _dreamVoiceGroup);
    const SettingsManager* settings = SettingsManager::Instance();
    if (settings && _player->playerController)
        _effects->SetGain(settings->PlayerVoiceVolumeOf(_player->playerController->steamId));
}

// On the owner's peer

void PlayerVoiceChat::Speak() {
    const Settings* settings = SettingsManager::Current();
    std::string device = settings ? settings->voiceInputDevice : "";
    if (!_recorder || device != _device) _recorder = std::make_unique<VoiceRecorder>(device);
    _device = device;
    float volume = settings ? Clamp01(settings->micVolume) : 1;
    if (!NeedsMicrophone(volume)) return _recorder->Rest();
    for (VoicePacket& packet : _recorder->Take(Activation(), IsHushed() ? 0 : volume))
        Send<&PlayerVoiceChat::CmdSpeak>(packet.number, std::move(packet.sound));
}

// While a microphone is open, desktops show it, and wireless headsets sound like telephones. Since those take long to
// open theirs, it stays open for a friend who comes right back, or a player who is muted for a moment.
bool PlayerVoiceChat::NeedsMicrophone(float volume) {
    constexpr double Patience = 20; // seconds
    double now = Time::Unscaled();
    if (volume > 0 && Player::All().size() > 1) _neededUntil = now + Patience;
    return now < _neededUntil;
}

// The key also works in menus.
VoiceActivation PlayerVoiceChat::Activation() {
    const Settings* settings = SettingsManager::Current();
    if (!settings || settings->pushToTalk != 1) return VoiceActivation::ByLevel;
    if (!_actions) {
        _actions = std::make_unique<PlayerInputActions>();
        _actions->Gameplay.PushToTalk.Enable();
    }
    const InputAction& talk = _actions->Gameplay.PushToTalk;
    return talk.IsHeld() && !_player->StationClaims(talk) ? VoiceActivation::Open : VoiceActivation::Off;
}

// A blow to the head silences a player; sleep doesn't, and neither does the end of the game.
bool PlayerVoiceChat::IsHushed() const {
    return _player->IsAsleep() && !Day::IsSleepPhase() && !Day::IsGameOver();
}

// On the server

// Nobody can say more than there is time for.
void PlayerVoiceChat::CmdSpeak(uint16_t number, std::vector<uint8_t> sound) {
    constexpr double MostAtOnce = 0.5;
    double now = Time::Unscaled(), until = std::max(_spokenUntil, now) + VoicePacket::Seconds;
    if (until > now + MostAtOnce || !VoicePlayer::IsSound(sound)) return;
    _spokenUntil = until;
    Send<&PlayerVoiceChat::RpcHear>(number, sound);
}

// On all other peers

void PlayerVoiceChat::RpcHear(uint16_t number, std::vector<uint8_t> sound) {
    _voice->Receive({number, std::move(sound)});
}
