// Pictures for shaders to read. Row 0 is the bottom. Their pixels stay readable and are uploaded when first
// drawn, and again after Changed().
#pragma once

#include "engine/base/Counted.h"
#include "engine/data/Json.h"
#include "engine/render/Image.h"

#include <functional>
#include <memory>

class Component;
struct GpuTexture;

class Texture : public Counted<Texture> {
public:
    Texture();
    explicit Texture(Image image);
    virtual ~Texture();
    Texture(const Texture&) = delete;

    std::string name;
    Image image;
    bool isColor = true;  // its bytes are sRGB; false for data such as masks
    bool isSmooth = true; // blends neighbouring pixels, and has smaller copies for distance
    bool repeats = true;  // otherwise the border continues for ever

    virtual int Width() const { return image.width; }
    virtual int Height() const { return image.height; }

    void Changed() { ++_version; }

    // For the renderer, inside a GpuScope.
    virtual unsigned OnGpu() const;

protected:
    // Copies all pixels to the device, and returns its name for them. One channel, a byte each, is read as red.
    unsigned Upload(const uint8_t* pixels, int width, int height, bool isOneChannel = false) const;

    mutable std::unique_ptr<GpuTexture> _gpu;
    uint32_t _version = 1;
};

// A texture that cameras and passes draw into.
class RenderTexture : public Texture, public Counted<RenderTexture> {
public:
    enum Format : uint8_t {
        Color8,  // sRGB; can be read back
        Light16, // linear light beyond 1
        Mask8,   // one channel
    };
    RenderTexture(int width, int height, Format format = Color8);

    const int width, height;
    const Format format;
    int Width() const override { return width; }
    int Height() const override { return height; }

    // The picture as it is now. Empty, with a warning, if the peer has no device.
    Image Read() const;

    // Answers in a later frame, in the order of the requests; an empty image means an error. If the owner is
    // gone, there is no answer.
    void ReadLater(const Component* owner, std::function<void(const Image&)> answer) const;

    unsigned OnGpu() const override;
    unsigned Framebuffer() const; // for drawing into it, with depth
};

// From a PNG file in the content folder, without its extension. If the name ends in "Data", it isn't colour.
std::shared_ptr<Texture> LoadAsset(const Json& source, const Texture*);
