#include "game/player/body/JerseyTextBaker.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"

COMPONENT_CLASS(JerseyTextBaker) { FIELDS(bakeCamera, avatarQuad, numberText, nameText, resolution); }

void JerseyTextBaker::Awake() {
    if (Instance()) return Destroy(gameObject);
    *s_instance = this;
    auto require = [](bool isThere, const char* name) {
        if (!isThere) LogError("JerseyTextBaker: {} is not assigned.", name);
    };
    require(bool(bakeCamera), "bakeCamera");
    require(bool(avatarQuad), "avatarQuad");
    require(bool(numberText), "numberText");
    require(bool(nameText), "nameText");
    if (!bakeCamera) return;
    bakeCamera->SetEnabled(false); // it renders on request
    bakeCamera->background = {0, 0, 0, 0};
}

std::shared_ptr<Texture> JerseyTextBaker::Bake(int oneBasedNumber, const std::string& playerName,
                                               const std::shared_ptr<Texture>& avatar) {
    if (!bakeCamera || !avatarQuad || !numberText || !nameText) return nullptr;
    avatarQuad->texture = avatar;
    avatarQuad->SetEnabled(bool(avatar));
    numberText->text = fmt::format("{:02}", oneBasedNumber);
    nameText->text = UpperCase(playerName);
    Canvas::UpdateAll();
    auto picture = std::make_shared<RenderTexture>(resolution, resolution);
    return bakeCamera->Render(*picture) ? picture : nullptr;
}
