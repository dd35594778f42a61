#include "game/notices/ViewCover.h"

#include "game/notices/LoadingScreen.h"

static ViewCover* s_first = nullptr;
static ViewCover s_loading([] { return LoadingScreen::Current().IsVisible(); });

ViewCover::ViewCover(bool (*isCovering)()) : _isCovering(isCovering), _next(s_first) { s_first = this; }

bool ViewCover::IsAnyUp() {
    for (const ViewCover* cover = s_first; cover; cover = cover->_next)
        if (cover->_isCovering()) return true;
    return false;
}
