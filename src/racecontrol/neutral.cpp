// Answers for what is not built yet: the pieces that stand here are missing.
#include "racecontrol/pits/pitman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"

#include "foundation/tracelog.h"

void Steward::Setup() { TRACE(2, "Entered Steward::Setup()"); }
void Steward::Init() { TRACE(2, "Entered Steward::Init()"); }
void Steward::Restart() { TRACE(2, "Entered Steward::Restart()"); }
void Steward::UpdateFrame() {}
void Steward::UpdateStep() {}
bool Steward::IsPitBoxObject(const Instance&) const { return false; }
void Steward::OnTimingLine(int32_t, int32_t, const Vec3&) {}
void Steward::OnPitLine(int32_t, int32_t, const Vec3&) {}
void Steward::StoreSessionBests() {}
void Steward::BuildStartingGrid(int32_t) {}
void Steward::WriteSessionResults() {}
void Steward::Post() { TRACE(2, "Entered Steward::Post()"); }

void TrackOrder::BuildFromGrid() {}
const VehicleSlot* TrackOrder::GetFollowedSlot(const VehicleSlot&) const { return nullptr; }
bool Steward::IsSafetyCarOut() const { return false; }
std::optional<Vec3> Steward::GetClosedPitExit() const { return {}; }
void AddResultsStreamEntry(std::string_view, std::string_view, std::string_view) {}
bool Steward::IsRoadCourse() const { return true; }
const KeyValueNode* GetRulesNode() { return nullptr; }
void Steward::ApplyScoreBoard(const GameEvent&) {}
void Steward::ApplyWorkerStates(const GameEvent&) {}
void Steward::ApplyCountDown(const GameEvent&) {}
void Steward::ApplyNextPhase(const GameEvent&) {}
void Steward::ApplyYellowFlag(int32_t, bool) {}
void Steward::ApplyPitExitLight(const GameEvent&) {}
void Steward::ApplyRaceLights(const GameEvent&) {}
void Steward::ApplyRaceState(const GameEvent&) {}
void Steward::ApplyLuckyDog(const GameEvent&) {}
void Steward::DropToBackOfGrid(int32_t) {}
void TrackOrder::ApplyBroadcast(const GameEvent&) {}
void TrackOrder::Add(VehicleSlot&, float) {}
void TrackOrder::Remove(VehicleSlot&) {}
void TrackOrder::MoveToBack(VehicleSlot&) {}
double Steward::GetPitLaneSpeedLimit() const { return 22.222; }
double Steward::GetPhaseStart() const { return 0; }
int GetFreeSettings() { return 11; }
void Steward::FindPitBoxObjects() {}
