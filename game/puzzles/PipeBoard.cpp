/*
 * Deals, turns and evaluates boards of pipes that are stored as one byte for each cell. Dealing
 * first finds a random route between two opposite edges, chooses pieces that can follow it, and
 * then turns them randomly, so a solution exists by construction. Whether a board is solved isn't
 * stored: it is found by spreading water from the source through openings that face each other. A
 * board from elsewhere has to pass Check before the other methods use its cells as indices.
 */
#include "game/puzzles/PipeBoard.h"

#include "engine/math/Random.h"

#include <algorithm>
#include <array>

DESCRIBE_RECORD(PipeBoard, width, height, source, sink, pieces)

static int Opposite(int side) { return (side + 2) % 4; }

// The two lowest bits are the type and the next two the turns: a curve turned three times is 1 + 3
// * 4 = 13.
PipePiece PipePiece::Unpack(uint8_t packed) { return {Type(packed & 3), packed >> 2 & 3}; }

// A straight piece turned once is open on sides 1 and 3. A curve turned three times is open on
// sides 3 and 0, where the remainder wraps around. An end is open on one side, whose number equals
// its turns.
bool PipePiece::IsOpen(int side) const {
    if (type == Straight) return side % 2 == turns % 2;
    return side == turns || (type != End && side == (turns + 1) % 4);
}

void PipeBoard::Check() const {
    auto isCell = [&](int cell) { return cell >= 0 && size_t(cell) < pieces.size(); };
    // The sizes are tested before they are cast, as a negative one would become huge.
    if (width < 1 || height < 1 || pieces.size() != size_t(width) * size_t(height) || !isCell(source) ||
        !isCell(sink))
        throw std::runtime_error("pipes that fit no board");
}

int PipeBoard::Neighbor(int cell, int side) const {
    // Column and row are tested separately: to the right of cell 3 on a board 4 wide is the edge,
    // not cell 4 in the next row.
    int x = cell % width + (side == 1) - (side == 3), y = cell / width + (side == 2) - (side == 0);
    return x >= 0 && x < width && y >= 0 && y < height ? x + y * width : -1;
}

// The cells have to be adjacent, since finding the other one is what ends the loop.
int PipeBoard::SideTowards(int from, int to) const {
    int side = 0;
    while (Neighbor(from, side) != to) ++side;
    return side;
}

PipeBoard PipeBoard::Deal(int width, int height, Random& random) {
    PipeBoard board{width, height, 0, 0, std::vector<uint8_t>(size_t(width * height))};
    bool isHorizontal = random.Value() > 0.5f;
    int out = isHorizontal ? 1 : 2;
    int first = random.Int(0, isHorizontal ? height : width),
        last = random.Int(0, isHorizontal ? height : width);
    // For example, rows 1 and 2 on a 4 by 4 board put the source at cell 4 and the sink at 2 * 4 +
    // 3 = 11. The search then runs from cell 5 to cell 10.
    board.source = isHorizontal ? first * width : first;
    board.sink = isHorizontal ? last * width + width - 1 : last + (height - 1) * width;

    // A route from one to the other, whose pieces are then turned randomly.
    std::vector<int> route{board.source};
    std::vector<bool> visited(board.pieces.size());
    // Marking both ends keeps the route from passing through them. With three or more cells from
    // edge to edge, those in between stay connected, so a route is found.
    visited[size_t(board.source)] = visited[size_t(board.sink)] = true;
    board.FindRoute(board.Neighbor(board.source, out), board.Neighbor(board.sink, Opposite(out)), visited,
                    route, random);
    route.push_back(board.sink);

    std::vector<PipePiece> pieces(board.pieces.size());
    for (PipePiece& piece : pieces) piece.type = random.Int(0, 2) ? PipePiece::Curve : PipePiece::Straight;
    for (size_t i = 1; i + 1 < route.size(); ++i) {
        int from = board.SideTowards(route[i], route[i - 1]), to = board.SideTowards(route[i], route[i + 1]);
        // A cell entered from the left (3) and left to the right (1) needs a straight piece; if
        // the route goes on downwards (2), it needs a curve.
        pieces[size_t(route[i])].type = to == Opposite(from) ? PipePiece::Straight : PipePiece::Curve;
    }
    for (PipePiece& piece : pieces) piece.turns = random.Int(0, 4);
    // Comes after the random turns, so that both ends keep facing into the board.
    pieces[size_t(board.source)] = {PipePiece::End, out};
    pieces[size_t(board.sink)] = {PipePiece::End, Opposite(out)};
    std::transform(pieces.begin(), pieces.end(), board.pieces.begin(),
                   [](PipePiece piece) { return piece.Pack(); });

    // No water flows at first.
    board.TurnAway(board.Neighbor(board.source, out), Opposite(out));
    board.TurnAway(board.Neighbor(board.sink, Opposite(out)), out);
    return board;
}

// A dead end stays one, so it remains visited.
bool PipeBoard::FindRoute(int from, int to, std::vector<bool>& visited, std::vector<int>& route,
                          Random& random) const {
    visited[size_t(from)] = true;
    route.push_back(from);
    if (from == to) return true;
    std::array sides{0, 1, 2, 3};
    Shuffle(sides, random);
    for (int side : sides) {
        int next = Neighbor(from, side);
        if (next >= 0 && !visited[size_t(next)] && FindRoute(next, to, visited, route, random)) return true;
    }
    // The route holds just the path to the current cell, so a dead end is taken off again.
    route.pop_back();
    return false;
}

void PipeBoard::TurnAway(int cell, int side) {
    PipePiece piece = At(cell);
    if (piece.type == PipePiece::End) return;
    // Ends because both types have a closed position for any side: a curve has to leave side 1
    // with two turns, as it is open there after none and after one. The type stays, so the route
    // remains possible.
    for (piece.turns = 0; piece.IsOpen(side);) ++piece.turns;
    pieces[size_t(cell)] = piece.Pack();
}

bool PipeBoard::CanTurn(int cell) const {
    return cell >= 0 && cell < int(pieces.size()) && At(cell).type != PipePiece::End;
}

void PipeBoard::Turn(int cell) {
    PipePiece piece = At(cell);
    piece.turns = (piece.turns + 1) % 4;
    pieces[size_t(cell)] = piece.Pack();
}

std::vector<bool> PipeBoard::Filled() const {
    std::vector<bool> filled(pieces.size());
    filled[size_t(source)] = true;
    std::vector<int> reached{source};
    // The list grows while it is read, hence the index. A cell is marked when it is added, so
    // loops of pipe don't add it twice.
    for (size_t i = 0; i < reached.size(); ++i)
        for (int side = 0; side < 4; ++side) {
            int next = At(reached[i]).IsOpen(side) ? Neighbor(reached[i], side) : -1;
            if (next < 0 || filled[size_t(next)] || !At(next).IsOpen(Opposite(side))) continue;
            filled[size_t(next)] = true;
            reached.push_back(next);
        }
    return filled;
}
