#include "game/services/SteamAchievements.h"

#include "engine/net/NetworkClient.h"
#include "game/session/SessionMessages.h"
#include "game/session/SessionOrder.h"

template <class... Messages>
static void HearWhatIsEarned() {
    (NetworkClient::OnMessage<Messages>(&SteamAchievements::OnMessage<Messages>, Hears::Everyone), ...);
}

static void Begin() {
    HearWhatIsEarned<AchievementMessage, StatMessage, FloatStatMessage, StatBitsMessage,
                     LeaderboardScoreMessage, LeaderboardSyncMessage>();
    SteamAchievements::RequestStats();
}
static SessionHook s_begin(SessionStep::ClientStart, "SteamAchievements", &Begin);
static SessionHook s_store(SessionStep::ClientStop, "SteamAchievements", &SteamAchievements::StoreNow);
