#include "engine/window/Window.h"

#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Gpu.h"
#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "engine/window/RealDevices.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <dlfcn.h>

namespace {

struct PeerWindow {
    std::unique_ptr<Window> window;
    Event<bool&> closeAsked;
};
PeerLocal<PeerWindow> s_window;

// Everything used for drawing lives as long as the process, and so do the window and its context.
SDL_Window* s_theWindow = nullptr;

// X11 ends programs over any error, such as SDL's when it restores the resolution of a monitor that has been
// switched off.
void SurviveErrorsOfX11() {
    using Handler = int (*)(void* display, void* error);
    void* x11 = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD); // null on other desktops
    void* setHandler = x11 ? dlsym(x11, "XSetErrorHandler") : nullptr;
    if (!setHandler) return;
    reinterpret_cast<Handler (*)(Handler)>(setHandler)([](void*, void*) {
        static std::atomic_flag isTold;
        if (!isTold.test_and_set()) LogWarning("[Window] the display has refused a request");
        return 0;
    });
}

SDL_Window* OpenDesktop(const std::string& title, Vector2Int size) {
    auto fail = [](const std::string& what) {
        std::string reason = SDL_GetError();
        throw GraphicsError(what + (reason.empty() ? "" : " (" + reason + ")") +
                            ". Start the game from a desktop with OpenGL 4.2, or host without a window: "
                            "./play --headless --host");
    };
    SDL_SetHint(SDL_HINT_APP_NAME, title.c_str()); // desktops say who keeps the screen on
    SDL_SetHint(SDL_HINT_VIDEO_HIGHDPI_DISABLED, "0");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"); // so that SDL_QUIT means that the desktop has ended
    if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER) != 0) fail("There is no display for a window");
    // Without a desktop, SDL pretends to have one that nobody can see.
    std::string driver = SDL_GetCurrentVideoDriver();
    if (!std::getenv("SDL_VIDEODRIVER") &&
        (driver == "offscreen" || driver == "dummy" || driver == "evdev")) {
        SDL_ClearError();
        fail("There is no display for a window");
    }
    SurviveErrorsOfX11();
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_Rect room;
    if (SDL_GetDisplayUsableBounds(0, &room) == 0)
        size = {std::min(size.x, room.w), std::min(size.y, room.h)};
    SDL_Window* window =
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.x, size.y,
                         SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    if (!window) fail("The window cannot be opened");
    SDL_GLContext context = SDL_GL_CreateContext(window);
    if (!context) {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 2);
        context = SDL_GL_CreateContext(window);
    }
    try {
        if (!context) fail("The graphics driver is too old");
        OpenGpu([=](bool take) { SDL_GL_MakeCurrent(window, take ? context : nullptr); });
    } catch (const GraphicsError& error) {
        // Mesa can let the processor draw. It reads this whenever a display is opened.
        constexpr const char* Variable = "LIBGL_ALWAYS_SOFTWARE";
        if (std::getenv(Variable)) throw;
        LogWarning("[Window] the graphics card can't draw this game, so the processor has to: {}",
                   context ? error.what() : SDL_GetError());
        if (context) SDL_GL_DeleteContext(context);
        SDL_QuitSubSystem(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER);
        setenv(Variable, "1", 1);
        window = OpenDesktop(title, size);
        unsetenv(Variable); // programs that the game starts can use the card
    }
    return window;
}
}

Window& Window::Open(const std::string& title, Vector2Int size) {
    if (!s_theWindow)
        s_theWindow = OpenDesktop(title, size);
    else
        SDL_ShowWindow(s_theWindow);
    Graphics::Open();
    s_window->window.reset(new Window(s_theWindow));
    return *s_window->window;
}

Window* Window::Current() { return s_window->window.get(); }

Window::Window(SDL_Window* window) : _window(window), _devices(std::make_unique<RealDevices>()) {
    Vector2Int size = Size();
    Screen::SetSize(size.x, size.y);
    _devices->SetFocus(HasFocus());
    ReadClipboard();
}

Window::~Window() { SDL_HideWindow(_window); }

Vector2Int Window::Size() const {
    Vector2Int size;
    SDL_GL_GetDrawableSize(_window, &size.x, &size.y);
    return size;
}

