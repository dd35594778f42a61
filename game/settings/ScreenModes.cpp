#include "game/settings/ScreenModes.h"

#include "engine/base/Log.h"

#include <algorithm>

static constexpr int MinWidth = 801;

ScreenModes::ScreenModes(const std::vector<DisplayMode>& reported, DisplayMode desktop) : _desktop(desktop) {
    auto find = [&](Vector2Int size) {
        return std::find_if(_offered.begin(), _offered.end(), [&](auto& mode) { return mode.size == size; });
    };

    // Of modes that differ only in their refresh rate, the one nearest to the desktop's.
    auto isBetter = [&](float rate, float than) {
        if (desktop.refreshRate <= 0) return rate > than;
        return Abs(rate - desktop.refreshRate) < Abs(than - desktop.refreshRate);
    };
    for (const DisplayMode& mode : reported) {
        if (mode.size.x < MinWidth) continue;
        auto known = find(mode.size);
        if (known == _offered.end())
            _offered.push_back(mode);
        else if (isBetter(mode.refreshRate, known->refreshRate))
            *known = mode;
    }
    if (find(desktop.size) == _offered.end()) _offered.push_back(desktop);

    // On a display with a single mode, players can still choose to draw less.
    _hasOneMode = _offered.size() == 1;
    if (_hasOneMode)
        for (float scale : {0.85f, 0.75f, 2.0f / 3, 0.5f}) {
            auto even = [&](int length) { return 2 * RoundToInt(scale * float(length) / 2); };
            Vector2Int size(even(desktop.size.x), even(desktop.size.y));
            if (size.x >= MinWidth && find(size) == _offered.end())
                _offered.push_back({size, desktop.refreshRate});
        }

    LogInfo("[Settings] {} resolution(s) offered ({} mode(s) reported, desktop {}x{} @ {:.4g} Hz)",
            _offered.size(), reported.size(), desktop.size.x, desktop.size.y, desktop.refreshRate);
    std::sort(_offered.begin(), _offered.end(), [](auto& a, auto& b) {
        return a.size.x != b.size.x ? a.size.x > b.size.x : a.size.y > b.size.y;
    });
}

int ScreenModes::Find(Vector2Int size) {
    auto indexOf = [&](Vector2Int wanted) {
        auto found =
            std::find_if(_offered.begin(), _offered.end(), [&](auto& mode) { return mode.size == wanted; });
        return found == _offered.end() ? -1 : int(found - _offered.begin());
    };
    if (size.x > 0 && size.y > 0) {
        if (int index = indexOf(size); index >= 0) return index;
        if (!std::exchange(_hasWarned, true))
            LogWarning("SettingsManager: saved resolution {}x{} unavailable, using {}x{}", size.x, size.y,
                       _desktop.size.x, _desktop.size.y);
    }
    return indexOf(_desktop.size);
}

Vector2Int ScreenModes::PictureSize(int index, WindowMode mode) const {
    Vector2Int size = _offered[size_t(index)].size, display = _desktop.size;
    if (mode != WindowMode::Borderless) return size;
    float scale = Min(float(size.x) / float(display.x), float(size.y) / float(display.y));
    return {RoundToInt(float(display.x) * scale), RoundToInt(float(display.y) * scale)};
}

bool ScreenModes::Request(int index, WindowMode mode) {
    Window& window = *Window::Current();
    if (_hasOneMode && index > 0 && mode == WindowMode::Exclusive) mode = WindowMode::Borderless;
    DisplayMode wanted{PictureSize(index, mode), _offered[size_t(index)].refreshRate};
    if (wanted.size == _requestedSize && mode == _requestedMode) return false;
    _requestedSize = wanted.size, _requestedMode = mode;
    if (window.PictureSize() != wanted.size || window.Mode() != mode) window.SetMode(mode, wanted);
    return true;
}

Routine ScreenModes::Check() {
    for (int frame = 0; frame < 3; ++frame) co_await NextFrame{};
    const Window* window = Window::Current();
    if (!window || (window->PictureSize() == _requestedSize && window->Mode() == _requestedMode)) co_return;
    static constexpr const char* names[] = {"windowed", "borderless", "exclusive"};
    Vector2Int got = window->PictureSize();
    LogWarning("[Settings] asked for {}x{} {}, got {}x{} {}", _requestedSize.x, _requestedSize.y,
               names[int(_requestedMode)], got.x, got.y, names[int(window->Mode())]);
}
