/*
 * Works out which pieces of a scaffold stay up. Calculation first turns the grid into a list of
 * nodes that refer to each other by index, then repeats three steps: drop pieces with too few
 * holding bolts, spread stability afresh from the ground, and drop pieces that received none. Each
 * drop can take support away from others, so this goes on until a round drops nothing.
 * RecalculateAll stores the resulting values in the grid and returns the ids of what falls; the
 * two queries after it read the grid without a new calculation.
 */
#include "game/scaffold/StabilityCalculator.h"

namespace {

// A piece, as used in the calculation. Others are referred to by their index in the list.
struct Node {
    int id;
    // Points into the grid, so pieces must not be added or removed while a Calculation is in use.
    const ScaffoldPieceData* piece;
    const ScaffoldPieceDefinition* definition;
    bool isComplete;
    std::vector<int> neighbours = {};           // empty for pending pieces
    std::vector<std::vector<int>> holders = {}; // for each tight bolt: the finished frames that it holds
    bool falls = false;
    // The number of joints between this piece and the nearest source on the ground; -1 while it
    // has not been reached.
    int depth = -1;
    float stability = 0;

    // A piece with a production of 0 and a ground boost of 10 supplies 10 on the ground and
    // nothing higher up.
    float Source() const {
        return float(definition->stabilityProduction +
                     (piece->IsGrounded() ? definition->groundProductionBoost : 0));
    }
    float Cost() const { return float(definition->stabilityCost); }
};

class Calculation {
public:
    Calculation(const ScaffoldGrid& grid, float cap) : _grid(grid), _cap(cap) {
        _nodes.reserve(grid.pieces.Size());
        for (const auto& [id, piece] : grid.pieces) {
            _numbers[id] = int(_nodes.size());
            _nodes.push_back({id, &piece, &grid.DefinitionOf(piece), piece.AllBoltsPlaced()});
        }
        // This needs a second pass, because Connect looks up the index of pieces that may come
        // later in the grid.
        for (Node& node : _nodes)
            if (node.isComplete) Connect(node);
    }

    // Ends because falls never goes back to false once set, so each further round follows the loss
    // of at least one more piece. In the last round nothing falls, so the values left in the nodes
    // belong to the pieces that remain.
    void Run() {
        bool changed = true;
        while (changed) {
            changed = DropUnbolted();
            // Must come between the two drops: it leaves out what DropUnbolted dropped, and
            // DropUnsupported reads its results.
            SpreadStability();
            changed |= DropUnsupported();
        }
    }

    const std::vector<Node>& Nodes() const { return _nodes; }

private:
    void Connect(Node& node) {
        const bool half = node.definition->halfCellXZ;
        // Two pieces can meet at several points but are listed as neighbours once; a repeat would
        // count twice in the mean in TakeFromBelow.
        for (const ConnectionSlotDef& slot : node.definition->connectionSlots())
            for (int id : _grid.GetPiecesAtConnection(node.piece->SlotToConnectionPoint(slot, half)))
                if (int other = *_numbers.Find(id);
                    id != node.id && std::ranges::find(node.neighbours, other) == node.neighbours.end())
                    node.neighbours.push_back(other);
        // DropUnbolted skips pieces on the ground, so their holders aren't needed.
        if (node.piece->IsGrounded()) return;
        // Rises for loose bolts too, to stay in step with the slots.
        int bolt = 0;
        for (const ConnectionSlotDef& slot : node.definition->BoltedSlots())
            if (node.piece->Tightness(bolt++) > 0)
                node.holders.push_back(HoldersAt(node, node.piece->SlotToConnectionPoint(slot, half)));
    }

    std::vector<int> HoldersAt(const Node& node, ConnectionPointId point) const {
        std::vector<int> holders;
        for (int id : _grid.GetPiecesAtConnection(point))
            if (id != node.id && _grid.OffersStructure(*_grid.GetPiece(id), point))
                holders.push_back(*_numbers.Find(id));
        return holders;
    }

    // In the grid's order: a piece that falls no longer holds any later ones.
    bool DropUnbolted() {
        bool changed = false;
        // Earlier pieces that lose a holder here are looked at again in the next round of Run.
        for (Node& node : _nodes) {
            if (node.falls || !node.isComplete || node.piece->IsGrounded()) continue;
            // One standing holder is enough for a bolt to count. With a minimum of 2 and three
            // such bolts, losing one leaves the piece up, and losing two brings it down. Pieces
            // that merely hold each other can pass this test, and fall in DropUnsupported instead.
            auto holds = std::ranges::count_if(node.holders, [&](const std::vector<int>& holders) {
                return std::ranges::any_of(holders, [&](int i) { return !_nodes[size_t(i)].falls; });
            });
            node.falls = holds < node.definition->minBoltsToFail;
            changed |= node.falls;
        }
        return changed;
    }

