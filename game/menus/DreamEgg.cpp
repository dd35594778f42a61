#include "game/menus/DreamEgg.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/render/Image.h"
#include "engine/ui/controls/Button.h"
#include "game/menus/ShardPattern.h"
#include "game/menus/ShatterEffect.h"
#include "game/menus/VazirTracer.h"

#include <algorithm>

COMPONENT_CLASS(DreamEgg) { FIELDS(hitsToBreak, crackColor, hitSound, breakSound); }

namespace {
constexpr float Slimness = 0.8f;
constexpr float Narrowing = 0.13f; // towards the top

// From the egg's middle to its rim, which is at 1. Only the first ones are visible before it breaks.
using Crack = std::vector<Vector2>;
constexpr int SeenCracks = 3;
const Crack Cracks[] = {{{-0.86f, 0.16f}, {-0.5f, -0.02f}, {-0.25f, 0.25f}, {0.06f, 0.04f}},
                        {{0.06f, 0.04f}, {0.34f, 0.3f}, {0.84f, 0.08f}},
                        {{0.06f, 0.04f}, {-0.08f, -0.34f}, {0.2f, -0.66f}},
                        {{-0.86f, 0.16f}, {-1.2f, 0.2f}},
                        {{0.84f, 0.08f}, {1.2f, 0.06f}},
                        {{0.2f, -0.66f}, {0.1f, -1.1f}},
                        {{-0.25f, 0.25f}, {-0.32f, 0.6f}, {-0.1f, 1.1f}},
                        {{0.34f, 0.3f}, {0.3f, 0.62f}, {0.6f, 1.1f}},
                        {{-0.5f, -0.02f}, {-0.44f, -0.5f}, {-0.8f, -0.9f}},
                        {{0.2f, -0.66f}, {0.52f, -0.42f}, {1.1f, -0.6f}}};

float DistanceTo(const Crack& crack, Vector2 place) {
    float nearest = 9;
    for (size_t i = 1; i < crack.size(); ++i) {
        Vector2 way = crack[i] - crack[i - 1];
        float share = Clamp01(Dot(place - crack[i - 1], way) / way.SqrLength());
        nearest = Min(nearest, Distance(place, crack[i - 1] + way * share));
    }
    return nearest;
}

// It breaks along its cracks. The area outside the egg doesn't belong to any piece.
ShardPattern FindPieces() {
    constexpr int Size = 96;
    Image drawing(Size, Size);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) {
            Vector2 place((float(x) + 0.5f) * 2 / Size - 1, (float(y) + 0.5f) * 2 / Size - 1);
            place.x /= Slimness;
            float rim = Sqrt(Max(1 - place.y * place.y, 0)) * (1 - Narrowing * place.y);
            bool isCut = Abs(place.x) > rim || std::ranges::any_of(Cracks, [&](const Crack& crack) {
                             return DistanceTo(crack, place) < 0.025f;
                         });
            drawing.At(x, y)[3] = isCut ? 255 : 0;
        }
    return VazirTracer::Trace(drawing);
}
}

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
    static const ShardPattern pieces = FindPieces();
    ShatterEffect::Play(rect, pieces);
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
    Vector2 half = rect.Size() * 0.5f;
    float width = half.x * Slimness;
    mesh.Use(nullptr);

    // A fan around its lightest point. The shader sees it as a box whose edge is the rim.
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

    // The first hit leaves one. After two thirds of its hits, all are there.
    int cracks = _hits == 0 ? 0 : std::clamp(SeenCracks * _hits * 3 / (2 * hitsToBreak), 1, SeenCracks);
    for (int i = 0; i < cracks; ++i) {
        std::vector<Vector2> points = Cracks[i];
        for (Vector2& point : points) point = {point.x * width, point.y * half.y};
        mesh.AddLine(points, 4, crackColor);
    }
}
