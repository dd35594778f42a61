// The resolutions that the settings offer, and the last one asked of the window.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/window/Window.h"

class ScreenModes {
public:
    ScreenModes() = default;
    // From what a display reports.
    ScreenModes(const std::vector<DisplayMode>& reported, DisplayMode desktop);

    const std::vector<DisplayMode>& Offered() const { return _offered; } // the largest first
    int Find(Vector2Int size); // the desktop's where that size isn't offered

    // False when the window was asked for the same last time.
    bool Request(int index, WindowMode mode);
    Routine Check(); // warns when the window is something else a few frames later

private:
    std::vector<DisplayMode> _offered;
    DisplayMode _desktop;
    bool _hasWarned = false;

    Vector2Int _requestedSize;
    WindowMode _requestedMode = WindowMode::Windowed;
};
