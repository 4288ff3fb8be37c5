#include "content/career/sessionpoints.h"

#include "camera/replay/replayman.h"
#include "content/career/seasonoffers.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/automode.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

float GetPerformance(const VehicleSlot& slot) { return slot.vehicle->performance.specificPower; }

float GetExtraPoints(std::string_view key) {
    const KeyValueNode* extras = FindSeasonKey("OtherScoringInfo");
    return GetNodeNumber(extras ? extras->Find(key) : nullptr, 0);
}

// The points for a place. Each race of a weekend may have a table of its own, else they share one.
float GetTablePoints(int place) {
    const std::string key = "SeasonScoringInfo";
    const KeyValueNode* table = FindSeasonKey(key + std::string(Game::GetSessionKey(game->GetSession())));
    if (!table) table = FindSeasonKey(key);
    return GetNodeNumber(table ? table->GetChild(place - 1) : nullptr, 0);
}

int CountLapsLed(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    return int(std::ranges::count(score.lapRecords | std::views::take(std::max(score.laps, 0)), 1,
                                  &LapRecord::place));
}

// Whether nobody has led more laps. Of several drivers with equally many, only the first in the field counts.
bool HasLedMostLaps(const VehicleSlot& slot) {
    const auto field = field::Slots();
    return CountLapsLed(slot) > 0 && &*std::ranges::max_element(field, {}, CountLapsLed) == &slot;
}

bool HasFastestLap(const VehicleSlot& slot, bool inClass) {
    const float own = slot.scoring->bestLap;
    return own > 0 && std::ranges::none_of(field::Slots(), [&](const VehicleSlot& other) {
               return other.scoring->bestLap > 0 && other.scoring->bestLap < own &&
                      (!inClass || TextEqualNoCase(other.vehicleClasses, slot.vehicleClasses));
           });
}

}  // namespace

float ScoringPoints(const VehicleSlot& slot, int classPlace) {
    const VehicleScoring& score = *slot.scoring;
    if (!score.serverScored || !slot.inSession) return 0;
    const bool inClass = classPlace >= 0;
    const int place = inClass ? classPlace : score.place;
    if (IsQualifyingSession()) return place == 1 ? GetExtraPoints("PolePosition") : 0;
    if (!game->IsRaceSession() || score.finishStatus == disqualifiedVehicle) return 0;

    float points = score.laps >= GetMinimumLaps(slot) ? GetTablePoints(place) : 0;
    if (HasLedMostLaps(slot)) points += GetExtraPoints("MostLapsLead");
    if (CountLapsLed(slot) > 0) points += GetExtraPoints("AnyLapsLead");
    if (HasFastestLap(slot, inClass)) points += GetExtraPoints("FastestLap");
    return points;
}

int GetMinimumLaps(const VehicleSlot& slot) {
    constexpr float usualPercentage = 60;
    // Cars whose performance differs less count as equal: fuel and wear change it, and in a network game they
    // are known only roughly.
    constexpr float alike = 0.95f;
    const VehicleSlot& leader = steward->GetLeader();
    float laps = float(leader.scoring->laps) * GetSeasonNumber("Min Lap Percentage", usualPercentage) / 100;
    if (GetPerformance(leader) * alike > GetPerformance(slot))
        laps *= std::sqrt(std::max(GetPerformance(slot), 0.f) / GetPerformance(leader));
    return laps > 1 ? int(std::min(laps, 1e9f)) : 1;
}

float OpponentStrength(const VehicleSlot& slot) {
    constexpr float mostWithoutFinish = 1.5f;
    const PFLong& setting = playerFile->Current().aiDriverStrength;
    const float skill = slot.GetControlMode() == remoteVehicle ? 1 : float(setting) / 100;
    float strength = 1 + (skill - 1) / (1 - float(setting.minimum) * 0.005f);
    if (const VehicleSlot* player = field::Player(); player && GetPerformance(*player) > 0)
        strength *= std::pow(GetPerformance(slot) / GetPerformance(*player), 3.f);
    return slot.scoring->finishStatus == finishedVehicle ? strength : std::min(strength, mostWithoutFinish);
}

bool IsShow() {
    return replayMan->IsPlayingBack() || replayMan->replayLoaded || game->GameMode() == replayMode ||
           autoMode->IsQuickRaceOrReplay();
}
const VehicleSlot* GetCountedPlayer() { return IsShow() ? nullptr : field::Player(); }

bool HasWon(const VehicleSlot& player) {
    return player.scoring->place == 1 && player.scoring->finishStatus == finishedVehicle;
}
