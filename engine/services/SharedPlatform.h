// A players' platform for programs on one machine, and for several peers in one test: each one that starts is
// a user, with a name, a picture, and achievements and scores that last. It has no gamepads, and no windows
// on top of the game: the game can show its own for invitations.
//
// Users, lobbies and boards are in a shared file that is changed under a lock. Each user also holds a lock
// for as long as their program runs, so that users of crashed programs can be cleared away. Connections are
// sockets in the same folder. Other users' changes show from the next Pump on.
#pragma once

#include "engine/data/FileLock.h"
#include "engine/services/PlatformNames.h"
#include "engine/services/SharedLinks.h"
#include "engine/services/SharedPackets.h"

class SharedFile;
struct SharedLobby;
struct SharedBoard;
struct SharedUser;

class SharedPlatform : public PlayersPlatform {
public:
    // Users of different folders never meet. Keep the path short: it becomes part of sockets' names.
    explicit SharedPlatform(std::string folder, uint32_t app = 1);
    ~SharedPlatform() override;

    // Set them before Start. Each name is one user; without one, it is the first free of "Player 1", "Player
    // 2" and so on. Users of the same circle are friends, all others are strangers.
    std::string name, circle;

    // Achievements, stats and boards that aren't named here don't exist. Where no names are given at all,
    // anything is created when it is first asked for.
    PlatformNames names;

    // Members of a lobby can invite other players, who join at once unless they want to be asked.
    void Invite(uint64_t user, uint64_t lobby);
    bool asksBeforeJoining = false;
    Event<uint64_t /*from*/, uint64_t /*lobby*/> invited;
    void AcceptInvitation(uint64_t lobby);
    void OpenInviteDialog(uint64_t lobby) override { inviteDialogOpened.Raise(lobby); }
    Event<uint64_t /*lobby*/> inviteDialogOpened;

    // As if a cable had been pulled: links fall silent, and end when they time out. New ones work.
    void CutLinks() { _links.Silence(); }

    bool Start() override;
    void Stop() override;

    uint64_t User() const override { return _user; }
    std::string UserName() const override { return NameOf(_user); }
    uint32_t App() const override { return _app; }
    int64_t ServerTime() const override;
    std::string Language() const override { return "english"; }
    std::vector<uint64_t> Friends() const override;
    Relationship RelationshipTo(uint64_t user) const override;
    std::string NameOf(uint64_t user) const override; // strangers' names only once fetched
    bool FetchUser(uint64_t user, bool nameOnly) override;
    std::optional<GamePlayed> GamePlayedBy(uint64_t user) const override;
    void SetPresence(const std::string& key, const std::string& value) override;
    std::string PresenceOf(uint64_t user, const std::string& key) const override;
    int AvatarOf(uint64_t user) override;
    std::optional<PlatformImage> Image(int number) const override;

    void CreateLobby(LobbyType type, int seats) override;
    void JoinLobby(uint64_t lobby) override;
    void LeaveLobby(uint64_t lobby) override;
    void SetLobbyType(uint64_t lobby, LobbyType type) override;
    void SetLobbyJoinable(uint64_t lobby, bool joinable) override;
    void SetLobbySeats(uint64_t lobby, int seats) override;
    int LobbySeats(uint64_t lobby) const override;
    std::vector<uint64_t> LobbyMembers(uint64_t lobby) const override;
    uint64_t LobbyOwner(uint64_t lobby) const override;
    void SetLobbyData(uint64_t lobby, const std::string& key, const std::string& value) override;
    std::string LobbyData(uint64_t lobby, const std::string& key) const override;
    bool FetchLobbyData(uint64_t lobby) override;
    Request FindLobbies(const LobbyFilter& filter, Answer<std::vector<uint64_t>> answer) override;

    bool FetchStats() override;
    std::optional<bool> Achievement(const std::string& name) const override;
    bool SetAchievement(const std::string& name) override;
    std::optional<int> IntStat(const std::string& name) const override;
    std::optional<float> FloatStat(const std::string& name) const override;
    bool SetStat(const std::string& name, int value) override;
    bool SetStat(const std::string& name, float value) override;
    bool StoreStats() override;

    Request FindBoard(const std::string& name, Answer<uint64_t> answer) override;
    Request UploadScore(uint64_t board, int score, bool keepBest, std::span<const int32_t> details,
                        Answer<UploadedScore> answer) override;
    Request ReadBoard(uint64_t board, BoardRange range, int from, int to,
                      Answer<std::vector<BoardEntry>> answer) override;
    Request ReadBoardOf(uint64_t board, std::vector<uint64_t> users,
                        Answer<std::vector<BoardEntry>> answer) override;
    int BoardSize(uint64_t board) const override;

    std::string OwnPlace() const override { return "here"; }
    int MillisecondsTo(const std::string& place) const override { return place == "here" ? 0 : -1; }
    bool Listen(const LinkOptions& options) override { return _links.Listen(options); }
    void StopListening() override { _links.StopListening(); }
    uint32_t Connect(uint64_t user, const LinkOptions& options) override {
        return _links.Connect(user, options);
    }
    PlatformResult Accept(uint32_t link) override { return _links.Accept(link); }
    void Close(uint32_t link, int reason, const std::string& text) override {
        _links.Close(link, reason, text);
    }
    PlatformResult Send(uint32_t link, std::span<const uint8_t> message, bool) override {
        return _links.Send(link, message);
    }
    std::vector<std::vector<uint8_t>> Receive(uint32_t link, int atMost) override {
        return _links.Receive(link, atMost);
    }
    void Flush(uint32_t link) override { _links.Flush(link); }

    bool SendPacket(uint64_t user, std::span<const uint8_t> bytes, PacketKind, int channel) override {
        return _packets.Send(user, bytes, channel);
    }
    std::optional<Packet> ReadPacket(int channel) override { return _packets.Read(channel); }
    bool AcceptPackets(uint64_t user) override { return _packets.Accept(user); }
    void ClosePackets(uint64_t user) override { _packets.Close(user); }

private:
    void SignIn(const std::string& as); // unless another program is playing as this user
    void Update() override;
    void HearInvitations();
    const SharedUser* FindUser(uint64_t user) const;
    void ChangeOwnLobby(uint64_t lobby, const std::function<void(SharedLobby&)>& change);
    const SharedLobby* FindLobby(uint64_t lobby) const;
    const SharedBoard* FindBoard(uint64_t board) const;
    std::vector<BoardEntry> Ranked(uint64_t board) const;

    const std::string _folder;
    const uint32_t _app;
    uint64_t _user = 0;
    std::unique_ptr<FileLock> _userLock;
    std::unique_ptr<SharedFile> _shared;
    std::unique_ptr<SharedUser> _own;          // achievements and stats, once fetched
    std::map<uint64_t, int> _seenLobbies;      // the versions last reported
    std::vector<uint64_t> _fetched, _pictured; // users whose names and pictures are available
    SharedLinks _links;
    SharedPackets _packets;
};
