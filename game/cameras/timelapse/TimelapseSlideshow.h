// Shows how the egg looked at any time of one day.
#pragma once

#include "engine/objects/Component.h"
#include "game/cameras/timelapse/TimelapseLibrary.h"

class RawImage;
class Texture;

class TimelapseSlideshow : public Component {
    COMPONENT(TimelapseSlideshow, Component);

public:
    Ref<RawImage> image;

    void Prepare(int day, float startMinute, float endMinute); // unseen, with the first picture
    void SetVisibility(float alpha);
    void SetPosition(float position); // 0 to 1 between the two times

protected:
    void Awake() override;

private:
    void Show(int index);

    std::vector<TimelapseLibrary::Picture> _pictures;
    float _startMinute = 0, _endMinute = 0;
    int _shown = -1;
    std::shared_ptr<Texture> _texture;
};
