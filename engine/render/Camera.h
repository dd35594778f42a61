// An eye. Enabled cameras draw to the screen each frame, in order; a disabled one only draws on request.
#pragma once

#include "engine/objects/Component.h"
#include "engine/render/View.h"

#include <memory>

class RenderTexture;

class Camera : public Component {
    COMPONENT(Camera, Component);

public:
    float fieldOfView = 60; // vertical, in degrees
    float nearPlane = 0.05f, farPlane = 500;
    float orthographicSize = 0; // half the height of a picture without perspective; 0: with perspective
    Color background{0.012f, 0.014f, 0.018f};
    bool keepsBackground = false; // draws over what earlier cameras drew
    int order = 0;
    uint32_t layers = ~0u;
    uint32_t renderingLayers = ~0u;

    bool drawsShadows = true;
    bool drawsPostProcessing = true;
    bool sharesMoods = true; // its pictures are affected by the player's PostVolumes
    bool isAntiAliased = true;
    bool drawsFog = true;
    bool drawsOutlines = true;

    std::shared_ptr<RenderTexture> target; // null: the screen

    // Draws now, and is finished when the call returns. False without a device.
    bool Render(RenderTexture& texture);

    // Pixels of the picture, from its bottom left; z is the distance along the view, negative behind it.
    Vector3 WorldToScreen(Vector3 point) const;
    Vector3 WorldToViewport(Vector3 point) const; // the same with 0..1 for x and y
    Ray ScreenToRay(Vector2 pixel) const;
    Ray ViewportToRay(Vector2 point) const;
    Vector3 ViewportToWorld(Vector3 point) const; // z: how far in front
    Vector2 PixelSize() const;                    // its target's or the screen's

    View GetView() const { return GetView(PixelSize()); }
    View GetView(Vector2 pixelSize) const;
    bool Sees(const Bounds& box) const { return GetView().Sees(box); }

    // Each can be null.
    static Camera* Main();       // the first active one whose object has the tag "MainCamera"
    static Camera* PlayerView(); // the one this peer's player looks through, as set by the player
    static Camera* Viewer() { return PlayerView() ? PlayerView() : Main(); }
    static void SetPlayerView(Camera* camera);

protected:
    void OnEnable() override;
    void OnDisable() override;
};

// A place worth a picture: "./play --picture FILE --view NAME" takes its object's name.
class Viewpoint : public Component {
    COMPONENT(Viewpoint, Component);

public:
    float fieldOfView = 60;
};
