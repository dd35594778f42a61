// Sends every client the host's pictures of the egg. The client keeps a folder for each host's world, so that players
// who come back get only what is new. Pictures travel in small pieces and never take more than their share of the line.
//
//     TimelapseSync.cpp            the server's side
//     TimelapseSync_Client.cpp     the client's side, and its folders
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/save/TimelapseStore.h"

#include <deque>
#include <map>
#include <optional>
#include <set>

class TimelapseCapture;

class TimelapseSync : public NetworkComponent, public Singleton<TimelapseSync> {
    COMPONENT(TimelapseSync, NetworkComponent);

public:
    static std::string ClientCacheDir(); // where this client keeps them; "": nowhere, or it is the server
    static Event<FrameKey>& ClientFrameReceived(); // and kept
    static constexpr size_t ChunkBytes = 16384;
    static constexpr size_t MostPictures = 20000; // of a world: hundreds of days' worth

protected:
    void Awake() override;
    void Update() override;
    void OnServerStart() override;
    void OnServerStop() override;
    void OnClientStart() override;
    void OnClientStop() override { _arriving = {}; }

private:
    // Keys as they travel: three lists side by side.
    struct KeyLists {
        std::vector<int> days, hours;
        std::vector<uint32_t> uids;
        explicit KeyLists(const std::vector<FrameKey>& keys);
    };
    static std::vector<FrameKey> Keys(const std::vector<int>& days, const std::vector<int>& hours,
                                      const std::vector<uint32_t>& uids);

    void CmdHello(Connection& sender);
    void TargetManifest(Connection& client, std::string timelapseId, std::vector<int> days,
                        std::vector<int> hours, std::vector<uint32_t> uids);
    void CmdRequest(Connection& sender, std::vector<int> days, std::vector<int> hours,
                    std::vector<uint32_t> uids);
    void TargetFrameChunk(Connection& client, int day, int hour, uint32_t uid, int total, int offset,
                          Bytes data);
    void RpcDiscard(std::vector<int> days, std::vector<int> hours, std::vector<uint32_t> uids);
    void RpcRewind(int day);

    // A client, as the server sees it.
    struct Session {
        // New pictures go first, then those of the last day that it asked for.
        enum Kind { Live, LatestDay, Backlog, Kinds };

        Ref<Connection> client;
        double requestsFrom = 0; // until then it gets only what is new
        std::deque<FrameKey> waiting[Kinds];
        std::set<FrameKey> queued;

        std::shared_ptr<const Bytes> sending; // null between pictures
        FrameKey key;
        Kind kind = Live;
        size_t offset = 0;

        void Queue(FrameKey key, Kind kind);
        bool StartNext(const TimelapseCapture& capture);
        void Drop(const std::function<bool(FrameKey)>& isGone);
    };
    bool SendChunk(Session& session);

    static std::string CacheRoot();
    void TouchAndPruneCaches(const std::string& current);
    void StoreNext();
    void Drop(const std::function<bool(FrameKey)>& isGone);

    // Set in the scene. All clients share these.
    Ref<TimelapseCapture> _capture;
    int _hostBytesPerSecond = 49152;
    int _backlogBytesPerSecond = 32768; // of these, for older days
    float _joinQuietSeconds = 90;       // a joiner has enough to do

    Sync<std::string> _timelapseId{this};
    std::map<int, Session> _sessions;
    float _hostBudget = 0, _backlogBudget = 0; // bytes that can be sent now

    // The picture that this client is being sent. They come one at a time.
    struct Arriving {
        FrameKey key;
        size_t total = 0;
        Bytes bytes;
    } _arriving;
    struct Arrived {
        std::string folder;
        FrameKey key;
        Bytes jpg;
    };
    std::deque<Arrived> _arrived;
    std::optional<FrameKey> _storing; // being written; empty if it was dropped in the meantime
    bool _writing = false;
    std::string _cache; // the folder that this session uses
};
