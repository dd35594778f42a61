#include "game/arcade/cabinet/ArcadeCabinet.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(ArcadeCabinet) {
    FIELDS(leftStation, rightStation, messageText, idleStatusText, leftReadyText, rightReadyText,
           gameNameText, highScoreText, idlePanel, highScorePanel, audioOrigin, winSound, loseSound,
           tieSound);
}
