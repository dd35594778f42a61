#include "game/deposits/BotUpgradeItem.h"

COMPONENT_CLASS(BotUpgradeItem) { FIELDS(levels, effectColor); }
