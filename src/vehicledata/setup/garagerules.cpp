// The rules between the quantities of a setup: what the car can do, and what series and track allow.
#include <cfloat>
#include <climits>
#include <cmath>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

constexpr int stockCarRules = 1;

// What has changed in the setup: parameter k of a wheel or of the car, or everything. The functions tell
// whether the change concerns a certain parameter.
struct Change {
    int wheel, k;
    bool IsFull() const { return wheel == GarageSetup::allParameters || k == GarageSetup::allParameters; }
    bool IsGeneral(int wanted) const { return IsFull() || (wheel == GarageSetup::anyWheel && k == wanted); }
    bool IsOfWheel(int wantedWheel, int wanted) const {
        return IsFull() || (wheel == wantedWheel && k == wanted);
    }
    bool IsOfAnyWheel(int wanted) const {
        return IsFull() || (wheel != GarageSetup::anyWheel && k == wanted);
    }
};

std::optional<double> GetTrackLimit(const std::string& name) {
    const std::optional<std::string> text = GetTrackProperty(name);
    return text ? std::optional(std::strtod(text->c_str(), nullptr)) : std::nullopt;
}

// `ApplyMinimum` and `ApplyMaximum` move the value beyond the track's limit, not just onto it.
void ApplyMinimum(GarageParameter& parameter, const std::string& property) {
    const std::optional<double> limit = GetTrackLimit(property);
    while (limit && parameter.GetValue() <= *limit && parameter.chosen < parameter.choices - 1)
        ++parameter.chosen;
}
void ApplyMaximum(GarageParameter& parameter, const std::string& property) {
    const std::optional<double> limit = GetTrackLimit(property);
    while (limit && parameter.GetValue() >= *limit && parameter.chosen > 0) --parameter.chosen;
}

void LimitDampers(std::array<GarageParameter, GarageSetup::wheelCount>& wheel, size_t w,
                  const Change& change) {
    constexpr std::pair<GarageSetup::OfWheel, const char*> dampers[] = {
        {GarageSetup::SlowBump, "SlowBump"},
        {GarageSetup::FastBump, "FastBump"},
        {GarageSetup::SlowRebound, "SlowRebound"},
        {GarageSetup::FastRebound, "FastRebound"}};
    const std::string axle = w < 2 ? "Front" : "Rear";
    for (const auto& [k, name] : dampers) {
        if (!change.IsOfWheel(int(w), k)) continue;
        ApplyMinimum(wheel[k], "Min" + axle + name);
        ApplyMaximum(wheel[k], "Max" + axle + name);
    }
}

// The least rear ride height of stock cars: on ovals for the right wheel, on road courses for one of the two.
constexpr double leastRearHeight = 0.1523746;  // m

void RaiseRideHeight(GarageParameter& height) {
    while (height.GetValue() < leastRearHeight && height.chosen < height.choices - 1) ++height.chosen;
}

void LimitRideHeights(GarageSetup& setup, const Change& change) {
    constexpr size_t k = GarageSetup::RideHeight;
    GarageParameter &left = setup.wheels[2][k], &right = setup.wheels[3][k];
    if (!steward || steward->rules.roadCourse) {
        if (left.GetValue() < leastRearHeight && right.GetValue() < leastRearHeight) {
            const bool raiseLeft = !change.IsFull() && change.wheel == 2 ? true
                                   : !change.IsFull() && change.wheel == 3
                                       ? false
                                       : left.GetValue() > right.GetValue();
            RaiseRideHeight(raiseLeft ? left : right);
        }
    } else {
        RaiseRideHeight(right);
    }
    // The fourth ride height follows from the other three, so that the chassis is not twisted.
    GarageParameter& frontRight = setup.wheels[1][k];
    frontRight.chosen =
        frontRight.FindNearest(setup.wheels[0][k].GetValue() - left.GetValue() + right.GetValue());
}

}  // namespace

