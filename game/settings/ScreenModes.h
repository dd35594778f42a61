// The resolutions that the settings offer, and the last one requested for the window.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/window/Window.h"

class ScreenModes {
public:
    ScreenModes() = default;
    // From what a display reports.
    ScreenModes(const std::vector<DisplayMode>& reported, DisplayMode desktop);

    const std::vector<DisplayMode>& Offered() const { return _offered; } // the largest first
    int Find(Vector2Int size); // the desktop's if that size isn't offered

    // What is drawn then. A borderless picture fills the display, so one of another shape would be stretched.
    Vector2Int PictureSize(int index, WindowMode mode) const;

    // False if that is what was requested last time.
    bool Request(int index, WindowMode mode);
    void ForgetRequest() { _requestedSize = {}; }
    Routine Check(); // warns if the window turns out different a few frames later

private:
    std::vector<DisplayMode> _offered;
    DisplayMode _desktop;
    bool _hasOneMode = false; // then only a borderless window can show a smaller picture
    bool _hasWarned = false;

    Vector2Int _requestedSize;
    WindowMode _requestedMode = WindowMode::Windowed;
};
