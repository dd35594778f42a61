/*
 * Lets programs on one machine play together as users of one platform, with a shared file for
 * users and lobbies and sockets for connections. Start signs in, which sets _user; while that is
 * 0, Update does nothing and creating, joining or finding lobbies is left to the base class.
 * Changes to the file are made inside _shared->Change, and questions are answered from
 * _shared->state, which Update reads again before it raises events. Results of requests go through
 * AnswerLater, not straight from the call that asks.
 */
#include "engine/services/SharedPlatform.h"

#include "engine/base/Log.h"
#include "engine/services/SharedState.h"
#include "engine/services/UserPicture.h"

#include <ctime>
#include <filesystem>

// _folder is declared first and so is set first: the others use it, not the argument, which has
// been moved from.
SharedPlatform::SharedPlatform(std::string folder, uint32_t app)
    : _folder(std::move(folder)), _app(app), _shared(std::make_unique<SharedFile>(_folder)), _links(_folder),
      _packets(_folder) {}

// Has to be here, where SharedFile and SharedUser are complete types; the header only declares
// them, and unique_ptr can't delete them there.
SharedPlatform::~SharedPlatform() { Stop(); }

bool SharedPlatform::Start() {
    if (_user != 0) return true;
    // Behind the folder come "/packets-" and the user's number. Of the 107 characters that fit, 80
    // for the folder leave 18 digits.
    constexpr size_t longestPath = 80; // sockets can't have longer ones
    if (_folder.size() > longestPath) {
        LogWarning("[SharedPlatform] the path {} is too long", _folder);
        return false;
    }
    std::error_code ignored;
    std::filesystem::create_directories(_folder, ignored);
    std::filesystem::permissions(_folder, std::filesystem::perms::owner_all,
                                 ignored); // nobody else's business
    constexpr int mostNameless = 64;
    if (!name.empty()) SignIn(name);
    // _user stays 0 when a name is taken, so the next number is tried: the third program gets
    // "Player 3" while the first two run.
    for (int i = 1; name.empty() && _user == 0 && i <= mostNameless; ++i) SignIn(fmt::format("Player {}", i));
    if (_user == 0)
        LogWarning("[SharedPlatform] {} is already playing, or {} cannot be written",
                   name.empty() ? "everybody" : name, _folder);
    return _user != 0;
}

void SharedPlatform::SignIn(const std::string& as) {
    _shared->Change([&](SharedState& state) {
        auto hasName = [&](const SharedUser& each) { return each.name == as; };
        auto known = std::find_if(state.users.begin(), state.users.end(), hasName);
        uint64_t id = known != state.users.end() ? known->id : state.lastUser + 1;
        // The lock comes before any change, so a refused sign-in leaves the state as it was. A new
        // name locks lastUser + 1, the same number it gets below: 8 when lastUser is 7.
        _userLock = _shared->LockUser(id);
        if (!_userLock) return;
        if (known == state.users.end()) {
            state.users.push_back({.id = ++state.lastUser, .name = as});
            known = state.users.end() - 1;
        }
        SignOut(state, id); // left by a crashed program
        known->app = _app;
        known->circle = circle;
        _shared->self = *known;
        _user = id;
    });
    if (_user == 0) return;
    _links.user = _user;
    _packets.Start(_user);
}

void SharedPlatform::Stop() {
    if (_user == 0) return;
    _links.CloseAll();
    _packets.Stop();
    // While the lock is still held: otherwise another program could sign in as this user first and
    // then be signed out by this one.
    _shared->Change([&](SharedState& state) { SignOut(state, _user); });
    _userLock = nullptr;
    _user = 0, _shared->self = {};
    _own = nullptr;
}

