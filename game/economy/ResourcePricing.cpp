#include "game/economy/ResourcePricing.h"

#include "game/session/SessionOrder.h"

static SessionHook s_reset(SessionStep::ServerReset, "ResourcePricing", &ResourcePricing::Clear);
