// Follows the table of players: loads the vehicles of those who come, and seats their drivers.
#include "multiplayer/session/netvehicles.h"

#include "camera/cameramanager.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/driverchange.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/qualifyingorder.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/session/spectators.h"
#include "multiplayer/traffic/latency.h"
#include "multiplayer/traffic/remotevehicles.h"
#include "net/netinterface.h"
#include "platform/sockets.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// --- who sits in a slot ---------------------------------------------------------------------------
int FindSeat(const VehicleSlot& slot, const NetPlayerInfo& player) {  // -1 without one
    for (int i = 0; i < slot.driversUsed; ++i)
        if (const SlotDriver& seat = slot.drivers[size_t(i)];
            seat.id == uint16_t(player.uniqueId) && seat.name == player.name)
            return i;
    return -1;
}

// A seat that is free. In a long race many players ride along, so those who have got out again make
// room. -1 when all seats are taken.
int FindFreeSeat(const VehicleSlot& slot) {
    if (slot.driversUsed < VehicleSlot::driverCount) return slot.driversUsed;
    const auto isTaken = [&](int seat) {
        return std::ranges::any_of(netComm->players->GetEntries(), [&](const NetPlayer& player) {
            return player.info.vehicle.slot == slot.index && FindSeat(slot, player.info) == seat;
        });
    };
    for (int seat = 0; seat < slot.driversUsed; ++seat)
        if (seat != slot.currentDriver && !isTaken(seat)) return seat;
    return -1;
}

void AddSeat(VehicleSlot& slot, const NetPlayerInfo& player) {
    const int seat = FindFreeSeat(slot);
    slot.drivers.at(size_t(seat)) = {player.name, uint16_t(player.uniqueId)};
    slot.driversUsed = std::max(slot.driversUsed, seat + 1);
}

// A player who rides along and may take over, but is not among the vehicle's drivers yet.
const NetPlayerInfo* FindNewCoDriver(const VehicleSlot& slot) {
    if (!mpFile->received.allowHotswaps || FindFreeSeat(slot) < 0) return nullptr;
    for (const auto& [node, info] : netComm->players->GetEntries())
        if (info.kind == PlayerKind::passenger && info.vehicle.slot == slot.index && FindSeat(slot, info) < 0)
            return &info;
    return nullptr;
}

void SetControl(VehicleSlot& slot, int node) {
    const bool own = node == netComm->GetLocalNodeId();
    slot.driverKind = own ? DriverKind::local : node == noNode ? DriverKind::ai : DriverKind::remote;
    slot.playerControl = node != noNode;
    if (own) dynMan->SetPlayerSlot(&slot);
    if (own && slot.GetControlMode() == aiKinematic) return;
    const bool ownAI = node == noNode && netComm->IsHosting();
    slot.vehicle->SetControlMode(own ? localPhysics : ownAI ? aiKinematic : remoteVehicle, slot.IsInUse());
}

// --- what a peer has named is looked up, never opened ---------------------------------------------
const VehicleEntry* FindNamedVehicle(std::string_view file) {
    NetPlayerInfo::VehiclePart installed;
    for (const auto& entry : GetVehicleEntries()) {
        installed.StoreVehicleFileName(entry->file);
        if (TextEqualNoCase(installed.file, file)) return entry.get();
    }
    return nullptr;
}

// Long names are cut when they are sent. So where no skin has just that name, one that contains it will do.
std::string FindNamedSkin(const VehicleEntry& entry, std::string_view livery) {
    for (const VehicleSkin& skin : entry.skins)
        if (TextEqualNoCase(skin.texture, livery)) return skin.texture;
    for (const VehicleSkin& skin : entry.skins)
        if (ContainsNoCase(skin.texture, livery)) return skin.texture;
    return {};
}

void ClearLooks(VehicleSlot& slot) {
    slot.bodySkin.clear();
    slot.helmet.clear();
    slot.vehicle->graphics->skinName.clear();
}

