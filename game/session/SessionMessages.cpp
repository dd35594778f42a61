#include "game/session/SessionMessages.h"

DESCRIBE_RECORD(WorldSeedMessage, value, legacy)
DESCRIBE_RECORD(SeasonMessage, holiday, oneDay)
DESCRIBE_RECORD(DisconnectReasonMessage, messageKey)
