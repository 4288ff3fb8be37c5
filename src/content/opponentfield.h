// Fills the slots of a session with vehicles and drivers.
#pragma once

#include <string_view>

void BuildSinglePlayerField(std::string_view filter);
void SetUpSafetyCar();
