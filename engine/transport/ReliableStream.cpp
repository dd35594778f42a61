#include "engine/transport/ReliableStream.h"

#include <algorithm>
#include <fmt/format.h>
#include <stdexcept>

// A datagram: its kind (1 byte), its number (8), and sealed (16 more), the sender's time stamp (4) and
// frames:
//   Answer      newest stamp received (4), how long ago in 0.1 ms (2), first missing segment (4),
//               size (2) and bytes of a bit mask for the segments after it
//   Segment     number (4), size (2), bytes
//   Unreliable  size (2), bytes
//   Greeting    nothing; asks for an answer, as Segment does
//   Close       nothing
namespace {
enum Frame : uint8_t { Answer = 1, SegmentFrame, Unreliable, Greeting, Close };

constexpr size_t HeaderSize = 9;
constexpr size_t LeastSize = HeaderSize + 4 + MessageSeal::Size;
constexpr size_t AnswerSize = 13;
constexpr size_t SegmentHeader = 7;
constexpr size_t LengthSize = 3;

constexpr double KeepAlive = 1.0;
constexpr double LeastWindow = 16 << 10;
constexpr double LargestWindow = 2 << 20;
constexpr double LongestQueue = 0.1; // seconds that the stream lets its data queue on the way

uint32_t Microseconds(double time) { return uint32_t(uint64_t(time * 1e6)); }

// Stamps and segment numbers wrap around, so only their distance counts.
int32_t Distance(uint32_t from, uint32_t to) { return int32_t(to - from); }
}

ReliableStream::ReliableStream(const Key256& sendKey, const Key256& receiveKey, double now, double timeout)
    : _sendSeal(sendKey), _receiveSeal(receiveKey), _timeout(timeout), _stamp(Microseconds(now)),
      _flushedAt(now), _lateliesBegan(now), _roundStamp(_stamp), _heardAt(now), _answeredAt(now) {}

void ReliableStream::End(std::string fault) {
    _ended = true;
    _fault = std::move(fault);
    _answerDue = !_fault.empty(); // the next flush tells the peer
    _segments.clear();
    _early.clear();
    _streamBytes = {};
}

// Sending

void ReliableStream::Send(Bytes message, int channel) {
    if (_ended) return;
    if (message.size() > (channel == 0 ? LargestReliable : LargestUnreliable)) {
        throw std::length_error(
            fmt::format("A message of {} bytes is too large for channel {}", message.size(), channel));
    }
    if (channel != 0) {
        _unreliable.insert(_unreliable.end(), message.begin(), message.end());
        _unreliableSizes.push_back(uint16_t(message.size()));
        return;
    }
    uint8_t length[LengthSize] = {uint8_t(message.size()), uint8_t(message.size() >> 8),
                                  uint8_t(message.size() >> 16)};
    Append(length);
    Append(message);
    if (_segments.size() * SegmentSize > LargestBacklog) {
        End(fmt::format("the other side took nothing while {} MB were waiting for it", LargestBacklog >> 20));
    }
}

// Adds bytes to the stream: to the last segment if it hasn't been sent yet, then to new ones.
void ReliableStream::Append(Bytes bytes) {
    while (!bytes.empty()) {
        bool lastIsOpen = _firstSegment + uint32_t(_segments.size()) != _nextSegment;
        if (!lastIsOpen || _segments.back().size == SegmentSize) _segments.emplace_back();
        Segment& segment = _segments.back();
        size_t size = std::min(bytes.size(), SegmentSize - segment.size);
        std::memcpy(segment.bytes.data() + segment.size, bytes.data(), size);
        segment.size += uint16_t(size);
        bytes = bytes.subspan(size);
    }
}

