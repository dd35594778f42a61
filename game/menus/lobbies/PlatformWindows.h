// What a platform shows over the game: friends to invite, and invitations to accept. The stand-in for the platform
// has no windows of its own, so it uses these.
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
    Ref<Button> _friendTemplate; // has a label; the others are its siblings
    Ref<GameObject> _invitation;
    Ref<UiText> _invitationText;

    uint64_t _invitedTo = 0;
    Tween _goes; // declines an invitation that nobody answers
};
