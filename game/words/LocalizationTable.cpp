#include "game/words/LocalizationTable.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "game/words/Placeholders.h"

#include <algorithm>

namespace {

// A line break is \r\n, \r or \n; empty lines count.
std::vector<std::string_view> SplitLines(std::string_view text) {
    std::vector<std::string_view> lines;
    while (true) {
        size_t end = text.find_first_of("\r\n");
        lines.push_back(text.substr(0, end));
        if (end == text.npos) return lines;
        text.remove_prefix(end + (text.substr(end, 2) == "\r\n" ? 2 : 1));
    }
}
}

// A cell that begins with a quote ends at the closing one; two quotes in a row mean a single one, and anything after
// the closing quote is dropped. Other cells end at the next comma.
std::vector<std::string> SplitCsvLine(std::string_view line) {
    std::vector<std::string> cells;
    while (true) {
        size_t close = line.npos;
        if (line.starts_with('"')) {
            close = line.find('"', 1);
            while (close != line.npos && line.substr(close, 2) == "\"\"") close = line.find('"', close + 2);
        }
        size_t comma = line.find(',', close == line.npos ? 0 : close);
        std::string cell(close == line.npos ? line.substr(0, comma) : line.substr(1, close - 1));
        if (close != line.npos) cell = ReplaceAll(cell, "\"\"", "\"");
        cells.push_back(std::move(cell));
        if (comma == line.npos) return cells;
        line.remove_prefix(comma + 1);
    }
}

void LocalizationTable::Load(std::string_view csv) {
    std::vector<std::string_view> lines = SplitLines(csv);
    for (const std::string& name : SplitCsvLine(lines[0])) _columns.push_back(UpperCase(Trim(name)));

    for (size_t i = 1; i < lines.size(); ++i) {
        if (Trim(lines[i]).empty()) continue;
        Row cells = SplitCsvLine(lines[i]);
        if (cells.size() != _columns.size()) {
            LogError("Localization CSV line {} has {} columns, expected {}: {}", i + 1, cells.size(),
                     _columns.size(), lines[i].substr(0, 60));
            continue;
        }
        for (std::string& cell : cells) cell = Trim(cell);
        std::string key = cells[0];
        if (!key.empty()) _rows[key] = std::move(cells);
    }
}

int LocalizationTable::Column(std::string_view name) const {
    for (size_t i = 1; i < _columns.size(); ++i)
        if (_columns[i] == name) return int(i);
    return -1;
}
