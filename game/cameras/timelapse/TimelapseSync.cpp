/*
 * Sends the host's pictures to the clients in small pieces, within a limit of bytes per second.
 * Each client gets a session with CmdHello; the capture's events and the client's requests put
 * keys into its queues. Update refills two budgets and lets SendChunk take pieces from each
 * session in turn until nothing more may go. Pictures are read only when their turn comes, so the
 * queues hold just keys.
 */
#include "game/cameras/timelapse/TimelapseSync.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/cameras/timelapse/TimelapseCapture.h"

#include <algorithm>

COMPONENT_CLASS(TimelapseSync) {
    PRIVATE_FIELDS(capture, hostBytesPerSecond, backlogBytesPerSecond, joinQuietSeconds);
    COMMAND(CmdHello, AnyClient);
    TARGET(TargetManifest);
    COMMAND(CmdRequest, AnyClient);
    TARGET(TargetFrameChunk);
    RPC(RpcDiscard);
    RPC(RpcRewind);
}

void TimelapseSync::Awake() {
    *s_instance = this;
    if (!_capture) LogError("[TimelapseSync] No TimelapseCapture assigned");
}

TimelapseSync::KeyLists::KeyLists(const std::vector<FrameKey>& keys) {
    // Keys travel as three lists, in which the same index belongs to the same picture.
    for (FrameKey key : keys) days.push_back(key.day), hours.push_back(key.hour), uids.push_back(key.uid);
}

std::vector<FrameKey> TimelapseSync::Keys(const std::vector<int>& days, const std::vector<int>& hours,
                                          const std::vector<uint32_t>& uids) {
    // The lists come from the network and may differ in length: 5, 5 and 3 entries give 3 keys.
    // MostPictures limits how many are taken.
    std::vector<FrameKey> keys(std::min({days.size(), hours.size(), uids.size(), MostPictures}));
    for (size_t i = 0; i < keys.size(); ++i) keys[i] = {days[i], hours[i], uids[i]};
    return keys;
}

// News from the capture

void TimelapseSync::OnServerStart() {
    if (!_capture) return;
    _timelapseId = _capture->TimelapseId();
    _capture->FrameCaptured.Add(this, [this](const TimelapseCapture::Frame& frame) {
        for (auto& [id, session] : _sessions) session.Queue(frame.key, Session::Live);
    });
    _capture->Discarded.Add(this, [this](const std::vector<FrameKey>& gone) {
        // A session holds the JPEG it is sending, so without this a picture that is half sent
        // would still go out to the end after it was discarded.
        for (auto& [id, session] : _sessions)
            session.Drop([&](FrameKey key) { return std::ranges::find(gone, key) != gone.end(); });
        KeyLists keys(gone);
        Send<&TimelapseSync::RpcDiscard>(keys.days, keys.hours, keys.uids);
    });
    _capture->Rewound.Add(this, [this](int day) {
        for (auto& [id, session] : _sessions) session.Drop([day](FrameKey key) { return key.day >= day; });
        Send<&TimelapseSync::RpcRewind>(day);
    });
}

void TimelapseSync::OnServerStop() {
    _sessions.clear();
    if (!_capture) return;
    _capture->FrameCaptured.Remove(this);
    _capture->Discarded.Remove(this);
    _capture->Rewound.Remove(this);
}

// Requests from clients

void TimelapseSync::CmdHello(Connection& sender) {
    if (!_capture || _sessions.contains(sender.id)) return; // a joiner needs the list once
    // A hello at second 100 with 10 quiet seconds holds back older pictures until 110. New ones
    // aren't delayed.
    _sessions[sender.id] = {.client = sender, .requestsFrom = Time::Unscaled() + _joinQuietSeconds};
    KeyLists all(_capture->AllFrames());
    Send<&TimelapseSync::TargetManifest>(sender, _capture->TimelapseId(), all.days, all.hours, all.uids);
}

// The newest day first, from morning to evening.
void TimelapseSync::CmdRequest(Connection& sender, std::vector<int> days, std::vector<int> hours,
                               std::vector<uint32_t> uids) {
    auto session = _sessions.find(sender.id);
    if (session == _sessions.end()) return;
    std::vector<FrameKey> wanted = Keys(days, hours, uids), known = _capture->AllFrames();
    // Only pictures that exist are queued. The search relies on the sorted order of AllFrames.
    std::erase_if(wanted, [&](FrameKey key) { return !std::ranges::binary_search(known, key); });
    // The negative day puts the newest first: days 3, 5, 5 become 5, 5, 3.
    std::ranges::sort(wanted, {}, [](FrameKey key) { return std::tuple(-key.day, key.hour, key.uid); });
    // After sorting, the first key is of the newest day asked for. Its pictures go as LatestDay,
    // those of older days as Backlog, which has a budget of its own. With nothing wanted, the loop
    // never touches wanted[0].
    for (FrameKey key : wanted)
        session->second.Queue(key, key.day == wanted[0].day ? Session::LatestDay : Session::Backlog);
}

