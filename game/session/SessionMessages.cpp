#include "game/session/SessionMessages.h"

DESCRIBE_RECORD(WorldSeedMessage, value, legacy)
DESCRIBE_RECORD(SeasonMessage, holiday, oneDay)
DESCRIBE_RECORD(DisconnectReasonMessage, messageKey)

DESCRIBE_RECORD(AchievementMessage, id)
DESCRIBE_RECORD(StatMessage, stat, amount, batched)
DESCRIBE_RECORD(FloatStatMessage, stat, amount)
DESCRIBE_RECORD(StatBitsMessage, maskStat, countStat, bits)
DESCRIBE_RECORD(LeaderboardScoreMessage, board, score, lowerIsBetter, details)
const Type& DescribeType(const LeaderboardSyncMessage*) {
    static const Type& type = MakeRecordType("LeaderboardSyncMessage", sizeof(LeaderboardSyncMessage), {});
    return type;
}
