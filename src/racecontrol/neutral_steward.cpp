// Answers for what is not built yet: the pieces that stand here are missing.
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "racecontrol/results/results.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "vehicledata/safetycar.h"

Steward::Steward() = default;
Steward::~Steward() = default;
// The set-up calls leave a trace line at level 2 and change no state, so an order of calls among
// them shows up only in the trace log.
void Steward::Setup() { TRACE(2, "Entered Steward::Setup()"); }
void Steward::Init() { TRACE(2, "Entered Steward::Init()"); }
void Steward::Restart() { TRACE(2, "Entered Steward::Restart()"); }
void Steward::Post() { TRACE(2, "Entered Steward::Post()"); }
void Steward::UpdateFrame() {}
void Steward::UpdateStep() {}
void Steward::OnTimingLine(int32_t, int32_t, const Vec3&) {}
void Steward::OnPitLine(int32_t, int32_t, const Vec3&) {}
// The empty answer means there is no position to hand out, so a caller has to test the optional
// before it reads a point from it.
std::optional<Vec3> Steward::GetClosedPitExit() const { return {}; }
void Steward::ApplyNextPhase(int32_t, float, float) {}
void Steward::ApplyCountDown(const GameEvent&) {}
void Steward::SkipFormationWithRunningStart() {}
void Steward::FinishFirstRunningVehicle() {}
bool Steward::AllVehiclesFinished() const { return false; }
void Steward::ApplyRaceState(const GameEvent&) {}
// Slot 0 is the answer for each place. `FrozenOrder::Freeze` asks for place 0 and then for place 1
// and so gets the same slot twice. When slot 0 is not among its entries, its `std::max` with 0
// leaves the foremost vehicle on the road in front.
int32_t Steward::GetSlotInPlace(int32_t) const { return 0; }
// A reference cannot say "nobody", so this is slot 0 whether or not a vehicle uses it. It agrees
// with `GetSlotInPlace`, and the two should go on naming the same vehicle.
VehicleSlot& Steward::GetLeader() const { return dynMan->slots[0]; }
int32_t Steward::GetLeaderLaps() const { return 0; }
float Steward::GetLeaderProgress() const { return 0; }
// Places count from 1 here, whereas `GetSlotInPlace` takes 0 for the leader. Two vehicles compared
// by this answer tie.
int32_t Steward::GetPlaceOf(const VehicleSlot&) const { return 1; }
void Steward::UpdateSectorLeader(int32_t, const VehicleSlot&) {}
void Steward::UpdateLapProgress() {}
void Steward::UpdateLapProgress(VehicleSlot&) {}
void Steward::ApplyScoreBoard(const GameEvent&) {}
void Steward::ApplyPitExitLight(const GameEvent&) {}
void Steward::ApplyYellowFlag(int32_t, bool) {}
void Steward::ApplyLuckyDog(const GameEvent&) {}
void Steward::BuildStartingGrid(int32_t) {}
void Steward::StoreSessionBests() {}
void Steward::DropToBackOfGrid(int32_t) {}
void Steward::WriteSessionResults() {}
void TrackLights::ApplyRaceLights(const GameEvent&) {}
void TrackWorkers::ApplyWorkerStates(const GameEvent&) {}
// -1 stands for no worker and must not be used as an index. `GetFlag` ignores its argument, so it
// answers `none` for -1 as well.
int TrackWorkers::FindWorker(float, bool) const { return -1; }
int32_t TrackWorkers::GetFlag(int) const { return TrackFlag::none; }
int32_t TrackWorkers::GetSectorFlag(int32_t) const { return TrackFlag::none; }
void AddResultsStreamEntry(std::string_view, std::string_view, std::string_view) {}
void TrackOrder::BuildFromGrid() {}
void TrackOrder::ApplyBroadcast(const GameEvent&) {}
void TrackOrder::Add(VehicleSlot&, float) {}
void TrackOrder::Remove(VehicleSlot&) {}
void TrackOrder::MoveToBack(VehicleSlot&) {}
// Null means that there is no such vehicle, here as in `GetAlongside` and `SlotAtIndex`, so
// callers must test the pointer before they follow it.
const VehicleSlot* TrackOrder::GetFollowedSlot(const VehicleSlot&) const { return nullptr; }
const VehicleSlot* TrackOrder::GetAlongside(const VehicleSlot&) const { return nullptr; }
bool TrackOrder::IsInFirstLine(const VehicleSlot&) const { return false; }
bool TrackOrder::Contains(const VehicleSlot&) const { return false; }
bool TrackOrder::IsLast(const VehicleSlot&) const { return false; }
VehicleSlot* TrackOrder::SlotAtIndex(int) const { return nullptr; }
void SafetyCar::SendToPits() {}
void SafetyCar::ReturnToStart() {}
void SafetyCar::HoldDrivingLine() {}
float SafetyCar::GetTrackDistance() const { return 0; }
float SafetyCar::GetLapDistance() const { return 0; }
void PitBoxes::FindPitBoxObjects() {}
void PitBoxes::UpdatePitBoxObjects() {}
void PitBoxes::ShowAllPitBoxObjects() {}
bool PitBoxes::IsPitBoxObject(const Instance&) const { return false; }
