#include "game/player/body/PlayerNameplate.h"

#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/voice/PlayerVoiceChat.h"
#include "game/services/TimelapseRender.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(PlayerNameplate) {
    FIELDS(followTarget, worldOffset, group, nameText, speakingIcon, fadeSpeed, fullDistance, maxDistance);
}

static PeerLocal<bool> s_hidden;
static constexpr size_t MostCharacters = 28;

bool& PlayerNameplate::Hidden() { return *s_hidden; }

void PlayerNameplate::Awake() {
    Show(0);
    LocalizationManager::LanguageChanged().Add(this, [this] {
        if (_controller) ApplyName();
    });
    TimelapseRender::Begun().Add(this, [this](Camera&) { Show(0); });
    TimelapseRender::Ended().Add(this, [this] { Show(_alpha); });
}

void PlayerNameplate::OnDestroy() {
    if (_controller) _controller->SteamNameChanged.Remove(this);
}

void PlayerNameplate::Init(Player& player) {
    if (_controller) _controller->SteamNameChanged.Remove(this);
    _player = player;
    _controller = player.playerController;
    gameObject.SetActive(!player.IsOwner());
    if (player.IsOwner() || !_controller) return;
    ApplyName();
    _controller->SteamNameChanged.Add(this, [this] { ApplyName(); });
}

void PlayerNameplate::ApplyName() {
    nameText->text = ToUtf8(ToUtf32(_controller->DisplayName()).substr(0, MostCharacters));
}

void PlayerNameplate::Show(float alpha) {
    group->alpha = alpha;
    bool speaks = _player && _player->GetVoiceChat()->IsSpeaking();
    speakingIcon->SetTint({1, 1, 1, speaks ? 1.0f : 0});
}

float PlayerNameplate::TargetAlpha(const Camera& viewer) const {
    constexpr float BelowClock = 0.86f; // of the screen's height; clock and money are above that
    bool isUnderNotices = viewer.WorldToViewport(transform.Position()).y > BelowClock;
    if (Hidden() || _player->IsRagdolled() || isUnderNotices) return 0;
    float beyond = Distance(viewer.transform.Position(), transform.Position()) - fullDistance;
    return 1 - Clamp01(beyond / Max(maxDistance - fullDistance, 0.01f));
}

void PlayerNameplate::LateUpdate() {
    const Camera* viewer = Camera::PlayerView();
    if (!_player || !viewer) return;
    transform.SetPose(followTarget->transform.Position() + worldOffset, viewer->transform.Rotation());
    // On the screen it is never larger than at the first distance, nor smaller than at the second.
    constexpr float Here = 2.5f, There = 5;
    float distance = Distance(viewer->transform.Position(), transform.Position());
    float scale = distance / Clamp(distance, Here, There);
    transform.SetLocalScale({scale, scale, scale});
    _alpha = MoveTowards(_alpha, TargetAlpha(*viewer), fadeSpeed * Time::Delta());
    Show(_alpha);
}
