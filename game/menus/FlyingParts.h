// Small things that fly over the user interface for a moment, on real time, and fall.
#pragma once

#include "engine/ui/canvas/Graphic.h"

#include <vector>

class FlyingParts : public Graphic {
    COMPONENT(FlyingParts, Graphic);

public:
    float gravity = 3500; // units per square second
    float fadeSeconds = 0.4f;

protected:
    struct Part {
        Vector2 position, velocity;
        float angle = 0, spin = 0; // radians, and per second
        float drag = 0;            // per second
        float life = 1.4f;         // seconds

        Vector2 Place(Vector2 offset) const; // of a point beside its middle
    };

    // Puts an object on the canvas of an element, right over it, and gives the way from the world to there.
    static Matrix4 PlaceOver(const RectTransform& element, GameObject& object);
    float Opacity(const Part& part) const;
    void Update() override;

    std::vector<Part> _parts;

private:
    float _age = 0;
};
