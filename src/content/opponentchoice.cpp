// Which vehicles the opponents drive.
#include "ai/driver/talent.h"
#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

// Each draw takes one of the vehicles with the lowest weight, so a greater weight makes a vehicle come later.
constexpr int weightOfUse = 2, weightOfProfileVehicle = 1, weightOverLimit = 1024;

// A limit from the track's data and the number of vehicles that count towards it so far, those of
// the players included. A vehicle with several class words can count towards several limits.
struct ClassLimit {
    std::string name;
    int maximum = 0, count = 0;

    bool Covers(const VehicleEntry& vehicle) const {
        // Compares whole class words without regard to case, so a limit for "GT" does not cover a
        // vehicle whose only word is "GT3".
        return std::ranges::any_of(SplitClassWords(vehicle.classes),
                                   [&](std::string_view word) { return TextEqualNoCase(word, name); });
    }
};

// Deals out vehicles one at a time and remembers in the weights what has been used. All calls of
// `AddPlayer` belong before the first `Next`, or the early draws would ignore the players. Say the
// list has A and B, there are no limits and the profile's vehicle is A: A starts at 3 and B at 0,
// so the draws give B, B, A, B, A.
class Draw {
  public:
    explicit Draw(const FilteredVehicleList& list) {
        for (int i = 0; i < list.GetCount(); ++i) candidates.push_back({list.GetEntry(i)});
        // Without a node for the races, or without the key in it, there are no limits and only use
        // counts.
        const KeyValueNode* track = GetSeasonRacesNode();
        if (const KeyValueNode* node = track ? track->Find("Max Vehicles Per Class") : nullptr)
            for (const auto& limit : node->children)
                limits.push_back({limit->name, std::atoi(limit->value.value_or("").c_str())});
    }

    // A player's vehicle counts towards the class limits even when the filter has left it out of
    // the candidates, since it is looked up in the whole catalogue.
    void AddPlayer(const std::string& file) {
        // The extra 1 makes the weight odd while the other steps are even, so the profile's
        // vehicle does not tie with unused or drawn ones but comes after them.
        const bool ofProfile = TextEqualNoCase(file, playerFile->vehicleFile.current);
        for (Candidate& candidate : candidates)
            if (TextEqualNoCase(candidate.vehicle->file, file))
                candidate.weight += weightOfUse + (ofProfile ? weightOfProfileVehicle : 0);
        if (const VehicleEntry* vehicle = GetVehicleEntry(FindVehicleIndex(file)))
            Count(*vehicle);
        else
            TRACE(1, "Could not find vehicle data for player");
    }

    // Needs at least one candidate: the minimum of an empty range is undefined, and the remainder
    // below would divide by zero. `GenerateOpponents` returns before it creates a `Draw` from an
    // empty list.
    const VehicleEntry& Next() {
        WeighFullClasses();
        const int lowest = std::ranges::min(candidates, {}, &Candidate::weight).weight;
        // How many of the equally light candidates to skip. With the weights 2, 0, 0, 2 and a
        // remainder of 1, the first 0 is passed over and the third candidate is chosen. The test
        // of the weight comes first, so heavier candidates don't use up the count.
        auto toPass = RunTimeRandom() % std::ranges::count(candidates, lowest, &Candidate::weight);
        Candidate& chosen = *std::ranges::find_if(candidates, [&](const Candidate& candidate) {
            return candidate.weight == lowest && toPass-- == 0;
        });
        // Both the weight and the class counts must be updated here, as the next draw depends on
        // them.
        chosen.weight += weightOfUse;
        Count(*chosen.vehicle);
        return *chosen.vehicle;
    }

  private:
    struct Candidate {
        const VehicleEntry* vehicle;
        int weight = 0;
    };

    void Count(const VehicleEntry& vehicle) {
        for (ClassLimit& limit : limits) limit.count += limit.Covers(vehicle);
    }
    void WeighFullClasses() {
        for (const ClassLimit& limit : limits) {
            const int least = (limit.count - std::clamp(limit.maximum, 0, limit.count)) * weightOverLimit;
            // Weights are raised in whole steps of 1024, which keeps the order by use among the
            // raised vehicles: 3 becomes 1027, not 1024. The loop adds nothing to a weight that is
            // already high enough, so this may run before each draw.
            for (Candidate& candidate : candidates)
                while (candidate.weight < least && limit.Covers(*candidate.vehicle))
                    candidate.weight += weightOverLimit;
        }
    }

    std::vector<Candidate> candidates;
    std::vector<ClassLimit> limits;
};

// The class of the vehicle whose number of vehicles comes nearest to a small field of rivals; several, if
// they are equally near.
std::string FindRivalClasses(const VehicleEntry& vehicle) {
    constexpr int64_t idealCount = 4;
    std::string filter;
    int64_t best = 0;
    for (const std::string_view word : SplitClassWords(vehicle.classes)) {
        if (IsAIClassWord(word)) continue;
        const int64_t count = std::ranges::count_if(GetVehicleEntries(), [&](const auto& other) {
            return ParseFilterExpression(other->classes, word);
        });
        // A count of 0 must not get further, because a `best` of 0 means that no class has been
        // found yet.
        if (count == 0) continue;
        // Signed numbers are needed, as the differences may be negative. If the classes A, B and C
        // have 9, 5 and 5 vehicles, A is taken first, B replaces it as 1 is less than 5, and C is
        // added to give "B|C".
        if (best == 0 || std::abs(count - idealCount) < std::abs(best - idealCount))
            best = count, filter = word;
        else if (count == best)
            filter.append("|").append(word);
    }
    return filter;
}

