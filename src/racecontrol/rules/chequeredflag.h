// What a completed lap means for the end of a vehicle's session, and for the penalties that it has yet to
// serve (unservedpenalties.cpp). The lap has been counted.
#pragma once

class VehicleScoring;
struct Penalty;

void JudgeRaceLap(VehicleScoring& scoring, float crossingTime);
void JudgePracticeLap(VehicleScoring& scoring, float crossingTime);  // of any session but a race
// Adds its time, and that of a way through the pits, to the finish time; perhaps also takes a lap.
void ChargeUnservedPenalty(VehicleScoring& scoring, Penalty& penalty);
void ReviewPenalties(VehicleScoring& scoring);
// True when the leader's lap behind the safety car has made the race longer.
bool ExtendRace(const VehicleScoring& leader);
void WarnOfLastLap(const VehicleScoring& scoring);
