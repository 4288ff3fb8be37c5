// The drivers and teams of a season, and how they stand.
#include "content/career/careerseason.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"

std::string GetTeamNameForVehicle(const SeasonDriverRecord& record) {
    const VehicleEntry* entry = GetVehicleEntry(FindVehicleIndex(record.VehFile));
    return entry ? entry->team : "";
}

int CareerSeason::CountActiveOpponents() const {
    return int(std::ranges::count(opponents, true, &SeasonDriverRecord::Active));
}

const SeasonDriverRecord* CareerSeason::GetOpponent(int i) const {
    return i >= 0 && i < mostOpponents ? &opponents[size_t(i)] : nullptr;
}

std::vector<SeasonDriverRecord*> CareerSeason::ListDrivers() {
    std::vector<SeasonDriverRecord*> drivers{&player};
    for (SeasonDriverRecord& opponent : opponents)
        if (opponent.Active) drivers.push_back(&opponent);
    return drivers;
}

std::vector<const SeasonDriverRecord*> CareerSeason::GetDrivers() const {
    const std::vector<SeasonDriverRecord*> drivers = const_cast<CareerSeason*>(this)->ListDrivers();
    return {drivers.begin(), drivers.end()};
}

std::vector<const SeasonDriverRecord*> CareerSeason::GetStandings() const {
    const auto listFinishes = [](const SeasonDriverRecord& driver) {
        std::array<uint32_t, SeasonDriverRecord::mostRaces> places{};  // a race not run, -1, comes last
        std::ranges::copy(driver.FinishPosition, places.begin());
        std::ranges::sort(places);
        return places;
    };
    std::vector<const SeasonDriverRecord*> drivers = GetDrivers();
    std::ranges::stable_sort(drivers, [&](const SeasonDriverRecord* a, const SeasonDriverRecord* b) {
        if (a->SeasonPoints != b->SeasonPoints) return a->SeasonPoints > b->SeasonPoints;
        return listFinishes(*a) < listFinishes(*b);
    });
    return drivers;
}

float CareerSeason::GetTeamPoints(std::string_view team) const {
    float points = 0;
    for (const SeasonDriverRecord* driver : GetDrivers())
        if (ContainsNoCase(GetTeamNameForVehicle(*driver), team)) points += driver->SeasonPoints;
    return points;
}

int CareerSeason::GetTeamPosition(std::string_view team) const {
    std::set<std::string, LessNoCase> teams;
    for (const SeasonDriverRecord* driver : GetDrivers()) teams.insert(GetTeamNameForVehicle(*driver));
    const float points = GetTeamPoints(team);
    return 1 + int(std::ranges::count_if(
                   teams, [&](const std::string& other) { return GetTeamPoints(other) > points; }));
}
