// The base of all that runs on a computer's screen: terminals, shops, displays, puzzles.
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

    ComputerStation* OwnerStation() const { return ownerStation.Get().Get(); } // none for apps of the scene
    bool IsLocalUser() const { return isLocalUser; } // this peer's player sits there
    bool IsBadgeInserted() const;
    bool IsCompleted() const { return completed; }

    virtual bool IsKeyboardTerminal() const { return false; } // the interact key is for typing then
    virtual bool ClaimsKey(Key) const { return false; }
    virtual void AddPrompts(std::vector<std::string>&) const {}
    virtual void OnStationInput(const StationInput&) {} // in each frame, on the occupant's peer

    // On the server.
    bool IsSenderTheOccupant(const Connection& sender) const;
    void Complete(float delay); // solved; tells the spawner after so many seconds
    void Cancel(float delay);
    void ServerSetContainment(float calmTo01); // solving it calms a creature; it can't be cancelled
    void ServerSetDiscount(int percent);       // that solving it buys

    void RequestCancel(); // for a cancel button's onClick
    void CmdRequestCancel(Connection& sender);

    // Puzzles that buy a discount in shops.
    static constexpr int ShopDiscountPercent = 20;
    static int ShopDiscounted(int cents);
    void LabelShopDiscountButton(Button& button);

    int appearDay = 0; // the first day on which it is dealt
    // Deals the templates of that list by turns, those for later days excepted; none from an empty list.
    static const ComputerApp* PickPuzzlePrefab(const std::vector<Ref<ComputerApp>>& templates,
                                               int currentDay);

protected:
    // Those who override these call the base.
    void OnServerReload() override {} // screens go on; whoever opened an app closes it
    void OnClientStart() override;
    void OnClientStop() override;

    virtual void ApplyDifficulty() {}         // on every peer, before anything is shown
    virtual void OnLocalUserChanged(bool) {}  // may come before the client start is through
    virtual void OnBadgeStateChanged(bool) {} // on every peer
    virtual void OnLanguageChanged() {}       // for words that are no LocalizedText
    virtual void OnOpen() {}                  // on the server, when the app is used anew

    virtual void OnCompletedChanged(); // on every peer; may come before the client start

    // Clicks count only from who sits there.
    void WhenClicked(const Ref<Button>& button, std::function<void()> action);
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
    std::string waypointTargetId; // the mark that is done once someone signs in here
    float slideDuration = 0.25f;
    Sound startSound, completeSound;

    Sync<int> difficulty{this, 1};
    Sync<Ref<ComputerStation>> ownerStation{this};
    Sync<bool> containment{this, &ComputerApp::ApplyHeading};
    Sync<float> containmentCalmTo01{this, &ComputerApp::ApplyHeading};
    Sync<int> discountPercent{this, &ComputerApp::ApplyHeading};
    Sync<bool> completed{this, &ComputerApp::OnCompletedChanged};
    Sync<bool> closeSlideForward{this, true}; // else it goes back where it came from
    Sync<bool> closing{this, &ComputerApp::OnClosingChanged};

    Callback onCompleted, onCancelled; // on the server
    bool isLocalUser = false;
    bool _isShown = false; // what changes from now on is heard
    Ref<LocalizedText> _headerText, _subText;
    std::vector<Ref<Selectable>> lockedSelectables; // since it was solved
};