void Furnish(VehicleSlot& slot, const VehicleEntry& entry, const NetPlayerInfo& driver, bool person) {
    ClearLooks(slot);
    slot.SetVehicle(entry.catalogueIndex);
    slot.drivers = {};
    slot.driversUsed = 0;
    AddSeat(slot, driver);
    slot.nationality = driver.nationality < GetNationalities().size() ? driver.nationality : 0;
    slot.SetUpgradeCode(driver.vehicle.upgradeCode);
    slot.InstallTrackUpgrades();
    if (person) {
        slot.bodySkin = FindNamedSkin(entry, driver.vehicle.livery);
        slot.helmet = helmetManager.FindHelmetFile(driver.vehicle.helmet);
    } else if (!driver.vehicle.livery.empty()) {
        slot.teamName = driver.vehicle.livery;
    }
}

// --- loading --------------------------------------------------------------------------------------
// Everything stands still while a vehicle loads, so the log tells what took long.
class LoadTimer {
  public:
    void EndStage() {
        const double now = platform::PerformanceTime();
        stages += FormatText(stages.empty() ? "%.3f" : "+%.3f", now - std::exchange(stageStart, now));
    }
    ~LoadTimer() {
        constexpr double noticed = 0.01;  // s
        EndStage();
        if (stageStart - start > noticed)
            TRACE(1, "HALT? (netcomm) Time loading somebody was (%s) = %.3f", stages.c_str(),
                  stageStart - start);
    }

  private:
    double start = platform::PerformanceTime(), stageStart = start;
    std::string stages;
};

void MakeRoomForPerson() {
    NetOpponents& opponents = *netComm->opponents;
    // Stored vehicles do not count: the person may be back in a race that he had left, and his former vehicle
    // still stand in its garage.
    if (netComm->vehicles->CountDriven() < NetOpponents::GetMaxVehicles() || opponents.GetAICount() == 0)
        return;
    const NetAIEntry& chosen = opponents.GetEntries()[size_t(RunTimeRandom() % opponents.GetAICount())];
    opponents.RemoveAI(chosen.info.vehicle.slot, true);
}

void ForgetTraffic(int slot, int node) {
    netComm->remotes->ResetSlot(slot);
    if (node == noNode) return;
    netComm->stats->ResetSlot(slot);
    netComm->stats->ResetNode(node);
    netComm->spectators->views[size_t(node)] = {slot, std::nullopt};
}

// Loads the slot's vehicle. A score that the slot has already is kept: a client may have been told it before
// the vehicle came.
bool LoadVehicle(VehicleSlot& slot) {
    VehicleScoring& scoring = *slot.scoring;
    const bool scored = !scoring.lapRecords.empty();
    const int32_t finishStatus = scoring.finishStatus;
    dynMan->BuildSlotMap();
    scoring.SetPlace(dynMan->GetActiveCount());
    if (!slot.Init()) return false;
    if (!game->IsRunning()) return true;  // the session's own restart follows
    if (scored)
        scoring.finishStatus = finishStatus;
    else
        scoring.StartSession();
    slot.statusBits = 0;
    return true;
}

// The vehicle is put at its start before it restarts. Otherwise it would be carried there along the track,
// over timing lines that count.
void PutAtStart(VehicleSlot& slot) {
    const VehicleSlot::Place start = slot.GetStartLocation();
    slot.vehicle->SetReferencePose(start.angles, start.position, true);
    slot.Restart(false, true);
}

void EnterSession(VehicleSlot& slot, int node) {
    if (netComm->IsHosting() && node != noNode) WelcomeBack(slot, node);
    steward->BuildStartingGrid(slot.index);
    if (const QualifyingOrder& grid = *netComm->qualifying; !netComm->IsHosting() && game->IsRaceSession()) {
        if (IsSessionUnderway())
            grid.NumberLatecomers(slot.index);
        else if (grid.Lists(slot.index))
            grid.ApplyServerQualifyingOrder();
    }
    if (game->IsRunning()) {
        // Each instance has its own order of loading, but all must give out the garages alike. In a race
        // everybody keeps his stall.
        if (!game->IsRaceSession()) steward->pitBoxes.ReassignPits();
        PutAtStart(slot);
    }
    dynMan->ProcessPluginCommentary();

    if (netComm->IsHosting())
        netComm->consistency->OnSlotLoaded(slot.index);
    else if (slot.IsPlayer() && netComm->consistency->receivedSeeds)
        netComm->consistency->SendConsistencyAnswer();
}

