// How productive each player was over the day: one line each, which can be partly drawn.
#pragma once

#include "engine/ui/canvas/Graphic.h"

#include <vector>

struct ShiftSummaryData;

class ShiftOverviewGraph : public Graphic {
    COMPONENT(ShiftOverviewGraph, Graphic);

public:
    float thickness = 4;
    float drawStagger = 0.1f; // how much later each line begins than the one before

    void SetLines(const ShiftSummaryData& summary, const std::vector<Color>& colors);
    void SetProgress(float progress); // 0 to 1

    void Fill(UiMesh& mesh) override;

private:
    struct Line {
        Color color;
        std::vector<Vector2> points; // as fractions of the rectangle
        float delay;
    };
    std::vector<Vector2> VisiblePoints(const Line& line, float progress) const;

    std::vector<Line> _lines;
    float _progress = 1;
};
