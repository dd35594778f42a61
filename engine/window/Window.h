// The window shows what the peer's cameras drew, and connects the real keyboard, mouse, gamepads and touch
// screen to Input. There is one per program.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Event.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

union SDL_Event;
struct SDL_Window;
class RealDevices;

struct DisplayMode {
    Vector2Int size;
    float refreshRate = 0; // 0: unknown

    bool operator==(const DisplayMode&) const = default;
};

// A borderless window covers the desktop and keeps its resolution; an exclusive one changes it.
enum class WindowMode : uint8_t { Windowed, Borderless, Exclusive };

class Window {
public:
    // Opens it for the current peer, which also gets the graphics device. Throws GraphicsError if there is no
    // display or driver.
    static Window& Open(const std::string& title, Vector2Int size = {1280, 720});
    static Window* Current(); // null for a peer without one

    Vector2Int Size() const;        // in pixels
    Vector2Int PictureSize() const; // of what is drawn; a borderless window can show it larger or smaller
    WindowMode Mode() const;
    void SetMode(WindowMode mode, DisplayMode picture);
    std::vector<DisplayMode> DisplayModes() const; // that the display offers
    DisplayMode Desktop() const;
    void SetSwapInterval(int interval); // 0: as fast as possible, 1: with the display, 2: every other time
    void KeepScreenOn(bool on);         // otherwise the desktop can lock it, and let the computer sleep
    bool HasFocus() const;
    bool IsMinimized() const;

    // Raised when a player clicks the close button. The program ends unless somebody has a question first.
    static Event<bool&>& CloseAsked();
    static void ClickClose();

    // Everything that happened since the last call. The frame's input step calls it; events that aren't input
    // go to `eventReceived`.
    void PollEvents(const std::function<void(const SDL_Event&)>& handler);
    Event<const SDL_Event&> eventReceived;

    ~Window();

private:
    explicit Window(SDL_Window* window);
    void Update();  // in the frame's input step
    void Present(); // at its end
    void MakeRoomForFrame();
    void FollowCursor();
    void ReadClipboard();
    friend struct WindowHooks;

    SDL_Window* _window;
    // Of the picture, compared with the window. The desktop can move the window to another display or make it
    // smaller at any time.
    Vector2 _borderlessScale{1, 1};
    int _borderlessHeight = 0; // as it was asked for
    bool _awaitsFrame = true;  // since the game has placed the window
    Vector2Int _cursor;        // before it was locked; looking around pushes it to an edge
    std::unique_ptr<RealDevices> _devices;
    std::string _clipboard; // as other programs know it
    int _swapInterval = 0;
    int _latePictures = 0;      // in a row
    bool _isOutOfSight = false; // or so it seems: behind other windows, or on another workspace
    bool _skipsPicture = false; // this frame's
};
