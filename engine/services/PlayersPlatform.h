// The platform on which players know each other: friends, lobbies, achievements, boards of scores, and
// connections that need no address.
//
// This class itself is the absent platform: it never starts, and every call answers "not available".
// Subclasses override what they offer. SharedPlatform is one for programs on the same machine.
//
// Answers and events come only inside Pump, which the game calls once a frame. A canceled request never
// answers.
#pragma once

#include "engine/objects/Event.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

// The numbers are the platform's own, as they appear in the log.
enum class PlatformResult { Ok = 1, Failed = 2, NoConnection = 3, InvalidParameter = 8, LimitExceeded = 25 };
enum class LobbyType { Private, FriendsOnly, Public };
enum class LobbyEntry { Success = 1, DoesntExist, NotAllowed, Full, Error };
enum class Relationship { None, Blocked, Asked, Friend, Asking, Ignored, IgnoredFriend };
enum class LinkState { None, Connecting, FindingRoute, Connected, ClosedByPeer, Broken };

struct LobbyFilter {
    std::vector<std::pair<std::string, std::string>> data; // all must match
    int freeSeats = 0;
    int atMost = 50;
};

struct GamePlayed {
    uint32_t app = 0;
    uint64_t lobby = 0;
};

struct PlatformImage { // the top row first
    int width = 0, height = 0;
    std::vector<uint8_t> rgba;
};

enum class BoardRange { Global, AroundUser, Friends };
struct BoardEntry {
    uint64_t user = 0;
    int rank = 0, score = 0;
    std::vector<int32_t> details;
};
struct UploadedScore {
    bool changed = false;
    int rank = 0;
};

struct LinkOptions {
    int sendBufferBytes = 512 * 1024;
    int connectedTimeout = 10'000, initialTimeout = 10'000; // milliseconds
};
struct LinkChange {
    uint32_t link = 0;
    uint64_t user = 0; // at the other end
    LinkState state = LinkState::None;
    int endReason = 0;
    std::string endText;
};

class PlayersPlatform {
public:
    virtual ~PlayersPlatform() = default;

    // The peer's platform; the absent one until another is installed.
    static PlayersPlatform& Current();
    static void Install(std::unique_ptr<PlayersPlatform> platform);

    virtual bool Start() { return false; }
    virtual void Stop() {}
    void Pump();

    // Requests. An answer without a value means that something failed on the way; request 0 isn't one.
    using Request = uint32_t;
    template <class T>
    using Answer = std::function<void(const std::optional<T>&)>;
    void Cancel(Request request);

    // Users. Ids are never 0.
    virtual uint64_t User() const { return 0; }
    virtual std::string UserName() const { return ""; }
    virtual uint32_t App() const { return 0; }
    virtual int64_t ServerTime() const { return 0; } // seconds since 1970
    virtual std::string Language() const { return ""; }
    virtual std::vector<uint64_t> Friends() const { return {}; }
    virtual Relationship RelationshipTo(uint64_t) const { return Relationship::None; }
    virtual std::string NameOf(uint64_t) const { return ""; }
    virtual std::optional<GamePlayed> GamePlayedBy(uint64_t) const { return {}; }
    virtual bool FetchUser(uint64_t, bool /*nameOnly*/) { return false; } // whether userChanged will follow
    Event<uint64_t, bool /*name*/> userChanged;

    virtual void SetPresence(const std::string& /*key*/, const std::string& /*value*/) {}
    virtual std::string PresenceOf(uint64_t, const std::string& /*key*/) const { return ""; }
    virtual void FetchPresence(uint64_t) {}

    // An image's number: 0 is none, -1 still loading, and then avatarLoaded follows.
    virtual int AvatarOf(uint64_t) { return 0; }
    virtual std::optional<PlatformImage> Image(int) const { return {}; }
    Event<uint64_t, int /*image*/> avatarLoaded;

    // The platform's own windows on top of the game.
    virtual bool HasOverlay() const { return false; }
    virtual void OpenInviteDialog(uint64_t /*lobby*/) {}
    virtual void OpenWebPage(const std::string& /*url*/) {}

    // What the platform knows about connected gamepads, as numbers from its own list of models.
    virtual bool StartGamepads() { return false; }
    virtual std::vector<int> GamepadTypes() { return {}; }

    // Lobbies. Whoever creates one also enters it.
    virtual void CreateLobby(LobbyType type, int seats);
    virtual void JoinLobby(uint64_t lobby);
    virtual void LeaveLobby(uint64_t /*lobby*/) {}
    Event<PlatformResult, uint64_t> lobbyCreated;
    Event<uint64_t, LobbyEntry> lobbyEntered;
    Event<uint64_t> lobbyJoinRequested; // the player accepted an invitation outside the game

