// Laps that a caution adds to the race, so that it does not end behind the safety car.
#include <algorithm>

#include "ai/driver/aidriver.h"
#include "foundation/text.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/chequeredflag.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"

namespace {

// Values of the rule "FinishUnderCaution": 1 and 2 extend the race once, 3 and 4 as often as needed. The odd
// ones leave two laps to run, the even ones three.
int32_t CountLapsToAvoidCautionFinish(int32_t laps) {
    const int64_t lapsLeft = int64_t(steward->lapLimit) - laps;
    const int32_t rule = GetRuleInt("FinishUnderCaution", 0);
    const bool usedUp = rule <= 2 && steward->caution.extraLaps == Caution::ExtraLaps::run;
    if (lapsLeft < 1 || rule < 1 || usedUp) return 0;
    const int32_t extra = int32_t(std::max<int64_t>((rule % 2 ? 2 : 3) - lapsLeft, 0));
    if (extra == 0) return 0;
    steward->caution.extraLaps = Caution::ExtraLaps::added;
    AddResultsStreamEntry(
        "Score", {},
        FormatText("Adding %d lap(s) to avoid finishing under caution (FinishUnderCaution=%d)", extra, rule));
    return extra;
}

}  // namespace

bool ExtendRace(const VehicleScoring& leader) {
    int32_t extra = CountLapsToAvoidCautionFinish(leader.laps);
    if (extra == 0 && GetRuleInt("CountCautionLaps", 1) == 0) {
        extra = 1;
        AddResultsStreamEntry("Score", {}, "Incrementing MaxLaps because CountCautionLaps=0");
    }
    if (extra == 0 || steward->lapLimit >= noLapLimit / 2) return false;
    steward->lapLimit += extra;
    for (VehicleSlot& slot : field::Slots()) {
        const int kept = int(slot.scoring->lapRecords.size());
        if (kept < steward->lapLimit + LapRecord::spare)
            slot.scoring->lapRecords.resize(
                size_t(std::min(kept + std::max(extra, LapRecord::spare), LapRecord::mostKept)));
        slot.aiDriver->DelayPlannedStops(extra);
    }
    netComm->changes->PublishLongerRace();
    return true;
}
