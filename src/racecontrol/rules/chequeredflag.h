// What a completed lap means for the end of a vehicle's session, and for the penalties that it has yet to
// serve. The lap has been counted.
#pragma once

class VehicleScoring;
struct Penalty;

void JudgeRaceLap(VehicleScoring& scoring, float crossingTime);
void JudgePracticeLap(VehicleScoring& scoring, float crossingTime);  // of any session but a race
// Adds its time, and that of a way through the pits, to the finish time; perhaps also takes a lap.
void ChargeUnservedPenalty(VehicleScoring& scoring, Penalty& penalty);
