// The egg's shell, as pickups know it: it makes their pieces, and takes them back. There is none in some scenes.
#pragma once

class GameObject;
struct PickupGeometry;

class IShellPieces {
public:
    virtual ~IShellPieces() = default;
    virtual bool PiecesReady() const = 0;          // not while a joiner still has a new one
    virtual float ServerFractionOnEgg() const = 0; // -1 while nobody can tell

    // One that came off, or sits loose in the shell; and one of which saves or joiners have the cells.
    virtual GameObject* TakePiece(int chunkId) = 0;
    virtual GameObject* BuildPiece(int chunkId, const PickupGeometry& geometry) = 0;
    virtual PickupGeometry GeometryOf(const GameObject& piece) const = 0;
    virtual float AreaOf(const GameObject& piece) const = 0; // 0 for what is none
    virtual void DestroyUnclaimedPieces() = 0;               // that the shell still keeps for pickups
};
