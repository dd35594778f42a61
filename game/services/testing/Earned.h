#pragma once

#include "engine/net/NetworkClient.h"
#include "game/session/SessionMessages.h"
#include "game/session/testing/SessionCrew.h"

// Writes down what a member achieves from now on: "BREACH YOLKED ".
inline void HearEarned(SessionMember& member, std::string& earned) {
    member.Do([&] {
        NetworkClient::OnMessage<AchievementMessage>(
            [&](const AchievementMessage& message) { earned += message.id + " "; });
    });
}
