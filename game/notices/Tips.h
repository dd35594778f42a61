// One-line hints for the local player, each known by the key of its text. They wait in a queue until the panel
// has room and the player can read.
//
//     Tips::Show("Tip_Bucket");                                        // once for each player of a world
//     Tips::ShowRepeating("Tip_HighAgitation", 60, 3);                 // thrice, and not twice in a minute
//     Tips::Explain("Tip_BucketFull");
#pragma once

#include <optional>
#include <string>

class TipPanel;

namespace Tips {
struct Tip {
    std::string key, who = {}; // the second: what its text names, such as a player
    explicit operator bool() const { return !key.empty(); }
};

void Show(const std::string& key);
void ShowUnremembered(const std::string& key, const std::string& who = ""); // whenever it is asked for
void ShowRepeating(const std::string& key, float cooldownSeconds, int maxPerSave = 0); // 0: no limit
// Why something does not work: at once, in the place of another tip, and each time, but not while it stands there;
// or as rarely as one that repeats.
void Explain(const std::string& key);
void Explain(const Tip& tip);
void Explain(const std::string& key, float cooldownSeconds, int maxPerSave);

// Whether a tip would be read at once. What only fits the moment waits for that, and is then asked for again.
bool AreFree();

bool HasSeen(const std::string& key);
void MarkSeenQuietly(const std::string& key); // the player has evidently learnt it
void Withdraw(const std::string& key);        // what it tells to do is done: it goes, also while one reads it
void NoteDone(const std::string& key);        // both: the player has done what it tells, and needs it no more
void ResetSeen();
bool RecordReady(); // what the player has seen is known
float DisplaySeconds();

// For the panel. Whoever sits at a screen is only told what belongs there; all else waits.
std::optional<Tip> TakeNext();
bool HasAnswer();             // to what the player has just tried
void PutBack(const Tip& tip); // nobody could read it
void SetPanel(TipPanel* panel);
}
