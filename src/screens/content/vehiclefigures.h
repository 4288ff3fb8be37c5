// Figures of a vehicle that no file holds, in words and in the player's units.
#pragma once

#include <string>
#include <string_view>

struct VehicleEntry;

// "odometer", "moneyspent" and "sellingprice" from the career; "mass", "torque" and "power" from the physics
// with the installed upgrades. Empty for another name.
[[nodiscard]] std::string DescribeVehicleFigure(const VehicleEntry& vehicle, std::string_view figure);
