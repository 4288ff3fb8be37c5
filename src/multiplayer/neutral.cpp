// Answers for what is not built yet: the pieces that stand here are missing.
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/netcomm.h"

#include "foundation/tracelog.h"

void NetComm::ParseCommandLine(std::string_view) {}
void NetComm::StartNetwork() { TRACE(2, "Entered NetComm::Enter()"); }
void NetComm::Setup() { TRACE(2, "Entered NetComm::Setup()"); }
void NetComm::Init() { TRACE(2, "Entered NetComm::Init()"); }
void NetComm::SynchronizeWithServer() { TRACE(2, "Entered NetComm::Restart()"); }
void NetComm::Post() { TRACE(2, "Entered NetComm::Post()"); }
void NetComm::Exit() { TRACE(2, "Entered NetComm::Exit()"); }
void NetComm::StepReceive() {}
void NetComm::StepSend() {}
void NetComm::StepHook() {}
void NetComm::OnGameStateChange(int32_t) {}
int32_t NetComm::GetNetworkRole() const { return 0; }
bool NetComm::IsServer() const { return false; }
double NetComm::GetLocationSendInterval(int32_t) const { return 0; }
void NetComm::BuildQualifyingOrder() {}
void NetComm::ApplyServerQualifyingOrder() {}
void NetComm::DropParcFermeSetups() {}
void NetComm::SendControlMessage(int32_t, int32_t) {}
std::optional<NetComm::ParcFermeSetup> NetComm::GetReceivedParcFermeSetup() const { return {}; }
DedicatedServer::Clock DedicatedServer::GetClock() const { return {}; }
int32_t NetComm::GetLocalNodeId() const { return 0; }
bool NetComm::AutoHost() { return false; }
void NetComm::AutoJoin() {}
void NetComm::StoreRemoteLocation(int32_t, const GameEvent&) {}
bool NetComm::UpdateRemoteVehicle(int32_t, float, GameEvent&) { return false; }
void NetComm::SendFixedSetup(int32_t, const GarageSetup&) {}
void NetComm::SelectNextPassenger() {}
bool NetComm::IsAIToggleAllowed() const { return true; }
void NetComm::ApplyPenaltyMass(const GameEvent&) {}
void NetComm::ApplyLapAdjustment(const GameEvent&) {}
void NetComm::RelaySetup(const GameEvent&) {}
void NetComm::SetSimulatedInternet(const GameEvent&) {}
void NetComm::SendChat(std::string_view) {}
void NetComm::SendChatAs(std::string_view, std::string_view) {}
std::optional<std::vector<uint8_t>> NetComm::GetReceivedFixedSetup() const { return {}; }
bool NetComm::IsVehicleTaken(std::string_view) const { return false; }
std::optional<NetSessionSettings> NetComm::GetSessionSettings() const { return {}; }
int32_t NetComm::GetServerSession() const { return 1; }
double NetComm::GetHostTime() const { return 0; }
void NetComm::SendParcFerme(const VehicleSlot&) {}
bool NetComm::SendDriverChange(int, bool) { return false; }
bool NetComm::SendDriverChangeNotify(int, float) { return false; }
void NetComm::StepTimer() {}
bool NetComm::IsBusy() const { return false; }
int32_t NetComm::GetPlayerInfoCount() const { return 0; }
bool NetComm::SessionAllowsVoting() const { return false; }
bool NetComm::IsTrackChangePending() const { return false; }
bool NetComm::IsSyncNotifyRecent() const { return false; }
bool NetComm::IsConnectionStalled() const { return false; }
bool NetComm::IsSlotLagging(int32_t) const { return false; }
float NetComm::GetSlotLatency(int32_t) const { return 0; }
std::optional<int32_t> NetComm::GetMyPlayerRole() const { return {}; }
int32_t NetComm::GetMyDriverIndex() const { return -1; }
