// The texts of the race grid's rows, with tabs between the columns.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class VehicleSlot;

// A column for each letter: p place, d driver, m vehicle, c place in class, t class, l laps, x time, s speed,
// g gap. Without letters "pdmltcxg".
[[nodiscard]] std::string FormatStandingsRow(const VehicleSlot& slot, std::string_view letters);
// Place, driver, sectors, place in class, class, lap, time, loss to the best lap. The vehicle must have a
// record of the lap.
[[nodiscard]] std::string FormatLapRow(const VehicleSlot& slot, int lap);
[[nodiscard]] uint32_t GetRowColour(const VehicleSlot& slot);  // by where the vehicle is
