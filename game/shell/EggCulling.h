// Keeps the player's view from drawing flesh that can't be seen from there: on the far side of the egg, or behind shell
// that is still whole. From inside the egg, any of it might be visible. Other cameras draw everything.
//
// Its object is in the egg's space. The shell skips its own far side, for each eye.
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class Camera;
class EggShellManager;
class EggTerrain;
class EggTerrainChunk;

class EggCulling : public Component {
    COMPONENT(EggCulling, Component);

public:
    Ref<EggTerrain> terrain;
    Ref<EggShellManager> shell; // null: as if it were open everywhere

protected:
    void LateUpdate() override;
    void OnDisable() override;

private:
    bool IsInside(Vector3 eye) const;
    bool IsSeen(const EggTerrainChunk& chunk, Vector3 eye) const;
    void FindOpenings();

    Ref<Camera> _camera;              // null: the main camera
    float _backfaceThreshold = -0.1f; // flesh that faces away further isn't visible
    // As shares of the surface's distance from the middle. An eye that has come in counts as inside a little longer.
    float _insideEnter = 1.02f, _insideExit = 1.15f;
    bool _terrainShadows = false;

    bool _started = false, _cameraInside = false;
    std::vector<Vector3> _openings; // in the shell
    struct ToOpening {              // from the eye
        Vector3 way;
        float cosine, sine; // of half the angle that it takes up
    };
    std::vector<ToOpening> _toOpenings;
    int _openingsVersion = -1;
};
