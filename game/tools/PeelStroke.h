// A blow under the edge of a loose piece of shell. The piece swells at once; the work follows when the blow has been
// felt, or before the blow breaks the tool.
#pragma once

#include "engine/objects/Object.h"

class EggShellSync;
class HeldItem;
struct RaycastHit;

class PeelStroke {
public:
    bool Begin(const RaycastHit& hit); // false if there is no loose shell
    void Finish(HeldItem& tool, float strength);

private:
    Ref<EggShellSync> _shell;
    int _chunk = 0;
};
