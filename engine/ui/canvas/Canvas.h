// Draws all graphics on and below its object, the later ones over the earlier ones.
//
// The elements of a canvas on the screen lie in a world of their own, whose coordinates are pixels from the
// bottom left. Others stand in the scene like any object, where cameras see them, or right before a camera.
// A canvas below another one only gives its elements another draw order among those around them.
#pragma once

#include "engine/render/Renderer.h"
#include "engine/ui/canvas/Graphic.h"

class Camera;

// An element under a pointer.
struct UiHit {
    Ref<GameObject> object;
    Ref<Canvas> canvas;
    Vector3 point; // in the world
    float distance = 0;

    explicit operator bool() const { return bool(object); }
};

class Canvas : public Renderer {
    COMPONENT(Canvas, Renderer);

public:
    Canvas();

    enum Kind : uint8_t { OnScreen, InWorld, BeforeCamera };
    Kind kind = OnScreen;
    int order = 0; // higher ones are drawn over lower ones

    // The screen measures this many of its elements' units at least; 0: units are pixels.
    Vector2 referenceSize{1280, 720};
    float planeDistance = 1;     // from its camera
    Ref<Camera> camera;          // through which pointers look at it; a canvas on the screen needs none
    float ScaleFactor() const;   // pixels in a unit
    Camera* EventCamera() const; // none for a canvas on the screen

    // Joins what changed into the mesh now, for all canvases: for pictures within a frame.
    static void UpdateAll();
    static void DrawOnScreen();                     // over the frame's picture
    static Canvas* Above(const GameObject& object); // the nearest one, also on the object itself
    static const std::vector<Canvas*>& All();       // active ones, as they came
    bool IsRoot() const;

    // What a pointer at that pixel points along; none in the world without a camera.
    std::optional<Ray> PointerRay(Vector2 pixel) const;
    // Elements under a pixel of the picture that stop pointers, the front-most first.
    void Raycast(Vector2 pixel, std::vector<UiHit>& hits);

    const std::shared_ptr<Mesh>& GetMesh() const override { return _mesh; }

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    friend class RectTransform;

    // A graphic as it is drawn.
    struct Drawn {
        Graphic* graphic;
        int32_t id;
        const Material* material;
        Matrix4 pose; // on the canvas
        float alpha;
        Color tint;
        Vector4 clip;
        uint32_t version;
        int order;
        bool stopsPointers;
        bool operator==(const Drawn&) const = default;
    };
    // What an element has from those above it.
    struct Inherited {
        Matrix4 pose;
        float alpha = 1;
        Vector4 clip{-1e9f, -1e9f, 1e9f, 1e9f};
        int order = 0;
        bool stopsPointers = true;
    };

    Vector2 PlaceOnScreen(Vector2 pivot);
    void PlaceBeforeCamera();
    void Collect();
    void Collect(Transform& at, Inherited from);
    void Join();
    void Refresh();

    std::shared_ptr<Mesh> _mesh;
    std::vector<Drawn> _now, _joined;
    bool _isRenderer = false; // known to the cameras
};
ENUM(Canvas::Kind);
