// Players talking to each other: everyone speaks into rooms and hears those they listen to.
//
// This class itself is the absent voice chat: nobody has a name in it, and nobody speaks.
#pragma once

#include "engine/objects/Event.h"

#include <memory>
#include <string>

class Transform;

enum class VoiceActivation { Off, ByLevel, Open };

struct VoiceSpeaker {
    std::string name;
    bool isConnected = false, isSpeaking = false;
    float loudness = 0;      // 0..1
    Ref<Component> playback; // the audio source that plays the voice here; none for oneself
};

class VoiceChat {
public:
    virtual ~VoiceChat() = default;

    // The peer's voice chat; the absent one until another is installed.
    static VoiceChat& Current();
    static void Install(std::unique_ptr<VoiceChat> chat);

    // Under which the others know this player; "" until there is one.
    virtual std::string OwnName() const { return ""; }
    Event<const std::string&> ownNameChanged;

    virtual void UseMicrophone(const std::string& /*device*/) {} // "": the system's
    virtual void Speak(const std::string& /*room*/, VoiceActivation, float /*volume*/) {}
    virtual void Listen(const std::string& /*room*/) {}
    virtual void Leave(const std::string& /*room*/) {}

    // Where a speaker's voice comes from. Without a place it comes from nowhere in particular.
    virtual void Place(const std::string& /*speaker*/, Transform*) {}

    // None when nobody of that name is there. Good until the end of the frame.
    virtual const VoiceSpeaker* Find(const std::string& /*speaker*/) const { return nullptr; }
};
