#include "game/menus/VersionText.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/session/Version.h"

COMPONENT_CLASS(VersionText) { FIELDS(prefix); }

void VersionText::Awake() { gameObject.Get<UiText>()->text = prefix + ApplicationVersion(); }
