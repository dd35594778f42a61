// Equally large cells, row by row from the top left, in the middle of a board.
//
//     BoardCells cells = BoardCells::Square(*tile.rect.Parent(), 4, 3);
//     cells.Place(tile.rect, column + row * 4);
#pragma once

#include "engine/math/Vector.h"

class RectTransform;

struct BoardCells {
    int columns = 1, rows = 1;
    Vector2 cell; // a cell's size

    static BoardCells Filling(const RectTransform& board, int columns, int rows);
    static BoardCells Square(const RectTransform& board, int columns, int rows);

    Vector2 Middle(int index) const;                     // of a cell, relative to the board's
    void Place(RectTransform& element, int index) const; // makes it fill the cell
};
