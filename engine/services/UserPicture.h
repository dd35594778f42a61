// A picture for each user of SharedPlatform: a pattern by which one is told from another, always the same.
#pragma once

#include "engine/services/PlayersPlatform.h"

PlatformImage PictureOfUser(uint64_t user);