void SharedPlatform::Update() {
    if (_user == 0) return;
    _shared->Read();
    HearInvitations();

    // Collected first and raised afterwards, because a handler may change lobbies, which would
    // upset the loop over them.
    std::vector<uint64_t> changed;
    for (const SharedLobby& lobby : _shared->state.lobbies) {
        if (!Contains(lobby.members, _user)) continue;
        // A lobby not seen before counts as version 0. Several changes since the last Update raise
        // one event.
        int seen = std::exchange(_seenLobbies[lobby.id], lobby.version);
        if (seen != lobby.version) changed.push_back(lobby.id);
    }
    for (uint64_t lobby : changed) lobbyDataChanged.Raise(lobby, lobby, true);

    for (const LinkChange& change : _links.Update()) linkChanged.Raise(change);
    SharedPackets::News news = _packets.Update();
    for (uint64_t user : news.requests) packetsRequested.Raise(user);
    constexpr int noResponse = 4;
    for (uint64_t user : news.failures) packetsFailed.Raise(user, noResponse);
}

// Users

int64_t SharedPlatform::ServerTime() const { return std::time(nullptr); }

const SharedUser* SharedPlatform::FindUser(uint64_t user) const {
    return FindById(_shared->state.users, user);
}

std::vector<uint64_t> SharedPlatform::Friends() const {
    std::vector<uint64_t> friends;
    for (const SharedUser& user : _shared->state.users)
        if (RelationshipTo(user.id) == Relationship::Friend) friends.push_back(user.id);
    return friends;
}

Relationship SharedPlatform::RelationshipTo(uint64_t user) const {
    const SharedUser* found = FindUser(user);
    // Two users with no circle have the same one, so they're friends.
    return found && user != _user && found->circle == circle ? Relationship::Friend : Relationship::None;
}

std::string SharedPlatform::NameOf(uint64_t user) const {
    const SharedUser* found = FindUser(user);
    bool isKnown = user == _user || RelationshipTo(user) == Relationship::Friend || Contains(_fetched, user);
    return found && isKnown ? found->name : "";
}

bool SharedPlatform::FetchUser(uint64_t user, bool) {
    if (!FindUser(user) || !NameOf(user).empty()) return false;
    AnswerLater([this, user] {
        _fetched.push_back(user);
        userChanged.Raise(user, true);
    });
    return true;
}

std::optional<GamePlayed> SharedPlatform::GamePlayedBy(uint64_t user) const {
    const SharedUser* found = FindUser(user);
    if (!found || found->app == 0) return {};
    GamePlayed game{.app = found->app};
    // A private lobby isn't revealed. With several others, the last in the list is returned.
    for (const SharedLobby& lobby : _shared->state.lobbies)
        if (lobby.type != LobbyType::Private && Contains(lobby.members, user)) game.lobby = lobby.id;
    return game;
}

void SharedPlatform::SetPresence(const std::string& key, const std::string& value) {
    if (_user == 0) return;
    if (key == "steam_display" && !names.displays.empty() && !Contains(names.displays, value))
        LogWarning("[SharedPlatform] '{}' is not a text that the platform can show", value);
    _shared->Change([&](SharedState& state) { SetText(FindById(state.users, _user)->presence, key, value); });
}

std::string SharedPlatform::PresenceOf(uint64_t user, const std::string& key) const {
    const SharedUser* found = FindUser(user);
    return found ? TextOf(found->presence, key) : "";
}

int SharedPlatform::AvatarOf(uint64_t user) {
    auto loaded = std::find(_pictured.begin(), _pictured.end(), user);
    // An image's number is its place in _pictured plus 1, since 0 stands for an unknown user and
    // -1 for a picture on its way. Entries mustn't be removed or moved while numbers are in use.
    if (loaded != _pictured.end()) return int(loaded - _pictured.begin()) + 1;
    if (!FindUser(user)) return 0;
    AnswerLater([this, user] {
        if (!Contains(_pictured, user)) _pictured.push_back(user);
        avatarLoaded.Raise(user, AvatarOf(user));
    });
    return -1;
}

