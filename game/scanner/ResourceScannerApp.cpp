/*
 * Runs the scanner's screen on each peer and carries its user's input to the server. For the local
 * user, Update collects what the buttons, dials and drags have done and sends it as commands at a
 * limited rate; the server checks who sent them before it passes them to the ScannerRig. All peers
 * then draw the screen from the rig's state. The user's own dials and filters take precedence for
 * a moment after a change, so that they don't jump back before the server has answered.
 */
#include "game/scanner/ResourceScannerApp.h"

#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/Slider.h"
#include "game/computer/ComputerStation.h"
#include "game/day/GamePause.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/input/HoldButton.h"
#include "game/notices/Tips.h"
#include "game/scanner/EggScanDisplay.h"
#include "game/scanner/ScanRevealManager.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"

#include <algorithm>

DESCRIBE_RECORD(ResourceScannerApp::TypeFilter, type, button, lamp)
COMPONENT_CLASS(ResourceScannerApp) {
    FIELDS(screenImage, rotateSpeed, azPlus, azMinus, latPlus, latMinus, azSpeed, latSpeed, sizeSlider,
           depthSlider, typeFilters, filterOffAlpha, filterLockedAlpha, angleText, heightText, depthText,
           coneAngleText, scanButton, scanButtonLabel, chargeDots, chargeDotOffAlpha, nothingNew);
    // These let any client call, so each handler has to check the sender with Accepts itself.
    COMMAND(CmdDrive, AnyClient);
    COMMAND(CmdSetView, AnyClient);
    COMMAND(CmdSetFilters, AnyClient);
    COMMAND(CmdScan, AnyClient);
}

static constexpr float DriveInterval = 0.1f, ViewInterval = 0.25f; // seconds between messages

// There must be a rig: Update returns early without one, and the commands ask Accepts first.
static ScannerRig& Rig() { return *ScannerRig::Instance(); }

// Each peer's own list, filled by OnClientStart and emptied by OnClientStop. The static questions
// below go through it, so they cover every station and not just one.
static PeerLocal<std::vector<Ref<ResourceScannerApp>>> s_apps;
static PeerLocal<Event<>> s_scanPressed;
Event<>& ResourceScannerApp::LocalScanPressed() { return *s_scanPressed; }

bool ResourceScannerApp::AnyStationInUse() {
    return std::ranges::any_of(*s_apps, [](const Ref<ResourceScannerApp>& app) {
        return app && app->OwnerStation() && app->OwnerStation()->IsOccupied();
    });
}

bool ResourceScannerApp::IsLocalPlayerThere() {
    return std::ranges::any_of(*s_apps,
                               [](const Ref<ResourceScannerApp>& app) { return app && app->IsLocalUser(); });
}

void ResourceScannerApp::OnClientStart() {
    Super::OnClientStart();
    s_apps->emplace_back(*this);
    sizeSlider->changed.Add(this, [this](float) { OnDialMoved(true); });
    depthSlider->changed.Add(this, [this](float) { OnDialMoved(false); });
    scanButton->clicked.Add(this, [this] { OnScanPressed(); });
    for (const TypeFilter& filter : typeFilters) {
        filter.button->clicked.Add(this, [this, type = filter.type] { OnFilterPressed(type); });
        filter.button->refused.Add(this, [] { Tips::Explain("Tip_Order_UpgradeScanner"); });
    }
}

void ResourceScannerApp::OnClientStop() {
    // References whose app is already gone are dropped along with this one.
    std::erase_if(*s_apps, [&](const Ref<ResourceScannerApp>& app) { return !app || app == this; });
    Super::OnClientStop();
}

void ResourceScannerApp::Update() {
    if (!_deposits) _deposits = GameObject::Find<TerrainDepositManager>(true);
    auto* display = EggScanDisplay::Get(EggScanDisplay::Resource);
    if (!ScannerRig::Instance() || !display || !_deposits) return;
    if (IsServer()) Rig().ServerSeedFilterMask(AllFilterMask());
    if (IsLocalUser()) {
        SendDrive();
        SendView(*display);
    }
    // What the user does has been sent by now; only the drawing is saved while nobody sees a
    // screen.
    if (!display->HasViewers()) return;
    ShowDials();
    ShowFilters();
    ShowCharges();
    ShowReadings();
}

// On the server

