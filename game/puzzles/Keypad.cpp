#include "game/puzzles/Keypad.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/day/GamePause.h"
#include "game/devtools/PlaytestReport.h"
#include "game/facility/Door.h"
#include "game/player/items/ClientHands.h"
#include "game/puzzles/KeypadKey.h"
#include "game/services/Achievements.h"
#include "game/session/WorldSeed.h"

#include <algorithm>
#include <numeric>

COMPONENT_CLASS(Keypad) {
    FIELDS(codeLength, clueCount, door, keys, pressInterval, display, emptySlot, redIndicator, greenIndicator,
           indicatorSeconds, grantedSound, deniedSound, openedAnnouncementId, saveId, logsCode);
    COMMAND(CmdPress, AnyClient);
    RPC(RpcKeyPressed);
    RPC(RpcGranted);
    RPC(RpcDenied);
}

void Keypad::Awake() {
    CheckSetup();
    for (size_t i = 0; i < keys.size(); ++i)
        if (keys[i]) keys[i]->Bind(*this, int(i));
}

void Keypad::CheckSetup() const {
    const std::string& name = gameObject.name;
    if (codeLength < clueCount)
        LogError("[Keypad] '{}' has more clues ({}) than digits ({})", name, clueCount, codeLength);
    if (!door) LogError("[Keypad] '{}' has no door", name);
    if (!display) LogError("[Keypad] '{}' has no display.", name);
    if (saveId.empty()) LogError("[Keypad] '{}' has no 'saveId'", name);
    if (keys.empty()) LogError("[Keypad] '{}' has no keys.", name);
    for (size_t i = 0; i < keys.size(); ++i)
        if (!keys[i]) LogError("[Keypad] '{}' has an empty slot at keys[{}].", name, i);
}

void Keypad::OnServerStart() {
    if (logsCode) StartRoutine(LogCodeWhenKnown());
}

Routine Keypad::LogCodeWhenKnown() {
    co_await Until{&WorldSeed::IsKnown};
    LogInfo("[Keypad] '{}' ({}) code: {}", gameObject.name, saveId, Code());
}

// Derived from the world's seed

std::string Keypad::Code() const {
    if (!WorldSeed::IsKnown()) LogError("[Keypad] '{}' code requested before world seed", gameObject.name);
    uint32_t codes = 1;
    for (int i = 0; i < codeLength; ++i) codes *= 10;
    return fmt::format("{:0{}}", WorldSeed::Derive("keypad:" + saveId) % codes, std::max(codeLength, 1));
}

// The digits are shuffled and then dealt to the clues in turn.
bool Keypad::ClueShowsPosition(int clue, int position) const {
    if (position < 0 || clue < 0 || position >= codeLength || clue >= clueCount) return false;
    std::vector<int> order(static_cast<size_t>(codeLength));
    std::iota(order.begin(), order.end(), 0);
    uint32_t random = WorldSeed::Derive("keypad-clues:" + saveId);
    for (size_t i = order.size() - 1; i > 0; --i) {
        random = random * 1664525 + 1013904223;
        std::swap(order[i], order[random % (i + 1)]);
    }
    return (std::find(order.begin(), order.end(), position) - order.begin()) % clueCount == clue;
}

// On the server

void Keypad::CmdPress(Connection& sender, int keyIndex) {
    KeypadKey* key = keyIndex >= 0 && keyIndex < int(keys.size()) ? keys[size_t(keyIndex)].Get() : nullptr;
    double now = GameTime::Now();
    if (!key || _unlocked || now < _nextPressAt || now < _busyUntil) return;
    if (!ClientHands::Reach(sender, transform.Position())) return;
    // A full entry is cleared by a different timer than the one above.
    if (!key->IsClear() && int(_entry->size()) >= codeLength) return;

    _nextPressAt = now + double(pressInterval);
    Send<&Keypad::RpcKeyPressed>(keyIndex);
    if (key->IsClear()) {
        _entry = "";
        return;
    }
    _entry = _entry.Get() + char('0' + key->Digit());
    if (int(_entry->size()) < codeLength) return;

    _busyUntil = now + double(indicatorSeconds);
    StartRoutine(ServerClearAfterIndicator());
    if (_entry.Get() == Code())
        ServerUnlock(true);
    else
        Send<&Keypad::RpcDenied>();
}

Routine Keypad::ServerClearAfterIndicator() {
    co_await Seconds{double(indicatorSeconds)};
    _entry = "";
}

void Keypad::ServerUnlock(bool playEffects) {
    SERVER_ONLY();
    _unlocked = true;
    if (door && !door->IsOpen()) door->ServerOpen();
    if (!playEffects) return;
    PlaytestReport::Milestone("keypad_" + saveId);
    Achievements::ServerGrantCrew("ACCESS_GRANTED");
    Send<&Keypad::RpcGranted>();
    PADirector::ServerAnnounceOnce(openedAnnouncementId);
}

void Keypad::ServerRestore(bool unlocked) {
    SERVER_ONLY();
    _entry = "";
    if (unlocked) return ServerUnlock(false);
    _unlocked = false;
    if (door && door->IsOpen() && !door->ServerClose())
        LogWarning("[Keypad] '{}' relocked by load but door couldn't close (blocked)", gameObject.name);
}

// On every peer

void Keypad::RpcKeyPressed(int keyIndex) {
    if (keyIndex >= 0 && keyIndex < int(keys.size()) && keys[size_t(keyIndex)])
        keys[size_t(keyIndex)]->PlayPress();
}

void Keypad::RpcGranted() {
    SoundFX::PlayAt(grantedSound, transform.Position());
    Flash(greenIndicator.Get());
    MusicDirector::PlayMoment(MusicMoment::KeypadUnlocked);
}

void Keypad::RpcDenied() {
    SoundFX::PlayAt(deniedSound, transform.Position());
    Flash(redIndicator.Get());
}

void Keypad::ShowEntry() {
    if (!display) return;
    std::string text = _entry.Get();
    for (int i = int(text.size()); i < codeLength; ++i) text += emptySlot;
    display->text = text;
}

void Keypad::Flash(GameObject* lamp) {
    if (!lamp) return;
    _flash.Stop();
    for (const auto& each : {redIndicator, greenIndicator})
        if (each) each->SetActive(false);
    _flash = StartRoutine(FlashRoutine(*lamp));
}

Routine Keypad::FlashRoutine(Ref<GameObject> lamp) {
    lamp->SetActive(true);
    co_await Seconds{double(indicatorSeconds)};
    if (lamp) lamp->SetActive(false);
}
