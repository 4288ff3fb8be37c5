// The times that a vehicle gets at the timing lines, without anything that follows from them.
#pragma once

#include <cstdint>

class VehicleScoring;

// `elapsed` is in s since the lap began.
void RecordSectorTime(VehicleScoring& scoring, int32_t point, float elapsed);
void RecordLapTime(VehicleScoring& scoring, float elapsed);
void BeginTimedLap(VehicleScoring& scoring, double time);

// For how many laps of this session a vehicle's list has room.
[[nodiscard]] int CountLapRecords();
