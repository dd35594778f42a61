// What the current peer's scenes hold to be drawn. For the renderer's own files.
#pragma once

#include "engine/objects/Object.h"
#include "engine/render/Instances.h"
#include "engine/render/Renderer.h"

#include <vector>

class AmbientLight;
class AmbientShade;
class Camera;
class DrawList;
class Light;
class PostVolume;
class SceneFog;
struct Swarm;
struct View;

class RenderWorld {
public:
    static RenderWorld& Current();

    std::vector<Renderer*> renderers; // active ones
    std::vector<Light*> lights;
    std::vector<Camera*> cameras; // in drawing order
    std::vector<AmbientLight*> ambients;
    std::vector<AmbientShade*> shades;
    std::vector<PostVolume*> postVolumes;
    std::vector<SceneFog*> fogs;

    std::vector<Swarm*> swarms;

    // Meshes that are drawn in this frame only.
    std::vector<Instances> instances;

    // Looks at what moved or changed since the last time.
    void Refresh();

    // What a camera sees. Renderers remember that they were seen.
    void Collect(const View& view, uint32_t layers, uint32_t renderingLayers, const Camera* camera,
                 DrawList& list);

    // The same without a picture.
    void NoteSeen(const View& view, uint32_t layers, uint32_t renderingLayers);

    // What casts shadows into a light's view. `change` differs whenever the shadows do.
    void CollectCasters(const View& view, DrawList& list, uint64_t& change);

private:
    static bool Sees(const View& view, uint32_t layers, uint32_t renderingLayers, const Renderer& renderer);
};

Bounds Turn(const Bounds& box, const Matrix4& pose); // the box around the turned box