    bool DropUnsupported() {
        bool changed = false;
        for (Node& node : _nodes) {
            // Also covers pieces that no path from the ground reaches, since their stability stays
            // at 0 whatever they produce themselves.
            if (node.falls || !node.isComplete || node.piece->IsGrounded() || node.stability > 0) continue;
            node.falls = changed = true;
        }
        return changed;
    }

    // Goes outwards from the ground one joint at a time, and finishes each level before the next
    // one reads it.
    void SpreadStability() {
        std::vector<int> level;
        for (Node& node : _nodes) {
            node.depth = -1, node.stability = 0;
            if (node.falls || !node.isComplete || !node.piece->IsGrounded() || node.Source() <= 0) continue;
            node.depth = 0, node.stability = node.Source();
            level.push_back(int(&node - _nodes.data()));
        }
        for (int depth = 1; !level.empty(); ++depth) {
            level = NextLevel(level, depth);
            for (int i : level) TakeFromBelow(_nodes[size_t(i)]);
            ShareWithin(level);
        }
    }

    std::vector<int> NextLevel(const std::vector<int>& level, int depth) {
        std::vector<int> next;
        for (int i : level)
            for (int neighbour : _nodes[size_t(i)].neighbours) {
                Node& node = _nodes[size_t(neighbour)];
                if (node.depth >= 0 || node.falls) continue;
                // Marked as soon as it is found, so a piece reached from two sides is listed once
                // and keeps its smallest depth.
                node.depth = depth;
                next.push_back(neighbour);
            }
        return next;
    }

    // The mean of what its supports can spare, rounded up.
    void TakeFromBelow(Node& node) const {
        float sum = 0;
        int count = 0;
        for (int i : node.neighbours) {
            const Node& below = _nodes[size_t(i)];
            float spare = below.stability - node.Cost();
            // Pieces at the same depth are left to ShareWithin, so the result here doesn't depend
            // on the order within the level.
            if (below.falls || below.depth < 0 || below.depth >= node.depth || spare <= 0) continue;
            sum += spare;
            ++count;
        }
        float received = count < 2 ? sum : float(CeilToInt(sum / float(count)));
        node.stability = Min(_cap, Max(received, Max(0, node.Source())));
    }

    // Lets a well supported piece help those beside it, at the usual cost. From 8 with a cost of
    // 2, a neighbour at 3 rises to 6, and one beyond it at 1 rises to 4. Values only go up, and
    // the limit on passes ends the loop in any case.
    void ShareWithin(const std::vector<int>& level) {
        bool changed = true;
        for (size_t pass = 0; changed && pass <= level.size(); ++pass) {
            changed = false;
            for (int i : level) {
                Node& node = _nodes[size_t(i)];
                for (int j : node.neighbours) {
                    const Node& beside = _nodes[size_t(j)];
                    float offered = Min(_cap, beside.stability - node.Cost());
                    if (beside.falls || beside.depth != node.depth || offered <= node.stability) continue;
                    node.stability = offered;
                    changed = true;
                }
            }
        }
    }

    const ScaffoldGrid& _grid;
    const float _cap;
    std::vector<Node> _nodes;
    OrderedMap<int, int> _numbers; // by id
};
}

namespace StabilityCalculator {

std::vector<int> RecalculateAll(ScaffoldGrid& grid, float maxStabilityCap) {
    Calculation calculation(grid, maxStabilityCap);
    calculation.Run();
    std::vector<int> falling;
    // Cleared first, so that pieces that fall, are gone or were not reached keep no old value.
    grid.pieceStability.Clear();
    for (const Node& node : calculation.Nodes()) {
        if (node.depth >= 0) grid.pieceStability[node.id] = node.stability;
        if (node.falls) falling.push_back(node.id);
    }
    return falling;
}

float GetPieceStability(const ScaffoldGrid& grid, int pieceId) {
    const float* stability = grid.pieceStability.Find(pieceId);
    return stability ? *stability : 0;
}

// On the ground, all tight bolts count; higher up, only the connected ones do. Having exactly the
// minimum is enough, and an unknown id gives false.
bool LacksBolts(const ScaffoldGrid& grid, int pieceId) {
    const ScaffoldPieceData* piece = grid.GetPiece(pieceId);
    if (!piece) return false;
    int tight = piece->IsGrounded() ? grid.CountTightBolts(pieceId) : grid.CountConnectedTightBolts(pieceId);
    return tight < grid.DefinitionOf(*piece).minBoltsToFail;
}

}
