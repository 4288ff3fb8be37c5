#include "content/contentfaults.h"

#include <algorithm>
#include <numeric>

#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/vehicleslot.h"

namespace {

// These keys decide what is raced and by which rules. So a key that looks like a misspelt one of them is
// reported.
constexpr std::string_view keys[] = {
    "Mod Name",       "Mod Version",        "Vehicle Filter",    "Track Filter",     "Filter Properties",
    "SceneOrder",     "DefaultScoring",     "SeasonScoringInfo", "OtherScoringInfo", "Max Opponents",
    "FullSeasonName", "SafetyCarAvailable", "TerrainDataFile",   "SettingsFolder",   "TireBrandOverride"};

// The number of characters that must be inserted, removed or replaced to turn `a` into `b`.
size_t CountChanges(std::string_view a, std::string_view b) {
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), size_t(0));
    for (size_t i = 1; i <= a.size(); ++i) {
        size_t diagonal = std::exchange(row[0], i);
        for (size_t j = 1; j <= b.size(); ++j) {
            const size_t replaced = diagonal + !TextEqualNoCase(a.substr(i - 1, 1), b.substr(j - 1, 1));
            diagonal = row[j];
            row[j] = std::min({replaced, row[j] + 1, row[j - 1] + 1});
        }
    }
    return row.back();
}

struct NumberKey {
    std::string_view key;
    double least, most;
};
constexpr double unlimited = 1e9;
constexpr NumberKey numberKeys[] = {{"Max Opponents", 0, VehicleSlot::fieldCount - 1},
                                    {"RaceLaps", -1, unlimited},  // -1: the number that other settings give
                                    {"RaceTime", -1, unlimited},
                                    {"Latitude", -90, 90},
                                    {"Longitude", -180, 180},
                                    {"TimezoneRelativeGMT", -12, 12}};

bool IsDate(const std::string& text) {
    struct Month {
        std::string_view name;
        int days;
    };
    constexpr Month months[] = {{"Jan", 31}, {"Feb", 29}, {"Mar", 31}, {"Apr", 30}, {"May", 31}, {"Jun", 30},
                                {"Jul", 31}, {"Aug", 31}, {"Sep", 30}, {"Oct", 31}, {"Nov", 30}, {"Dec", 31}};
    char word[64];
    int day = 0;
    return std::sscanf(text.c_str(), "%63s %9d", word, &day) == 2 &&
           std::ranges::any_of(months, [&](const Month& month) {
               return StartsWithNoCase(word, month.name) && day >= 1 && day <= month.days;
           });
}

std::string FindFault(const KeyValueNode& node) {
    constexpr size_t fewChanges = 2;
    for (const std::string_view key : keys)
        if (const size_t changes = CountChanges(node.name, key); changes > 0 && changes <= fewChanges)
            return FormatText("\"%s\" is ignored: is it \"%s\"?", node.name.c_str(),
                              std::string(key).c_str());
    const std::string value = node.value.value_or("");
    if (TextEqualNoCase(node.name, "RaceDate") && !IsDate(value))
        return FormatText("RaceDate needs a date like \"July 5\", not \"%s\"", value.c_str());
    for (const NumberKey& limits : numberKeys)
        if (const double number = std::strtod(value.c_str(), nullptr);
            TextEqualNoCase(node.name, limits.key) && !(number >= limits.least && number <= limits.most))
            return FormatText("%s cannot be %s", node.name.c_str(), value.c_str());
    return "";
}

}  // namespace

void ReportContentFaults(const KeyValueNode& node, std::string_view fileName) {
    for (const auto& child : node.children) {
        if (TextEqualNoCase(child->name, "Season")) ReportContentFaults(*child, fileName);
        if (const std::string fault = FindFault(*child); !fault.empty())
            TRACE(1, "%s (%s, line %d)", fault.c_str(), std::string(fileName).c_str(), child->line);
    }
}
