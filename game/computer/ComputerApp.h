// The base of everything that runs on a computer's screen: terminals, shops, displays, puzzles.
//
//     ComputerApp* puzzle = station.SpawnApp(PickPuzzlePrefab(puzzlePrefabs, SaveManager::Today()), 2,
//                                            [this] { Reward(); }, [this] { GiveUp(); });
//     station.CloseApp(puzzle); // in the callbacks: neither solving nor cancelling closes an app
//
// The server spawns an app onto a station, and every peer shows it on the screen there. An app acts on input only
// while IsLocalUser, and its commands do something only when IsSenderTheOccupant.
//
//     ComputerApp.cpp          what the server decides
//     ComputerApp_Screen.cpp   what each peer shows
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/player/InteractionStation.h"

#include <functional>
#include <string>
#include <vector>

class Button;
class ComputerStation;
class LocalizedText;
class RectTransform;
class Selectable;
class UiText;

class ComputerApp : public NetworkComponent {
    COMPONENT(ComputerApp, NetworkComponent);

public:
    ComputerApp();

    using Callback = std::function<void()>;

    int Difficulty() const { return Clamp(difficulty, 1, 3); } // 1 easy, 2 medium, 3 hard
    int DifficultyIndex() const { return DifficultyPick(0, 1, 2); }
    float DifficultyLerp(float easy, float hard) const;
    int DifficultyLerp(int easy, int hard) const;
    template <class T>
    T DifficultyPick(T easy, T medium, T hard) const {
        return difficulty < 2 ? easy : difficulty == 2 ? medium : hard;
    }

    ComputerStation* OwnerStation() const { return ownerStation.Get().Get(); } // null for apps of the scene
    bool IsLocalUser() const { return isLocalUser; } // this peer's player is sitting there
    bool IsBadgeInserted() const;
    bool IsCompleted() const { return completed; }

    virtual bool IsKeyboardTerminal() const { return false; } // then the interact key is for typing
    virtual bool ClaimsKey(Key) const { return false; }
    virtual void AddPrompts(std::vector<std::string>&) const {}
    virtual void OnStationInput(const StationInput&) {} // in each frame, on the occupant's peer

    // On the server.
    bool IsSenderTheOccupant(const Connection& sender) const;
    void Complete(float delay); // solved; tells the spawner after `delay` seconds
    void Cancel(float delay);
    void ServerSetContainment(float calmTo01); // solving it calms a creature; it can't be cancelled
    void ServerSetDiscount(int percent);       // that solving it earns

    void RequestCancel(); // for a cancel button's onClick
    void CmdRequestCancel(Connection& sender);

    // Puzzles that buy a discount in shops.
    static constexpr int ShopDiscountPercent = 20;
    static int ShopDiscounted(int cents);
    void LabelShopDiscountButton(Button& button);

    int appearDay = 0; // the first day on which PickPuzzlePrefab deals it
    // Deals the templates in turn, except those for later days. Null if there is none to deal.
    static const ComputerApp* PickPuzzlePrefab(const std::vector<Ref<ComputerApp>>& templates,
                                               int currentDay);

protected:
    // Overrides call the base.
    void OnServerReload() override {} // screens keep going; whoever opened an app closes it
    void OnClientStart() override;
    void OnClientStop() override;

    virtual void ApplyDifficulty() {}         // on every peer, before anything is shown
    virtual void OnLocalUserChanged(bool) {}  // can come before the client start is finished
    virtual void OnBadgeStateChanged(bool) {} // on every peer
    virtual void OnLanguageChanged() {}       // for words that aren't LocalizedTexts
    virtual void OnOpen() {}                  // on the server, when the app is used again

    virtual void OnCompletedChanged(); // on every peer; can come before the client start

    // Only the clicks of whoever is sitting there count.
    void WhenClicked(const Ref<Button>& button, std::function<void()> action);
    void WhenRefused(const Ref<Button>& button, std::function<void()> action); // clicked while it is dimmed
    void PlayAppSound(const Sound& sound, float pitch = 1) const; // at the station, on this peer only
    void MarkWaypointDone();

    Sound failSound; // set by the template

private:
    friend class ComputerStation;

    // For the station.
    void PrepareForSpawn(ComputerStation& station, int level, Callback onComplete, Callback onCancel);
    void Open(int level, Callback onComplete, Callback onCancel);
    void BeginClose();
    void SetLocalUser(bool active);
    void NotifyBadgeState(bool inserted);

    Routine Answer(Callback callback, float delay);
    Routine CloseAfterSlide();
    void RpcSetDifficulty(int level);

    void Attach();
    float ScreenWidth() const;
    void Slide(float from, float to);
    RectTransform* Rect() const;
    void ApplyHeading();
    void ShowInstructions();
    void OnClosingChanged();

    // Set by the template.
    std::string instructionsKey;
    Ref<UiText> instructionsText;
    std::string waypointTargetId; // the waypoint that is done once somebody signs in here
    float slideDuration = 0.25f;
    Sound startSound, completeSound;

    Sync<int> difficulty{this, 1};
    Sync<Ref<ComputerStation>> ownerStation{this};
    Sync<bool> containment{this, &ComputerApp::ApplyHeading};
    Sync<float> containmentCalmTo01{this, &ComputerApp::ApplyHeading};
    Sync<int> discountPercent{this, &ComputerApp::ApplyHeading};
    Sync<bool> completed{this, &ComputerApp::OnCompletedChanged};
    Sync<bool> closeSlideForward{this, true}; // otherwise it goes back to where it came from
    Sync<bool> closing{this, &ComputerApp::OnClosingChanged};

    Callback onCompleted, onCancelled; // on the server
    bool isLocalUser = false;
    bool _isShown = false; // from now on, changes are heard
    Ref<LocalizedText> _headerText, _subText;
    std::vector<Ref<Selectable>> lockedSelectables; // since the app was solved
};