bool ResourceScannerApp::Accepts(const Connection& sender) const {
    return ScannerRig::Instance() && IsSenderTheOccupant(sender);
}

void ResourceScannerApp::CmdDrive(Connection& sender, Vector2 push, ScannerRig::Dials dials, bool setDials) {
    if (!Accepts(sender)) return;
    constexpr float Tolerance = 3; // for messages that come late, and then together
    // The server limits what one message can turn, whatever the client claims: at 60 degrees a
    // second, three intervals of 0.1 seconds allow 18 degrees either way.
    Vector2 most = Vector2{azSpeed, latSpeed} * (DriveInterval * Tolerance);
    Rig().ServerDriveAim({Clamp(push.x, -most.x, most.x), Clamp(push.y, -most.y, most.y)});
    if (setDials) Rig().ServerSetDials(dials);
}

void ResourceScannerApp::CmdSetView(Connection& sender, float yaw, double at) {
    if (Accepts(sender)) Rig().ServerSetView(yaw, at);
}

void ResourceScannerApp::CmdSetFilters(Connection& sender, int mask) {
    // Bits that belong to none of this screen's filters are dropped.
    if (Accepts(sender)) Rig().ServerSetFilters(mask & AllFilterMask());
}

void ResourceScannerApp::CmdScan(Connection& sender) {
    if (Accepts(sender)) Rig().ServerScan();
}

// What its user does

void ResourceScannerApp::SendDrive() {
    auto held = [](HoldButton& more, HoldButton& less) {
        return float(more.TakeHeld()) - float(less.TakeHeld());
    };
    // The push adds up over the frames between two messages, so limiting the rate loses no
    // movement. Equal amounts from opposite buttons cancel out.
    _push += Vector2{held(*azPlus, *azMinus) * azSpeed, held(*latPlus, *latMinus) * latSpeed} * Time::Delta();
    // The timer also runs while there is nothing to send, so the first push after a pause goes out
    // at once.
    if ((_untilDrive -= Time::Delta()) > 0 || (_push == Vector2() && !_dialsMoved)) return;
    _untilDrive = DriveInterval;
    // Taking the values also resets them, so no push is sent twice. The dials go along each time,
    // but the server sets them only if the flag says that they were moved.
    Send<&ResourceScannerApp::CmdDrive>(std::exchange(_push, {}), _dials, std::exchange(_dialsMoved, false));
}

// The dial being moved keeps its place; the other gives way.
void ResourceScannerApp::OnDialMoved(bool size) {
    if (!IsLocalUser()) return;
    // Fit gets both values and which of the two dials the user is moving. The result is kept here
    // and shown until the rig's own values take over.
    _dials = Rig().Fit({sizeSlider->Value(), depthSlider->Value()}, size);
    _dialsSetAt = Time::Unscaled();
    _dialsMoved = true;
}

void ResourceScannerApp::OnDrag(PointerEvent& event) {
    auto* display = EggScanDisplay::Get(EggScanDisplay::Resource);
    // Only a drag that began on the picture turns it, not one that began on a button or a dial.
    if (!display || !Rig().ViewTurns() || event.rawPressed != screenImage) return;
    // The model turns against the sign of the pointer's movement: 100 pixels to the right are -40
    // degrees at the default speed.
    display->Turn(-event.delta.x * rotateSpeed);
    _viewTurned = true;
}

// While the picture is being turned, the others follow now and then; at the end they learn where it comes to rest.
void ResourceScannerApp::SendView(const EggScanDisplay& display) {
    _untilView -= Time::UnscaledDelta();
    if (!_viewTurned || (display.IsTurned() && _untilView > 0)) return;
    // While the hand is still turning, this stays set, which makes sure of one more message after
    // it lets go. That one doesn't wait for the interval, and its RestingYaw includes the rest of
    // the fling.
    _viewTurned = display.IsTurned();
    _untilView = ViewInterval;
    Send<&ResourceScannerApp::CmdSetView>(display.RestingYaw(), GameTime::Now());
}

void ResourceScannerApp::OnFilterPressed(ResourceType type) {
    if (!IsLocalUser()) return;
    // FilterMask gives this player's last choice while the server's answer is due, so two quick
    // presses add up: from 011, pressing the third filter and then the first gives 111 and then
    // 110.
    _filterMask = FilterMask() ^ ScanRevealManager::TypeBit(type);
    _filtersSetAt = Time::Unscaled();
    Send<&ResourceScannerApp::CmdSetFilters>(_filterMask);
}