bool IsSpectated(const VehicleSlot* slot) {
    return slot && mpFile->spectatorMode &&
           TextEqualNoCase(slot->GetDriverName(), mpFile->spectateVehicle.current);
}

void ShowNewcomer(VehicleSlot& slot) {
    const bool first = !dynMan->GetViewedSlot();
    if (first || slot.IsPlayer() || IsSpectated(&slot)) {
        TRACE(1, "%s", first ? "*** Slot is first one loaded" : "*** Slot is tagged as player slot");
        if (!IsSpectated(dynMan->GetViewedSlot())) dynMan->SetViewedSlot(&slot);
        for (int i = 0; VehicleSlot* other = dynMan->GetSlot(i); ++i) other->SetShown(other->shown);
        cameraManager->Restart();
        cameraManager->SelectStartingView();
    }
    if (slot.IsPlayer() || mpFile->spectatorMode) options->delayRender = false;
    if (slot.IsPlayer() && game->IsRunning() && !options->monitorMode) GoToRealtime();
}

}  // namespace

std::span<VehicleSlot> NetVehicles::GetField() { return {dynMan->slots.data(), VehicleSlot::fieldCount}; }

int NetVehicles::CountDriven() const { return dynMan->GetActiveCount() - int(stored.count()); }

void NetVehicles::Reset() {
    *this = {};
    dynMan->ResetAllSlots();
    dynMan->SetPlayerSlot(nullptr);
    dynMan->SetViewedSlot(nullptr);
    for (VehicleSlot& slot : GetField()) {
        ClearLooks(slot);
        slot.scoring->ClearSession(false);
    }
    dynMan->BuildSlotMap();
}

void NetVehicles::Restart() {
    tasksPosted = false;
    for (VehicleSlot& slot : GetField()) {
        if (IsStored(slot.index)) UnloadSlot(slot.index);
        if (!slot.IsInUse()) slot.scoring->ClearSession(false);
    }
    DoTasks();
}

// --- following the table --------------------------------------------------------------------------
NetVehicles::Task NetVehicles::FindTask(const VehicleSlot& slot) const {
    const auto index = size_t(slot.index);
    const NetPlayer* driver = netComm->players->FindDriver(slot.index);
    const NetAIEntry* ai = netComm->opponents->Find(slot.index);
    if (stored[index]) return Task::none;
    if (!slot.IsInUse()) {
        const bool wanted = ai || (driver && driver->info.IsDriver());
        return wanted == failed[index] ? Task::none : wanted ? Task::load : Task::unload;
    }
    if (drivenFrom[index] == noNode) return ai && FindSeat(slot, ai->info) == 0 ? Task::none : Task::unload;

    if (!driver || FindSeat(slot, driver->info) < 0)
        return game->IsRaceSession() && game->IsRunning() ? Task::store : Task::unload;
    return driver->node != drivenFrom[index] || FindNewCoDriver(slot) ? Task::seatDrivers : Task::none;
}

void NetVehicles::Follow() {
    const auto hasTask = [this](const VehicleSlot& slot) { return FindTask(slot) != Task::none; };
    if (tasksPosted || std::ranges::none_of(GetField(), hasTask)) return;
    tasksPosted = true;
    game->RunOnMainThread([this] {
        tasksPosted = false;
        // Nothing is loaded or unloaded while a session ends: its results shall have all who were in it.
        const SessionChanges& changes = *netComm->changes;
        if (game->IsRunning() && netComm->IsSessionActive() && !changes.IsRestartPending() &&
            !changes.IsTrackChangePending() && !changes.newEventFollows)
            DoTasks();
    });
}

void NetVehicles::DoTasks() {
    Expect(!physicsThread->IsCurrentThread());
    for (VehicleSlot& slot : GetField()) {
        const Task task = FindTask(slot);
        if (task == Task::load) LoadWanted(slot.index);
        if (task == Task::unload) UnloadSlot(slot.index);
        if (task == Task::store) StoreInGarage(slot);
        if (task == Task::seatDrivers) SeatDrivers(slot);
    }
}

