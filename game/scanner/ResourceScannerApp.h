// The scanner's controls: buttons that turn its aim, two dials, a lamp for each resource that it can look for, and the
// button that scans. The picture of the egg can be turned by hand.
//
// The user's own changes are shown at once; otherwise the screen shows the machine as it is.
#pragma once

#include "engine/ui/events/Handlers.h"
#include "game/computer/ComputerApp.h"
#include "game/scanner/ScannerRig.h"
#include "game/words/ResourceType.h"

class EggScanDisplay;
class Graphic;
class HoldButton;
class Slider;
class TerrainDepositManager;

class ResourceScannerApp : public ComputerApp, public DragHandler {
    COMPONENT(ResourceScannerApp, ComputerApp);

public:
    struct TypeFilter {
        ResourceType type = ResourceType::EggCalcifiedNodule;
        Ref<Button> button;
        Ref<Graphic> lamp;
        RECORD(TypeFilter);
    };

    static bool AnyStationInUse();      // somebody is sitting at one
    static bool IsLocalPlayerThere();   // at one of them
    static Event<>& LocalScanPressed(); // by this peer's player

    void OnDrag(PointerEvent& event) override;

    // From the client of whoever is sitting there.
    void CmdDrive(Connection& sender, Vector2 push, ScannerRig::Dials dials, bool setDials);
    void CmdSetView(Connection& sender, float yaw, double at);
    void CmdSetFilters(Connection& sender, int mask);
    void CmdScan(Connection& sender);

protected:
    void OnClientStart() override;
    void OnClientStop() override;
    void Update() override;

private:
    bool Accepts(const Connection& sender) const;
    int AllFilterMask() const;
    int FilterMask() const;
    bool IsSettling(double since) const;

    void OnDialMoved(bool size);
    void OnFilterPressed(ResourceType type);
    void OnScanPressed();
    void SendDrive();
    void SendView(const EggScanDisplay& display);

    void ShowDials();
    void ShowFilters();
    void ShowCharges();
    void ShowReadings();

    // Set by the template.
    Ref<GameObject> screenImage;
    float rotateSpeed = 0.4f; // of the picture: degrees for each pixel
    Ref<HoldButton> azPlus, azMinus, latPlus, latMinus;
    float azSpeed = 60, latSpeed = 0.4f; // degrees, and shares of the egg's height, a second
    Ref<Slider> sizeSlider, depthSlider;
    std::vector<TypeFilter> typeFilters;
    float filterOffAlpha = 0.2f, filterLockedAlpha = 0.06f;
    Ref<UiText> angleText, heightText, depthText, coneAngleText;
    Ref<Button> scanButton;
    Ref<UiText> scanButtonLabel;
    std::vector<Ref<Graphic>> chargeDots;
    float chargeDotOffAlpha = 0.2f;
    Ref<GameObject> nothingNew; // says that the last scan was in vain

    Ref<TerrainDepositManager> _deposits;

    // What this peer's player does there
    Vector2 _push; // not sent yet, like the next two
    bool _dialsMoved = false, _viewTurned = false;
    float _untilDrive = 0, _untilView = 0; // seconds
    ScannerRig::Dials _dials;
    int _filterMask = 0;
    double _dialsSetAt = -1e9, _filtersSetAt = -1e9; // unscaled time
};
