#include "engine/render/Texture.h"

#include "engine/base/Log.h"
#include "engine/jobs/Answers.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Component.h"
#include "engine/render/Gpu.h"
#include "engine/render/Graphics.h"

#include <epoxy/gl.h>

#include <array>
#include <bit>
#include <filesystem>
#include <mutex>
#include <unordered_map>

struct GpuTexture {
    GpuName name, depth, framebuffer;
    uint32_t version = 0;
    std::array<int, 4> storage{}; // levels, format, width, height
};

namespace {

GpuName MakeTexture() {
    GLuint name;
    glCreateTextures(GL_TEXTURE_2D, 1, &name);
    return GpuName(GpuName::Texture, name);
}
}

Texture::Texture() = default;
Texture::Texture(Image image) : image(std::move(image)) {}
Texture::~Texture() = default;

unsigned Texture::OnGpu() const {
    if (_gpu && _gpu->version == _version) return _gpu->name;
    static const uint8_t black[4] = {0, 0, 0, 255};
    Upload(image.IsEmpty() ? black : image.pixels.data(), std::max(image.width, 1),
           std::max(image.height, 1));
    _gpu->version = _version;
    return _gpu->name;
}

unsigned Texture::Upload(const uint8_t* pixels, int width, int height, bool isOneChannel) const {
    int levels = isSmooth ? std::bit_width(unsigned(std::max(width, height))) : 1;
    GLenum format = isOneChannel ? GL_R8 : isColor ? GL_SRGB8_ALPHA8 : GL_RGBA8;

    // New pixels go where the old ones were. Without a graphics card, new storage each time would take up
    // gigabytes: the C library seldom finds room for it where it has just freed as much.
    std::array storage{levels, int(format), width, height};
    if (!_gpu || _gpu->storage != storage) {
        _gpu = std::make_unique<GpuTexture>();
        _gpu->name = MakeTexture();
        _gpu->storage = storage;
        glTextureStorage2D(_gpu->name, levels, format, width, height);
    }
    GLuint name = _gpu->name;
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTextureSubImage2D(name, 0, 0, 0, width, height, isOneChannel ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE,
                        pixels);
    if (levels > 1) glGenerateTextureMipmap(name);
    GLint wrap = repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    glTextureParameteri(name, GL_TEXTURE_WRAP_S, wrap);
    glTextureParameteri(name, GL_TEXTURE_WRAP_T, wrap);
    glTextureParameteri(name, GL_TEXTURE_MAG_FILTER, isSmooth ? GL_LINEAR : GL_NEAREST);
    glTextureParameteri(name, GL_TEXTURE_MIN_FILTER, levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST);
    return name;
}

// All peers in a process share the files.
std::shared_ptr<Texture> LoadAsset(const Json& source, const Texture*) {
    static std::mutex lock;
    static auto& loaded = *new std::unordered_map<std::string, std::weak_ptr<Texture>>();
    const std::string& path = source.AsText();
    std::string file = Assets::FindFile(path, {".png"});
    if (file.empty()) return nullptr;

    std::lock_guard guard(lock);
    std::shared_ptr<Texture> texture = loaded[file].lock();
    if (!texture) {
        texture = std::make_shared<Texture>();
        if (!LoadPng(texture->image, file)) return nullptr;
        texture->name = std::filesystem::path(path).filename();
        texture->isColor = !texture->name.ends_with("Data");
        loaded[file] = texture;
    }
    Assets::Remember(texture.get(), path);
    return texture;
}

// Textures that are drawn into

RenderTexture::RenderTexture(int width, int height, Format format)
    : width(std::max(width, 1)), height(std::max(height, 1)), format(format) {
    repeats = false;
}

unsigned RenderTexture::OnGpu() const {
    Framebuffer();
    return _gpu->name;
}

unsigned RenderTexture::Framebuffer() const {
    if (_gpu) return _gpu->framebuffer;
    _gpu = std::make_unique<GpuTexture>();
    GLuint color = (_gpu->name = MakeTexture()), depth = (_gpu->depth = MakeTexture()), framebuffer;
    // Pictures hold sRGB bytes; sampling them gives linear light.
    glTextureStorage2D(color, 1,
                       format == Color8    ? GL_SRGB8_ALPHA8
                       : format == Light16 ? GL_RGBA16F
                                           : GL_R8,
                       width, height);
    glTextureStorage2D(depth, 1, GL_DEPTH_COMPONENT32F, width, height);
    glTextureParameteri(color, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTextureParameteri(color, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTextureParameteri(color, GL_TEXTURE_MIN_FILTER, isSmooth ? GL_LINEAR : GL_NEAREST);
    glTextureParameteri(color, GL_TEXTURE_MAG_FILTER, isSmooth ? GL_LINEAR : GL_NEAREST);
    glCreateFramebuffers(1, &framebuffer);
    _gpu->framebuffer = GpuName(GpuName::Framebuffer, framebuffer);
    glNamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, color, 0);
    glNamedFramebufferTexture(framebuffer, GL_DEPTH_ATTACHMENT, depth, 0);
    const float black[4] = {0, 0, 0, 1}, far = 1;
    glClearNamedFramebufferfv(framebuffer, GL_COLOR, 0, black);
    glClearNamedFramebufferfv(framebuffer, GL_DEPTH, 0, &far);
    return framebuffer;
}

// Reading back

Image RenderTexture::Read() const {
    if (!Graphics::IsOpen()) {
        LogWarning("[RenderTexture] '{}' cannot be read: there is no graphics device", name);
        return {};
    }
    GpuScope gpu;
    Image read(width, height);
    glGetTextureImage(OnGpu(), 0, GL_RGBA, GL_UNSIGNED_BYTE, GLsizei(read.pixels.size()), read.pixels.data());
    return read;
}

// The device copies the pixels as they are now; a later frame fetches the copy.
void RenderTexture::ReadLater(const Component* owner, std::function<void(const Image&)> answer) const {
    if (!Graphics::IsOpen()) return answer({});
    GpuScope gpu;
    GLuint buffer;
    glCreateBuffers(1, &buffer);
    GLsizei size = width * height * 4;
    glNamedBufferData(buffer, size, nullptr, GL_STREAM_READ);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
    glGetTextureImage(OnGpu(), 0, GL_RGBA, GL_UNSIGNED_BYTE, size, nullptr);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);

    auto copy = std::make_shared<GpuName>(GpuName::Buffer, buffer);
    ExpectAnswer(owner, nullptr, [copy, width = width, height = height, answer = std::move(answer)] {
        Image read(width, height);
        {
            GpuScope gpu;
            glGetNamedBufferSubData(*copy, 0, GLsizeiptr(read.pixels.size()), read.pixels.data());
        }
        answer(read);
    });
}
