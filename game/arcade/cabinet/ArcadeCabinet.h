// What all arcade cabinets have, whatever their game: two stands, what the screen shows around a game, and how a game ends
// for the ear.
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
    Ref<GameObject> leftIsYou, rightIsYou; // tell who stands there which colour is theirs
    Ref<GameObject> audioOrigin;           // from where all sounds come; none: the cabinet
    Sound winSound, loseSound, tieSound;
};
