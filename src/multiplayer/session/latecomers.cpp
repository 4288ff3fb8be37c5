// What a player who joins a session under way is told of it: scores, penalties, the grid, the safety car, and
// the drivers who have left.
#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/events/raceevents.h"
#include "game/game.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/qualifyingorder.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"
#include "racecontrol/field.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "world/weather/weather.h"

namespace {

constexpr int lapShift = 19, mostLaps = 63, longestLap = 524'000;  // bits, laps, ms

// Tells a newcomer of a driver's open penalties. Without them he would not add the time that they cost at the
// flag.
void SendOpenPenalties(const VehicleSlot& slot, int node) {
    for (const Penalty& penalty : slot.scoring->penalties) {
        const int seconds = std::clamp<int>(penalty.seconds, 0, Penalty::mostSecondsGiven);
        const GameEvent event = MakeNetEvent(EventCategory::misc, MiscEvent::Penalty,
                                             GivenPenalty{penalty.kind, seconds}, slot.index);
        netComm->SendEvent(event, SendKind::urgent, node);
    }
}

}  // namespace

// Tells a node what has happened in this session before it was there to hear of it.
void Admission::SendSessionState(int node, int ownSlot, bool again) {
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) {
        const VehicleScoring& scoring = *slot->scoring;
        const bool hasScore = scoring.laps > 0 || !scoring.IsRunning() || slot->penaltyMass > 0;
        if (hasScore && slot->index != ownSlot) Admission::SendScore(*slot, node);
        if (scoring.IsRunning() && !again) SendOpenPenalties(*slot, node);  // sent again, they would add up
    }
    if (game->IsRaceSession()) {
        // The grid goes first: once the newcomer has the race's state, he takes all places as settled.
        netComm->SendEvent(netComm->qualifying->MakeSyncNotify(), SendKind::urgent, node);
        netComm->SendEvent(steward->PrepareRaceState(), SendKind::urgent, node);
    }
    if (safetyCar.deployed)
        netComm->SendEvent(MakeNetEvent(EventCategory::system, SystemEvent::SafetyCarOn), SendKind::urgent,
                           node);
    weather->AnnounceClouds();  // this goes to all nodes, but is new to this one alone
    if (const SimulatedInternet line = netComm->sender->GetSimulatedInternet(); line != SimulatedInternet())
        netComm->SendEvent(line.MakeEvent(), SendKind::urgent, node);
}

uint32_t PackLapWord(const VehicleSlot& slot) {
    const VehicleScoring& scoring = *slot.scoring;
    const float best = scoring.bestLap > 0 ? std::min(scoring.bestLap * 1000, float(longestLap)) : 0;
    return uint32_t(std::clamp(scoring.laps, 0, mostLaps)) << lapShift | uint32_t(std::lround(best));
}

void UnpackLapWord(uint32_t word, VehicleSlot& slot) {
    VehicleScoring& scoring = *slot.scoring;
    if (!slot.IsInUse() && scoring.lapRecords.empty()) scoring.StartSession();
    const uint32_t best = word & ((1u << lapShift) - 1);
    scoring.laps = word >> lapShift & mostLaps;
    scoring.bestLap = best == 0 ? -1 : float(best) / 1000;
}

void Admission::ShowAbsentees(int newcomer) {
    constexpr float timeToLoad = 10;  // s
    // The newcomer may have asked before, or have the number of a node that has just left.
    std::erase_if(absentees, [=](const Absentee& old) { return old.newcomer == newcomer; });
    int id = maxNodes;  // higher than any node's: nodes get the smallest numbers
    for (const VehicleSlot& slot : field::Slots()) {
        if (!netComm->vehicles->IsStored(slot.index)) continue;
        NetPlayerInfo info;
        info.name = CopyStringN(slot.GetDriverName(), NetPlayerInfo::longestName);
        info.uniqueId = int16_t(slot.drivers[size_t(slot.currentDriver)].id);
        info.nationality = uint8_t(slot.nationality);
        info.kind = PlayerKind::driver;
        info.vehicle.slot = slot.index;
        info.vehicle.StoreVehicleFileName(slot.vehicleFile);
        info.vehicle.upgradeCode = slot.GetUpgradeCode();
        netComm->net->GetManager().ShowAbsentNode(newcomer, --id, AsNetBytes(info.Write()));
        absentees.push_back({newcomer, id, slot.index, timeToLoad});
    }
}

void Admission::FollowAbsentees(float step) {
    std::erase_if(absentees, [step](Absentee& absentee) {
        if ((absentee.left -= step) > 0) return false;
        netComm->net->GetManager().HideAbsentNode(absentee.newcomer, absentee.id);
        if (netComm->vehicles->IsStored(absentee.slot))
            SendScore(dynMan->slots[size_t(absentee.slot)], absentee.newcomer);
        return true;
    });
}

void Admission::SendScore(const VehicleSlot& slot, int node) {
    const VehicleScoring::Score score = slot.scoring->PackScore();
    GameEvent event =
        MakeNetEvent(EventCategory::other, OtherEvent::BasicScoreClient, int(score.size()), slot.index);
    std::ranges::copy(score, event.payload.begin());
    netComm->SendEvent(event, SendKind::normal, node);
}
