// Something that hides the whole view for a while. Players who slept open their eyes once nothing does.
//
//     static ViewCover s_cover(&SleepScreen::IsCovering);
#pragma once

class ViewCover {
public:
    explicit ViewCover(bool (*isCovering)());
    static bool IsAnyUp();

private:
    bool (*_isCovering)();
    ViewCover* _next;
};
