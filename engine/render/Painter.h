// Draws by hand: the game's own passes, particles, decals and the user interface go through it. Each call
// draws at once, over what is there; so whoever has many small things puts them into one mesh.
//
//     Painter painter(texture);
//     painter.Clear();
//     painter.Draw(mesh, pose, material);
//
// Without a device nothing happens.
#pragma once

#include "engine/math/Shapes.h"
#include "engine/render/DrawList.h"
#include "engine/render/FrameData.h"
#include "engine/render/View.h"

#include <memory>
#include <optional>

class Camera;
class GpuScope;
class RenderTexture;
class Renderer;

class Painter {
public:
    explicit Painter(RenderTexture& target);
    ~Painter();
    Painter(const Painter&) = delete;

    int Width() const { return _width; }
    int Height() const { return _height; }

    void Clear(Color color = {0, 0, 0, 0});

    // At first x goes right and y up, in pixels from the bottom left. Whoever draws onto the screen says its
    // size, since a picture of the frame may have more pixels. Or all is seen as through a camera.
    void LookAtPixels() { LookAtPixels({float(_width), float(_height)}); }
    void LookAtPixels(Vector2 size);
    void LookThrough(const Camera& camera);

    // Only these pixels change from now on, counted in the same way.
    void Clip(std::optional<Rect> pixels);

    void Draw(const std::shared_ptr<Mesh>& mesh, const Matrix4& pose, const Material& material,
              const MaterialValues* values = nullptr, uint32_t part = 0);
    void Draw(const std::shared_ptr<Mesh>& mesh, std::span<const Matrix4> poses, const Material& material,
              const MaterialValues* values = nullptr, uint32_t part = 0);
    void Draw(Renderer& renderer, const Material* instead = nullptr);

    // The whole target; texture coordinates go from 0 to 1.
    void Fill(const Material& material, const MaterialValues* values = nullptr);

    // What the target shows now, for materials that change it.
    std::shared_ptr<RenderTexture> Copy();

private:
    friend void DrawCamera(const Camera& camera, RenderTexture& target, float sharpness);
    Painter(unsigned framebuffer, int width, int height, const View& view, const FrameLight& light);
    template <class Add>
    void DrawNow(Add add);

    std::unique_ptr<GpuScope> _gpu; // none without a device
    unsigned _framebuffer = 0;
    int _width, _height;
    View _view;
    FrameLight _light;
    std::optional<Rect> _clip;
    bool _testsDepth = false;
    Vector2 _pixels; // the size that stands for the whole target
};