void TimelapseSync::Session::Queue(FrameKey added, Kind as) {
    // A key that already waits in one of the queues isn't added to another. StartNext takes it out
    // of queued, and from then on it can be asked for again.
    if (queued.insert(added).second) waiting[as].push_back(added);
}

void TimelapseSync::Session::Drop(const std::function<bool(FrameKey)>& isGone) {
    for (auto& keys : waiting) std::erase_if(keys, isGone);
    std::erase_if(queued, isGone);
    // Stops a picture even between two of its pieces; the next piece then belongs to another
    // picture.
    if (isGone(key)) sending = nullptr;
}

// Sending

void TimelapseSync::Update() {
    if (!IsServer() || !_capture) return;
    if (_timelapseId != _capture->TimelapseId())
        _timelapseId = _capture->TimelapseId(); // another world was loaded
    auto refill = [](float& budget, int rate) {
        // At 100000 bytes per second, a frame of 0.02 seconds adds 2000. No more than one second's
        // worth is saved up, but always room for a full piece; otherwise a rate below ChunkBytes
        // would never send anything.
        budget = Min(budget + float(rate) * Time::UnscaledDelta(), float(std::max(rate, int(ChunkBytes))));
    };
    refill(_hostBudget, _hostBytesPerSecond);
    refill(_backlogBudget, _backlogBytesPerSecond);
    // SendChunk uses the client without checking it, so sessions whose client has gone must leave
    // first.
    std::erase_if(_sessions, [](const auto& entry) { return !entry.second.client; });

    // Clients take turns, piece by piece.
    for (bool hasSent = true; hasSent;) {
        hasSent = false;
        // |= calls SendChunk for each session even if an earlier one has sent, so nobody is passed
        // over. The rounds end when none could send.
        for (auto& [id, session] : _sessions) hasSent |= SendChunk(session);
    }
}

bool TimelapseSync::SendChunk(Session& session) {
    // The budget is checked first, so that no picture is read while nothing may be sent. A full
    // piece must be affordable even if the last one is smaller, which keeps the budget from going
    // below 0.
    if (_hostBudget < ChunkBytes || (!session.sending && !session.StartNext(*_capture))) return false;
    bool isBacklog = session.kind == Session::Backlog;
    // The picture stays in the session and goes on once this budget has refilled.
    if (isBacklog && _backlogBudget < ChunkBytes) return false;

    const Bytes& jpg = *session.sending;
    FrameKey key = session.key;
    // If ChunkBytes were 100, a JPEG of 250 bytes would go as 100, 100 and 50.
    size_t count = std::min(ChunkBytes, jpg.size() - session.offset);
    auto begin = jpg.begin() + ptrdiff_t(session.offset);
    Send<&TimelapseSync::TargetFrameChunk>(*session.client, key.day, key.hour, key.uid, int(jpg.size()),
                                           int(session.offset), Bytes(begin, begin + ptrdiff_t(count)));
    _hostBudget -= float(count);
    if (isBacklog) _backlogBudget -= float(count);
    session.offset += count;
    // jpg refers to what sending holds, so it must not be used after this.
    if (session.offset == jpg.size()) session.sending = nullptr;
    return true;
}

bool TimelapseSync::Session::StartNext(const TimelapseCapture& capture) {
    bool mayHaveOld = Time::Unscaled() >= requestsFrom;
    while (true) {
        int next = Live;
        while (next < Kinds && waiting[next].empty()) ++next;
        // The queues are searched from Live on, so older pictures wait until no new one is left,
        // and also until requestsFrom has passed.
        if (next == Kinds || (next != Live && !mayHaveOld)) return false;
        kind = Kind(next);
        key = waiting[next].front();
        waiting[next].pop_front();
        queued.erase(key);
        offset = 0;
        sending = capture.ReadFrame(key);
        // An empty picture is passed over like a missing one, and the search goes on with the next
        // key.
        if (sending && !sending->empty()) return true;
        sending = nullptr; // it is gone by now
    }
}
