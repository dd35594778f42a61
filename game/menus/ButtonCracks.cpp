/*
 * Draws the sides of the shards near the hit as lines, which reach further as the amount grows.
 */
#include "game/menus/ButtonCracks.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(ButtonCracks) {}

void ButtonCracks::Awake() { transform.SetSiblingIndex(0); }

void ButtonCracks::Fill(UiMesh& mesh) {
    if (amount <= 0) return;
    Rect area = rect.GetRect();
    float reach = 0.65f * amount * Max(area.width, area.height);
    auto isOnRim = [](float a, float b) { return a == b && (a == 0 || a == 1); };
    mesh.Use(nullptr);
    for (const ShardPattern::Shard& shard : pattern.shards)
        for (size_t i = 0; i < shard.size(); ++i) {
            // Neighbours share a side, which runs the other way in the other one.
            Vector2 from = shard[i], to = shard[(i + 1) % shard.size()];
            // A side from x 0.2 to 0.6 is drawn, its twin from 0.6 to 0.2 is not. Sides on the
            // element's own edge are left out.
            if (from.x > to.x || isOnRim(from.x, to.x) || isOnRim(from.y, to.y)) continue;
            Vector2 a(area.x + from.x * area.width, area.y + from.y * area.height);
            Vector2 b(area.x + to.x * area.width, area.y + to.y * area.height);
            if (Distance(b, hit) < Distance(a, hit)) std::swap(a, b);
            float near = Distance(a, hit), far = Distance(b, hit);
            if (near >= reach) continue;
            // With reach 100, near 60 and far 140, the line is cut at (100 - 60) / 80, halfway.
            if (far > reach) b = Lerp(a, b, (reach - near) / (far - near));
            // From 3 wide at the hit towards 1 at the limit.
            mesh.AddLine({a, b}, 3 - 2 * near / reach, color);
        }
}