void ResourceScannerApp::OnScanPressed() {
    // Without a filter there is nothing to look for, so no command is sent. The event below tells
    // of the press and not of a scan that worked, which only the server decides.
    if (!IsLocalUser() || FilterMask() == 0) return;
    Send<&ResourceScannerApp::CmdScan>();
    LocalScanPressed().Raise();
}

// What the screen shows

// The machine hasn't had time to answer yet.
bool ResourceScannerApp::IsSettling(double since) const {
    // The times start far in the past, so before the first change the rig's values are shown. For
    // everybody but the user at this station, they are shown at all times.
    return IsLocalUser() && Time::Unscaled() < since + 0.4;
}

int ResourceScannerApp::AllFilterMask() const {
    int mask = 0;
    for (const TypeFilter& filter : typeFilters) mask |= ScanRevealManager::TypeBit(filter.type);
    return mask;
}

int ResourceScannerApp::FilterMask() const {
    return IsSettling(_filtersSetAt) ? _filterMask : Rig().FilterMask();
}

void ResourceScannerApp::ShowDials() {
    ScannerRig::Dials dials = IsSettling(_dialsSetAt) ? _dials : Rig().ShownDials();
    // Set silently, because a change event would come back to OnDialMoved as if the user had moved
    // the dial.
    sizeSlider->SetValueSilently(dials.size);
    depthSlider->SetValueSilently(dials.depth);
}

void ResourceScannerApp::ShowFilters() {
    const auto* upgrades = ScannerUpgradeManager::Instance();
    for (const TypeFilter& filter : typeFilters) {
        // Without an upgrade manager, every type counts as unlocked.
        bool isUnlocked = !upgrades || upgrades->IsTypeUnlocked(filter.type);
        bool isOn = FilterMask() & ScanRevealManager::TypeBit(filter.type);
        filter.button->SetInteractable(isUnlocked);
        // The lamp takes its colour from the deposit type. This replaces the alpha too, so the
        // line that sets the alpha has to come afterwards.
        for (const auto& type : _deposits->DepositTypes())
            if (type->scannable && type->resourceType == filter.type) filter.lamp->color = type->scanColor;
        // Being locked outweighs being on, as a filter's bit can be set before its type is
        // unlocked.
        filter.lamp->color.a = !isUnlocked ? filterLockedAlpha : isOn ? 1 : filterOffAlpha;
    }
}

void ResourceScannerApp::ShowCharges() {
    const ScannerRig& rig = Rig();
    for (int i = 0; i < int(chargeDots.size()); ++i)
        chargeDots[size_t(i)]->SetTint({1, 1, 1, i < rig.Charges() ? 1 : chargeDotOffAlpha});
    nothingNew->SetActive(rig.FoundNothingNew());
    const auto* upgrades = ScannerUpgradeManager::Instance();
    // Locked types don't count: if only they are switched on, nothing is wanted and the button is
    // disabled.
    int wanted = FilterMask() & (upgrades ? upgrades->UnlockedTypeMask() : ~0);
    scanButton->SetInteractable(rig.Charges() > 0 && wanted != 0);
    // The wait is shown only when no charge is left, since with one the user can scan during the
    // cooldown. It is rounded up, so 0.3 seconds show as 1 and never as 0.
    bool cools = rig.Charges() < 1 && rig.CooldownLeft() > 0;
    scanButtonLabel->text =
        cools ? LocalizationManager::Get("Scanner_Cooldown_Format", {CeilToInt(rig.CooldownLeft())})
              : LocalizationManager::Get("Scanner_Scan");
}

void ResourceScannerApp::ShowReadings() {
    const ScannerRig& rig = Rig();
    // The egg's mesh generator has to be on the same object as the deposit manager, as it is used
    // without a check.
    const auto& egg = *_deposits->gameObject.Get<EggMeshGenerator>();
    angleText->text = LocalizedFormat::Degrees(rig.ShownAim().azimuth);
    heightText->text = LocalizedFormat::Meters(egg.SurfaceHeight(rig.ShownAim().Direction()));
    depthText->text = LocalizedFormat::Percent(rig.ScanDepthFrac() * 100);
    coneAngleText->text = LocalizedFormat::Degrees(rig.ConeRadiusDeg());
}