WindowMode Window::Mode() const {
    uint32_t flags = SDL_GetWindowFlags(_window);
    if ((flags & SDL_WINDOW_FULLSCREEN_DESKTOP) == SDL_WINDOW_FULLSCREEN_DESKTOP)
        return WindowMode::Borderless;
    return flags & SDL_WINDOW_FULLSCREEN ? WindowMode::Exclusive : WindowMode::Windowed;
}

Vector2Int Window::PictureSize() const {
    if (Mode() != WindowMode::Borderless) return Size();
    Vector2Int size; // as the desktop counts, like its modes
    SDL_GetWindowSize(_window, &size.x, &size.y);
    // On a smaller display, the same share of the rows would be hard to read.
    float growth = Max(1, Min(1, float(_borderlessHeight) / float(size.y)) / _borderlessScale.y);
    return {std::max(1, RoundToInt(float(size.x) * _borderlessScale.x * growth)),
            std::max(1, RoundToInt(float(size.y) * _borderlessScale.y * growth))};
}

// The area in which a whole window can be seen; its frame takes up some of the display too.
static SDL_Rect RoomFor(SDL_Window* window) {
    int top, left, bottom, right;
    SDL_Rect room{};
    SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
    SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &room);
    return {room.x + left, room.y + top, room.w - left - right, room.h - top - bottom};
}

static void Place(SDL_Window* window, Vector2Int size) {
    SDL_Rect room = RoomFor(window);
    size = {std::min(size.x, room.w), std::min(size.y, room.h)};
    SDL_SetWindowSize(window, size.x, size.y);
    SDL_SetWindowPosition(window, room.x + (room.w - size.x) / 2, room.y + (room.h - size.y) / 2);
}

// The desktop adds the frame once the window is in place. From then on, players can put it where they like.
void Window::MakeRoomForFrame() {
    int top = 0;
    SDL_GetWindowBordersSize(_window, &top, nullptr, nullptr, nullptr);
    if (!_awaitsFrame || top == 0 || Mode() != WindowMode::Windowed) return;
    _awaitsFrame = false;
    SDL_Rect room = RoomFor(_window);
    Vector2Int size, corner;
    SDL_GetWindowSize(_window, &size.x, &size.y);
    SDL_GetWindowPosition(_window, &corner.x, &corner.y);
    if (size.x > room.w || size.y > room.h || corner.y < room.y) Place(_window, size);
}

void Window::SetMode(WindowMode mode, DisplayMode picture) {
    if (mode == WindowMode::Borderless) {
        Vector2Int desktop = Desktop().size;
        _borderlessHeight = picture.size.y;
        _borderlessScale = {float(picture.size.x) / float(desktop.x),
                            float(picture.size.y) / float(desktop.y)};
        SDL_SetWindowFullscreen(_window, SDL_WINDOW_FULLSCREEN_DESKTOP);
    } else if (mode == WindowMode::Exclusive) {
        SDL_DisplayMode wanted{
            .w = picture.size.x, .h = picture.size.y, .refresh_rate = int(picture.refreshRate + 0.5f)};
        SDL_SetWindowFullscreen(_window, 0);
        SDL_SetWindowDisplayMode(_window, &wanted);
        SDL_SetWindowFullscreen(_window, SDL_WINDOW_FULLSCREEN);
    } else {
        SDL_SetWindowFullscreen(_window, 0);
        SDL_RestoreWindow(_window);
        Place(_window, picture.size);
        _awaitsFrame = true;
    }
}

static DisplayMode Described(const SDL_DisplayMode& mode) {
    return {{mode.w, mode.h}, float(mode.refresh_rate)};
}

std::vector<DisplayMode> Window::DisplayModes() const {
    std::vector<DisplayMode> modes;
    int display = SDL_GetWindowDisplayIndex(_window);
    SDL_DisplayMode mode;
    for (int i = 0; i < SDL_GetNumDisplayModes(display); ++i)
        if (SDL_GetDisplayMode(display, i, &mode) == 0) modes.push_back(Described(mode));
    return modes;
}

DisplayMode Window::Desktop() const {
    SDL_DisplayMode mode;
    if (SDL_GetDesktopDisplayMode(SDL_GetWindowDisplayIndex(_window), &mode) != 0) return {Size()};
    return Described(mode);
}

void Window::SetSwapInterval(int interval) {
    _swapInterval = interval;
    if (_isOutOfSight) return;
    GpuScope gpu;
    SDL_GL_SetSwapInterval(interval);
}

Event<bool&>& Window::CloseAsked() { return s_window->closeAsked; }

