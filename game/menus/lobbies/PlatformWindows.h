// What a players' platform shows over the game: friends to invite, and invitations to accept. The stand-in for the
// platform has no windows of its own; it gets these.
#pragma once

#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiText.h"

class Button;

class PlatformWindows : public Component {
    COMPONENT(PlatformWindows, Component);

public:
    void CloseFriends();
    void Accept();
    void Decline();

protected:
    void Awake() override;

private:
    void ShowFriends(uint64_t lobby);
    void ShowInvitation(uint64_t from, uint64_t lobby);

    // Set in content.
    Ref<GameObject> _friends, _nobodyText;
    Ref<Button> _friendTemplate; // with a label; the others stand beside it
    Ref<GameObject> _invitation;
    Ref<UiText> _invitationText;

    uint64_t _invitedTo = 0;
    Tween _goes; // the invitation that nobody answers
};
