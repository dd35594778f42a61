/*
 * Shows two windows on behalf of SharedPlatform, whose events open them: one lists friends to
 * invite to a lobby, the other asks whether to accept an invitation. Clicks go back to the
 * platform as Invite or AcceptInvitation. Only the latest invitation is remembered, and it closes
 * by itself after 30 seconds.
 */
#include "game/menus/lobbies/PlatformWindows.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/services/SharedPlatform.h"
#include "engine/ui/controls/Button.h"
#include "game/words/LocalizationManager.h"
#include "game/words/ShownName.h"

#include <algorithm>

COMPONENT_CLASS(PlatformWindows) {
    PRIVATE_FIELDS(friends, nobodyText, friendTemplate, invitation, invitationText);
    OPERATION(CloseFriends);
    OPERATION(Accept);
    OPERATION(Decline);
}

// Null on any other platform. The windows are made at start-up only if it isn't, and their methods
// rely on that.
static SharedPlatform* StandIn() { return dynamic_cast<SharedPlatform*>(&PlayersPlatform::Current()); }

static StartUp s_make(StartUp::HiddenObjects, "PlatformWindows", [] {
    if (StandIn() && !Peer::Current().options.headless)
        Instantiate(*Assets::LoadTemplate("Prefabs/Menus/PlatformWindows")).Persist();
});

void PlatformWindows::Awake() {
    CloseFriends();
    Decline();
    SharedPlatform& platform = *StandIn();
    platform.asksBeforeJoining = true;
    platform.inviteDialogOpened.Add(this, [this](uint64_t lobby) { ShowFriends(lobby); });
    platform.invited.Add(this, [this](uint64_t from, uint64_t lobby) { ShowInvitation(from, lobby); });
}

void PlatformWindows::ShowFriends(uint64_t lobby) {
    _friends->SetActive(true);
    SharedPlatform& platform = *StandIn();
    Transform* list = _friendTemplate->transform.Parent();
    // Goes through a copy, as destroying rows can change the list of children. Old rows are known
    // by the name they get below, which spares the template.
    for (Transform* old : std::vector(list->Children()))
        if (old->gameObject.name == "Friend") Destroy(old->gameObject);
    _friendTemplate->gameObject.SetActive(false);

    std::vector<uint64_t> members = platform.LobbyMembers(lobby), friends = platform.Friends();
    // Leaves out friends who aren't in a game, and those who are already in this lobby.
    std::erase_if(friends, [&](uint64_t id) {
        return !platform.GamePlayedBy(id) || std::ranges::find(members, id) != members.end();
    });
    for (uint64_t id : friends) {
        Button& button = Instantiate(*_friendTemplate, list);
        button.gameObject.name = "Friend";
        button.gameObject.SetActive(true);
        button.gameObject.GetInChildren<UiText>()->text = ShownName(platform.NameOf(id));
        button.clicked.Add(this, [&button, id, lobby] {
            StandIn()->Invite(id, lobby);
            // One invitation for each friend until the window is opened again.
            button.SetInteractable(false);
        });
    }
    _nobodyText->SetActive(friends.empty());
}

void PlatformWindows::ShowInvitation(uint64_t from, uint64_t lobby) {
    _invitedTo = lobby;
    _invitationText->text =
        LocalizationManager::Get("Join_Invited", {ShownName(StandIn()->NameOf(from))});
    _invitation->SetActive(true);
    // Otherwise the timer of an earlier invitation would close this one: if that came 25 seconds
    // ago, after only 5.
    _goes.Cancel();
    _goes = CallLater(gameObject, 30, [this] { Decline(); }, true);
}

void PlatformWindows::CloseFriends() { _friends->SetActive(false); }

void PlatformWindows::Accept() {
    StandIn()->AcceptInvitation(_invitedTo);
    Decline();
}

// Sends nothing to the platform, so it also serves to hide the window at the start and after
// accepting.
void PlatformWindows::Decline() { _invitation->SetActive(false); }