// A filter for opponents that suit the vehicle; empty when there are none.
std::string FindRivalFilter(const VehicleEntry& vehicle) {
    FilteredVehicleList rivals = filteredVehicles;  // a copy, since menus show the shared list
    const CareerVehicle* owned = career.FindVehicle(vehicle.file);
    const std::string upgradeClass =
        vehicle.upgrades->DetermineClass(owned ? owned->upgrades : UpgradeList());
    // The class from the upgrades is tried first. The classes of the catalogue entry decide only
    // when it yields no rival, though both filters are worked out before the loop begins.
    for (const std::string& filter : {upgradeClass, FindRivalClasses(vehicle)})
        if (rivals.Build(filter, FilteredVehicleList::excludeNoAI | FilteredVehicleList::excludePaceCar) > 0)
            return filter;
    return {};
}

}  // namespace

// Leaves the shared `filteredVehicles` filled for this filter. The second `Build` runs only when
// the first finds nothing. The result has either no opponents or exactly as many as wanted.
OpponentList GenerateOpponents(int wanted, std::span<const std::string> playerVehicles,
                               std::string_view filter) {
    using List = FilteredVehicleList;
    // A filter for all vehicles means all that race, so pace cars are left out, except in a series that has
    // only pace cars.
    if (filteredVehicles.Build(filter, List::excludeNoAI | List::excludePaceCar) == 0 &&
        filteredVehicles.Build(filter, List::excludeNoAI) == 0) {
        TRACE(1, "No vehicles exist that satisfy filter passed to GenerateOpponents");
        return {};
    }
    Draw draw(filteredVehicles);
    for (const std::string& file : playerVehicles) draw.AddPlayer(file);
    OpponentList opponents;
    for (int i = 0; i < wanted; ++i) {
        const VehicleEntry& vehicle = draw.Next();
        // Luck is drawn anew for each opponent, so two with the same vehicle and driver can differ
        // in ability.
        opponents.push_back({vehicle.catalogueIndex, QualifyingAbility(vehicle.drivers[0])});
    }
    std::ranges::reverse(opponents);  // so that of equally able drivers, the one drawn later comes first
    // The lowest ability comes first. Sorting needs values that can be ordered, which is why
    // `QualifyingAbility` lets no NaN through.
    std::ranges::stable_sort(opponents, {}, &Opponent::qualifyingAbility);
    return opponents;
}

OpponentList GenerateOpponentsForVehicle(std::string_view playerVehicle, std::string_view filter,
                                         int wanted) {
    // The array has a name because the span only refers to it and must not outlive it. An empty
    // vehicle gives a span of no players.
    const std::string files[] = {std::string(playerVehicle)};
    return GenerateOpponents(wanted, std::span(files).first(playerVehicle.empty() ? 0 : 1), filter);
}

const VehicleEntry* GetListedVehicle(const OpponentList& list, int i) {
    // The cast turns a negative index into a huge one, so a single comparison catches both ends.
    return size_t(i) < list.size() ? GetVehicleEntry(list[size_t(i)].vehicleIndex) : nullptr;
}

float QualifyingAbility(std::string_view driver) {
    constexpr int belowTheirClass = 1;
    constexpr float luck = 0.2f;
    const KeyValueNode* talent = driver.empty() ? nullptr : talentTree.root.Find(driver, belowTheirClass);
    const auto text = talent ? talent->GetValue("QualifyingAbility") : std::nullopt;
    // Text that is no number reads as 0, but `strtof` also accepts "nan" and "inf"; the test below
    // replaces those by 1.
    const float ability = text ? std::strtof(std::string(*text).c_str(), nullptr) : 1;
    // Luck shifts the ability evenly to both sides: with 0.7 in the file, a random 0 gives 0.5 and
    // a random 0.5 leaves 0.7. A driver without an entry gets exactly 1, without luck.
    return text && std::isfinite(ability) ? ability + NextRandomUnit() * 2 * luck - luck : 1;
}

void AutoChangeOpponentFilter() {
    const VehicleEntry* vehicle = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    if (!playerFile->autoChangeOpponentList || !vehicle) return;
    // When no suitable rivals are found, the filter that was set before stays.
    if (const std::string filter = FindRivalFilter(*vehicle); !filter.empty())
        playerFile->mode[grandPrixMode].allowedVehicles.Set(filter);
}

void ChangePlayerVehicle(const VehicleEntry& vehicle) {
    const VehicleEntry* before = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    // Both filters are worked out before `SetVehicle`. If the former vehicle is not in the
    // catalogue, the rivals count as new.
    const bool hasNewRivals = !before || FindRivalFilter(*before) != FindRivalFilter(vehicle);
    playerFile->SetVehicle(vehicle.file);
    // `AutoChangeOpponentFilter` reads the vehicle from the player file, so it has to come after
    // `SetVehicle`.
    if (hasNewRivals && playerFile->GetGameMode() == grandPrixMode) AutoChangeOpponentFilter();
}
