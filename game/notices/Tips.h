// One-line hints for the local player, each identified by its text's key. They wait in a queue until the panel has room
// and the player can read.
//
//     Tips::Show("Tip_Bucket");                                        // once for each player of a world
//     Tips::ShowRepeating("Tip_HighAgitation", 60, 3);                 // at most three times, a minute apart
//     Tips::Explain("Tip_BucketFull");
#pragma once

#include <optional>
#include <string>

namespace Tips {
struct Tip {
    std::string key, who = {}; // who: the player or number that its text names, if any
    explicit operator bool() const { return !key.empty(); }
};

void Show(const std::string& key);
void ShowUnremembered(const std::string& key, const std::string& who = "");            // every time
void ShowRepeating(const std::string& key, float cooldownSeconds, int maxPerSave = 0); // 0: no limit
// Why something doesn't work: at once, in place of any other tip, and every time, unless it is already on show. The
// second version comes only as often as a repeating tip.
void Explain(const std::string& key);
void Explain(const Tip& tip);
void Explain(const std::string& key, float cooldownSeconds, int maxPerSave);

// Whether a tip would be read at once. A tip that only fits the moment isn't queued, but waits for this.
bool AreFree();

bool HasSeen(const std::string& key);
void MarkSeenQuietly(const std::string& key); // the player has evidently learnt it
// It no longer fits, for example because its task is done: it disappears, even while being read. With a name, only if
// its text has that name.
void Withdraw(const std::string& key, const std::string& who = "");
void NoteDone(const std::string& key);        // both: the player has done it, and no longer needs it
void ResetSeen();
bool RecordReady(); // it is known what the player has seen
float DisplaySeconds();

// For the panel. Players at a screen are only told what belongs there; everything else waits.
std::optional<Tip> TakeNext();
bool HasAnswer();             // to what the player has just tried
void PutBack(const Tip& tip); // nobody could read it
}
