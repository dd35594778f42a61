// The facility's announcer. Server code anywhere asks it for an announcement by its id in the script (PAScript.h):
//
//     PADirector::ServerAnnounceOnce("GeodeFound");
//     if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce("ShopOpen");
//
// The server makes one announcement at a time, the most urgent first, and decides on the wording. All peers hear and
// read it.
//
//     PADirector.cpp           the server's queue
//     PADirector_Speaking.cpp  what each peer plays
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/broadcast/PAScript.h"

#include <deque>
#include <functional>
#include <limits>

class AudioSource;
class ObjectiveBanner;

class PADirector : public NetworkComponent, public Singleton<PADirector> {
    COMPONENT(PADirector, NetworkComponent);

public:
    using OnSpoken = std::function<void(bool spoken)>; // called once: when it is sent, or dropped

    Ref<AudioSource> source; // the loudspeaker
    Ref<ObjectiveBanner> banner;
    float secondsPerCharacter = 0.055f, minLineSeconds = 1.2f; // of lines without a recording
    float subtitleTypeFraction = 0.7f, minTypeSeconds = 0.35f; // how quickly the others' text is typed
    int maxQueued = 6;
    float staleAfterSeconds = 45; // for announcements without a "within"; 0: never
    float queueGapSeconds = 0.5f;

    // On the server. `argument` fills the text's {0}; it can be another text's key.
    void ServerAnnounce(const std::string& id, const std::string& argument = "", bool argumentIsKey = false,
                        OnSpoken onSpoken = {});
    static void ServerAnnounceOnce(const std::string& id); // unless this world has heard it
    void ServerClearQueue(const std::string& reason);
    void ServerStopSpeaking() { Send<&PADirector::RpcStopSpeaking>(); } // on all peers, and clears the queue
    float ServerEstimateSeconds(const std::string& id) const; // that it will take; 0 if it can't be said
    float ServerQuietSeconds() const;                         // since it last spoke; below 0 while it speaks
    int ServerPendingCount() const { return int(_queue.size()); }

    // On any peer.
    bool IsSpeaking() const { return _routine.IsRunning(); }
    bool DucksMusic() const { return IsSpeaking() && !_speaking->noMusicDuck; }
    bool IsOnBanner() const;
    void StopSpeaking();
    static bool IsMuted(); // on this machine, from the console
    static void DebugMute(std::string_view argument);
    static void LogHistory(std::string_view = ""); // what was said, and what waits for what

protected:
    void Awake() override;
    void OnServerReload() override { ServerClearQueue("another world was loaded"); } // the sentence can end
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
    bool _jumpQueue = false;                  // the next one doesn't wait until the current one ends
    OrderedMap<std::string, int> _lastOption; // by announcement and occurrence

    float _underSpeech = 0; // decibels, for everything heard under its speech
    RoutineHandle _routine;
    const PAAnnouncementDef* _speaking = nullptr;
    std::vector<std::string> _notedAudioOnly; // keys without a text that were already reported
};
