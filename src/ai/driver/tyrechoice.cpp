// Which compound an AI driver has in mind for dry, damp, wet and flooded roads, and which of them it takes.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"
#include "world/weather/weatherschedule.h"

namespace {

enum Condition : size_t { dry, intermediate, wet, monsoon };
constexpr int32_t noCompound = -1;
constexpr size_t mostListed = 10;

bool IsCalled(const TireCompound& compound, std::string_view word) {
    return ContainsNoCase(compound.Name, word);
}

int32_t ChooseDryCompound(std::span<const TireCompound> compounds, bool soft) {
    int32_t named = noCompound;
    std::vector<int32_t> listed;
    for (int32_t i = 0; const TireCompound& compound : compounds) {
        const int32_t index = i++;
        if (compound.WetWeather) continue;
        const auto isCalled = [&](const char* word) { return IsCalled(compound, word); };
        if (isCalled(soft ? "soft" : "hard"))
            named = index;
        else if (listed.size() < mostListed &&
                 std::ranges::none_of(std::array{"wet", "intermediate", "rain", "monsoon"}, isCalled))
            listed.push_back(index);
    }
    if (named != noCompound || listed.empty()) return named;
    std::ranges::stable_sort(listed, {}, [&](int32_t i) { return compounds[size_t(i)].wheels[0].Softness; });
    return soft ? listed.back() : listed.front();
}

// The average grip of a tyre while it wears, over a stint of so many seconds under a usual load.
double GetStintGrip(const TireParameters& tyre, double load, double stint) {
    constexpr double strain = 0.09;  // share of a sliding tyre's wear, on a usual lap; see `WearTyres`
    const double worn = tyre.WearRate * strain * specialFX->aiTireWear *
                        playerFile->Current().tireWearMultiplier * load * stint;
    const size_t parts = tyre.WearGrip.size();
    double sum = 0;
    for (size_t i = 0; i < parts; ++i)
        sum += tyre.WearGrip[size_t(std::fmin(std::fmax(worn * double(i), 0.0), double(parts - 1)))];
    return (tyre.DryLat + tyre.DryLong) * tyre.AIGripMult * sum / double(parts);
}

// The softest compound, unless a stint of that many laps is so long that the hardest grips better on average.
int32_t ChooseDryCompound(const AIDriver& driver, float laps) {
    const Vehicle& car = *driver.slot->vehicle;
    const std::vector<TireCompound>& compounds = car.tireBrand->compounds;
    const int32_t softest = ChooseDryCompound(compounds, true), hardest = ChooseDryCompound(compounds, false);
    if (softest == noCompound || hardest == noCompound) return softest;
    // In a race with more stops than the driver plans ahead, each tank of fuel makes a stint.
    laps = std::min(laps, float(std::max(driver.LapsPerTank(), 1)));
    float stint = laps * driver.estimates.predictedLapTime;  // s
    if (game->IsRaceSession()) stint = std::min(stint, steward->times.raceTimeLimit);
    const auto holds = [&](int32_t i) {
        return GetStintGrip(compounds[size_t(i)].wheels[0], car.mass * gravity / 4, stint);
    };
    return holds(softest) > holds(hardest) ? softest : hardest;
}

// 0 to 1, as planned for the beginning of the session.
float GetExpectedRain() {
    const int32_t list = WeatherSchedule::GetSessionList(game->GetSession());
    const auto planned = [&](WeatherSchedule::Field field) {
        return float(weatherSchedule.GetNodeValue(0, list, field));
    };
    return std::min((planned(WeatherSchedule::rainDensity) + 1) * planned(WeatherSchedule::rainChange) / 300,
                    float(GetRainLimit()));
}

Condition GuessCondition(float rain) {
    const auto either = [](Condition a, Condition b) { return RunTimeRandom() % 2 == 0 ? a : b; };
    if (rain < 0.1f) return dry;
    if (rain < 0.2f) return either(intermediate, dry);
    if (rain < 0.3f) return intermediate;
    return rain < 0.55f ? either(monsoon, wet) : monsoon;
}

WetnessCounts SurveyTrack() {
    constexpr int mostCounted = 300;
    WetnessCounts counts;
    const Waypoint* const first = aiDatabase->GetWaypoint(0);
    const Waypoint* at = first;
    for (int counted = 0; at && counted < mostCounted; ++counted) {
        counts.Add(float(at->road.water));
        at = at->next == first ? nullptr : at->next;
    }
    return counts;
}

}  // namespace

void AIDriver::ChooseCompoundSlots() {
    std::array<int32_t, 4>& slots = plan.compoundSlots;
    slots.fill(noCompound);
    const TireBrand* const brand = slot->vehicle->tireBrand;
    if (!brand) return;
    slots[dry] = ChooseDryCompound(*this, float(GetPlannedPitLap(0)));

    std::vector<int32_t> unnamed;
    for (int32_t i = 0; const TireCompound& compound : brand->compounds) {
        const int32_t index = i++;
        if (!compound.WetWeather) continue;
        if (IsCalled(compound, "intermediate"))
            slots[intermediate] = index;
        else if (IsCalled(compound, "wet"))
            slots[wet] = index;
        else if (IsCalled(compound, "monsoon"))
            slots[monsoon] = index;
        else if (unnamed.size() < mostListed)
            unnamed.push_back(index);
    }
    if (!unnamed.empty()) {
        if (slots[intermediate] == noCompound) slots[intermediate] = unnamed.front();
        slots[wet] = unnamed[(unnamed.size() - 1) / 2];
        slots[monsoon] = unnamed.back();
    }
    for (const size_t condition : {intermediate, wet, monsoon})
        if (slots[condition] == noCompound) slots[condition] = slots[condition - 1];
}

// Chosen anew for each stint: tyres that suit a short first one may be worn out long before the end of the
// next.
void ChooseDryTyresForStint(AIDriver& driver, float laps) {
    PitPlan& plan = driver.plan;
    if (!driver.slot->vehicle->tireBrand) return;
    const int32_t last = plan.compoundSlots[dry], next = ChooseDryCompound(driver, laps);
    std::ranges::replace(plan.compoundSlots, last, next);
    if (plan.plannedCompound == last) plan.plannedCompound = next;
}

int32_t AIDriver::ChooseStartCompound() {
    const int32_t forecast = plan.compoundSlots[GuessCondition(GetExpectedRain())];
    plan.wetness = SurveyTrack();
    plan.lapWaypoints = plan.wetness.Count();
    return forecast == plan.compoundSlots[dry] ? ChooseCompoundFromWetness() : forecast;
}

int32_t AIDriver::ChooseCompoundFromWetness() {
    const auto [dryCount, dampCount, wetCount, floodedCount] = std::exchange(plan.wetness, {}).bands;
    const auto total = float(dryCount + dampCount + wetCount + floodedCount);
    const float water = 0.3f * float(dampCount) + 0.6f * float(wetCount) + float(floodedCount - dryCount);
    // When the driver has passed no waypoint yet, nothing speaks of rain.
    if (water < 0 || total == 0) return plan.compoundSlots[dry];
    return plan.compoundSlots[water < 0.2f * total ? intermediate : water < 0.6f * total ? wet : monsoon];
}
