// Everything drawable in the current peer's scenes. For the renderer's own files.
#pragma once

#include "engine/objects/Object.h"
#include "engine/render/Instances.h"
#include "engine/render/Renderer.h"
#include "engine/render/View.h"

#include <vector>

class AmbientLight;
class AmbientShade;
class Camera;
class CoveredThings;
class DrawList;
class Light;
class PostVolume;
class SceneFog;
struct Swarm;

class RenderWorld {
public:
    static RenderWorld& Current();

    std::vector<Renderer*> renderers; // active ones
    struct Memory {
        int64_t lastChange;     // the frame in which it last moved, or changed shape
        bool isCovered = false; // by other things, in the last picture
    };
    std::vector<Memory> memories; // the renderers'
    std::vector<Light*> lights;
    std::vector<Camera*> cameras; // in drawing order
    std::vector<AmbientLight*> ambients;
    std::vector<AmbientShade*> shades;
    std::vector<PostVolume*> postVolumes;
    std::vector<SceneFog*> fogs;

    std::vector<Swarm*> swarms;

    // Meshes that are only drawn in this frame.
    std::vector<Instances> instances;

    // Checks what has moved or changed since the last call.
    void Refresh();

    // What a camera sees. Renderers remember that they were seen. With `covered`, some are held back there.
    void Collect(const View& view, uint32_t layers, uint32_t renderingLayers, const Camera* camera,
                 DrawList& list, CoveredThings* covered = nullptr);

    // The same without a picture: what it saw is only determined when somebody asks.
    void NoteGlance(const Camera& camera);
    bool WasGlancedAt(const Renderer& renderer) const; // in the last frame

    // Renderers that cast shadows.
    class Casters {
    public:
        bool IsEmpty() const { return _renderers.empty() && _instances.empty(); }
        uint64_t Changes(const View& view) const; // differs whenever their shadows in a light's view do
        void Collect(const View& view, DrawList& list) const;

    private:
        friend class RenderWorld;
        std::vector<const Renderer*> _renderers;
        std::vector<const Instances*> _instances;
    };
    Casters FindCasters(int64_t frame, bool movedSince) const; // those changed since a frame, or the rest

private:
    static Bounds Reach(const Renderer& renderer); // a box around everything that it can show
    static bool Sees(const View& view, uint32_t layers, uint32_t renderingLayers, const Renderer& renderer,
                     const Bounds& bounds);

    struct Glance {
        View view;
        uint32_t layers, renderingLayers;
        int64_t frame;
    };
    std::vector<Glance> _glances;
};

Bounds Turn(const Bounds& box, const Matrix4& pose); // the box around the rotated box
