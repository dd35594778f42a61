// What all arcade cabinets share, whatever their game: two stands, what the screen shows around the game, and the
// sounds of its end.
#pragma once

#include "engine/objects/Component.h"
#include "engine/ui/canvas/UiText.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"

class ArcadeCabinet : public Component {
    COMPONENT(ArcadeCabinet, Component);

public:
    Ref<ArcadeJoystickStation> leftStation, rightStation;
    Ref<UiText> messageText, idleStatusText, leftReadyText, rightReadyText, gameNameText, highScoreText,
        prizeText;
    Ref<GameObject> idlePanel, highScorePanel;
    Ref<GameObject> leftIsYou, rightIsYou; // show players which colour is theirs
    Ref<GameObject> audioOrigin;           // where all sounds come from; null: the cabinet
    Sound winSound, loseSound, tieSound;
};
