// A season from its entry list to its standings.
#include "content/career/careerseason.h"

#include "content/career/career.h"
#include "content/career/sessionpoints.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/expect.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "vehicle/vehicle.h"

namespace {

bool IsQualifying(int32_t session) {
    return session >= SessionNumber::qualifying && session < SessionNumber::warmup;
}
bool IsRace(int32_t session) { return session >= SessionNumber::race && session < SessionNumber::count; }

void SignUp(SeasonDriverRecord& record, std::string_view name, std::string_view vehicleFile, int32_t slot,
            ControlMode control) {
    record.Name = name;
    record.VehFile = vehicleFile;
    record.OriginalGridPosition = record.CurrentGridPosition = slot;
    record.ControlType = control;
    record.Active = true;
}

std::string GetOpponentFilter() {
    const KeyValueNode* season = FindSeasonNode();
    if (const auto own = season ? season->GetValue("Vehicle Filter") : std::nullopt) return std::string(*own);
    // The filters are joined by "|". With a blank between them, an exclusion at the end of the first filter
    // would hold for the second as well.
    return playerFile->mode[championshipMode].allowedVehicles.current + "|" +
           playerFile->vehicleFilter.current;
}

VehicleSlot& PutIntoSlot(SeasonDriverRecord& record, ControlMode control, bool gridIsSettled) {
    VehicleSlot& slot = dynMan->slots[size_t(record.OriginalGridPosition)];
    record.ControlType = control;
    slot.vehicle->SetControlMode(control);
    slot.driverKind = control == localPhysics ? DriverKind::local : DriverKind::ai;
    // Selects another vehicle if that one is no longer installed.
    SelectVehicleByFileName(GetPathFileName(record.VehFile));
    slot.SetVehicle(GetCurrentVehicleEntry() ? GetCurrentVehicleEntry()->catalogueIndex : 0);
    slot.SetDriverName(record.Name, 0, true);
    slot.gridNumber = slot.scoring->SetPlace(record.CurrentGridPosition + 1);
    // If qualifying was run on another day, its times are gone. This number then decides between drivers
    // without a time.
    if (gridIsSettled) slot.scoring->weekend.qualifyingNumber = record.CurrentGridPosition;
    return slot;
}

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

std::string GetVehicleNameForFile(std::string_view file) {
    const VehicleEntry* entry = GetVehicleEntry(FindVehicleIndex(file));
    return entry ? entry->description : "";
}

int GetSeasonRaceCount() {
    const KeyValueNode* order = FindSeasonKey("SceneOrder");
    return order ? order->CountChildren() : 0;
}

// --- entering -------------------------------------------------------------------------------------

void CareerSeason::Create(std::string_view name, int32_t vehicleID, std::string_view vehicleFile) {
    constexpr int longestName = 30;
    Name = name;
    PlayerVehicleID = vehicleID;
    SeasonStatus = SeasonState::entered;
    CurrentRace = 0;
    settings.Take(playerFile->mode[grandPrixMode], SeasonSettings::saved);

    const int count = std::clamp(int(playerFile->mode[championshipMode].opponents), 0, mostOpponents);
    SignUp(player, CopyStringN(playerFile->GetDriverName(), longestName), vehicleFile, count, localPhysics);
    const OpponentList field = GenerateOpponentsForVehicle(vehicleFile, GetOpponentFilter(), count);
    // Each driver needs a name of his own, but a vehicle may be there several times, and its file may name
    // none.
    std::set<std::string> taken{"", player.Name};
    for (int i = 0; const VehicleEntry* vehicle = GetListedVehicle(field, i); ++i) {
        std::string driver = vehicle->drivers[0];
        while (!taken.insert(driver).second) driver = InventDriverName();
        SignUp(opponents[size_t(i)], driver, vehicle->file, i, aiKinematic);
    }
}

// --- a race weekend -------------------------------------------------------------------------------

SeasonRaceInfo CareerSeason::GetRaceInfo(int race) const {
    const KeyValueNode* order = FindSeasonKey("SceneOrder");
    if (!order || !order->GetChild(race)) return {};
    const auto findTrack = [&] { return GetSeasonRacesNode(order->GetChild(race)->name); };
    if (!findTrack()) {
        TRACE(1, "Could not find %s as referenced in KVN/season file", order->GetChild(race)->name.c_str());
        for (race = 0; order->GetChild(race) && !findTrack();) ++race;
        if (!order->GetChild(race)) return {};
    }
    const KeyValueNode& track = *findTrack();
    SelectTrackByName(track.name);
    const TrackEntry* entry = GetCurrentTrackEntry();
    const auto read = [&](std::string_view key) {
        const auto text = track.GetValue(key);
        return text ? std::atoi(std::string(*text).c_str()) : -1;
    };
    const bool wasRun = race < CurrentRace && size_t(race) < SeasonDriverRecord::mostRaces;
    return {.trackName = track.name,
            .trackFile = entry ? entry->path : "",
            .QualifyLaps = read("QualifyLaps"),
            .QualifyTime = read("QualifyTime"),
            .RaceLaps = read("RaceLaps"),
            .RaceTime = read("RaceTime"),
            .finishPosition = wasRun ? player.FinishPosition[size_t(race)] : -1};
}

bool CareerSeason::StartRace() {
    Expect(!game->IsRunning());
    const std::string mod = playerFile->gameDescription;
    if (!game->LoadMod(mod, {}, Name)) return false;
    if (!GetRaceInfo(CurrentRace).trackName.empty()) SetCurrentTrackFiles(*playerFile);

    // Every weekend has a race: without one the season would never go on.
    for (GameModeSettings* mode : {&playerFile->mode[championshipMode], &playerFile->Current()})
        mode->numRaceSessions.SetClamped(std::max(int32_t(mode->numRaceSessions), 1));

    const bool gridIsSettled = RaceSession >= SessionNumber::warmup;
    dynMan->ResetAllSlots();
    for (SeasonDriverRecord& opponent : opponents)
        if (opponent.Active) PutIntoSlot(opponent, aiKinematic, gridIsSettled);
    VehicleSlot& own = PutIntoSlot(player, localPhysics, gridIsSettled);
    dynMan->BuildSlotMap();
    dynMan->SetPlayerSlot(&own);
    dynMan->SetViewedSlot(&own);
    SetPlacesFromGridNumbers();

    *own.upgrades = {};
    playerFile->SetVehicle(own.vehicleFile);  // this installs the upgrades that the career has for it
    own.InstallTrackUpgrades();
    return true;
}

bool CareerSeason::IsLastRaceOfWeekend() const {
    const int32_t races = std::min(int32_t(playerFile->Current().numRaceSessions), SessionNumber::ofAKind);
    return RaceSession + 1 >= SessionNumber::race + races;
}

void CareerSeason::AdvanceSession() {
    if (IsRace(RaceSession)) RecordResults();
    RaceOver = false;
    if (IsRace(RaceSession) && IsLastRaceOfWeekend()) {
        CurrentRace = AddSaturating(CurrentRace, 1);
        if (CurrentRace >= GetSeasonRaceCount()) SeasonStatus = SeasonState::finished;
        RaceSession = SessionNumber::practice;
    } else if (IsQualifying(RaceSession) &&
               RaceSession + 1 >= SessionNumber::qualifying + playerFile->Current().numQualSessions) {
        RaceSession = SessionNumber::warmup;
    } else if (RaceSession >= SessionNumber::practice && RaceSession < SessionNumber::count) {
        ++RaceSession;
    }
}

// --- results --------------------------------------------------------------------------------------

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

// --- standings ------------------------------------------------------------------------------------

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
        // A race that was not run is -1, which is the greatest number here, so it comes last.
        std::array<uint32_t, SeasonDriverRecord::mostRaces> places{};
        std::ranges::copy(driver.FinishPosition, places.begin());
        std::ranges::sort(places);
        return places;
    };
    std::vector<const SeasonDriverRecord*> drivers = GetDrivers();
    const float most =
        (*std::ranges::max_element(drivers, {}, &SeasonDriverRecord::SeasonPoints))->SeasonPoints;
    std::ranges::stable_sort(drivers, [&](const SeasonDriverRecord* a, const SeasonDriverRecord* b) {
        if (a->SeasonPoints != b->SeasonPoints) return a->SeasonPoints > b->SeasonPoints;
        // The drivers with the most points share the title.
        if (most > 0 && a->SeasonPoints == most) return false;
        return listFinishes(*a) < listFinishes(*b);
    });
    return drivers;
}

float CareerSeason::GetTeamPoints(std::string_view team) const {
    float points = 0;
    for (const SeasonDriverRecord* driver : GetDrivers())
        if (TextEqualNoCase(GetTeamNameForVehicle(*driver), team)) points += driver->SeasonPoints;
    return points;
}

int CareerSeason::GetTeamPosition(std::string_view team) const {
    std::set<std::string, LessNoCase> teams;
    for (const SeasonDriverRecord* driver : GetDrivers()) teams.insert(GetTeamNameForVehicle(*driver));
    const float points = GetTeamPoints(team);
    return 1 + int(std::ranges::count_if(
                   teams, [&](const std::string& other) { return GetTeamPoints(other) > points; }));
}