    virtual void SetLobbyType(uint64_t, LobbyType) {}
    virtual void SetLobbyJoinable(uint64_t, bool) {}
    virtual void SetLobbySeats(uint64_t, int) {}
    virtual int LobbySeats(uint64_t) const { return 0; }
    virtual std::vector<uint64_t> LobbyMembers(uint64_t) const { return {}; }
    virtual uint64_t LobbyOwner(uint64_t) const { return 0; }
    virtual void SetLobbyData(uint64_t, const std::string& /*key*/, const std::string& /*value*/) {}
    virtual std::string LobbyData(uint64_t, const std::string& /*key*/) const { return ""; }
    virtual bool FetchLobbyData(uint64_t) { return false; } // returns whether lobbyDataChanged will follow
    Event<uint64_t, uint64_t /*member, or the lobby itself*/, bool /*success*/> lobbyDataChanged;
    virtual Request FindLobbies(const LobbyFilter& filter, Answer<std::vector<uint64_t>> answer);

    // Achievements and numbers about the player: readable once fetched, saved once stored.
    virtual bool FetchStats() { return false; }
    virtual std::optional<bool> Achievement(const std::string&) const { return {}; }
    virtual bool SetAchievement(const std::string&) { return false; }
    virtual std::optional<int> IntStat(const std::string&) const { return {}; }
    virtual std::optional<float> FloatStat(const std::string&) const { return {}; }
    virtual bool SetStat(const std::string&, int) { return false; }
    virtual bool SetStat(const std::string&, float) { return false; }
    virtual bool StoreStats() { return false; }
    Event<PlatformResult> statsFetched, statsStored;

    // Boards of scores. A board's number is 0 if there is none by that name.
    virtual Request FindBoard(const std::string& name, Answer<uint64_t> answer);
    virtual Request UploadScore(uint64_t board, int score, bool keepBest, std::span<const int32_t> details,
                                Answer<UploadedScore> answer);
    virtual Request ReadBoard(uint64_t board, BoardRange range, int from, int to,
                              Answer<std::vector<BoardEntry>> answer);
    virtual Request ReadBoardOf(uint64_t board, std::vector<uint64_t> users,
                                Answer<std::vector<BoardEntry>> answer);
    virtual int BoardSize(uint64_t) const { return 0; }

    // Connections to other users. A listener is told about a new one as Connecting, and accepts or closes it.
    virtual void WarmUpRoutes() {}
    virtual std::string OwnPlace() const { return ""; } // lets others estimate the way here
    virtual int MillisecondsTo(const std::string& /*place*/) const { return -1; }
    virtual bool Listen(const LinkOptions&) { return false; }
    virtual void StopListening() {}
    virtual uint32_t Connect(uint64_t /*user*/, const LinkOptions&) { return 0; }
    virtual PlatformResult Accept(uint32_t /*link*/) { return PlatformResult::NoConnection; }
    virtual void Close(uint32_t /*link*/, int /*reason*/, const std::string& /*text*/) {}
    virtual PlatformResult Send(uint32_t /*link*/, std::span<const uint8_t>, bool /*reliable*/) {
        return PlatformResult::NoConnection;
    }
    virtual std::vector<std::vector<uint8_t>> Receive(uint32_t /*link*/, int /*atMost*/) { return {}; }
    virtual void Flush(uint32_t /*link*/) {}
    Event<const LinkChange&> linkChanged;

    // The older way: packets on channels, sent to users who have accepted each other.
    enum class PacketKind { Unreliable, UnreliableNoDelay, Reliable, ReliableWithBuffering };
    struct Packet {
        uint64_t from = 0;
        std::vector<uint8_t> bytes;
    };
    virtual void AllowPacketRelay(bool) {}
    virtual bool SendPacket(uint64_t /*user*/, std::span<const uint8_t>, PacketKind, int /*channel*/) {
        return false;
    }
    virtual std::optional<Packet> ReadPacket(int /*channel*/) { return {}; }
    virtual bool AcceptPackets(uint64_t /*user*/) { return false; }
    virtual void ClosePackets(uint64_t /*user*/) {}
    Event<uint64_t> packetsRequested;
    Event<uint64_t, int /*error*/> packetsFailed;

protected:
    // Runs in the next Pump, unless the request is canceled before.
    Request AnswerLater(std::function<void()> answer);
    virtual void Update() {} // called first in Pump

private:
    std::vector<std::pair<Request, std::function<void()>>> _answers;
    Request _lastRequest = 0;
};
