/*
 * Throws a burst of small fading squares from a UI element. Play copies a template under the
 * element's parent, converts the element's corners to the copy's space and hands the area to
 * Begin, which rolls the parts that Fill draws. Parts and sizes share an index, so both lists must
 * change together.
 */
#include "game/menus/UIParticleBurst.h"

#include "engine/math/Matrix.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(UIParticleBurst) {
    FIELDS(countMin, countMax, sizeMin, sizeMax, speedMin, speedMax, upBias, directionBiasY, dragMin, dragMax,
           spin, lifeMin, lifeMax);
}

void UIParticleBurst::Play(const GameObject& original, const RectTransform& element, bool fromAllOfIt) {
    auto& burst = *Instantiate(original, element.transform.Parent()).Get<UIParticleBurst>();
    Matrix4 fromWorld = PlaceOver(element, burst.gameObject);
    Vector3 corners[4];
    element.WorldCorners(corners);
    Vector3 low = fromWorld.Point(corners[0]), high = fromWorld.Point(corners[2]);
    if (!fromAllOfIt) low = high = (low + high) * 0.5f;
    burst.Begin({low.x, low.y, high.x - low.x, high.y - low.y});
}

void UIParticleBurst::Begin(Rect area) {
    Random& dice = Dice();
    for (int i = RoundToInt(dice.Float(float(countMin), float(countMax))); i > 0; --i) {
        Part part{.life = dice.Float(lifeMin, lifeMax)};
        part.drag = dice.Float(dragMin, dragMax);
        part.position = {dice.Float(area.x, area.x + area.width), dice.Float(area.y, area.y + area.height)};
        Vector2 way = dice.OnCircle();
        // A bias of 1 turns every direction upwards, -1 downwards, and 0 changes nothing. With
        // 0.5, a y of -0.8 becomes 0.4 - 0.4 = 0.
        way.y = Abs(way.y) * directionBiasY + way.y * (1 - Abs(directionBiasY));
        // Straight down with a bias of 0.5 cancels to zero, which has no direction, so it becomes
        // up.
        way = way.Length() < 0.01f ? Vector2(0, 1) : way.Normalized();
        part.velocity = way * dice.Float(speedMin, speedMax) + Vector2(0, upBias);
        part.angle = dice.Float(0, 2 * Pi);
        part.spin = dice.Float(-spin, spin) * DegToRad;
        _parts.push_back(part);
        _sizes.push_back(dice.Float(sizeMin, sizeMax));
    }
}

void UIParticleBurst::Fill(UiMesh& mesh) {
    mesh.Use(nullptr);
    for (size_t i = 0; i < _parts.size(); ++i) {
        // Sizes are half an edge: 3 gives a square 6 wide.
        float half = _sizes[i];
        Color faded = color * Color(1, 1, 1, Opacity(_parts[i]));
        mesh.AddBox({-half, -half, 2 * half, 2 * half}, {faded});
        for (size_t k = mesh.vertices.size() - 4; k < mesh.vertices.size(); ++k)
            mesh.vertices[k].position = _parts[i].Place(mesh.vertices[k].position);
    }
}
