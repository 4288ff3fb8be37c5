// The basic setup: four sliders that set up the whole car.
#include <cmath>

#include "vehicledata/setup/garagesetup.h"

namespace {

// Chooses the value of a gear parameter whose overall ratio is nearest to the wanted one, and gives that
// ratio.
double ChooseNearestRatio(GarageSetup& setup, int k, double wanted) {
    GarageParameter& gear = setup.general[size_t(k)];
    int nearest = 0;
    double best = 0;
    for (int i = 0; i < gear.choices; ++i) {
        gear.chosen = i;
        const double ratio = setup.GetGearRatio(k);
        if (i == 0 || std::abs(ratio - wanted) < std::abs(best - wanted)) nearest = i, best = ratio;
    }
    gear.chosen = nearest;
    return best;
}

void ApplyGearing(GarageSetup& setup, double gearing) {
    auto& general = setup.general;
    constexpr int first = GarageSetup::Gear1;
    GarageParameter& finalDrive = general[GarageSetup::FinalDrive];
    finalDrive.chosen = finalDrive.defaultChoice;
    std::array<double, 9> wanted{};
    for (int g = 0; g < 9; ++g) {
        general[size_t(first + g)].chosen = general[size_t(first + g)].defaultChoice;
        wanted[size_t(g)] = setup.GetGearRatio(first + g);
    }
    int top = 8;
    while (top > 0 && !general[size_t(first + top)].present) --top;
    GarageParameter &firstGear = general[first], &topGear = general[size_t(first + top)];

    // Finds the shortest and the longest overall ratio that the gearbox can reach.
    finalDrive.chosen = firstGear.chosen = 0;
    const double shortest = setup.GetGearRatio(first);
    finalDrive.chosen = finalDrive.choices - 1;
    topGear.chosen = topGear.choices - 1;
    const double longest = setup.GetGearRatio(first + top);
    const double defaultFirst = wanted[0], defaultTop = wanted[size_t(top)];
    if (!(defaultFirst > 0) || !(defaultTop > 0)) return;

    const double towardsEnd = std::abs(2 * gearing - 1);
    const double end = gearing >= 0.5 ? longest / defaultTop : shortest / defaultFirst;
    for (double& ratio : wanted) ratio *= end * towardsEnd + 1 - towardsEnd;
    for (int g = 1; g < top; ++g) {
        // Moves each gear halfway to where it would be if all were evenly spaced in speed.
        const double slowest = 1 / wanted[0], fastest = 1 / wanted[size_t(top)];
        const double even = 1 / (double(g) / top * (fastest - slowest) + slowest);
        wanted[size_t(g)] = (wanted[size_t(g)] + even) / 2;
    }

    // Finds the final drive with which first and top gear can come nearest to what is wanted.
    int bestDrive = 0;
    double bestScore = HUGE_VAL;
    for (int f = 0; f < finalDrive.choices; ++f) {
        finalDrive.chosen = f;
        firstGear.chosen = 0;
        const double shortfall = wanted[0] - setup.GetGearRatio(first);
        topGear.chosen = topGear.choices - 1;
        const double excess = setup.GetGearRatio(first + top) - wanted[size_t(top)];
        const double score = std::max({shortfall, excess, 0.0});
        const auto distance = [&](int i) { return std::abs(i - finalDrive.defaultChoice); };
        if (score < bestScore || (score == bestScore && distance(f) < distance(bestDrive)))
            bestScore = score, bestDrive = f;
    }
    finalDrive.chosen = bestDrive;

    double carry = 0;
    for (int g = 0; g < 9; ++g) {
        GarageParameter& gear = general[size_t(first + g)];
        carry = (ChooseNearestRatio(setup, first + g, wanted[size_t(g)] + carry) - wanted[size_t(g)]) * 0.2;
        if (g > 0 && general[size_t(first + g - 1)].chosen >= gear.chosen)
            gear.Choose(general[size_t(first + g - 1)].chosen + 1);
    }
}

}  // namespace

void GarageSetup::SetBasicSlider(Slider slider, float value) {
    custom = false, modified = true;
    sliders[slider] = value;
    ApplyBasicSettings();
}

void GarageSetup::ApplyBasicSettings() {
    const float downforce = sliders[Downforce], balance = sliders[Balance], ride = sliders[Ride];
    for (const General k : {FW, LeftFenderFlare, RightFenderFlare})
        general[k].SetFromFraction((balance - 0.5f) * 0.5f + downforce);
    general[RW].SetFromFraction((0.5f - balance) * 0.5f + downforce);
    for (const General k : {RearBrake, RearSplit}) {
        GarageParameter& share = general[k];
        share.chosen = share.FindNearest(share.GetValue(share.defaultChoice) - 0.07 + 0.14 * double(balance));
    }
    general[FrontAntiSway].SetFromFraction((1 - balance + ride) * 0.5f);
    general[RearAntiSway].SetFromFraction((ride + balance) * 0.5f);
    for (auto& wheel : wheels)
        for (const OfWheel k : {Spring, SlowBump, FastBump, SlowRebound, FastRebound})
            wheel[k].SetFromFraction(ride);
    ApplyGearing(*this, double(sliders[Gearing]));

    // The rules of the series apply to the sliders, too. What they change does not count as set by hand.
    const bool wasCustom = custom, wasModified = modified;
    ApplyRules();
    custom = wasCustom, modified = wasModified;
}
