#include "engine/render/Painter.h"

#include "engine/render/Camera.h"
#include "engine/render/Gpu.h"
#include "engine/render/Graphics.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "engine/render/Texture.h"

#include <epoxy/gl.h>

#include <cmath>

namespace {

View PixelView(Vector2 size) {
    constexpr float Reach = 10000;
    return View({0, 0, 0}, {}, Matrix4::Orthographic(0, size.x, 0, size.y, -Reach, Reach), -Reach, Reach);
}

const std::shared_ptr<Mesh>& UnitSquare() {
    static const auto& square = *new std::shared_ptr<Mesh>([] {
        auto mesh = std::make_shared<Mesh>();
        mesh->positions = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
        mesh->uv[0] = {{0, 0, 0, 0}, {0, 1, 0, 0}, {1, 1, 0, 0}, {1, 0, 0, 0}};
        mesh->indices = {0, 1, 2, 0, 2, 3};
        mesh->Changed();
        return mesh;
    }());
    return square;
}
}

Painter::Painter(RenderTexture& target) : _width(target.width), _height(target.height) {
    LookAtPixels();
    if (!Graphics::IsOpen()) return;
    _gpu = std::make_unique<GpuScope>();
    _framebuffer = target.Framebuffer();
}

Painter::Painter(unsigned framebuffer, int width, int height, const View& view, const FrameLight& light)
    : _gpu(std::make_unique<GpuScope>()), _framebuffer(framebuffer), _width(width), _height(height),
      _view(view), _light(light), _testsDepth(true), _pixels(float(width), float(height)) {}

Painter::~Painter() = default;

template <class Add>
void Painter::DrawNow(Add add) {
    if (!_gpu) return;
    DrawList list(_view);
    add(list);
    list.Sort();

    // Another painter can have been at work since.
    glBindFramebuffer(GL_FRAMEBUFFER, _framebuffer);
    glViewport(0, 0, _width, _height);
    SetUsualState();
    if (_clip) {
        glEnable(GL_SCISSOR_TEST);
        float x = float(_width) / _pixels.x, y = float(_height) / _pixels.y;
        int left = int(std::floor(_clip->x * x)), right = int(std::ceil((_clip->x + _clip->width) * x));
        int bottom = int(std::floor(_clip->y * y)), top = int(std::ceil((_clip->y + _clip->height) * y));
        glScissor(left, bottom, Max(right - left, 0), Max(top - bottom, 0));
    }
    SetFrameView(_view, _width, _height, _light);
    list.Upload();
    if (!_testsDepth) glDepthFunc(GL_ALWAYS);
    list.Draw(Shader::Color, DrawList::AllOfThem);
    glDepthFunc(GL_LEQUAL);
    glDisable(GL_SCISSOR_TEST);
}

void Painter::Clear(Color color) {
    if (!_gpu) return;
    float far = 1;
    glClearNamedFramebufferfv(_framebuffer, GL_COLOR, 0, &color.r);
    glClearNamedFramebufferfv(_framebuffer, GL_DEPTH, 0, &far);
}

void Painter::LookAtPixels(Vector2 size) {
    _pixels = size;
    _view = PixelView(size);
    _testsDepth = false;
}

void Painter::LookThrough(const Camera& camera) {
    _testsDepth = true;
    _view = camera.GetView({float(_width), float(_height)});
}

void Painter::Clip(std::optional<Rect> pixels) { _clip = pixels; }

void Painter::Draw(const std::shared_ptr<Mesh>& mesh, const Matrix4& pose, const Material& material,
                   const MaterialValues* values, uint32_t part) {
    Draw(mesh, std::span(&pose, 1), material, values, part);
}

void Painter::Draw(const std::shared_ptr<Mesh>& mesh, std::span<const Matrix4> poses,
                   const Material& material, const MaterialValues* values, uint32_t part) {
    if (mesh) DrawNow([&](DrawList& list) { list.Add(mesh, part, material, poses, values); });
}

void Painter::Draw(Renderer& renderer, const Material* instead) {
    renderer.Refresh();
    DrawNow([&](DrawList& list) { list.Add(renderer, instead); });
}

void Painter::Fill(const Material& material, const MaterialValues* values) {
    if (!_gpu) return;
    View view = _view;
    Vector2 pixels = _pixels;
    bool testsDepth = _testsDepth;
    LookAtPixels();
    Draw(UnitSquare(), Matrix4::Pose({}, {}, {float(_width), float(_height), 1}), material, values);
    _view = view, _pixels = pixels, _testsDepth = testsDepth;
}

std::shared_ptr<RenderTexture> Painter::Copy() {
    auto copy = std::make_shared<RenderTexture>(_width, _height, RenderTexture::Light16);
    if (!_gpu) return copy;
    glBlitNamedFramebuffer(_framebuffer, copy->Framebuffer(), 0, 0, _width, _height, 0, 0, _width, _height,
                           GL_COLOR_BUFFER_BIT, GL_NEAREST);
    return copy;
}