std::optional<PlatformImage> SharedPlatform::Image(int number) const {
    if (number < 1 || number > int(_pictured.size())) return {};
    return PictureOfUser(_pictured[size_t(number) - 1]);
}

// Invitations

void SharedPlatform::Invite(uint64_t user, uint64_t lobby) {
    _shared->Change([&](SharedState& state) {
        SharedUser* invited = FindById(state.users, user);
        SharedLobby* found = FindById(state.lobbies, lobby);
        if (!invited || invited->app == 0 || !found || !Contains(found->members, _user)) return;
        // The user's own list is emptied once heard; the lobby's list stays and lets them join
        // even if it's private.
        invited->invitations.push_back({_user, lobby});
        found->invited.push_back(user);
    });
}

void SharedPlatform::HearInvitations() {
    const SharedUser* self = FindUser(_user);
    // Looks at the state just read, so that the file isn't changed on every Update.
    if (!self || self->invitations.empty()) return;
    std::vector<SharedInvitation> invitations;
    _shared->Change([&](SharedState& state) {
        // Taken out in one change, so an invitation is heard once. Events follow outside it, as a
        // handler may well call JoinLobby, which makes a change of its own.
        invitations = std::exchange(FindById(state.users, _user)->invitations, {});
    });
    for (auto [from, lobby] : invitations) {
        if (asksBeforeJoining)
            invited.Raise(from, lobby);
        else
            lobbyJoinRequested.Raise(lobby);
    }
}

void SharedPlatform::AcceptInvitation(uint64_t lobby) {
    AnswerLater([this, lobby] { lobbyJoinRequested.Raise(lobby); });
}

// Lobbies

void SharedPlatform::CreateLobby(LobbyType type, int seats) {
    if (_user == 0) return PlayersPlatform::CreateLobby(type, seats);
    uint64_t lobby = 0;
    _shared->Change([&](SharedState& state) {
        lobby = ++state.lastLobby;
        state.lobbies.push_back(
            {.id = lobby, .owner = _user, .type = type, .seats = seats, .members = {_user}});
    });
    AnswerLater([this, lobby] { lobbyCreated.Raise(PlatformResult::Ok, lobby); });
    AnswerLater([this, lobby] { lobbyEntered.Raise(lobby, LobbyEntry::Success); });
}

void SharedPlatform::JoinLobby(uint64_t lobby) {
    if (_user == 0) return PlayersPlatform::JoinLobby(lobby);
    auto enter = [&](SharedLobby* found) {
        if (!found) return LobbyEntry::DoesntExist;
        // Asked before the limits: a member is let in even if the lobby is full or closed by now.
        if (Contains(found->members, _user)) return LobbyEntry::Success;
        bool isOpen =
            found->type == LobbyType::Public ||
            (found->type == LobbyType::FriendsOnly && RelationshipTo(found->owner) == Relationship::Friend);
        // An invitation replaces the right type, but not joinable: if that is off, invited users
        // are refused too.
        if (!found->joinable || (!isOpen && !Contains(found->invited, _user))) return LobbyEntry::NotAllowed;
        // Checked in the same change that adds the member, so two users can't both take the last
        // seat.
        if (int(found->members.size()) >= found->seats) return LobbyEntry::Full;
        found->members.push_back(_user);
        return LobbyEntry::Success;
    };
    LobbyEntry result = LobbyEntry::Error;
    _shared->Change([&](SharedState& state) { result = enter(FindById(state.lobbies, lobby)); });
    AnswerLater([this, lobby, result] { lobbyEntered.Raise(lobby, result); });
}

void SharedPlatform::LeaveLobby(uint64_t lobby) {
    if (_user == 0) return;
    _shared->Change([&](SharedState& state) {
        SharedLobby* found = FindById(state.lobbies, lobby);
        if (!found) return;
        std::erase(found->members, _user);
        // Members are added at the end, so the lobby goes to the one who has been in it longest:
        // {3, 5, 8} without owner 3 gives 5.
        if (found->owner == _user && !found->members.empty()) found->owner = found->members.front();
        if (found->members.empty())
            std::erase_if(state.lobbies, [&](const SharedLobby& each) { return each.id == lobby; });
    });
}

