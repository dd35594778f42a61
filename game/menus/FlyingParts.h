// Small things that fly across the user interface for a moment and fall. They move in real time.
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

        Vector2 Place(Vector2 offset) const; // of a point relative to its middle
    };

    // Puts an object on an element's canvas, right on top of the element, and returns the transform from the world to
    // it.
    static Matrix4 PlaceOver(const RectTransform& element, GameObject& object);
    float Opacity(const Part& part) const;
    void Update() override;

    std::vector<Part> _parts;

private:
    float _age = 0;
};
