// One end of a connection over datagrams that can be lost, doubled, late or out of order.
//
// A pure state machine: datagrams go in and out, and the time is an argument. So the same code runs over UDP
// and over the simulated links in tests, where every run can be repeated.
//
// How it works
// - Reliable messages, each preceded by its length, form one stream of bytes. It is cut into numbered
//   segments, one or more to a datagram; small messages share them.
// - Every datagram carries the sender's time in microseconds, never the same twice. An answer says which
//   segments have arrived, and names the newest datagram that has. Anything sent before that one that hasn't
//   arrived is lost, and is sent again at once. While anything is unanswered, some datagram is sent in every
//   frame, so the loss of a last message shows just as soon; no time-outs are guessed. When all is quiet, one
//   datagram a second asks for an answer.
// - Lost segments are sent again four times over, since all later messages wait for them.
// - Loss alone does not slow the stream, since wireless links lose at random. It slows down when answers take
//   longer than at the best of times, which means that a queue is building up somewhere on the way, or when a
//   great deal is lost. So small messages needn't wait behind a long download.
// - Datagrams are numbered and sealed, with a key for each direction: nobody else can read them. Any that
//   were altered, repeated or sent by somebody else are dropped.
#pragma once

#include "engine/data/Crypto.h"
#include "engine/transport/Datagram.h"

#include <array>
#include <bitset>
#include <deque>
#include <functional>
#include <string>
#include <utility>
#include <vector>

// Messages that have arrived, in order.
struct StreamInbox {
    struct Message {
        int channel;
        size_t begin, size;
    };
    std::vector<Message> messages;
    std::vector<uint8_t> bytes;

    std::span<const uint8_t> Bytes(const Message& message) const {
        return std::span(bytes).subspan(message.begin, message.size);
    }
};

class ReliableStream {
public:
    using Bytes = std::span<const uint8_t>;
    using SendDatagram = std::function<void(Bytes datagram)>;

    static constexpr uint8_t DatagramKind = 5; // the first byte of all its datagrams
    static constexpr size_t LargestReliable = 524288;
    static constexpr size_t LargestUnreliable = 1200;
    static constexpr size_t LargestBacklog = 64 << 20;

    // The other end has the same two keys, swapped.
    ReliableStream(const Key256& sendKey, const Key256& receiveKey, double now, double timeout);

    // Keeps a copy until it has been sent or, on the reliable channel 0, until it has arrived.
    void Send(Bytes message, int channel);
    // False if the datagram isn't from the peer, is a repetition, or makes no sense.
    bool Receive(Bytes datagram, double now);
    StreamInbox TakeInbox() { return std::exchange(_inbox, {}); }
    // Sends everything that can be sent now. Call it every frame.
    void Flush(double now, const SendDatagram& send);

    // Informs the peer, and ends. An ended stream says so again whenever it still receives something.
    void Close(double now, const SendDatagram& send);
    bool Ended() const { return _ended; }
    // Why it ended; empty if one of the two sides closed it.
    const std::string& Fault() const { return _fault; }

    // Whether any datagram has been received at all.
    bool Heard() const { return _heard; }
    // For how many seconds nothing has been received.
    double Silence(double now) const { return now - _heardAt; }
    // Whether the peer has answered lately, and so hears us too.
    bool InTouch(double now) const { return now - _answeredAt < 1.5; }

private:
    static constexpr size_t SegmentSize = 1176;     // leaves room for an answer in the same datagram
    static constexpr uint32_t SegmentWindow = 2048; // how far segments can run ahead of a missing one

    struct Segment {
        std::array<uint8_t, SegmentSize> bytes;
        uint16_t size = 0;
        bool sentAgain = false;
        bool lost = false;
        bool arrived = false;
        uint32_t stamp = 0; // of the datagram that carried it last
    };

    void End(std::string fault);

    // Sending
    void Append(Bytes bytes);
    DatagramWriter& Room(size_t size);
    void FinishDatagram();
    void WriteAnswer();
    void WriteSegment(uint32_t number);
    void WriteLostSegments();
    void WriteNewSegments();
    void WriteUnreliable();

    // Receiving
    bool CameBefore(uint64_t number) const;
    void NoteArrival(uint64_t number);
    bool ReadFrames(DatagramReader reader, double now);
    bool ReadAnswer(DatagramReader& reader, double now);
    void ReadRoundTrip(double roundTrip, uint32_t echo, double now);
    void AdjustWindow();
    void TakeSegment(uint32_t number, Bytes bytes);
    void TakeStreamBytes(Bytes bytes);

    MessageSeal _sendSeal, _receiveSeal;
    double _timeout;
    bool _ended = false;
    std::string _fault;

    // What is sent
    std::deque<Segment> _segments; // from the first that hasn't arrived to the last written
    uint32_t _firstSegment = 0;    // the front one's number
    uint32_t _nextSegment = 0;     // the number of the first one never sent
    std::vector<uint32_t> _lost;   // the numbers of segments to send again, oldest first
    std::vector<uint8_t> _unreliable;
    std::vector<uint16_t> _unreliableSizes;
    DatagramWriter _datagram;
    uint64_t _lastNumber = 0;            // of the last datagram sent
    const SendDatagram* _send = nullptr; // during a flush
    uint32_t _stamp;
    double _askedAt = -1; // when a datagram last asked for an answer
    bool _asked = false;  // whether one in this frame does
    bool _answerDue = false;

    // How fast it is sent
    double _window = 192 << 10; // bytes that can be on their way
    double _onTheWay = 0;
    double _allowance = 32 << 10; // bytes that can be sent in this flush
    double _flushedAt;
    bool _held = false;      // more would have been sent, but for the window
    bool _startingUp = true; // the window doubles
    bool _queueing = false;
    double _roundTrip = 0.1; // smoothed
    double _leastRoundTrip = 1e9, _leastOfLately = 1e9, _lateliesBegan;
    double _reordering = 0.003; // seconds by which datagrams overtake each other
    // One round: until something that was sent after its start is answered.
    uint32_t _roundStamp;
    double _roundLeast = 1e9;
    int _roundArrived = 0, _roundLost = 0;
    bool _restRound = false; // the window was just cut, and this round still shows the old queue

    // What arrives
    bool _heard = false;
    double _heardAt, _answeredAt;
    uint32_t _newestStamp = 0;
    double _newestAt = 0;
    uint64_t _newestNumber = 0;
    std::bitset<4096> _arrived;              // those up to the newest number; older ones count as arrived
    uint32_t _expected = 0;                  // the number of the first missing segment
    std::deque<std::vector<uint8_t>> _early; // segments from _expected on; empty ones are missing
    std::vector<uint8_t> _streamBytes;       // the start of a message
    StreamInbox _inbox;
};
