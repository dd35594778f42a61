// Shows what the flesh or earth ahead of it is made of, for as long as its holder presses it. Anyone nearby can read it
// too, because each peer scans for itself.
#pragma once

#include "game/player/items/PressedItem.h"

#include <span>

class EggTerrain;
class Light;
class ScannerLayerRow;
class UiText;
struct TerrainType;

class HandScanner : public PressedItem {
    COMPONENT(HandScanner, PressedItem);

public:
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;

protected:
    void Awake() override;
    void Update() override;
    void OnTurned(bool on) override;

private:
    using Types = std::span<const std::shared_ptr<TerrainType>>;
    void Scan();
    void Show(const std::vector<int>& counts, Types types);
    void ClearReadout();

    // Set in content
    Ref<GameObject> scanOrigin, radarDish;
    float scanRange = 4, scanHalfAngle = 30; // of the cone it looks into: metres, degrees
    Ref<Light> scanLight;
    float scanInterval = 0.25f;
    Ref<ScannerLayerRow> rowTemplate;
    Ref<UiText> emptyText;
    int maxRows = 6;
    Vector3 dishAxis{0, 1, 0};
    float dishSpeed = 360, dishAcceleration = 720; // degrees

    Ref<EggTerrain> _egg;
    float _untilScan = 0, _dishSpin = 0;
    bool _isCounting = false; // waiting for the egg's answer
    std::vector<Ref<ScannerLayerRow>> _rows;
};
