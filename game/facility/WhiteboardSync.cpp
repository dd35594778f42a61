#include "game/facility/WhiteboardSync.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/facility/Whiteboard.h"
#include "game/player/items/ClientHands.h"
#include "game/session/SessionOrder.h"

#include <algorithm>

DESCRIBE_RECORD(WhiteboardSaveData, whiteboardId, textureData)

COMPONENT_CLASS(WhiteboardSync) {
    FIELDS(whiteboardId, defaultDrawing);
    type.Requires<Whiteboard>();
    COMMAND(CmdDraw, AnyClient);
    COMMAND(CmdClear, AnyClient);
    RPC(RpcDraw);
    RPC(RpcClear);
    RPC(RpcSyncTexture);
    TARGET(TargetSyncTexture);
}

static SessionHook s_newWorld(SessionStep::ServerNewWorld, "WhiteboardSync", [] {
    for (WhiteboardSync* board : GameObject::FindAll<WhiteboardSync>()) board->ApplyDefaultDrawing();
});

void WhiteboardSync::Awake() { _board = gameObject.Get<Whiteboard>(); }

void WhiteboardSync::RequestDraw(std::vector<BrushStamp> stamps) {
    if (!stamps.empty()) Send<&WhiteboardSync::CmdDraw>(std::move(stamps));
}

// Everybody can draw, so anything could arrive. Real strokes stay far below both limits.
static void Limit(std::vector<BrushStamp>& stamps) {
    constexpr size_t MaxStamps = 1000;
    constexpr float MaxRadius = 16; // the eraser's is 14
    if (stamps.size() > MaxStamps) stamps.resize(MaxStamps);
    for (BrushStamp& stamp : stamps) {
        stamp.radius = Min(stamp.radius, MaxRadius);
        stamp.colorIndex = std::min<uint8_t>(stamp.colorIndex, Whiteboard::Colors - 1);
    }
}

void WhiteboardSync::CmdDraw(Connection& sender, std::vector<BrushStamp> stamps) {
    Limit(stamps);
    if (stamps.empty() || !ClientHands::Reach(sender, transform.Position())) return;
    _board->ApplyStamps(stamps);
    Send<&WhiteboardSync::RpcDraw>(stamps);
}

void WhiteboardSync::CmdClear(Connection& sender) {
    if (!ClientHands::Reach(sender, transform.Position())) return;
    _board->Clear();
    Send<&WhiteboardSync::RpcClear>();
}

void WhiteboardSync::RpcDraw(std::vector<BrushStamp> stamps) {
    if (IsServer()) return;
    Limit(stamps);
    _board->ApplyStamps(stamps);
}

void WhiteboardSync::RpcClear() {
    if (!IsServer()) _board->Clear();
}

// Complete pictures

void WhiteboardSync::SyncToClient(Connection& client) {
    std::vector<uint8_t> packed = _board->GetPackedBytesImmediate();
    if (std::any_of(packed.begin(), packed.end(), [](uint8_t pair) { return pair != 0; }))
        Send<&WhiteboardSync::TargetSyncTexture>(client, std::move(packed));
}

void WhiteboardSync::TargetSyncTexture(Connection&, std::vector<uint8_t> packed) {
    _board->LoadPackedBytes(packed);
}

void WhiteboardSync::RpcSyncTexture(std::vector<uint8_t> packed) {
    if (!IsServer()) _board->LoadPackedBytes(packed);
}

WhiteboardSaveData WhiteboardSync::GetSaveData() const {
    return {whiteboardId, ToBase64(_board->GetPackedBytesImmediate())};
}

void WhiteboardSync::LoadSaveData(const WhiteboardSaveData& data) {
    SERVER_ONLY();
    if (data.textureData.empty()) return;
    _board->LoadPackedBytes(FromBase64(data.textureData));
    Send<&WhiteboardSync::RpcSyncTexture>(_board->GetPackedBytesImmediate());
}

void WhiteboardSync::ApplyDefaultDrawing() {
    SERVER_ONLY();
    if (defaultDrawing.empty()) return;
    std::string file = Assets::FindFile(defaultDrawing, {".bytes"});
    if (file.empty())
        return LogError("[WhiteboardSync] '{}' has no default drawing '{}'", gameObject.name, defaultDrawing);
    Bytes packed = ReadFile(file);
    if (packed.size() != _board->PackedSize())
        return LogError("[WhiteboardSync] '{}' default drawing '{}' is {} bytes, board ({}x{}) needs {}",
                        gameObject.name, defaultDrawing, packed.size(), _board->textureResolution.x,
                        _board->textureResolution.y, _board->PackedSize());
    _board->LoadPackedBytes(packed);
}
