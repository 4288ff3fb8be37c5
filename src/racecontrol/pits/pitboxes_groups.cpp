// The season's list of who has which pit.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "racecontrol/pits/pitboxes.h"

std::vector<PitBoxes::Group> PitBoxes::ParsePitGroupOrder() {
    constexpr int fewest = 1, most = 3;  // vehicles in a pit
    std::vector<Group> list;
    const KeyValueNode* order = FindSeasonKey("PITGROUPORDER");
    if (!order) return list;
    for (const auto& entry : order->children) {
        const std::string text = entry->value.value_or("");
        const int64_t share = std::strtoll(text.c_str(), nullptr, 10);
        const size_t comma = text.find(',');
        const size_t name = comma == text.npos ? comma : text.find_first_not_of(" \t", comma + 1);
        if (list.size() == mostPits)
            TRACE(1, "Cannot handle number of teams in PitGroupOrder: %s", text.c_str());
        else if (share < fewest || share > most)
            TRACE(1, "Number sharing pit out of range (%d-%d) in PitGroupOrder: %s", fewest, most,
                  text.c_str());
        else if (name == text.npos)
            TRACE(1, "PitGroupOrder must be in format \"<number sharing pit>, <pit group name>\": %s",
                  text.c_str());
        else
            list.push_back({text.substr(name), int32_t(share)});
    }
    const auto reverse = GetTrackProperty("ReversePitOrder");
    if (reverse && !TextEqualNoCase(*reverse, "False")) std::ranges::reverse(list);
    return list;
}

const std::vector<PitBoxes::Group>& PitBoxes::GetGroups() {
    if (!groups) groups = ParsePitGroupOrder();
    return *groups;
}

std::optional<std::string_view> PitBoxes::GetPitGroupName(int pit) {
    const auto& list = GetGroups();
    if (size_t(pit) >= list.size()) return std::nullopt;
    return list[size_t(pit)].name;
}

std::optional<int> PitBoxes::FindPitGroup(std::string_view name) {
    for (int pit = 0; const auto group = GetPitGroupName(pit); ++pit)
        if (TextEqualNoCase(*group, name)) return pit;
    return std::nullopt;
}

int32_t PitBoxes::GetPitGroupShare(int pit) {
    constexpr int32_t withoutGroups = 2;
    const auto& list = GetGroups();
    if (list.empty()) return withoutGroups;
    return list[size_t(pit) < list.size() ? size_t(pit) : 0].share;
}

void PitBoxes::Clear() {
    groups.reset();
    objects.fill({});
}
