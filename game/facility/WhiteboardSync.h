// Lets the whole crew draw on a board, and stores its picture for joiners and saved worlds.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/facility/BrushStamp.h"
#include "game/session/JoinSync.h"

class Whiteboard;

struct WhiteboardSaveData {
    std::string whiteboardId;
    std::string textureData; // the packed picture, in Base64
    RECORD(WhiteboardSaveData);
};

class WhiteboardSync : public NetworkComponent, public JoinSync {
    COMPONENT(WhiteboardSync, NetworkComponent);

public:
    const std::string& WhiteboardId() const { return whiteboardId; }

    // Can be called on any peer. Players who draw see it on their own board at once.
    void RequestDraw(std::vector<BrushStamp> stamps);
    void RequestClear() { Send<&WhiteboardSync::CmdClear>(); }

    // On the server.
    WhiteboardSaveData GetSaveData() const;
    void LoadSaveData(const WhiteboardSaveData& data); // for everyone in the session
    void ApplyDefaultDrawing();

    Step JoinStep() const override { return Whiteboards; }
    void SyncToClient(Connection& client) override; // sends nothing for a blank board

protected:
    void Awake() override;

private:
    void CmdDraw(Connection& sender, std::vector<BrushStamp> stamps);
    void CmdClear(Connection& sender);
    void RpcDraw(std::vector<BrushStamp> stamps);
    void RpcClear();
    void TargetSyncTexture(Connection& client, std::vector<uint8_t> packed);
    void RpcSyncTexture(std::vector<uint8_t> packed);

    std::string whiteboardId;   // set in the scene
    std::string defaultDrawing; // a file with a packed picture, for new worlds

    Ref<Whiteboard> _board;
};
