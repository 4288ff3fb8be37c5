// The standings: which places are shown, and each driver's gap to the viewed vehicle.
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/pages.h"
#include "hud/readouts/timing.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

HudString GetStandingsGap(const VehicleSlot& slot, const VehicleSlot& viewed) {
    const VehicleScoring &other = *slot.scoring, &own = *viewed.scoring;
    if (&slot == &viewed) return FormatLapTime(own.bestLap);
    const bool ahead = other.place < own.place;
    const char sign = ahead ? '-' : '+';
    if (game->IsRaceSession()) {
        const auto gap =
            ahead ? ComputeGapBetweenVehicles(&slot, &viewed) : ComputeGapBetweenVehicles(&viewed, &slot);
        return gap ? FormatGap(sign, *gap) : noTimeText;
    }
    if (other.finishStatus == disqualifiedVehicle || other.bestLap <= 0 || own.bestLap <= 0)
        return noTimeText;
    return FormatSignedTime(other.bestLap == own.bestLap ? ' ' : sign, other.bestLap - own.bestLap);
}

}  // namespace

BoundedList<StandingsRow, OnScreen::standingsRows> GetStandingsRows() {
    const StepLock lock;
    const VehicleSlot& viewed = *dynMan->GetViewedSlot();
    BoundedList<StandingsRow, OnScreen::standingsRows> rows;
    for (int row = 0, first = GetStandingsFirstRow(); row < GetStandingsRowCount(); ++row) {
        const int place = (first + row) % dynMan->GetActiveCount();
        if (const VehicleSlot* const slot = FindSlotInPlace(place))
            rows.push_back({HudString::Format("%d", place + 1), HudString(slot->GetDriverName()),
                            GetStandingsGap(*slot, viewed), slot == &viewed});
    }
    return rows;
}

const VehicleSlot* FindSlotInPlace(int index) {
    if (index < 0 || index >= dynMan->GetActiveCount()) return nullptr;
    const size_t slot = size_t(steward->GetSlotInPlace(index));
    return slot < dynMan->slots.size() ? &dynMan->slots[slot] : nullptr;
}

int GetStandingsRowCount() { return std::min(dynMan->GetActiveCount(), OnScreen::standingsRows); }

int GetStandingsFirstRow() {
    const int count = dynMan->GetActiveCount();
    if (count <= 0) return 0;
    int32_t& scroll = onScreen->standingsScroll;
    const int centred = Viewed().scoring->place - 1 - OnScreen::standingsRows / 2;
    if (playerFile->standingsFunc != OnScreen::standingsEnd) {
        const int first = scroll + (playerFile->standingsFunc == OnScreen::standingsWrap ? centred : 0);
        return (first % count + count) % count;
    }
    const int last = std::max(count - OnScreen::standingsRows, 0);
    const int first = std::clamp(centred, 0, last) + scroll;
    scroll += (first < 0) - (first > last);
    return std::clamp(first, 0, last);
}
