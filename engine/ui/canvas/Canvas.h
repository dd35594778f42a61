// Draws all graphics on its object and the object's children, the later ones over the earlier ones.
//
// A canvas on the screen has its elements in a world of their own, whose coordinates are pixels from the
// bottom left. Other canvases are in the scene like any object, where cameras see them, or right in front of
// a camera. A canvas inside another one only changes its elements' draw order among those around them.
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

    // The screen measures at least this many of its elements' units; 0: units are pixels.
    Vector2 referenceSize{1280, 720};
    float planeDistance = 1;     // from its camera
    Ref<Camera> camera;          // pointers use it to look at the canvas; one on the screen needs none
    float ScaleFactor() const;   // pixels per unit
    Camera* EventCamera() const; // null for a canvas on the screen

    // Adds everything that has changed to the mesh now, for all canvases: for pictures within a frame.
    static void UpdateAll();
    static void DrawOnScreen();                     // on top of the frame's picture
    static Canvas* Above(const GameObject& object); // the nearest one, including on the object itself
    static const std::vector<Canvas*>& All();       // active ones, in the order they became active
    bool IsRoot() const;

    // The ray along which a pointer at that pixel points; none in the world without a camera.
    std::optional<Ray> PointerRay(Vector2 pixel) const;
    // Elements under a pixel of the picture that stop pointers, front-most first.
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
    // What an element inherits from its parents.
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
    bool _isRenderer = false; // cameras know about it
};
ENUM(Canvas::Kind);
