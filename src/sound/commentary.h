// The spotter and the commentator.
#pragma once

#include <string_view>

class VehicleSlot;

// Asks for what the commentary file has under that name; any thread.
void TriggerCommentaryEvent(std::string_view name, bool force = false, double input1 = 0, double input2 = 0,
                            double input3 = 0);
void TriggerLaptimeCommentary(const VehicleSlot& slot);  // it has completed a lap
