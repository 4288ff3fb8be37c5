// What administrators change of a car, applied on every node: penalty mass and laps.
#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/events/raceevents.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/netopponents.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

// Gives the change that was possible.
int32_t AdjustLaps(VehicleScoring& scoring, int32_t change) {
    const int32_t before = scoring.laps, most = std::max(int32_t(scoring.lapRecords.size()) - 1, 0);
    scoring.laps = std::clamp(before + change, 0, most);
    // The present lap goes on under its new number, since gaps are measured from its start. The two records
    // are swapped, so that the opposite order restores them.
    LapRecord *const begun = scoring.FindLapRecord(before), *const now = scoring.FindLapRecord(scoring.laps);
    if (begun && now)
        for (float LapRecord::*const time : {&LapRecord::start, &LapRecord::sector1, &LapRecord::sector2})
            std::swap(begun->*time, now->*time);
    return scoring.laps - before;
}

}  // namespace

void NetComm::ApplyPenaltyMass(const GameEvent& event) {
    constexpr float poundsPerKilogram = 2.205375731937313f;
    const SetPenaltyMass sent = SetPenaltyMass::Read(event);
    VehicleSlot* slot = field::Find(sent.slot);
    if (!slot) return;
    const float mass = sent.mass;
    slot->SetPenaltyMass(mass);
    const bool imperial = playerFile->UsesImperialUnits();
    NetChat::ShowMessage(
        FormatText("%.1f %s ", imperial ? mass * poundsPerKilogram : mass, imperial ? "lb" : "kg") +
        TranslateText("penalty mass applied to") + ' ' + slot->GetDriverName());
}

void NetComm::ApplyLapAdjustment(const GameEvent& event) {
    const LapAdjustment sent = LapAdjustment::Read(event);
    VehicleSlot* slot = field::Find(sent.slot);
    if (!slot) return;
    // A loaded replay has its laps from the recording, so there the adjustment is only announced.
    int32_t change = sent.change;
    if (!replayMan->replayLoaded) change = AdjustLaps(*slot->scoring, change);
    NetChat::ShowMessage(FormatText("%s%d %s %s", change > 0 ? "+" : "", change,
                                    TranslateText("lap adjustment applied to").c_str(),
                                    slot->GetDriverName().c_str()));
}
