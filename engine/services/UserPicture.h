// A picture for each user of SharedPlatform: a pattern to tell them apart, always the same for the same user.
#pragma once

#include "engine/services/PlayersPlatform.h"

PlatformImage PictureOfUser(uint64_t user);
