// What most of the game's files include, precompiled once: see engine/Precompiled.h.
#include "engine/Precompiled.h"

#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkComponent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Event.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/render/Material.h"
