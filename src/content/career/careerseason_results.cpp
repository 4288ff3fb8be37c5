// What a session counts in a season: places, points and poles.
#include "content/career/career.h"
#include "content/career/careerseason.h"
#include "content/career/sessionpoints.h"
#include "content/opponentfield.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "vehicle/vehicle.h"

namespace {

bool IsQualifying(int32_t session) {
    return session >= SessionNumber::qualifying && session < SessionNumber::warmup;
}
bool IsRace(int32_t session) { return session >= SessionNumber::race && session < SessionNumber::count; }

void RecordDriver(SeasonDriverRecord& record, const VehicleSlot& slot, size_t race) {
    const int32_t place = slot.scoring->place;
    const float points = ScoringPoints(slot);
    record.SeasonPoints += points;
    if (IsQualifying(game->GetSession())) {
        record.CurrentGridPosition = std::max(place, 1) - 1;
        record.PolesTaken = AddSaturating(record.PolesTaken, place == 1);
    } else if (game->IsRaceSession()) {
        record.CurrentGridPosition = record.OriginalGridPosition;
        if (race >= SeasonDriverRecord::mostRaces) return;
        record.FinishPosition[race] = place;
        record.FinishPoints[race] = points;
    }
}

}  // namespace

void CareerSeason::RecordResults() {
    if (std::exchange(RaceOver, true)) return;
    const std::vector<SeasonDriverRecord*> drivers = ListDrivers();
    for (SeasonDriverRecord* driver : drivers) {
        const auto race = size_t(CurrentRace);
        if (const VehicleSlot* slot = field::Find(driver->OriginalGridPosition)) {
            RecordDriver(*driver, *slot, race);
        } else if (game->IsRaceSession() && race < SeasonDriverRecord::mostRaces) {
            // The driver's vehicle could not be loaded: he gets the last place, since a gap would end the
            // list in the file.
            driver->FinishPosition[race] = int32_t(drivers.size());
            driver->FinishPoints[race] = 0;
        }
    }
    if (!IsRace(RaceSession)) return;
    for (SeasonDriverRecord* driver : drivers)
        driver->PointsPosition = int32_t(std::ranges::count_if(drivers, [&](const SeasonDriverRecord* other) {
            return other->SeasonPoints > driver->SeasonPoints;
        }));
    if (CurrentRace >= GetSeasonRaceCount() - 1 && IsLastRaceOfWeekend()) career.AwardSeasonEnd();
}
