// The names of a driver's states and decisions, as the chat and the debug display give them.
#include "ai/driver/driverstate.h"

#include <span>

#include "ai/driver/traffic.h"

namespace {

// Turns enum values into display text by using the value as an index into a table of names. The
// three public functions each hold their own constant table and pass it here with the word to show
// for a value outside it. The tables are matched to the enums by position alone, so a new or moved
// enum value needs the same change in its table.
template <class Enum>
std::string_view NameOf(Enum value, std::span<const std::string_view> names, std::string_view unknown) {
    // The cast turns a negative value into a huge index, so this one comparison catches values
    // below the table as well as beyond its end.
    return size_t(value) < names.size() ? names[size_t(value)] : unknown;
}

}  // namespace

std::string_view GetDriverStateName(DriverState state) {
    // One entry for each `DriverState`, in the same order: `formation` has the value 15 and finds
    // the sixteenth text. An entry left out in the middle would shift all later names without any
    // error.
    static constexpr std::string_view names[] = {"STOPPED",
                                                 "after formation on grid",
                                                 "waiting on pitcrew",
                                                 "retired",
                                                 "gimpped",
                                                 "racing!",
                                                 "restart",
                                                 "getting ready for pitlane",
                                                 "pitlane driving",
                                                 "leaving pit",
                                                 "exiting garage",
                                                 "trying to leave pit",
                                                 "trying to leave garage",
                                                 "YELLOW - get ready for pitlane",
                                                 "YELLOW - Leaving pit",
                                                 "formation",
                                                 "aux formation",
                                                 "merging",
                                                 "file up",
                                                 "YELLOW - file up",
                                                 "YELLOW -gain position",
                                                 "formation with stop",
                                                 "looking for grid"};
    return NameOf(state, names, "unknown state");
}

std::string_view GetRelationName(Relation relation) {
    static constexpr std::string_view names[] = {"Next_to_Sub", "Next_to_Dom", "Behind", "In_Front"};
    return NameOf(relation, names, "INVALID");
}

std::string_view GetPassDecisionName(PassDecision decision) {
    static constexpr std::string_view names[] = {"Don't Know",     "Right - Pass",  "Left - Pass",
                                                 "Right - Forced", "Left - Forced", "Ignore"};
    // `stalking` is tested before the table is consulted, so its name does not depend on its
    // numeric value; the other decisions are looked up by position.
    return decision == PassDecision::stalking ? "Stalking" : NameOf(decision, names, "INVALID");
}
