// The facility's announcer. Server code anywhere asks it to say what stands in the script under an id
// (PAScript.h):
//
//     PADirector::ServerAnnounceOnce("GeodeFound");
//     if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce("ShopOpen");
//
// The server says one thing after the other, first what can wait least, and decides which words are used. All peers
// hear and read them.
//
//     PADirector.cpp           the server's queue
//     PADirector_Speaking.cpp  what each peer plays
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/broadcast/PAScript.h"

#include <deque>
#include <functional>
#include <limits>

class AudioSource;
class ObjectiveBanner;

class PADirector : public NetworkComponent {
    COMPONENT(PADirector, NetworkComponent);

public:
    using OnSpoken = std::function<void(bool spoken)>; // once: when it is sent, or will never be

    static PADirector* Instance(); // none in scenes without one

    Ref<AudioSource> source; // the loudspeaker
    Ref<ObjectiveBanner> banner;
    float secondsPerCharacter = 0.055f, minLineSeconds = 1.2f; // of lines without a recording
    float subtitleTypeFraction = 0.7f, minTypeSeconds = 0.35f; // how quickly the others' texts come
    int maxQueued = 6;
    float staleAfterSeconds = 45; // for what the script doesn't say "within" what time; 0: never
    float queueGapSeconds = 0.5f;

    // On the server. `argument` fills the text's {0}; it may be the key of a text itself.
    void ServerAnnounce(const std::string& id, const std::string& argument = "", bool argumentIsKey = false,
                        OnSpoken onSpoken = {});
    static void ServerAnnounceOnce(const std::string& id); // unless this world has heard it
    void ServerClearQueue(const std::string& reason);
    void ServerStopSpeaking() { Send<&PADirector::RpcStopSpeaking>(); } // on all peers, and clears the queue
    float ServerEstimateSeconds(const std::string& id) const; // that it will take; 0 when it can't be said
    float ServerQuietSeconds() const;                         // since it last spoke; below 0 while it speaks
    int ServerPendingCount() const { return int(_queue.size()); }

    // On any peer.
    bool IsSpeaking() const { return _routine.IsRunning(); }
    bool DucksMusic() const { return IsSpeaking() && !_speaking->noMusicDuck; }
    bool IsOnBanner() const;
    void StopSpeaking();
    static bool IsMuted(); // on this machine, by the console
    static void DebugMute(std::string_view argument);
    static void LogHistory(std::string_view = ""); // what was said, and what waits for what

protected:
    void Awake() override;
    void OnServerReload() override { ServerClearQueue("another world was loaded"); } // the sentence may end
    void Update() override;
    void OnDestroy() override;

private:
    struct Pending {
        std::string id, argument;
        bool argumentIsKey = false;
        double queuedAt = 0, staleAt = 0;
        OnSpoken onSpoken;

        void Answer(bool spoken) const {
            if (onSpoken) onSpoken(spoken);
        }
    };
    struct Wording {
        int occurrence = -1, option = -1;
        bool advances = false;
    };

    void MakeRoomForSpeech();
    void ServerPumpQueue();
    bool ServerSpeak(const Pending& pending);
    Wording Draw(const PAAnnouncementDef& announcement);
    int PickOption(const PAAnnouncementDef& announcement, int occurrence);
    float EstimateSeconds(const PAAnnouncementDef& announcement, Wording wording, const Pending& pending,
                          bool withChime, bool withTrailingHold) const;
    float HoldSecondsFor(const PALine& line, const std::string& argument, bool argumentIsKey) const;

    void RpcAnnounce(std::string id, int occurrence, int option, std::string argument, bool argumentIsKey,
                     bool withChime);
    void RpcStopSpeaking() { StopSpeaking(); }
    void AbortDelivery();
    Routine Deliver(const PAAnnouncementDef* announcement, const std::vector<PALine>* lines,
                    std::string argument, bool argumentIsKey, bool withChime);
    Routine PlayChime(const PAAnnouncementDef* announcement);
    Routine SpeakLine(const PALine* line, bool isLast, std::string argument, bool argumentIsKey);
    Routine Prepare(std::shared_ptr<AudioClip> clip);
    Routine PlayClip(std::shared_ptr<AudioClip> clip, float seconds);
    void ShowWhatFollows(const PAAnnouncementDef& announcement) const;
    static void LeadToNearest(const PAAnnouncementDef& announcement);

    std::deque<Pending> _queue;
    double _busyUntil = -std::numeric_limits<double>::infinity();
    bool _jumpQueue = false;                  // the next one doesn't wait for the present one's end
    OrderedMap<std::string, int> _lastOption; // by announcement and occurrence

    float _underSpeech = 0; // decibels, of all that is heard beneath what it says
    RoutineHandle _routine;
    const PAAnnouncementDef* _speaking = nullptr;
    std::vector<std::string> _notedAudioOnly; // keys without a text that were told of
};
