// The pit menu: what the crew will do at the next stop. The player's keys, on the main thread, and the
// simulation thread both move the selections, so the step lock guards it.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct PitEntry {
    enum : int {
        stopGo,
        fuel,
        allTires,
        frontTires,
        rearTires,
        leftTires,
        rightTires,
        firstTire,  // front left, front right, rear left, rear right, as all groups of four here
        lastTire = firstTire + 3,
        leftFender,
        rightFender,
        frontDownforce,
        rearDownforce,
        driver,
        wedge,
        radiator,
        trackBar,
        firstPressure,
        firstRubber = firstPressure + 4,
        damage = firstRubber + 4,
        pitStops,
        count
    };
    static constexpr bool IsTires(int entry) { return entry >= allTires && entry <= lastTire; }
};

// The choices of the damage entry.
struct RepairLevel {
    enum : int { none, body, all };
};

struct PitMenuEntry {
    double base = 0, step = 0;  // in the units of the garage
    int32_t count = 1;          // number of choices
    int32_t index = 0;          // the selected choice
    int32_t appliedIndex = 0;   // the choice that the vehicle has now
    bool shown = false, wraps = true, locked = false;
    std::string valueText;

    double GetValue(int32_t choice) const { return base + choice * step; }
    double GetValue() const { return GetValue(index); }
    bool IsChanged() const { return index != appliedIndex; }
    void Select(int32_t choice) { index = std::clamp(choice, 0, count - 1); }
    void Move(int direction);  // by one choice
};

using PitMenu = std::array<PitMenuEntry, PitEntry::count>;

// A menu entry that changes a parameter of the garage setup.
struct PitSetting {
    static constexpr int wholeCar = -1;

    int entry, wheel;
    int kind;  // a `GarageSetup::General`, or for a wheel a `GarageSetup::OfWheel`
};
[[nodiscard]] std::span<const PitSetting> GetPitSettings();  // in the order of the menu

// The player's stops, as planned in the strategy of his setup.
struct PlannedStops {
    static constexpr int32_t made = INT32_MIN;  // the `lap` of a stop that has been made

    int32_t count = -1;
    struct Stop {
        int32_t lap = 0;
        double refill = 0;  // litres, as the fuel entry counts them
    };
    std::array<Stop, 3> stops;
    float lapsPerLitre = 0;  // 0 unknown

    std::span<const Stop> InUse() const { return {stops.data(), size_t(std::clamp(count, 0, 3))}; }
};

// Some names depend on the `GarageDisplayFlags` of a car. Without flags, those of the player's car count.
[[nodiscard]] std::string_view GetPitMenuEntryName(int entry, uint32_t namingFlags);
[[nodiscard]] std::string_view GetPitMenuEntryName(int entry);
