#include "game/arcade/cabinet/ArcadeCabinet.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(ArcadeCabinet) {
    FIELDS(leftStation, rightStation, messageText, idleStatusText, leftReadyText, rightReadyText,
           gameNameText, highScoreText, prizeText, leftIsYou, rightIsYou, idlePanel, highScorePanel,
           audioOrigin, winSound, loseSound, tieSound);
}