void Window::ClickClose() {
    bool closes = true;
    CloseAsked().Raise(closes);
    if (closes) Peer::Current().RequestQuit();
}

bool Window::HasFocus() const { return SDL_GetWindowFlags(_window) & SDL_WINDOW_INPUT_FOCUS; }

bool Window::IsMinimized() const { return SDL_GetWindowFlags(_window) & SDL_WINDOW_MINIMIZED; }

void Window::PollEvents(const std::function<void(const SDL_Event&)>& handler) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) handler(event);
}

void Window::Update() {
    PollEvents([&](const SDL_Event& event) {
        // Whoever uses the window can see it.
        if (_isOutOfSight && (HasFocus() || event.type == SDL_MOUSEMOTION)) {
            _isOutOfSight = false;
            SetSwapInterval(_swapInterval);
        }
        if (event.type == SDL_QUIT) {
            Peer::Current().RequestQuit();
        } else if (event.type == SDL_WINDOWEVENT) {
            MakeRoomForFrame();
            uint8_t what = event.window.event;
            if (what == SDL_WINDOWEVENT_FOCUS_GAINED || what == SDL_WINDOWEVENT_FOCUS_LOST)
                _devices->SetFocus(what == SDL_WINDOWEVENT_FOCUS_GAINED);
            if (what == SDL_WINDOWEVENT_CLOSE) ClickClose();
        } else if (event.type == SDL_CLIPBOARDUPDATE) {
            ReadClipboard();
        } else if (!_devices->Handle(event)) {
            eventReceived.Raise(event);
        }
    });
    FollowCursor();
    _devices->FollowTyping();
    if (const std::string& copied = Input::Current().clipboard; copied != _clipboard)
        SDL_SetClipboardText((_clipboard = copied).c_str());

    // A window that seems out of sight still shows something, in case it isn't.
    _skipsPicture = IsMinimized() || (_isOutOfSight && Time::FrameNumber() % 3 != 0);
    if (_skipsPicture) Screen::HideAll();
    Vector2Int size = PictureSize();
    Vector2 screen = Screen::Size();
    if (float(size.x) == screen.x && float(size.y) == screen.y) return;
    Screen::SetSize(size.x, size.y);
    _devices->FindCursor();
}

void Window::ReadClipboard() {
    char* text = SDL_GetClipboardText();
    Input::Current().clipboard = _clipboard = text ? text : "";
    SDL_free(text);
}

void Window::FollowCursor() {
    const Input& input = Input::Current();
    bool locked = input.cursorLock == CursorLock::Locked && HasFocus();
    if (bool(SDL_GetRelativeMouseMode()) != locked) {
        if (locked) SDL_GetMouseState(&_cursor.x, &_cursor.y);
        SDL_SetRelativeMouseMode(SDL_bool(locked));
        if (!locked && HasFocus()) SDL_WarpMouseInWindow(_window, _cursor.x, _cursor.y);
    }
    bool confined = input.cursorLock == CursorLock::Confined;
    if (bool(SDL_GetWindowMouseGrab(_window)) != confined)
        SDL_SetWindowMouseGrab(_window, SDL_bool(confined));
    bool isShown = SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE;
    if (!locked && isShown != input.cursorVisible)
        SDL_ShowCursor(input.cursorVisible ? SDL_ENABLE : SDL_DISABLE);
}

void Window::KeepScreenOn(bool on) { on ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver(); }

void Window::Present() {
    // There is no display to set the pace.
    if (_skipsPicture) return SDL_Delay(20);
    GpuScope gpu;
    Screen::CopyToWindow(Size());
    uint64_t start = SDL_GetTicks64();
    SDL_GL_SwapWindow(_window);
    // Wayland desktops let a window that nobody sees wait a second for each picture. A host's guests would
    // wait with it. A single picture can be late in plain sight, too.
    _latePictures = SDL_GetTicks64() - start < 300 ? 0 : _latePictures + 1;
    if (_isOutOfSight || _swapInterval == 0 || _latePictures < 2) return;
    SDL_GL_SetSwapInterval(0);
    _isOutOfSight = true;
}

struct WindowHooks {
    static void Update() {
        if (Window* window = Window::Current()) window->Update();
    }
    static void Present() {
        if (Window* window = Window::Current()) window->Present();
    }
};
static FrameHook s_update(FrameStep::Input, "Window", &WindowHooks::Update, -100);
static FrameHook s_present(FrameStep::Present, "Window", &WindowHooks::Present, 1000);
