// Below the credits: lets the player keep the run's video, or paste it somewhere.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>

class TimelapseCreditsPlayer;
class UiText;

class TimelapseShareUI : public Component {
    COMPONENT(TimelapseShareUI, Component);

public:
    Ref<TimelapseCreditsPlayer> player;
    Ref<UiText> status;

    void Save();
    void Copy();

protected:
    void Awake() override;
    void Update() override;

private:
    bool SaveToVideos(); // true if it is there now; otherwise the status says why not
    void SetStatus(std::string text) const;
    void ShowSaved() const;

    std::string _savedPath;
    bool _reportedFailure = false, _showingPreparing = false;
};
