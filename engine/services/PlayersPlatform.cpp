#include "engine/services/PlayersPlatform.h"

#include "engine/objects/Peer.h"

namespace {
struct Installed {
    std::unique_ptr<PlayersPlatform> platform = std::make_unique<PlayersPlatform>();
};
PeerLocal<Installed> s_installed;
}

PlayersPlatform& PlayersPlatform::Current() { return *s_installed->platform; }

void PlayersPlatform::Install(std::unique_ptr<PlayersPlatform> platform) {
    s_installed->platform = std::move(platform);
}

void PlayersPlatform::Pump() {
    Update();
    // An answer can cancel those after it; anything it asks for waits for the next pump.
    Request last = _lastRequest;
    while (!_answers.empty() && _answers.front().first <= last) {
        std::function<void()> answer = std::move(_answers.front().second);
        _answers.erase(_answers.begin());
        Peer::Current().Run("answer of the players' platform", nullptr, answer);
    }
}

void PlayersPlatform::Cancel(Request request) {
    std::erase_if(_answers, [&](const auto& each) { return each.first == request; });
}

PlayersPlatform::Request PlayersPlatform::AnswerLater(std::function<void()> answer) {
    _answers.emplace_back(++_lastRequest, std::move(answer));
    return _lastRequest;
}

// The absent platform's answers.

void PlayersPlatform::CreateLobby(LobbyType, int) {
    AnswerLater([this] { lobbyCreated.Raise(PlatformResult::NoConnection, 0); });
}

void PlayersPlatform::JoinLobby(uint64_t lobby) {
    AnswerLater([this, lobby] { lobbyEntered.Raise(lobby, LobbyEntry::Error); });
}

PlayersPlatform::Request PlayersPlatform::FindLobbies(const LobbyFilter&,
                                                      Answer<std::vector<uint64_t>> answer) {
    return AnswerLater([answer = std::move(answer)] { answer({}); });
}

PlayersPlatform::Request PlayersPlatform::FindBoard(const std::string&, Answer<uint64_t> answer) {
    return AnswerLater([answer = std::move(answer)] { answer({}); });
}

PlayersPlatform::Request PlayersPlatform::UploadScore(uint64_t, int, bool, std::span<const int32_t>,
                                                      Answer<UploadedScore> answer) {
    return AnswerLater([answer = std::move(answer)] { answer({}); });
}

PlayersPlatform::Request PlayersPlatform::ReadBoard(uint64_t, BoardRange, int, int,
                                                    Answer<std::vector<BoardEntry>> answer) {
    return AnswerLater([answer = std::move(answer)] { answer({}); });
}

PlayersPlatform::Request PlayersPlatform::ReadBoardOf(uint64_t, std::vector<uint64_t>,
                                                      Answer<std::vector<BoardEntry>> answer) {
    return AnswerLater([answer = std::move(answer)] { answer({}); });
}
