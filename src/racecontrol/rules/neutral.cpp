// Answers for what is not built yet: the pieces that stand here are missing.
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"

#include "foundation/tracelog.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"
void PitMan::Init() { TRACE(2, "Entered PitMan::Init()"); }
void PitMan::Restart() { TRACE(2, "Entered PitMan::Restart()"); }
void PitMan::SetHeadingIntoPits(VehicleSlot&, bool) {}
bool PitMan::MayEnterPits(const VehicleSlot&) { return true; }
VehiclePitState::VehiclePitState() = default;
VehiclePitState::~VehiclePitState() = default;
int VehiclePitState::LegalizeCompound(int, int compound) const { return compound; }
std::string_view VehicleScoring::GetDNFReasonName(int32_t) { return "DNF"; }
float GetVehicleSpeed(const Vehicle&) { return 0; }
int PenaltyList::Count(int32_t) const { return 0; }
const Penalty* PenaltyList::Find(int32_t) const { return nullptr; }
void VehicleScoring::Init() {}
void VehicleScoring::PrepareForSlotLoad() {}
void VehicleScoring::ClearSession(bool start) {}
void VehicleScoring::StartSession() {}
void VehicleScoring::Reset() {}
LapRecord* VehicleScoring::FindLapRecord(int lap) { return {}; }
const LapRecord* VehicleScoring::FindLapRecord(int lap) const { return {}; }
float VehicleScoring::GetLapStart(int lap) const { return {}; }
float VehicleScoring::GetLapTime(int lap) const { return {}; }
void VehicleScoring::SetLapTime(int lap, float time) {}
void VehicleScoring::StartTimedLap(float time) {}
void VehicleScoring::InvalidateLapInPitLane() {}
void VehicleScoring::AddPitLap() {}
int32_t VehicleScoring::GetPitLap(int i) const { return {}; }
void VehicleScoring::CrossTimingLine(float crossingTime, int32_t point) {}
void VehicleScoring::CompleteLap(float elapsed, float crossingTime, int32_t point, int32_t lapsBefore) {}
void VehicleScoring::ApplyCheckPointEvent(const GameEvent& event) {}
void VehicleScoring::SetFinished() {}
void VehicleScoring::PostDNF() {}
void VehicleScoring::ApplyDNFEvent(const GameEvent& event) {}
void VehicleScoring::Disqualify(std::string_view reason) {}
void VehicleScoring::ApplyDisqualifyEvent() {}
bool VehicleScoring::RulesApply(int32_t flagRules) const { return {}; }
void VehicleScoring::GivePenalty(std::string_view reason, int32_t kind, int seconds, int lapsToDeduct,
                                 bool live) {}
int VehicleScoring::RequestServePenalty(int32_t kind, bool live) { return {}; }
void VehicleScoring::ApplyPenaltyEvent(const GameEvent& event, bool live) {}
void VehicleScoring::ApplyServeEvent(const GameEvent& event, bool live) {}
void VehicleScoring::ShowWarning(std::string_view text) const {}
std::string_view VehicleScoring::GetPenaltyKindName(int32_t kind) { return {}; }
void VehicleScoring::MeasurePitSpeeding(float step) {}
void VehicleScoring::JudgePitSpeeding() {}
void VehicleScoring::PenalizePitSpeeding(bool major) {}
void VehicleScoring::PenalizePitExitClosed() {}
void VehicleScoring::PenalizePitEntryClosed() {}
bool VehicleScoring::CheckStart(bool strict, bool showMessage) { return true; }
void VehicleScoring::CheckFormationRules(float step, FormationCheck occasion) {}
float VehicleScoring::GetFollowDistance() const { return {}; }
void VehicleScoring::ShowStayBehind(int32_t target, bool force) {}
void VehicleScoring::ShowStayBehindThrottled(int32_t target) {}
void VehicleScoring::SetFollowing(bool on) {}
bool VehicleScoring::IsExcusedFromSlowDriving() const { return {}; }
void VehicleScoring::PenalizePassingUnderYellow(std::string_view reason) {}
void VehicleScoring::PenalizeLappingUnderYellow(int lapsGained) {}
void VehicleScoring::CheckTrackLimits() {}
void VehicleScoring::CheckBlueFlags() {}
void VehicleScoring::CheckUnsportsmanlike(float now) {}
VehicleScoring::BasicScore VehicleScoring::PackBasicScore() const { return {}; }
VehicleScoring::Score VehicleScoring::PackScore() const { return {}; }
VehicleScoring::ScoreWithSession VehicleScoring::PackScoreWithSession() const { return {}; }
bool VehicleScoring::UnpackScore(std::span<const uint8_t> record) { return {}; }
bool VehicleScoring::UnpackScoreWithSession(std::span<const uint8_t> record, bool fromHost) { return {}; }
void VehicleScoring::ApplyScoreEvent(const GameEvent& event) {}
void VehiclePitState::Reset() {}
void VehiclePitState::SetState(int32_t newState) {}
void VehiclePitState::ApplyPitStateEvent(const GameEvent& event) {}
void VehiclePitState::RequestPitStop() {}
void VehiclePitState::CancelRequest() {}
void VehiclePitState::TogglePitRequest() {}
void VehiclePitState::SetDriving() {}
void VehiclePitState::SetInGarage() {}
bool VehiclePitState::CanPitNow() const { return true; }
bool VehiclePitState::IsServiceAvailable() const { return {}; }
void VehiclePitState::EnterPitLane(bool atLine) {}
void VehiclePitState::LeavePitLane(bool atLine) {}
void VehiclePitState::Update(float now) {}
void VehiclePitState::LoadPitMenu(const GarageSetup& setup, bool keepCompounds) {}
void VehiclePitState::IncrementEntry(int entry) {}
void VehiclePitState::DecrementEntry(int entry) {}
void VehiclePitState::FormatEntryTexts() {}
void VehiclePitState::SetStopGoEntry(bool outstanding) {}
void VehiclePitState::SetDriverEntry(int driver) {}
void VehiclePitState::RaiseDamageRepair(int level) {}
void VehiclePitState::SetFuelChoice(double litres) {}
float VehiclePitState::GetFuelAfterStop() const { return {}; }
int VehiclePitState::GetCompoundChoice(int choice, int entry) const { return {}; }
void VehiclePitState::CountCompoundChoices() {}
void VehiclePitState::ApplyQualCompoundsEvent(const GameEvent& event) {}
void VehiclePitState::CheckPlannedStops() {}
int32_t VehiclePitState::GetNextPlannedStopLap() const { return {}; }
void VehiclePitState::StartPitStop(float now) {}
float VehiclePitState::ExecutePitStop() { return {}; }
void VehiclePitState::StepPitStop(float now) {}
void VehiclePitState::LoadPitCrew() {}
void VehiclePitState::ChooseCrew() {}
void VehiclePitState::SwitchCrew(PitCrew* crew) {}
void VehiclePitState::PostExitWorker() {}
void VehiclePitState::UpdateCrews(float frameTime, float now) {}
