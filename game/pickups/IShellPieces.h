// The egg's shell, as pickups see it: it makes their pieces, and takes them back. Some scenes have none.
#pragma once

class GameObject;
struct PickupGeometry;

class IShellPieces {
public:
    virtual ~IShellPieces() = default;
    virtual bool PiecesReady() const = 0;          // not while a joiner still has a new shell
    virtual float ServerFractionOnEgg() const = 0; // -1 while it isn't known

    // A piece that came off, or is loose in the shell; and one built from the cells in a save or a joiner's data.
    virtual GameObject* TakePiece(int chunkId) = 0;
    virtual GameObject* BuildPiece(int chunkId, const PickupGeometry& geometry) = 0;
    virtual PickupGeometry GeometryOf(const GameObject& piece) const = 0;
    virtual float AreaOf(const GameObject& piece) const = 0; // 0 if it isn't one
    virtual void DestroyUnclaimedPieces() = 0;               // those the shell still keeps for pickups
};
