// What a completed lap means for the end of a vehicle's session, and for the penalties that it has yet to
// serve. The lap has been counted.
#pragma once

class VehicleScoring;

void JudgeRaceLap(VehicleScoring& scoring, float crossingTime);
void JudgePracticeLap(VehicleScoring& scoring, float crossingTime);  // of any session but a race
