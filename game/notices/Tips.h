// One-line hints for the local player, each known by the key of its text. They wait in a queue until the panel
// has room and the player can read.
//
//     Tips::Show("Tip_Bucket");                                        // once for each player of a world
//     Tips::ShowRepeating("Tip_BucketFull", Tips::DisplaySeconds(), 3); // thrice, and not while it is still there
#pragma once

#include <optional>
#include <string>

class TipPanel;

namespace Tips {
void Show(const std::string& key);
void ShowUnremembered(const std::string& key); // whenever it is asked for
void ShowRepeating(const std::string& key, float cooldownSeconds, int maxPerSave = 0); // 0: no limit

bool HasSeen(const std::string& key);
void MarkSeenQuietly(const std::string& key); // the player has evidently learnt it
void ResetSeen();
bool RecordReady(); // what the player has seen is known
float DisplaySeconds();

// For the panel.
std::optional<std::string> TakeNext();
void SetPanel(TipPanel* panel);
}
