/*
 * Warns about keys that look like slips of the pen. `ReportMisspeltKeys` compares the name of each
 * child node with each entry of a fixed list and traces those that `CountChanges` finds close but
 * not equal. It only reports: the nodes stay as they are.
 */
#include "content/misspeltkeys.h"

#include <algorithm>
#include <numeric>

#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

namespace {

// Those whose loss changes what there is to race.
constexpr std::string_view keys[] = {
    "Mod Name",       "Mod Version",        "Vehicle Filter",    "Track Filter",     "Filter Properties",
    "SceneOrder",     "DefaultScoring",     "SeasonScoringInfo", "OtherScoringInfo", "Max Opponents",
    "FullSeasonName", "SafetyCarAvailable", "TerrainDataFile",   "SettingsFolder",   "TireBrandOverride"};

// Characters to insert, drop or replace on the way from one to the other.
size_t CountChanges(std::string_view a, std::string_view b) {
    // One row of the usual table of edit distances is enough. Before round i, row[j] holds the
    // changes from the first i - 1 characters of a to the first j of b; it starts with j
    // insertions.
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), size_t(0));
    for (size_t i = 1; i <= a.size(); ++i) {
        size_t diagonal = std::exchange(row[0], i);
        for (size_t j = 1; j <= b.size(); ++j) {
            const size_t replaced = diagonal + !TextEqualNoCase(a.substr(i - 1, 1), b.substr(j - 1, 1));
            // Keeps the old value before it is overwritten, as the next column needs it for its
            // replacement. "ModName" comes out one change from "Mod Name"; letters that differ
            // only in case cost nothing.
            diagonal = row[j];
            row[j] = std::min({replaced, row[j] + 1, row[j - 1] + 1});
        }
    }
    return row.back();
}

}  // namespace

void ReportMisspeltKeys(const KeyValueNode& node, std::string_view fileName) {
    // No change at all means that the key is spelt correctly, so only one or two are reported.
    constexpr size_t fewChanges = 2;
    for (const auto& child : node.children) {
        if (TextEqualNoCase(child->name, "Season")) ReportMisspeltKeys(*child, fileName);
        for (const std::string_view key : keys)
            if (const size_t changes = CountChanges(child->name, key); changes > 0 && changes <= fewChanges)
                TRACE(1, "\"%s\" is ignored: is it \"%s\"? (%s)", child->name.c_str(),
                      std::string(key).c_str(), std::string(fileName).c_str());
    }
}