void ReliableStream::Flush(double now, const SendDatagram& send) {
    // What is read after a long sleep was sent before it. Since then, the peer has given up.
    if (!_ended && now - std::min(_heardAt, _flushedAt) > _timeout)
        End(fmt::format("nothing was heard for {:.0f} s", _timeout));
    if (_ended) {
        if (_answerDue) Close(now, send);
        _answerDue = false;
        return;
    }
    _send = &send;
    if (Distance(_stamp, Microseconds(now)) > 0) _stamp = Microseconds(now);

    // A window's worth can be sent in the course of one round trip, a little faster to make up for pauses.
    _allowance += 1.25 * _window * (now - _flushedAt) / std::max(_roundTrip, 0.001);
    _allowance = std::min(_allowance, _window);
    _flushedAt = now;

    _asked = false;
    if (_answerDue) WriteAnswer();
    WriteLostSegments();
    WriteNewSegments();
    WriteUnreliable();

    // While something is unanswered, each frame asks for an answer, with a segment or a greeting; less often
    // if the link seems dead. Unreliable messages ask for nothing.
    bool unanswered = _onTheWay > 0 || !_lost.empty();
    double pause = unanswered ? std::max(0.01, (now - _heardAt) / 8) : KeepAlive;
    if (!_asked && now - _askedAt >= pause) {
        Room(1).Put(uint8_t(Greeting));
        _asked = true;
    }
    if (_asked) _askedAt = now;
    FinishDatagram();
    _send = nullptr;
}

// The current datagram, with room for `size` more bytes.
DatagramWriter& ReliableStream::Room(size_t size) {
    if (_datagram.Room() < size + MessageSeal::Size) FinishDatagram();
    if (_datagram.Size() == 0) {
        _datagram.Put(DatagramKind);
        _datagram.Put(++_lastNumber);
        _datagram.Put(++_stamp);
    }
    return _datagram;
}

void ReliableStream::FinishDatagram() {
    if (_datagram.Size() == 0) return;
    Bytes open = _datagram.Written().subspan(HeaderSize);
    _datagram.Put(std::array<uint8_t, MessageSeal::Size>());
    _sendSeal.Seal(_lastNumber, open, _datagram.Written().subspan(HeaderSize));
    (*_send)(_datagram.Written());
    _datagram.Clear();
}

void ReliableStream::WriteAnswer() {
    _answerDue = false;
    // Bit i stands for the segment i + 1 after the first missing one.
    uint8_t mask[SegmentWindow / 8] = {};
    size_t bits = _early.empty() ? 0 : _early.size() - 1;
    for (size_t i = 0; i < bits; i++) {
        if (!_early[i + 1].empty()) mask[i / 8] |= uint8_t(1 << i % 8);
    }
    size_t maskSize = (bits + 7) / 8;
    DatagramWriter& out = Room(AnswerSize + maskSize);
    out.Put(uint8_t(Answer));
    out.Put(_newestStamp);
    out.Put(uint16_t(std::clamp((_flushedAt - _newestAt) * 1e4, 0.0, 65535.0)));
    out.Put(_expected);
    out.Put(uint16_t(maskSize));
    out.Put(Bytes(mask, maskSize));
}

void ReliableStream::WriteSegment(uint32_t number) {
    Segment& segment = _segments[number - _firstSegment];
    DatagramWriter& out = Room(SegmentHeader + segment.size);
    out.Put(uint8_t(SegmentFrame));
    out.Put(number);
    out.Put(segment.size);
    out.Put(Bytes(segment.bytes.data(), segment.size));
    segment.stamp = _stamp;
    _allowance -= segment.size;
    _asked = true;
}

void ReliableStream::WriteLostSegments() {
    if (_lost.empty()) return;
    // Those that can be sent now.
    double size = 0;
    auto end = _lost.begin();
    for (; end != _lost.end() && size < _allowance; ++end) {
        if (Distance(_firstSegment, *end) < 0) continue;
        Segment& segment = _segments[*end - _firstSegment];
        if (segment.arrived) continue;
        segment.lost = false;
        segment.sentAgain = true;
        _onTheWay += segment.size;
        size += segment.size;
    }
    // Copies go in separate datagrams. A link with a queue is full, and more copies would only add to it.
    for (int copies = _queueing ? 1 : 4; copies > 0; copies--) {
        for (auto number = _lost.begin(); number != end; ++number) {
            if (Distance(_firstSegment, *number) < 0 || _segments[*number - _firstSegment].arrived) continue;
            WriteSegment(*number);
        }
        if (copies > 1) FinishDatagram();
    }
    _lost.erase(_lost.begin(), end);
}

void ReliableStream::WriteNewSegments() {
    uint32_t end = _firstSegment + uint32_t(_segments.size());
    for (; _nextSegment != end; _nextSegment++) {
        Segment& segment = _segments[_nextSegment - _firstSegment];
        if (_allowance <= 0 || _onTheWay >= _window || _nextSegment - _firstSegment >= SegmentWindow) {
            _held = true;
            return;
        }
        WriteSegment(_nextSegment);
        _onTheWay += segment.size;
    }
}