void GarageSetup::ApplyRules(int wheel, int k) {
    HoldLockedParameters(wheel, k);  // `OrderGears` may still change locked gears
    OrderGears(wheel, k);
    CoupleDampers(wheel, k);
    LegalizeCompounds(wheel, k);
    if (Rules == stockCarRules) ApplySeriesRules(wheel, k);
}

// Each gear is longer than the one before it; a ratio set chooses all gears at once.
void GarageSetup::OrderGears(int wheel, int changed) {
    const Change change{wheel, changed};
    const bool all = change.IsGeneral(RatioSet);
    if (!all && !(wheel == anyWheel && changed >= Gear1 && changed <= Gear9)) return;

    std::array<int, 9> fromSet{};
    int setCount = 0;
    const GarageParameter& set = general[RatioSet];
    if (set.choices > 1 && size_t(set.chosen) < set.specials.size()) {
        const char* at = set.specials[size_t(set.chosen)].value.c_str();
        for (char* end = nullptr; setCount < 9; at = *end == ',' ? end + 1 : end) {
            fromSet[size_t(setCount)] = int(std::clamp(std::strtol(at, &end, 10), -1L, long(INT_MAX)));
            if (end == at) break;
            ++setCount;
        }
    }
    for (int g = all ? int(Gear1) : changed; g <= (all ? int(Gear9) : changed); ++g) {
        GarageParameter& gear = general[size_t(g)];
        if (!gear.present) continue;
        if (g < Gear9 && general[size_t(g) + 1].present && !gear.locked)
            while (gear.chosen > 0 && GetGearRatio(g + 1) >= GetGearRatio(g)) --gear.chosen;
        if (g > Gear1 && !gear.locked)
            while (gear.chosen < gear.choices - 1 && GetGearRatio(g - 1) <= GetGearRatio(g)) ++gear.chosen;
        if (g - Gear1 < setCount) gear.Choose(fromSet[size_t(g - Gear1)]);
    }
}

// Fast damping must not be stiffer than slow damping. True when anything had to change.
bool GarageSetup::LimitFastDamper(GarageParameter& slow, GarageParameter& fast, bool lowerFast) {
    bool changed = false;
    while (fast.GetValue() > 1.0001 * slow.GetValue()) {
        if (lowerFast && fast.chosen > 0)
            --fast.chosen;
        else if (slow.chosen < slow.choices - 1)
            ++slow.chosen;
        else
            break;
        changed = true;
    }
    return changed;
}

void GarageSetup::CoupleDampers(int wheel, int k) {
    constexpr std::pair<General, General> thirdSprings[] = {{Front3rdSlowBump, Front3rdFastBump},
                                                            {Front3rdSlowRebound, Front3rdFastRebound},
                                                            {Rear3rdSlowBump, Rear3rdFastBump},
                                                            {Rear3rdSlowRebound, Rear3rdFastRebound}};
    constexpr std::pair<OfWheel, OfWheel> ofWheel[] = {{SlowBump, FastBump}, {SlowRebound, FastRebound}};
    if (ApplySlowToFastDampers) {
        for (const auto& [slow, fast] : thirdSprings) CopyIfSameRange(general[slow], general[fast]);
        for (auto& w : wheels)
            for (const auto& [slow, fast] : ofWheel) CopyIfSameRange(w[slow], w[fast]);
        return;
    }
    if (!LimitFastDampers) return;
    const Change change{wheel, k};
    for (const auto& [slow, fast] : thirdSprings)
        if (change.IsGeneral(slow) || change.IsGeneral(fast))
            LimitFastDamper(general[slow], general[fast], !change.IsFull() && k == slow);
    for (size_t w = 0; w < wheels.size(); ++w) {
        for (const auto& [slow, fast] : ofWheel) {
            if (!change.IsOfWheel(int(w), slow) && !change.IsOfWheel(int(w), fast)) continue;
            if (LimitFastDamper(wheels[w][slow], wheels[w][fast], !change.IsFull() && k == slow) &&
                symmetric) {
                CopyIfSameRange(wheels[w][slow], wheels[w ^ 1][slow]);
                CopyIfSameRange(wheels[w][fast], wheels[w ^ 1][fast]);
            }
        }
    }
}