// Only the owner changes a lobby.
void SharedPlatform::ChangeOwnLobby(uint64_t lobby, const std::function<void(SharedLobby&)>& change) {
    // An unknown lobby has owner 0, which equals _user when signed out; the second test covers
    // that.
    if (LobbyOwner(lobby) != _user || _user == 0) return;
    _shared->Change([&](SharedState& state) {
        if (SharedLobby* found = FindById(state.lobbies, lobby)) change(*found);
    });
}

void SharedPlatform::SetLobbyType(uint64_t lobby, LobbyType type) {
    ChangeOwnLobby(lobby, [&](SharedLobby& own) { own.type = type; });
}

void SharedPlatform::SetLobbyJoinable(uint64_t lobby, bool joinable) {
    ChangeOwnLobby(lobby, [&](SharedLobby& own) { own.joinable = joinable; });
}

void SharedPlatform::SetLobbySeats(uint64_t lobby, int seats) {
    // Fewer seats than members sends nobody away; it only stops others from joining.
    ChangeOwnLobby(lobby, [&](SharedLobby& own) { own.seats = seats; });
}

void SharedPlatform::SetLobbyData(uint64_t lobby, const std::string& key, const std::string& value) {
    ChangeOwnLobby(lobby, [&](SharedLobby& own) {
        // Compared before the text is set. Update goes by version, so writing the same value again
        // raises no event.
        if (TextOf(own.data, key) != value) ++own.version;
        SetText(own.data, key, value);
    });
}

const SharedLobby* SharedPlatform::FindLobby(uint64_t lobby) const {
    return FindById(_shared->state.lobbies, lobby);
}

int SharedPlatform::LobbySeats(uint64_t lobby) const {
    return FindLobby(lobby) ? FindLobby(lobby)->seats : 0;
}

std::vector<uint64_t> SharedPlatform::LobbyMembers(uint64_t lobby) const {
    return FindLobby(lobby) ? FindLobby(lobby)->members : std::vector<uint64_t>();
}

uint64_t SharedPlatform::LobbyOwner(uint64_t lobby) const {
    return FindLobby(lobby) ? FindLobby(lobby)->owner : 0;
}

std::string SharedPlatform::LobbyData(uint64_t lobby, const std::string& key) const {
    return FindLobby(lobby) ? TextOf(FindLobby(lobby)->data, key) : "";
}

bool SharedPlatform::FetchLobbyData(uint64_t lobby) {
    if (_user == 0) return false;
    // The data is in the state already. Whether the lobby exists is looked up when the answer is
    // given, not now.
    AnswerLater([this, lobby] { lobbyDataChanged.Raise(lobby, lobby, FindLobby(lobby) != nullptr); });
    return true;
}

PlayersPlatform::Request SharedPlatform::FindLobbies(const LobbyFilter& filter,
                                                     Answer<std::vector<uint64_t>> answer) {
    if (_user == 0) return PlayersPlatform::FindLobbies(filter, std::move(answer));
    return AnswerLater([this, filter, answer = std::move(answer)] {
        std::vector<uint64_t> found;
        for (const SharedLobby& lobby : _shared->state.lobbies) {
            // With 4 seats and 3 members, a filter for 1 free seat fits and one for 2 doesn't.
            bool fits = lobby.type == LobbyType::Public && lobby.joinable &&
                        lobby.seats - int(lobby.members.size()) >= filter.freeSeats &&
                        std::all_of(filter.data.begin(), filter.data.end(), [&](const auto& pair) {
                            return TextOf(lobby.data, pair.first) == pair.second;
                        });
            if (fits && int(found.size()) < filter.atMost) found.push_back(lobby.id);
        }
        answer(found);
    });
}
