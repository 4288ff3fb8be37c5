// What the session's widgets ask about the people of a network game. Offline there are none.
#pragma once

#include <string>
#include <vector>

class VehicleSlot;

[[nodiscard]] std::string GetDriverPostfix(const VehicleSlot& slot);  // marks the AI and administrators
[[nodiscard]] std::vector<std::string> ListOnlookers();               // who drive no vehicle
