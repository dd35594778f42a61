// For drawing by hand: the game's own passes, particles, decals and the user interface use it. Each call
// draws at once, on top of what is there, so many small things are best put into one mesh.
//
//     Painter painter(texture);
//     painter.Clear();
//     painter.Draw(mesh, pose, material);
//
// Without a device it does nothing.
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

    // At first x points right and y up, in pixels from the bottom left. To draw onto the screen, pass its
    // size, since a picture of the frame can have more pixels. Or look through a camera.
    void LookAtPixels() { LookAtPixels({float(_width), float(_height)}); }
    void LookAtPixels(Vector2 size);
    void LookThrough(const Camera& camera);

    // From now on only these pixels change, in the same coordinates.
    void Clip(std::optional<Rect> pixels);

    void Draw(const std::shared_ptr<Mesh>& mesh, const Matrix4& pose, const Material& material,
              const MaterialValues* values = nullptr, uint32_t part = 0);
    void Draw(const std::shared_ptr<Mesh>& mesh, std::span<const Matrix4> poses, const Material& material,
              const MaterialValues* values = nullptr, uint32_t part = 0);
    void Draw(Renderer& renderer, const Material* instead = nullptr);

    // Fills the whole target; texture coordinates run from 0 to 1.
    void Fill(const Material& material, const MaterialValues* values = nullptr);

    // What the target currently shows, for materials that change it.
    std::shared_ptr<RenderTexture> Copy();

private:
    friend void DrawCamera(const Camera& camera, RenderTexture& target, float sharpness);
    Painter(unsigned framebuffer, int width, int height, const View& view, const FrameLight& light);
    template <class Add>
    void DrawNow(Add add);

    std::unique_ptr<GpuScope> _gpu; // null without a device
    unsigned _framebuffer = 0;
    int _width, _height;
    View _view;
    FrameLight _light;
    std::optional<Rect> _clip;
    bool _testsDepth = false;
    Vector2 _pixels; // the size that represents the whole target
};
