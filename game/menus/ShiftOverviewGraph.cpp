#include "game/menus/ShiftOverviewGraph.h"

#include "game/daycycle/ShiftSummaryData.h"

#include <algorithm>

COMPONENT_CLASS(ShiftOverviewGraph) { FIELDS(thickness, drawStagger); }

void ShiftOverviewGraph::SetLines(const ShiftSummaryData& summary, const std::vector<Color>& colors) {
    MarkDirty();
    _lines.clear();
    const std::vector<float>& minutes = summary.graphMinutes;
    if (minutes.size() < 2) return;
    float span = Max(0.0001f, minutes.back() - minutes.front());
    int top = 1; // the best sample overall reaches the upper edge
    for (const ShiftPlayerResult& player : summary.players)
        for (int sample : player.productivitySamples) top = std::max(top, sample);

    for (size_t i = 0; i < summary.players.size(); ++i) {
        const std::vector<int>& samples = summary.players[i].productivitySamples;
        Line line{.color = colors.empty() ? Color() : colors[i % colors.size()],
                  .delay = Min(0.85f, drawStagger * float(_lines.size()))};
        for (size_t j = 0; j < std::min(samples.size(), minutes.size()); ++j)
            line.points.push_back( // a clock that was set back doesn't lead out of the graph
                {Clamp01((minutes[j] - minutes.front()) / span), float(samples[j]) / float(top)});
        if (line.points.size() >= 2) _lines.push_back(std::move(line));
    }
}

void ShiftOverviewGraph::SetProgress(float progress) {
    _progress = Clamp01(progress);
    MarkDirty();
}

void ShiftOverviewGraph::Fill(UiMesh& mesh) {
    float share = _lines.empty() ? 1 : 1 - _lines.back().delay; // of the time, for each line
    mesh.Use(nullptr);
    for (const Line& line : _lines)
        mesh.AddLine(VisiblePoints(line, Clamp01((_progress - line.delay) / share)), thickness, line.color);
}

std::vector<Vector2> ShiftOverviewGraph::VisiblePoints(const Line& line, float progress) const {
    Rect area = rect.GetRect();
    float reached = float(line.points.size() - 1) * progress;
    auto whole = size_t(reached);
    std::vector<Vector2> visible(line.points.begin(), line.points.begin() + ptrdiff_t(whole) + 1);
    if (whole + 1 < line.points.size()) {
        Vector2 from = line.points[whole], to = line.points[whole + 1];
        visible.push_back(from + (to - from) * (reached - float(whole)));
    }
    for (Vector2& point : visible) point = {area.x + point.x * area.width, area.y + point.y * area.height};
    return visible;
}
