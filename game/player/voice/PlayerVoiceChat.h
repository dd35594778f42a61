// A player's voice. The player's own peer records it and sends it through the server to the others, who hear it from
// the mouth of the player's body. Sleepers hear each other as in a dream.
#pragma once

#include "engine/audio/AudioMixer.h"
#include "engine/audio/voice/VoiceRecorder.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/References.h"
#include "game/audio/VoiceEffectProfile.h"
#include "game/input/PlayerInputActions.h"

class AudioEffectController;
class Player;
class VoicePlayer;

class PlayerVoiceChat : public NetworkComponent {
    COMPONENT(PlayerVoiceChat, NetworkComponent);

public:
    bool IsSpeaking() const;
    float VoiceAmplitude() const; // 0..1

    // How the voice sounds on this peer, instead of in its room, or in addition to the room's reverb. A positive
    // distance sets how far it carries.
    void SetVoiceOverride(std::shared_ptr<VoiceEffectProfile> profile, bool preserveZoneReverb = false,
                          float maxDistance = 0);
    void ClearVoiceOverride() { SetVoiceOverride(nullptr); }

protected:
    void Awake() override;
    void OnClientStart() override;
    void Update() override;

private:
    void Speak();
    bool NeedsMicrophone(float volume);
    VoiceActivation Activation();
    bool IsHushed() const;
    void CmdSpeak(uint16_t number, std::vector<uint8_t> sound);
    void RpcHear(uint16_t number, std::vector<uint8_t> sound);

    // Set in content.
    Ref<VoicePlayer> _voice; // at the mouth
    std::shared_ptr<AudioMixerGroup> _dreamVoiceGroup;

    Ref<Player> _player;
    Ref<AudioEffectController> _effects;

    // On the owner's peer.
    std::unique_ptr<VoiceRecorder> _recorder;
    std::string _device;     // the one being recorded from
    double _neededUntil = 0; // the microphone
    std::unique_ptr<PlayerInputActions> _actions;

    double _spokenUntil = 0; // on the server: when everything said so far will have been played
};
