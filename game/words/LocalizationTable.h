// The texts of the game: rows of keys with a column for each language, read from a comma-separated file.
#pragma once

#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>
#include <vector>

class LocalizationTable {
public:
    using Row = std::vector<std::string>; // by column

    // Rows whose number of cells differs from the first line's are logged and left out.
    void Load(std::string_view csv);

    const Row* Find(std::string_view key) const { return _rows.Find(key); }
    int Column(std::string_view name) const; // -1 if there is none
    const OrderedMap<std::string, Row>& Rows() const { return _rows; }

private:
    std::vector<std::string> _columns; // upper case
    OrderedMap<std::string, Row> _rows;
};

std::vector<std::string> SplitCsvLine(std::string_view line);