void ReliableStream::WriteUnreliable() {
    Bytes bytes = _unreliable;
    for (uint16_t size : _unreliableSizes) {
        DatagramWriter& out = Room(3 + size);
        out.Put(uint8_t(Unreliable));
        out.Put(size);
        out.Put(bytes.first(size));
        bytes = bytes.subspan(size);
    }
    _unreliable.clear();
    _unreliableSizes.clear();
}

void ReliableStream::Close(double now, const SendDatagram& send) {
    // Several times over, since nobody will answer.
    int copies = _ended ? 1 : 5;
    if (!_ended) End("");
    if (Distance(_stamp, Microseconds(now)) > 0) _stamp = Microseconds(now);
    _datagram.Clear();
    _send = &send;
    for (int i = 0; i < copies; i++) {
        Room(1).Put(uint8_t(Frame::Close));
        FinishDatagram();
    }
    _send = nullptr;
}

// Receiving

bool ReliableStream::Receive(Bytes datagram, double now) {
    if (datagram.size() < LeastSize || datagram.size() > LargestDatagram) return false;
    DatagramReader header(datagram.first(HeaderSize));
    if (header.Take<uint8_t>() != DatagramKind) return false;
    auto number = header.Take<uint64_t>();
    std::array<uint8_t, LargestDatagram> opened;
    std::span frames(opened.data(), datagram.size() - HeaderSize - MessageSeal::Size);
    if (CameBefore(number) || !_receiveSeal.Open(number, datagram.subspan(HeaderSize), frames)) return false;
    NoteArrival(number);
    if (_ended) {
        _answerDue = true;
        return true;
    }

    DatagramReader reader(frames);
    auto stamp = reader.Take<uint32_t>();
    if (!_heard || Distance(_newestStamp, stamp) > 0) {
        _newestStamp = stamp;
        _newestAt = now;
    }
    _heard = true;
    _heardAt = now;
    return ReadFrames(reader, now);
}

bool ReliableStream::CameBefore(uint64_t number) const {
    if (number > _newestNumber) return false;
    return _newestNumber - number >= _arrived.size() || _arrived[number % _arrived.size()];
}

void ReliableStream::NoteArrival(uint64_t number) {
    if (number > _newestNumber) {
        if (number - _newestNumber >= _arrived.size()) _arrived.reset(), _newestNumber = number;
        while (_newestNumber != number) _arrived[++_newestNumber % _arrived.size()] = false;
    }
    _arrived[number % _arrived.size()] = true;
}

bool ReliableStream::ReadFrames(DatagramReader reader, double now) {
    while (!reader.AtEnd() && !_ended) {
        switch (reader.Take<uint8_t>()) {
        case Answer:
            if (!ReadAnswer(reader, now)) return false;
            break;
        case SegmentFrame: {
            auto number = reader.Take<uint32_t>();
            Bytes bytes = reader.Take(reader.Take<uint16_t>());
            if (bytes.empty() || bytes.size() > SegmentSize) return false;
            _answerDue = true;
            TakeSegment(number, bytes);
            break;
        }
        case Unreliable: {
            Bytes bytes = reader.Take(reader.Take<uint16_t>());
            if (reader.Failed()) return false;
            _inbox.messages.push_back({1, _inbox.bytes.size(), bytes.size()});
            _inbox.bytes.insert(_inbox.bytes.end(), bytes.begin(), bytes.end());
            break;
        }
        case Greeting: _answerDue = true; break;
        case Frame::Close: End(""); break;
        default: return false;
        }
    }
    return true;
}

