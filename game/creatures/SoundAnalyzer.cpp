/*
 * Shows a line for each creature call heard in range while somebody holds the item. The server
 * listens, draws the line's index and sends it; each peer that receives it looks up the text in
 * its own language and types it out.
 */
#include "game/creatures/SoundAnalyzer.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/PADirector.h"
#include "game/effects/ShuffleBag.h"
#include "game/input/ControlGlyphs.h"
#include "game/words/LocalizationManager.h"

#include <numeric>
#include <sstream>

COMPONENT_CLASS(SoundAnalyzer) {
    FIELDS(hearingRange, ambientLineKeys, reactionLineKeys, screenText, secondsPerWord, lineHoldSeconds,
           takenAnnouncement);
    RPC(RpcShowLine);
}

void SoundAnalyzer::Awake() {
    Super::Awake();
    if (!screenText) return LogError("[SoundAnalyzer] no Screen Text assigned");
    if (ambientLineKeys.empty()) LogError("[SoundAnalyzer] no ambient lines");
    if (reactionLineKeys.empty()) LogError("[SoundAnalyzer] no reaction lines");
    screenText->text = "";
}

void SoundAnalyzer::OnServerStart() {
    Super::OnServerStart();
    CreatureVoice::ServerCalled().Add(
        this, [this](CreatureCall call, Vector3 from) { OnCreatureCalled(call, from); });
}

void SoundAnalyzer::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Listen"));
}

void SoundAnalyzer::OnPickUp() {
    Super::OnPickUp();
    if (IsServer()) PADirector::ServerAnnounceOnce(takenAnnouncement);
}

// A count of 3 gives 0, 1 and 2 in some order, then the bag is refilled. The count must be above
// 0, and is only read when the bag is empty.
int SoundAnalyzer::Lines::Draw(size_t count) {
    if (bag.empty()) {
        bag.resize(count);
        std::iota(bag.begin(), bag.end(), 0);
        ShuffleBag(bag, last);
    }
    last = bag.back();
    bag.pop_back();
    return last;
}

void SoundAnalyzer::OnCreatureCalled(CreatureCall call, Vector3 from) {
    if (!holder || Distance(transform.Position(), from) > hearingRange) return;
    bool reaction = call == CreatureCall::Reaction;
    size_t count = (reaction ? reactionLineKeys : ambientLineKeys).size();
    // The index travels as one byte, which covers lists of up to 256 lines.
    if (count > 0)
        Send<&SoundAnalyzer::RpcShowLine>(reaction, uint8_t((reaction ? _reaction : _ambient).Draw(count)));
}

void SoundAnalyzer::RpcShowLine(bool reaction, uint8_t index) {
    const std::vector<std::string>& keys = reaction ? reactionLineKeys : ambientLineKeys;
    // Type writes to the screen without checking it, so it must not start without one.
    if (!screenText || index >= keys.size()) return;
    // Otherwise the old line would go on typing over the new one.
    _showing.Stop();
    _showing = StartRoutine(Type(LocalizationManager::Get(keys[index])));
}

// The line is taken by value, since the routine runs on after its caller has returned.
Routine SoundAnalyzer::Type(std::string line) {
    constexpr const char* Gap = "...\u200B"; // lets the text wrap there
    std::istringstream words(line);
    std::string shown;
    for (std::string word; words >> word;) {
        shown += (shown.empty() ? "" : Gap) + word;
        screenText->text = shown;
        co_await Seconds{secondsPerWord};
    }
    // Comes on top of the last word's own wait: three words stay for 3 * 0.4 + 4 = 5.2 seconds in
    // all.
    co_await Seconds{lineHoldSeconds};
    screenText->text = "";
}
