// The lock of a door that opens for a code. Every world has codes of its own: all peers work them out from the
// world's seed, so none is ever sent. KeypadClueMarks elsewhere in the facility show some of the digits each,
// and all of them together.
//
//     Keypad.cpp        the code, presses, lamps
//     KeypadSave.cpp    which keypads stay unlocked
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

    // Once the world's seed is known.
    std::string Code() const;
    bool ClueShowsPosition(int clue, int position) const;

    void RequestPress(int keyIndex) { Send<&Keypad::CmdPress>(keyIndex); } // on any peer

    // On the server.
    void ServerUnlock(bool playEffects); // for good
    void ServerRestore(bool unlocked);
    static AllKeypadsSaveData CollectSaveData();
    static void ApplySaveData(const AllKeypadsSaveData* data); // what it doesn't know is locked again

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerReload() override {} // ServerRestore clears it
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
    std::vector<Ref<KeypadKey>> keys; // a press sends its key's place here
    float pressInterval = 0.12f;      // at least so long between two presses
    Ref<UiText> display;
    std::string emptySlot = "_"; // for digits that are still to come
    Ref<GameObject> redIndicator, greenIndicator;
    float indicatorSeconds = 1; // that a full entry stays, and its lamp is lit
    Sound grantedSound, deniedSound;
    std::string openedAnnouncementId;
    std::string saveId;    // the code follows from it: never change it
    bool logsCode = false; // for developers

    Sync<std::string> _entry{this, &Keypad::ShowEntry};
    Sync<bool> _unlocked{this};

    double _nextPressAt = 0, _busyUntil = 0; // of GameTime, on the server
    RoutineHandle _flash;
};
