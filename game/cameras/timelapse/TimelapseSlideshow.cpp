/*
 * Shows the picture that belongs to a time of the chosen day. Prepare reads the day's JPEGs into
 * memory; SetPosition then finds the right one, and Show decodes it only when it differs from the
 * last.
 */
#include "game/cameras/timelapse/TimelapseSlideshow.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/UiImage.h"

COMPONENT_CLASS(TimelapseSlideshow) { FIELDS(image); }

void TimelapseSlideshow::Awake() {
    if (!image) LogError("[TimelapseSlideshow] '{}' has no Image assigned", gameObject.name);
}

void TimelapseSlideshow::Prepare(int day, float startMinute, float endMinute) {
    _pictures = TimelapseLibrary::LoadDay(day);
    _startMinute = startMinute, _endMinute = endMinute;
    // Must be reset before SetPosition, or index 0 of the new day could pass for the picture
    // already shown.
    _shown = -1;
    if (image) image->SetEnabled(!_pictures.empty());
    SetVisibility(0);
    SetPosition(0);
}

void TimelapseSlideshow::SetVisibility(float alpha) {
    if (image) image->color.a = Clamp01(alpha);
}

void TimelapseSlideshow::SetPosition(float position) {
    if (_pictures.empty()) return;
    // From 480 to 1200, position 0.5 gives minute 840.01, so the picture of hour 14 (840) counts
    // as taken. The 0.01 makes up for rounding. Before the day's first picture, that one is shown.
    float minute = Lerp(_startMinute, _endMinute, Clamp01(position)) + 0.01f;
    int last = 0;
    for (int i = 0; i < int(_pictures.size()); ++i)
        if (float(_pictures[size_t(i)].hour * 60) <= minute) last = i;
    if (last != _shown) Show(last);
}

// If a picture can't be read, the last one stays.
void TimelapseSlideshow::Show(int index) {
    // Noted before decoding, so a damaged picture isn't tried again on each call.
    _shown = index;
    try {
        _texture = std::make_shared<Texture>(TimelapseLibrary::Decode(*_pictures[size_t(index)].jpg));
    } catch (const std::exception& error) {
        return LogError("[TimelapseSlideshow] A picture can't be read: {}", error.what());
    }
    _texture->name = "Timelapse";
    _texture->repeats = false;
    if (image) image->texture = _texture;
}
