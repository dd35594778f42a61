// What the renderer's own files share about the device: turns, and the names of objects on it.
#pragma once

#include <functional>
#include <string>

// While it exists, this thread can call OpenGL. Scopes can be nested.
class GpuScope {
public:
    GpuScope();
    ~GpuScope();
    GpuScope(const GpuScope&) = delete;
};

// A device that a window has created. `makeCurrent` is told whether this thread takes the context or releases
// it. Throws GraphicsError if its driver lacks something.
void OpenGpu(std::function<void(bool take)> makeCurrent);

// An OpenGL object that is deleted with its owner, on whatever thread that happens.
class GpuName {
public:
    enum Kind { None, Buffer, Texture, Framebuffer, VertexArray, Program, Count };

    GpuName() = default;
    GpuName(Kind kind, unsigned name) : _name(name), _kind(kind) {}
    GpuName(GpuName&& other) noexcept : _name(other._name), _kind(other._kind) { other._kind = None; }
    GpuName& operator=(GpuName&& other) noexcept {
        std::swap(_name, other._name), std::swap(_kind, other._kind);
        return *this;
    }
    ~GpuName();

    operator unsigned() const { return _name; }

private:
    unsigned _name = 0;
    Kind _kind = None;
};
