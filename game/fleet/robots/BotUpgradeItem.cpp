/*
 * Describes the two fields that BotLevel reads from a crystal.
 */
#include "game/fleet/robots/BotUpgradeItem.h"

COMPONENT_CLASS(BotUpgradeItem) { FIELDS(levels, effectColor); }
