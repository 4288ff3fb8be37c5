// What a completed lap means for the end of a vehicle's session, and for the penalties that it has yet to
// serve (unservedpenalties.cpp). The lap has been counted before these are called.
#pragma once

class VehicleScoring;
struct Penalty;

void JudgeRaceLap(VehicleScoring& scoring, float crossingTime);
void JudgePracticeLap(VehicleScoring& scoring, float crossingTime);  // in any session but a race
// Adds the penalty's time, and that of a drive through the pits, to the finish time. May also take off a lap.
void ChargeUnservedPenalty(VehicleScoring& scoring, Penalty& penalty);
void ReviewPenalties(VehicleScoring& scoring);
// True when the leader's lap behind the safety car has made the race longer.
bool ExtendRace(const VehicleScoring& leader);
void WarnOfLastLap(const VehicleScoring& scoring);
