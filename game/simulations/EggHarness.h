// Shared by harnesses that break the egg open without players or tools, through the same requests that these make
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>
#include <vector>

class EggMeshGenerator;
class EggShellManager;
class EggShellSync;
class EggTerrainSync;

class EggHarness : public Component {
    COMPONENT(EggHarness, Component);

public:
    const std::string& Status() const { return _status; }
    bool IsRunning() const { return _running; }

protected:
    void Awake() override;

    // "mine" and so on: starts the work, and logs what comes of it
    void BindCommand(const char* name, void (*begin)(EggHarness& self));
    bool MayBegin(); // if false, its status says why
    void Finish(std::string status);

    // Each returns the number of requests it made. Loose pieces go anywhere.
    int PeelLooseShell();
    int HitShell(Vector3 centre, float radius, float threshold);
    void Dig(Vector3 point, float weight, float radius, Vector3 normal);
    Vector3 SurfaceIn(Vector3 direction) const; // on the egg, in world space

    Ref<EggShellSync> _shellSync;
    Ref<EggShellManager> _shell;
    Ref<EggTerrainSync> _terrainSync;
    Ref<EggMeshGenerator> _egg;

    std::string _status = "idle";
    bool _running = false;

private:
    std::vector<int> _ids; // pieces being handled
};
