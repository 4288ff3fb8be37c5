// An administrator's order about vehicles or the race, as it is typed on a host or sent to a dedicated
// server.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The number and the name that follow a command, as in " 5 Ann Smith".
struct SlotArgument {
    int32_t number = 0;
    std::optional<std::string_view> name;
    int slot = -1;  // of the driver who has that name, else whose name agrees longest with it
};
// Reads the arguments of a command. None unless the text is one character and a number; a name may follow
// after a blank.
[[nodiscard]] std::optional<SlotArgument> ParseSlotArgument(std::string_view arguments, size_t minimumMatch);

// The arguments of a command, without the one character that parts them from it.
[[nodiscard]] inline std::string_view SkipSeparator(std::string_view rest) {
    return rest.substr(!rest.empty());
}
[[nodiscard]] size_t CountAgreeingCharacters(std::string_view a,
                                             std::string_view b);  // at their beginnings, in any letter case

// Takes the digits off the text; none without any, or for more than a number holds.
[[nodiscard]] std::optional<int32_t> TakeDigits(std::string_view& text);

struct AdminOrder {
    enum Kind {
        editGrid,
        setMass,
        score,
        unscore,
        changeLaps,
        addPenalty,
        subPenalty,
        throwYellow,
        clearYellow,
        raceLength,
    };

    Kind kind = clearYellow;
    int32_t number = 0;
    int slot = -1;
    std::string name{};                // of a driver who may have left
    std::array<int32_t, 2> lengths{};  // of the race; `number` is then a `RaceFinish`

    [[nodiscard]] static bool IsOrder(std::string_view line);                     // by its beginning
    [[nodiscard]] static std::optional<AdminOrder> Parse(std::string_view line);  // none for bad arguments
    void Execute() const;                                                         // on the deciding node

  private:
    static std::optional<AdminOrder> ParseRaceLength(std::string_view rest);
    static void SetRaceLength(int32_t finish, int32_t first, int32_t second);
};

void MoveOnGrid(int slot, int position);  // in the warm-up

void Unthrottle(int node);  // the one client that is not throttled; with -1 none
[[nodiscard]] int FindNodeByName(std::string_view name);  // -1 when there is none
