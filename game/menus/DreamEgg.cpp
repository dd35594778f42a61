#include "game/menus/DreamEgg.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"
#include "engine/ui/controls/Button.h"
#include "game/menus/ShardPattern.h"
#include "game/menus/ShatterEffect.h"

COMPONENT_CLASS(DreamEgg) { FIELDS(hitsToBreak, crackColor, hitSound, breakSound); }

void DreamEgg::Awake() {
    gameObject.Get<Button>()->clicked.Add(this, [this] { Hit(); });
    Pop(0.55f, 0.32f);
}

void DreamEgg::Hit() {
    if (++_hits < hitsToBreak) {
        SoundFX::Play(hitSound);
        return Pop(0.85f, 0.2f);
    }
    SoundFX::Play(breakSound);
    ShatterEffect::Play(rect, ShardPattern::ForSize(rect.Size(), Peer::Current().GetRandom()));
    shattered.Raise();
    Destroy(gameObject);
}

void DreamEgg::Pop(float from, float seconds) {
    CancelTweens(gameObject);
    StartTween(gameObject, from, 1.0f, seconds,
               [this](float scale) { transform.SetLocalScale(Vector3::One() * scale); },
               {.ease = Ease::OutBack, .realTime = true});
}

void DreamEgg::Fill(UiMesh& mesh) {
    constexpr uint32_t Corners = 48;
    constexpr float Narrowing = 0.13f; // towards the top
    Vector2 half = rect.Size() * 0.5f;
    float width = half.x * 0.8f;
    mesh.Use(nullptr);

    // A fan around its lightest point. To the shader it is a box whose edge is the rim.
    auto corner = [&](Vector2 place, Color paint, float out) {
        mesh.vertices.push_back({place, paint, {out * half.x, 0}, UiVertex::Shape, {half.x, 1e4f, 0, 0}, {}});
    };
    Color shade = color * Color(0.72f, 0.68f, 0.74f, 1);
    corner({-width * 0.25f, half.y * 0.2f}, color, 0);
    for (uint32_t i = 0; i < Corners; ++i) {
        float angle = -2 * Pi * float(i) / Corners;
        float height = Sin(angle);
        corner({width * Cos(angle) * (1 - Narrowing * height), half.y * height},
               Lerp(shade, color, height * 0.5f + 0.5f), 1);
        for (uint32_t at : {0u, i + 1, (i + 1) % Corners + 1}) mesh.triangles.push_back(at);
    }

    const std::vector<Vector2> cracks[] = {
        {{-0.86f, 0.16f}, {-0.5f, -0.02f}, {-0.25f, 0.25f}, {0.06f, 0.04f}},
        {{0.06f, 0.04f}, {0.34f, 0.3f}, {0.84f, 0.08f}},
        {{0.06f, 0.04f}, {-0.08f, -0.34f}, {0.2f, -0.66f}}};
    for (int i = 0; i < _hits * 3 / 2; ++i) {
        std::vector<Vector2> points = cracks[std::min(i, 2)];
        for (Vector2& point : points) point = {point.x * width, point.y * half.y};
        mesh.AddLine(points, 4, crackColor);
    }
}
