// The lock of a door that opens with a code. Every world has its own codes: all peers derive them from the world's
// seed, so none is ever sent. KeypadClueMarks elsewhere in the facility show some of the digits each, and together
// all of them.
//
//     Keypad.cpp      the code, presses, lamps
//     KeypadSave.cpp  which keypads stay unlocked
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"

#include <string>
#include <vector>

class Door;
class KeypadKey;
class UiText;

struct KeypadSaveData {
    std::string keypadId;
    bool unlocked = false;
    RECORD(KeypadSaveData);
};

struct AllKeypadsSaveData {
    std::vector<KeypadSaveData> keypads;
    RECORD(AllKeypadsSaveData);
};

class Keypad : public NetworkComponent {
    COMPONENT(Keypad, NetworkComponent);

public:
    const std::string& SaveId() const { return saveId; }
    bool IsUnlocked() const { return _unlocked; }
    int ClueCount() const { return clueCount; }
    int CodeLength() const { return codeLength; }

    // Available once the world's seed is known.
    std::string Code() const;
    bool ClueShowsPosition(int clue, int position) const;

    void RequestPress(int keyIndex) { Send<&Keypad::CmdPress>(keyIndex); } // on any peer

    // On the server.
    void ServerUnlock(bool playEffects); // permanently
    void ServerRestore(bool unlocked);
    static AllKeypadsSaveData CollectSaveData();
    static void ApplySaveData(const AllKeypadsSaveData* data); // any keypads missing in it are locked

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerReload() override {} // ServerRestore resets it instead
    void OnClientStart() override { ShowEntry(); }

private:
    void CheckSetup() const;
    Routine LogCodeWhenKnown();

    void CmdPress(Connection& sender, int keyIndex);
    Routine ServerClearAfterIndicator();
    void RpcKeyPressed(int keyIndex);
    void RpcGranted();
    void RpcDenied();

    void ShowEntry();
    void Flash(GameObject* lamp);
    Routine FlashRoutine(Ref<GameObject> lamp);

    // Set in the scene.
    int codeLength = 6, clueCount = 3;
    Ref<Door> door;
    std::vector<Ref<KeypadKey>> keys; // presses are sent as an index into this
    float pressInterval = 0.12f;      // minimum time between presses
    Ref<UiText> display;
    std::string emptySlot = "_"; // for missing digits
    Ref<GameObject> redIndicator, greenIndicator;
    float indicatorSeconds = 1; // how long a full entry and its lamp are shown
    Sound grantedSound, deniedSound;
    std::string openedAnnouncementId;
    std::string saveId;    // the code is derived from it, so never change it
    bool logsCode = false; // for developers

    Sync<std::string> _entry{this, &Keypad::ShowEntry};
    Sync<bool> _unlocked{this};

    double _nextPressAt = 0, _busyUntil = 0; // in GameTime, on the server
    RoutineHandle _flash;
};
