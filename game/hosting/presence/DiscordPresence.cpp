/*
 * Turns the state of the game into a Discord activity at regular intervals and hands it to the
 * client when it has changed. Start creates the client, Update captures a snapshot, Build makes
 * JSON of it, and its text is compared with the last one handed over. Without an application id
 * there is no client, and Update does nothing.
 */
#include "game/hosting/presence/DiscordPresence.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/hosting/presence/DiscordIpcClient.h"
#include "game/hosting/presence/GamePresence.h"
#include "game/words/LocalizationManager.h"

#include <ctime>

COMPONENT_CLASS(DiscordPresence) {
    PRIVATE_FIELDS(applicationId, largeImageKey, storeUrl, clockStepMinutes, refreshSeconds);
}

void DiscordPresence::Awake() {
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
    gameObject.Persist();
}

void DiscordPresence::Start() {
    // A duplicate must not open a second connection.
    if (*s_instance != this) return;
    if (_applicationId.empty()) {
        LogError("[Discord] no Application ID set on DiscordPresence");
        return SetEnabled(false);
    }
    _client = std::make_shared<DiscordIpcClient>(_applicationId);
    _startedAt = std::time(nullptr);
}

void DiscordPresence::Update() {
    if (!_client || Time::Unscaled() < _nextRefresh) return;
    _nextRefresh = Time::Unscaled() + double(_refreshSeconds);
    GamePresence::Snapshot now = GamePresence::Capture(_clockStepMinutes);
    // Nothing is sent, so the last activity stays up for now.
    if (!now.ready) return;
    // Restarts the elapsed time on a change between menu and game, and only then: a fresh time at
    // each refresh would make the JSON differ every time.
    if (std::exchange(_wasInGame, now.inGame) != now.inGame) _startedAt = std::time(nullptr);
    Json activity = Build(now);
    std::string text = activity.Dump();
    if (std::exchange(_lastJson, text) != text) _client->SetActivity(std::move(activity));
}

Json DiscordPresence::Build(const GamePresence::Snapshot& now) const {
    auto object = [](std::initializer_list<std::pair<const char*, Json>> members) {
        Json made = Json::Object();
        for (const auto& [key, value] : members) made.Set(key, value);
        return made;
    };
    Json activity =
        object({{"details", Field(now.details)}, {"timestamps", object({{"start", _startedAt}})}});
    if (!now.state.empty()) activity.Set("state", Field(now.state));
    if (!_largeImageKey.empty())
        activity.Set("assets", object({{"large_image", _largeImageKey}, {"large_text", "Eggshift"}}));
    if (!_storeUrl.empty()) {
        Json buttons = Json::List();
        buttons.Add(
            object({{"label", LocalizationManager::Get("Presence_StoreButton")}, {"url", _storeUrl}}));
        activity.Set("buttons", std::move(buttons));
    }
    return activity;
}

// Lengths count UTF-16 units, so an emoji may count twice. A text of 200 letters is cut to 127
// plus the ellipsis; an empty one becomes two spaces.
std::string DiscordPresence::Field(std::string_view text) {
    constexpr size_t shortest = 2, longest = 128;
    std::u16string field = ToUtf16(text);
    if (field.size() > longest) {
        field.resize(longest - 1);
        auto isHalf = [](char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; }; // of a character
        // The cut can split a two-unit character; its first half is dropped, leaving 126 units and
        // the ellipsis.
        if (isHalf(field.back())) field.pop_back();
        field += u'…';
    }
    if (field.size() < shortest) field.resize(shortest, u' ');
    return ToUtf8(field);
}