bool ReliableStream::ReadAnswer(DatagramReader& reader, double now) {
    auto echo = reader.Take<uint32_t>();
    double heldFor = reader.Take<uint16_t>() * 1e-4;
    auto missing = reader.Take<uint32_t>();
    Bytes mask = reader.Take(reader.Take<uint16_t>());
    // Nobody can have received what was never sent.
    if (reader.Failed() || Distance(missing, _nextSegment) < 0 || Distance(echo, _stamp) < 0) return false;
    _answeredAt = now;

    bool overtaken = false;
    for (uint32_t number = _firstSegment; number != _nextSegment; number++) {
        Segment& segment = _segments[number - _firstSegment];
        if (segment.arrived) continue;
        int32_t place = Distance(missing, number);
        bool isThere = place < 0 || (place > 0 && size_t(place - 1) / 8 < mask.size() &&
                                     mask[(place - 1) / 8] >> ((place - 1) % 8) & 1);
        if (isThere) {
            // It arrived although the copy hasn't had time to: it was late, not lost.
            overtaken |= segment.lost || (segment.sentAgain && Distance(echo, segment.stamp) > 1000);
            segment.arrived = true;
            if (!segment.lost) _onTheWay -= segment.size;
            _roundArrived++;
        } else if (!segment.lost && Distance(segment.stamp, echo) > _reordering * 1e6) {
            segment.lost = true;
            _onTheWay -= segment.size;
            _lost.push_back(number);
            _roundLost++;
        }
    }
    while (!_segments.empty() && _segments.front().arrived) {
        _segments.pop_front();
        _firstSegment++;
    }
    if (overtaken) _reordering = std::min(_reordering * 1.25, std::max(0.003, _roundTrip / 2));

    ReadRoundTrip(std::max(0.0, Distance(echo, Microseconds(now)) * 1e-6 - heldFor), echo, now);
    return true;
}

void ReliableStream::ReadRoundTrip(double roundTrip, uint32_t echo, double now) {
    _roundTrip += (roundTrip - _roundTrip) / 8;
    _roundLeast = std::min(_roundLeast, roundTrip);
    // The best of the last 10 to 20 s.
    if (now - _lateliesBegan > 10) {
        _leastRoundTrip = std::exchange(_leastOfLately, 1e9);
        _lateliesBegan = now;
    }
    _leastOfLately = std::min(_leastOfLately, roundTrip);

    if (Distance(_roundStamp, echo) < 0) return;
    AdjustWindow();
    _roundStamp = _stamp + 1;
    _roundLeast = 1e9;
    _roundArrived = _roundLost = 0;
    _held = false;
}

// At the end of each round.
void ReliableStream::AdjustWindow() {
    _reordering = std::max(0.003, _reordering * 0.99);
    double best = std::min(_leastRoundTrip, _leastOfLately);
    _queueing = _roundLeast > best + LongestQueue;
    bool muchLost = _roundLost > 10 && _roundLost > 0.3 * (_roundLost + _roundArrived);

    if (std::exchange(_restRound, false)) return;
    if (_queueing || muchLost) {
        // Down to what the link can hold without a queue.
        _window *= std::clamp(0.9 * best / std::max(_roundLeast, 1e-6), 0.5, 0.8);
        _startingUp = false;
        _restRound = true;
    } else if (_held && _roundArrived * SegmentSize > _window / 2) {
        if (_roundTrip > best + LongestQueue) _startingUp = false;
        _window *= _startingUp ? 2 : 1.25;
    }
    _window = std::clamp(_window, LeastWindow, LargestWindow);
}

void ReliableStream::TakeSegment(uint32_t number, Bytes bytes) {
    uint32_t place = number - _expected;
    if (place >= SegmentWindow) return; // already arrived, or too far ahead to keep
    if (place > 0) {
        if (_early.size() <= place) _early.resize(place + 1);
        if (_early[place].empty()) _early[place].assign(bytes.begin(), bytes.end());
        return;
    }
    // The missing segment: it and those that waited for it join the stream.
    TakeStreamBytes(bytes);
    _expected++;
    if (!_early.empty()) _early.pop_front();
    while (!_early.empty() && !_early.front().empty()) {
        std::vector<uint8_t> next = std::move(_early.front());
        _early.pop_front();
        _expected++;
        TakeStreamBytes(next);
    }
}

// Moves messages that are now complete into the inbox.
void ReliableStream::TakeStreamBytes(Bytes bytes) {
    _streamBytes.insert(_streamBytes.end(), bytes.begin(), bytes.end());
    size_t at = 0;
    while (_streamBytes.size() - at >= LengthSize) {
        const uint8_t* begin = _streamBytes.data() + at;
        size_t size = begin[0] | begin[1] << 8 | begin[2] << 16;
        if (size > LargestReliable) {
            End("the other side sent a message that is too large");
            return;
        }
        if (_streamBytes.size() - at < LengthSize + size) break;
        _inbox.messages.push_back({0, _inbox.bytes.size(), size});
        _inbox.bytes.insert(_inbox.bytes.end(), begin + LengthSize, begin + LengthSize + size);
        at += LengthSize + size;
    }
    _streamBytes.erase(_streamBytes.begin(), _streamBytes.begin() + ptrdiff_t(at));
}
