#include "engine/render/Gpu.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/render/Graphics.h"

#include <epoxy/egl.h>
#include <epoxy/gl.h>

#include <mutex>
#include <vector>

namespace {

struct Gpu {
    std::recursive_mutex turn;
    int depth = 0; // of nested scopes
    std::function<void(bool)> makeCurrent;
    Graphics::Device device;

    std::mutex trashLock;
    std::vector<unsigned> trash[GpuName::Count];
};

// Lives as long as the process, since assets in statics can be deleted late.
Gpu& TheGpu() {
    static Gpu& gpu = *new Gpu();
    return gpu;
}

struct PeerDevice {
    bool open = false;
};
PeerLocal<PeerDevice> s_peer;

void HearDevice(GLenum, GLenum type, GLuint, GLenum, GLsizei, const GLchar* text, const void*) {
    if (type == GL_DEBUG_TYPE_ERROR) LogError("[Gpu] {}", text);
}

// What is needed beyond OpenGL 4.2, and the versions that include it.
constexpr std::pair<const char*, int> NewerParts[] = {{"GL_ARB_compute_shader", 43},
                                                      {"GL_ARB_copy_image", 43},
                                                      {"GL_ARB_texture_storage_multisample", 43},
                                                      {"GL_ARB_vertex_attrib_binding", 43},
                                                      {"GL_KHR_debug", 43},
                                                      {"GL_ARB_direct_state_access", 45}};

constexpr const char* HowToInstall = "install Mesa's driver with 'apt install libegl-mesa0 libgl1-mesa-dri'";

void OpenOffscreen() {
    auto fail = [](const char* reason) {
        throw GraphicsError(std::string("No picture can be drawn: ") + reason + "; " + HowToInstall + ".");
    };
    if (!epoxy_has_egl()) fail("EGL is missing");
    EGLDisplay display = EGL_NO_DISPLAY;
    if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless"))
        display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
    else
        display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
    if (!eglInitialize(display, nullptr, nullptr)) fail("EGL found no graphics driver");
    eglBindAPI(EGL_OPENGL_API);

    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT,
                             EGL_NONE};
    EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION,
                        4,
                        EGL_CONTEXT_MINOR_VERSION,
                        3,
                        EGL_CONTEXT_FLAGS_KHR,
                        EGL_CONTEXT_OPENGL_DEBUG_BIT_KHR, // errors reach the log
                        EGL_NONE};
    EGLConfig config;
    EGLint count = 0;
    eglChooseConfig(display, wanted, &config, 1, &count);
    EGLContext context = EGL_NO_CONTEXT;
    for (EGLint& minor = version[3]; count > 0 && context == EGL_NO_CONTEXT && minor >= 2; --minor)
        context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
    if (context == EGL_NO_CONTEXT) fail("the graphics driver has no OpenGL 4.2");

    OpenGpu([=](bool take) {
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, take ? context : EGL_NO_CONTEXT);
    });
}
}

GpuScope::GpuScope() {
    Gpu& gpu = TheGpu();
    gpu.turn.lock();
    if (gpu.depth++ > 0) return;
    gpu.makeCurrent(true);

    std::lock_guard lock(gpu.trashLock);
    auto take = [&](GpuName::Kind kind, auto&& destroy) {
        auto& names = gpu.trash[kind];
        if (!names.empty()) destroy(GLsizei(names.size()), names.data());
        names.clear();
    };
    take(GpuName::Buffer, [](GLsizei count, const GLuint* names) { glDeleteBuffers(count, names); });
    take(GpuName::Texture, [](GLsizei count, const GLuint* names) { glDeleteTextures(count, names); });
    take(GpuName::Framebuffer,
         [](GLsizei count, const GLuint* names) { glDeleteFramebuffers(count, names); });
    take(GpuName::VertexArray,
         [](GLsizei count, const GLuint* names) { glDeleteVertexArrays(count, names); });
    take(GpuName::Program, [](GLsizei count, const GLuint* names) {
        for (GLsizei i = 0; i < count; ++i) glDeleteProgram(names[i]);
    });
}

GpuScope::~GpuScope() {
    Gpu& gpu = TheGpu();
    if (--gpu.depth == 0) gpu.makeCurrent(false);
    gpu.turn.unlock();
}

GpuName::~GpuName() {
    if (_kind == None) return;
    Gpu& gpu = TheGpu();
    std::lock_guard lock(gpu.trashLock);
    gpu.trash[_kind].push_back(_name);
}

void OpenGpu(std::function<void(bool take)> makeCurrent) {
    Gpu& gpu = TheGpu();
    std::lock_guard lock(gpu.turn);
    if (gpu.makeCurrent) throw std::logic_error("the graphics device is already open");
    makeCurrent(true);
    std::string missing;
    for (auto [extension, version] : NewerParts)
        if (epoxy_gl_version() < version && !epoxy_has_gl_extension(extension)) missing = extension;
    makeCurrent(false);
    if (!missing.empty())
        throw GraphicsError("The graphics driver is too old: it lacks " + missing + ". Install a newer one.");
    gpu.makeCurrent = std::move(makeCurrent);

    GpuScope scope;
    auto text = [](GLenum what) { return std::string(reinterpret_cast<const char*>(glGetString(what))); };
    glEnable(GL_DEBUG_OUTPUT);
    glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
    glDebugMessageCallback(&HearDevice, nullptr);
    gpu.device = {text(GL_RENDERER), text(GL_VENDOR), text(GL_VERSION)};
    if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info")) { // most drivers support it by now
        GLint kilobytes = 0;
        glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, &kilobytes);
        gpu.device.memoryMB = kilobytes / 1024;
    }
    gpu.device.isSoftware = gpu.device.name.find("llvmpipe") != std::string::npos;
    s_peer->open = true;
}

namespace Graphics {

void Open() {
    Gpu& gpu = TheGpu();
    std::lock_guard lock(gpu.turn);
    if (!gpu.makeCurrent) OpenOffscreen();
    s_peer->open = true;
}

void Close() { s_peer->open = false; }
bool IsOpen() { return s_peer->open; }

const Device& GetDevice() {
    static const Device none;
    return IsOpen() ? TheGpu().device : none;
}
}
