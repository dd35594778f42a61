// A desk with a computer, or a terminal for typing. Whoever is sitting there moves a pointer over the screen with the
// mouse or a stick and types on the keyboard; the others see both, and the hands that do it.
//
//     app = station.SpawnApp(template, 1, [this] { … }); // on the server
//
// Its apps are its children in the scene, and those spawned onto its screen. A desk with a badge reader asks
// for a badge before it shows them.
//
//     ComputerStation.cpp         apps and badges
//     ComputerStation_Hands.cpp   the pointer and the keyboard
#pragma once

#include "engine/objects/GameObject.h"
#include "game/computer/ComputerApp.h"
#include "game/player/InteractionStation.h"
#include "game/player/ReportPace.h"

class BadgeReader;
class Camera;
class ComputerSystem;
class LocalizedText;

class ComputerStation : public InteractionStation {
    COMPONENT(ComputerStation, InteractionStation);

public:
    // On the server. The callbacks come when the app is solved, and when its user gives up. Null without a template.
    ComputerApp* SpawnApp(const ComputerApp* original, int difficulty, ComputerApp::Callback onComplete = {},
                          ComputerApp::Callback onCancel = {});
    void OpenApp(ComputerApp* app, int difficulty, ComputerApp::Callback onComplete = {},
                 ComputerApp::Callback onCancel = {}); // uses it again
    void CloseApp(ComputerApp* app);                   // it slides off the screen and is destroyed

    BadgeReader* GetBadgeReader() const { return badgeReader.Get(); }
    bool IsBadgeInserted() const; // always true without a reader
    // What a shop's desk hands out goods with; null elsewhere.
    GameObject* GetShopDispenser() const { return shopDispenser.Get(); }
    GameObject* GetRefillMachine() const { return refillMachine.Get(); }

    // On each peer for itself.
    void SetBadgeLock(const std::string& key);     // refuses badges and says why; an empty key ends that
    void SetStatusMessage(const std::string& key); // shown while the screen is empty

    Vector3 CursorWorldPosition() const;
    RectTransform* GetAppContainer() const { return appContainer.Get(); }

    bool IsSitting() const override { return !keyboardOnly; }
    bool LookDrivesCursor() const override { return true; }
    bool UsesDefaultLens() const override { return true; }
    bool InteractExits() const override;
    bool ClaimsKey(Key key) const override;
    void AddPrompts(std::vector<std::string>& into) const override;
    void UpdateStation(Player& player, const StationInput& input, float deltaTime) override;
    void UpdateStationRemote(float deltaTime) override;
    std::optional<Pose> GetLeftHandTarget() const override;
    std::optional<Pose> GetRightHandTarget() const override;

    // From the client of whoever is sitting there.
    void CmdSyncCursor(Connection& sender, Vector2 cursor);
    void CmdTriggerKeystroke(Connection& sender, bool right);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnPlayerEnter(Player& player) override;
    void OnPlayerExit(Player& player) override;

private:
    friend class ComputerApp;

    void RegisterApp(ComputerApp& app);
    void UnregisterApp(ComputerApp& app);
    std::vector<ComputerApp*> AllApps() const; // those of the scene first
    void OnBadgeChanged();
    void UpdateLoginPanel();

    // The pointer
    void MovePointer(const Player& player, const StationInput& input);
    void Click(const StationInput& input);
    void MeasureScreen(const Camera* eyes);
    void PlaceCursor(Vector2 place);

    // The keyboard
    struct TypingHand {
        Vector3 from, to;
        Quaternion rotation;
        float time = 1e9f; // since its keystroke began
    };
    void BeginTyping();
    void EndTyping();
    void Type(float deltaTime);
    void Strike(bool right);
    void RpcKeystroke(bool right) {
        if (!IsLocalOccupant()) Strike(right); // its user has already heard it
    }
    TypingHand RestingHand(float side, const GameObject& grip) const;
    Vector3 KeySpot(float x, float z) const; // in shares of the keyboard, from its middle
    void AdvanceHands(float deltaTime);
    Pose HandPose(const TypingHand& hand) const;

    // Set by the template.
    bool keyboardOnly = false; // no pointer; both hands type
    Ref<GameObject> mouseObject, mouseHandTarget, mouseAreaCenter;
    Vector2 mouseAreaSize{0.3f, 0.2f};
    Ref<GameObject> keyboardPoint, rightKeyboardPoint, keyboardAreaCenter;
    Vector2 keyboardAreaSize{0.3f, 0.15f};
    float keyboardHandLift = 0.03f, keystrokeDuration = 0.15f;
    Ref<ComputerSystem> computerSystem; // on the screen's canvas
    Ref<RectTransform> screenRect, cursorRect, appContainer;
    Ref<BadgeReader> badgeReader;
    Ref<GameObject> loginPanel, loginCard; // the card is the picture of a badge
    Ref<LocalizedText> loginText, loginName;
    std::string nameKey; // what it is for, so that players find the right desk
    Ref<GameObject> shopDispenser, refillMachine;
    Sound keyboardClickSound, mouseClickSound, loginSound, logoutSound;

    Sync<Vector2> syncedCursorPosition{this};

    std::vector<Ref<ComputerApp>> apps, activeApps; // of the scene, and spawned
    bool badgeInserted = false;
    std::string _loginTextDefaultKey, _statusKey, _lockedKey;

    Vector2 cursorPosition, remoteCursorSmoothed; // on the screen's rectangle
    ReportPace _reports;
    Vector2 _unitsPerPixel{1, 1};

    TypingHand leftHand, rightHand;
    bool nextKeystrokeRight = false;
    float keystrokeCommandCooldown = 0;
    bool _isKeyStruck = false; // since the last frame
};
