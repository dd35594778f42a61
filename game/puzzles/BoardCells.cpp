#include "game/puzzles/BoardCells.h"

#include "engine/ui/layout/RectTransform.h"

#include <algorithm>

BoardCells BoardCells::Filling(const RectTransform& board, int columns, int rows) {
    Vector2 size = board.Size();
    return {columns, rows, {size.x / float(columns), size.y / float(rows)}};
}

BoardCells BoardCells::Square(const RectTransform& board, int columns, int rows) {
    BoardCells cells = Filling(board, columns, rows);
    cells.cell = Vector2(1, 1) * std::min(cells.cell.x, cells.cell.y);
    return cells;
}

Vector2 BoardCells::Middle(int index) const {
    float column = float(index % columns), row = float(index / columns);
    return {cell.x * (column - float(columns - 1) / 2), cell.y * (float(rows - 1) / 2 - row)};
}

void BoardCells::Place(RectTransform& element, int index) const {
    element.SetSize(cell);
    element.SetAnchoredPosition(Middle(index));
}