void NetVehicles::LoadWanted(int slot) {
    const NetAIEntry* ai = netComm->opponents->Find(slot);
    const NetPlayer wanted = ai ? NetPlayer{noNode, ai->info} : *netComm->players->FindDriver(slot);
    if (LoadSlot(slot, wanted.info, wanted.node)) return;
    failed[size_t(slot)] = true;
    if (wanted.node == netComm->GetLocalNodeId())
        netComm->AbandonSession(GetEngineError().text);
    else if (netComm->IsHosting())
        netComm->boots->BootNode(wanted.node, "The server does not have your vehicle");
}

void NetVehicles::SeatDrivers(VehicleSlot& slot) {
    while (const NetPlayerInfo* coDriver = FindNewCoDriver(slot)) AddSeat(slot, *coDriver);
    slot.pitState->menu[PitEntry::driver].count = slot.driversUsed;  // the next stop may be for any of them
    const NetPlayer& driver = *netComm->players->FindDriver(slot.index);
    if (std::exchange(drivenFrom[size_t(slot.index)], driver.node) == driver.node) return;
    slot.ChangeDriver(FindSeat(slot, driver.info));
    slot.pitState->SetDriverEntry(slot.currentDriver);
    ForgetTraffic(slot.index, driver.node);
    const bool own = driver.node == netComm->GetLocalNodeId();
    if (own) {
        // The new driver may be watching from the pits: he gets into the car. This comes before the car is
        // his, since a player's own car starts anew when he gets in.
        if (game->IsRunning() && options->monitorMode) GoToRealtime();
        netComm->driverChanges->LoadSetup(slot);
    }
    SetControl(slot, driver.node);
    if (!own) return;
    dynMan->SetViewedSlot(&slot);
    cameraManager->SelectStartingView();  // a driver's, in place of a spectator's
}

// --- one slot -------------------------------------------------------------------------------------
bool NetVehicles::LoadSlot(int index, const NetPlayerInfo& driver, int node) {
    Expect(!physicsThread->IsCurrentThread());
    VehicleSlot& slot = dynMan->slots.at(size_t(index));
    const VehicleEntry* entry = FindNamedVehicle(driver.vehicle.file);
    if (!entry) {
        SetEngineError(1, "The vehicle \"%s\" is not installed", driver.vehicle.file.c_str());
        TRACE(1, "%s", GetEngineError().text.c_str());
        // A client without the vehicle shows another one in its place, and can still race against it.
        entry = netComm->IsHosting() ? nullptr : GetCurrentVehicleEntry();
        if (!entry) return false;
        NetChat::ShowMessage(driver.name + ": " + GetEngineError().text);
    }
    LoadTimer timer;
    if (netComm->IsHosting() && node != noNode) MakeRoomForPerson();
    ForgetTraffic(index, node);
    TRACE(1, "Init'ing slot %d, control=%d", index, int(slot.GetControlMode()));
    Furnish(slot, *entry, driver, node != noNode);
    SetControl(slot, node);
    drivenFrom[size_t(index)] = node;
    TRACE(1, "*** LOADING Human Slot \"%s\" (unmapSlotID %d, pid %d, nid %d, \"%s\") @ et=%8.4f",
          driver.name.c_str(), index, netComm->players->GetEntryIndex(node), node, entry->file.c_str(),
          game->GetSimTime());
    if (netComm->IsHosting() &&
        node != noNode)  // logged as bans.txt has it, for banning a player who has left already
        TRACE(1, "%s %d %s", platform::AddressText(netComm->net->GetNodeAddress(node)).c_str(),
              driver.uniqueId, driver.name.c_str());
    timer.EndStage();

    if (!LoadVehicle(slot)) {
        slot.vehicle->SetControlMode(unloadedVehicle);
        dynMan->BuildSlotMap();
        LookAwayFrom(slot);
        return false;
    }
    timer.EndStage();
    EnterSession(slot, node);
    timer.EndStage();
    ShowNewcomer(slot);
    return true;
}
