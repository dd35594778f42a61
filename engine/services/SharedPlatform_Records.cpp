// Achievements, stats and boards of scores.
#include "engine/services/SharedPlatform.h"

#include "engine/services/SharedState.h"

static bool Allows(const std::vector<std::string>& names, const std::string& name) {
    return names.empty() || Contains(names, name);
}

bool SharedPlatform::FetchStats() {
    if (_user == 0) return false;
    AnswerLater([this] {
        const SharedUser* stored = FindUser(_user);
        _own = std::make_unique<SharedUser>(stored ? *stored : _shared->self);
        statsFetched.Raise(PlatformResult::Ok);
    });
    return true;
}

std::optional<bool> SharedPlatform::Achievement(const std::string& name) const {
    if (!_own || !Allows(names.achievements, name)) return {};
    return Contains(_own->achievements, name);
}

bool SharedPlatform::SetAchievement(const std::string& name) {
    if (!Achievement(name)) return false;
    if (!Contains(_own->achievements, name)) _own->achievements.push_back(name);
    return true;
}

// A number stays the type it was first set as.
std::optional<int> SharedPlatform::IntStat(const std::string& name) const {
    if (!_own || !Allows(names.stats, name) || !TextOf(_own->floatStats, name).empty()) return {};
    return std::atoi(TextOf(_own->stats, name).c_str());
}

std::optional<float> SharedPlatform::FloatStat(const std::string& name) const {
    if (!_own || !Allows(names.floatStats, name) || !TextOf(_own->stats, name).empty()) return {};
    std::string text = TextOf(_own->floatStats, name);
    return text.empty() ? 0 : FromJson<float>(text);
}

bool SharedPlatform::SetStat(const std::string& name, int value) {
    if (!IntStat(name)) return false;
    SetText(_own->stats, name, std::to_string(value));
    return true;
}

bool SharedPlatform::SetStat(const std::string& name, float value) {
    if (!FloatStat(name)) return false;
    SetText(_own->floatStats, name, ToJson(value));
    return true;
}

bool SharedPlatform::StoreStats() {
    if (!_own) return false;
    _shared->Change([&](SharedState& state) {
        SharedUser& stored = *FindById(state.users, _user);
        stored.achievements = _own->achievements;
        stored.stats = _own->stats, stored.floatStats = _own->floatStats;
    });
    AnswerLater([this] { statsStored.Raise(PlatformResult::Ok); });
    return true;
}

// Boards. They are created when first asked for.

PlayersPlatform::Request SharedPlatform::FindBoard(const std::string& name, Answer<uint64_t> answer) {
    if (_user == 0) return PlayersPlatform::FindBoard(name, std::move(answer));
    uint64_t board = 0;
    if (!Allows(names.boards, name) && !Contains(names.boardsOfTimes, name))
        return AnswerLater([answer = std::move(answer)] { answer(0); });
    _shared->Change([&](SharedState& state) {
        for (const SharedBoard& each : state.boards)
            if (each.name == name) board = each.id;
        if (board != 0) return;
        board = ++state.lastBoard;
        state.boards.push_back({.id = board, .name = name});
    });
    return AnswerLater([board, answer = std::move(answer)] { answer(board); });
}

const SharedBoard* SharedPlatform::FindBoard(uint64_t board) const {
    return FindById(_shared->state.boards, board);
}

int SharedPlatform::BoardSize(uint64_t board) const {
    return FindBoard(board) ? int(FindBoard(board)->scores.size()) : 0;
}

std::vector<BoardEntry> SharedPlatform::Ranked(uint64_t board) const {
    const SharedBoard* found = FindBoard(board);
    std::vector<BoardEntry> entries;
    if (!found) return entries;
    for (const SharedScore& score : found->scores)
        entries.push_back({score.user, 0, score.score, score.details});
    bool lessIsBetter = Contains(names.boardsOfTimes, found->name);
    std::stable_sort(entries.begin(), entries.end(), [&](const BoardEntry& a, const BoardEntry& b) {
        return lessIsBetter ? a.score < b.score : a.score > b.score;
    });
    for (size_t i = 0; i < entries.size(); ++i) entries[i].rank = int(i) + 1;
    return entries;
}

PlayersPlatform::Request SharedPlatform::UploadScore(uint64_t board, int score, bool keepBest,
                                                     std::span<const int32_t> details,
                                                     Answer<UploadedScore> answer) {
    if (!FindBoard(board))
        return PlayersPlatform::UploadScore(board, score, keepBest, details, std::move(answer));
    std::optional<UploadedScore> result;
    _shared->Change([&](SharedState& state) {
        SharedBoard* found = FindById(state.boards, board);
        if (!found) return; // the file was broken, and has started over
        result.emplace();
        for (const SharedScore& old : found->scores) {
            bool beats = Contains(names.boardsOfTimes, found->name) ? score < old.score : score > old.score;
            if (old.user == _user && keepBest && !beats) return;
        }
        std::erase_if(found->scores, [&](const SharedScore& old) { return old.user == _user; });
        found->scores.push_back({_user, score, {details.begin(), details.end()}});
        result->changed = true;
    });
    for (const BoardEntry& entry : Ranked(board))
        if (entry.user == _user) result->rank = entry.rank;
    return AnswerLater([result, answer = std::move(answer)] { answer(result); });
}

PlayersPlatform::Request SharedPlatform::ReadBoard(uint64_t board, BoardRange range, int from, int to,
                                                   Answer<std::vector<BoardEntry>> answer) {
    if (!FindBoard(board)) return PlayersPlatform::ReadBoard(board, range, from, to, std::move(answer));
    return AnswerLater([=, this, answer = std::move(answer)] {
        std::vector<BoardEntry> entries = Ranked(board);
        int own = 0;
        for (const BoardEntry& entry : entries)
            if (entry.user == _user) own = entry.rank;
        std::erase_if(entries, [&](const BoardEntry& entry) {
            if (range == BoardRange::Friends)
                return entry.user != _user && RelationshipTo(entry.user) != Relationship::Friend;
            int place = range == BoardRange::Global ? entry.rank : entry.rank - own;
            return place < from || place > to || (range == BoardRange::AroundUser && own == 0);
        });
        answer(entries);
    });
}

PlayersPlatform::Request SharedPlatform::ReadBoardOf(uint64_t board, std::vector<uint64_t> users,
                                                     Answer<std::vector<BoardEntry>> answer) {
    if (!FindBoard(board)) return PlayersPlatform::ReadBoardOf(board, std::move(users), std::move(answer));
    return AnswerLater([this, board, users = std::move(users), answer = std::move(answer)] {
        std::vector<BoardEntry> entries = Ranked(board);
        std::erase_if(entries, [&](const BoardEntry& entry) { return !Contains(users, entry.user); });
        answer(entries);
    });
}