void GarageSetup::LegalizeCompounds(int wheel, int k) {
    const Change change{wheel, k};
    if (!change.IsGeneral(FrontTireCompound) && !change.IsGeneral(RearTireCompound)) return;
    GarageParameter &front = general[FrontTireCompound], &rear = general[RearTireCompound];
    if (this == &PlayerGarageSetup && dynMan && IsPlayerVehicleActive()) {
        const VehiclePitState& pit = *dynMan->GetPlayerSlot()->pitState;
        constexpr int frontLeft = 0, rearLeft = 2;
        front.Choose(pit.LegalizeCompound(frontLeft, front.chosen));
        rear.Choose(pit.LegalizeCompound(rearLeft, rear.chosen));
    }
    constexpr int frontAndRearMatch = 2;
    if (!(pitParams.CompoundRestrictions & frontAndRearMatch)) return;
    if (!change.IsFull() && k == RearTireCompound)
        front.Choose(rear.chosen);
    else
        rear.Choose(front.chosen);
}

void GarageSetup::ApplySeriesRules(int wheel, int k) {
    const Change change{wheel, k};
    if (change.IsGeneral(RW)) {
        ApplyMinimum(general[RW], "MinRearSpoilerAngle");
        ApplyMaximum(general[RW], "MaxRearSpoilerAngle");
    }
    for (size_t w = 2; w < wheels.size(); ++w)
        if (change.IsOfWheel(int(w), Spring)) ApplyMinimum(wheels[w][Spring], "MinRearSpring");
    for (size_t w = 0; w < wheels.size(); ++w) LimitDampers(wheels[w], w, change);
    if (change.IsGeneral(CGRear)) ApplyMaximum(general[CGRear], "MaxRearWeight");
    if (change.IsGeneral(Fuel)) {
        GarageParameter& fuel = general[Fuel];
        if (const std::optional<double> capacity = GetTrackLimit("MaxFuelCapacity"))
            while (fuel.choices > 1 && fuel.GetMaximum() >= *capacity) --fuel.choices;
        fuel.Choose(fuel.chosen);
        // The tank is full except on the test day.
        if (game && game->GetSession() != 0) fuel.Choose(fuel.choices - 1);
    }
    if (change.IsGeneral(FinalDrive) && !general[FinalDrive].locked) {
        if (const std::optional<double> ratio = GetTrackLimit("FinalDriveRatio")) {
            int nearest = 0;
            const auto distance = [&](int i) { return std::abs(gearTable.GetFinalDriveRatio(i) - *ratio); };
            for (int i = 1; i < general[FinalDrive].choices; ++i)
                if (distance(i) < distance(nearest)) nearest = i;
            general[FinalDrive].chosen = nearest;
        }
    }
    if (change.IsOfAnyWheel(RideHeight)) LimitRideHeights(*this, change);
    const bool oval = steward && !steward->rules.roadCourse;
    if (oval && (change.IsGeneral(FrontTireCompound) || change.IsGeneral(RearTireCompound)))
        general[FrontTireCompound].chosen = general[RearTireCompound].chosen = 0;
}

void GarageSetup::HoldLockedParameters(int wheel, int k) {
    const auto hold = [](GarageParameter& parameter) {
        if (parameter.locked || !parameter.present) parameter.Choose(parameter.defaultChoice);
    };
    if (Change{wheel, k}.IsFull())
        for (int i = 0; i < parameterCount; ++i) hold(GetParameter(i));
    else
        hold(wheel == anyWheel ? general[size_t(k)] : wheels[size_t(wheel)][size_t(k)]);
}
