// A season's section of the career file, with its settings and its drivers.
#include <variant>

#include "content/career/careerlines.h"
#include "content/career/careerseason.h"
#include "foundation/smartfile.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/sessiontypes.h"

namespace {

using Mode = GameModeSettings;
const struct SettingKey {
    std::string_view key;
    std::variant<PFLong Mode::*, PFBool Mode::*, PFFloat Mode::*> setting;

    bool HasFraction() const { return std::holds_alternative<PFFloat Mode::*>(setting); }
} settingKeys[] = {
    {"MECHFAIL_rate", &Mode::failureRate},
    {"RACECOND_num_qual_sessions", &Mode::numQualSessions},
    {"RACECOND_num_race_sessions", &Mode::numRaceSessions},
    {"RACECOND_reconnaissance", &Mode::reconnaissance},
    {"RACECOND_walkthrough", &Mode::gridWalkthrough},
    {"RACECOND_formation", &Mode::formationLap},
    {"RACECOND_unsportsmanlike", &Mode::unsportsmanlikeSensitivity},
    {"RACECOND_safetycarcollision", &Mode::safetyCarCollidable},
    {"RACECOND_safetycar_thresh", &Mode::safetyCarThreshold},
    {"RACECOND_flag_rules", &Mode::flagRules},
    {"RACECOND_blue_flags", &Mode::blueFlags},
    {"RACECOND_weather", &Mode::weather},
    {"RACECOND_timescaled_weather", &Mode::timeScaledWeather},
    {"RACECOND_race_starting_time", &Mode::raceStartingTime},
    {"RACECOND_race_timescale", &Mode::raceTimeScale},
    {"RACECOND_private_qual", &Mode::privateQualifying},
    {"RACECOND_private_prac", &Mode::privatePractice},
    {"RACECOND_parc_ferme", &Mode::parcFerme},
    {"GAMEOPT_ai_driverstrength", &Mode::aiDriverStrength},
    {"GAMEOPT_free_settings", &Mode::freeSettings},
    {"GAMEOPT_damagemultiplier", &Mode::damageMultiplier},
    {"GAMEOPT_race_finish_criteria", &Mode::raceFinishCriteria},
    {"GAMEOPT_race_laps", &Mode::raceLaps},
    {"GAMEOPT_race_time", &Mode::raceTime},
    {"GAMEOPT_race_length", &Mode::raceLength},
    {"GAMEOPT_opponents", &Mode::opponents},
    {"GAMEOPT_fuel_mult", &Mode::fuelConsumptionMultiplier},
    {"GAMEOPT_tire_mult", &Mode::tireWearMultiplier},
    {"GAMEOPT_speed_comp", &Mode::speedCompensation},
    {"GAMEOPT_crash_recovery", &Mode::crashRecovery},
};
static_assert(std::size(settingKeys) == SeasonSettings().values.size());

void ListSeasonKeys(auto& season, auto& line) {
    line("Name", season.Name);
    line("SeasonStatus", season.SeasonStatus);
    line("RaceSession", season.RaceSession);
    line("RaceOver", season.RaceOver);
    line("CurrentRace", season.CurrentRace);
    line("PlayerVehicleID", season.PlayerVehicleID);
}

// `races` is the number of races whose results are listed.
void ListDriverKeys(auto& record, size_t races, auto& line) {
    line("Name", record.Name);
    line("VehFile", record.VehFile);
    line("RCDFile", record.RCDFile);
    for (size_t race = 0; race < races; ++race) {
        line(FormatText("FinishPosition%2.2zu", race), record.FinishPosition[race]);
        line(FormatText("FinishPoints%2.2zu", race), record.FinishPoints[race], Digits::points);
    }
    line("SeasonPoints", record.SeasonPoints, Digits::points);
    line("PointsPosition", record.PointsPosition);
    line("PolesTaken", record.PolesTaken);
    line("OriginalGridPosition", record.OriginalGridPosition);
    line("CurrentGridPosition", record.CurrentGridPosition);
    line("ControlType", record.ControlType);
    line("Active", record.Active);
}

constexpr std::string_view opponentHeader = "[OPPONENT";

}  // namespace

// --- settings -------------------------------------------------------------------------------------

void SeasonSettings::Take(const GameModeSettings& settings, Which which) {
    const auto get = [&](auto member) {
        return float(which == saved ? (settings.*member).saved : (settings.*member).current);
    };
    for (size_t i = 0; i < values.size(); ++i) values[i] = std::visit(get, settingKeys[i].setting);
}

void SeasonSettings::GiveTo(GameModeSettings& settings) const {
    for (size_t i = 0; i < values.size(); ++i)
        std::visit([&](auto member) { (settings.*member).Parse(std::to_string(values[i])); },
                   settingKeys[i].setting);
}

void SeasonSettings::Write(SmartFile& file) const {
    CareerWriter line(file);
    file.Puts("// Season championship settings (these override the plr file values)\n");
    for (size_t i = 0; i < values.size(); ++i)
        if (settingKeys[i].HasFraction())
            line(settingKeys[i].key, values[i], Digits::six);
        else
            line(settingKeys[i].key, int32_t(std::lround(values[i])));
}

void SeasonSettings::ReadLine(CareerReader& reader) {
    for (size_t i = 0; i < values.size(); ++i) reader(settingKeys[i].key, values[i], Digits::six);
}

// --- drivers --------------------------------------------------------------------------------------

void SeasonDriverRecord::Write(SmartFile& file) const {
    CareerWriter writer(file);
    const auto notRun = std::ranges::find_if(FinishPosition, [](int32_t place) { return place < 0; });
    ListDriverKeys(*this, size_t(notRun - FinishPosition.begin()), writer);
    file.Puts("\n");
}

void SeasonDriverRecord::Read(CareerReader& reader) {
    while (reader.NextLine()) ListDriverKeys(*this, reader.file.Contains("FINISHPO") ? mostRaces : 0, reader);
    reader.KeepWithin(OriginalGridPosition, 0, VehicleSlot::fieldCount - 1);
    reader.KeepWithin(CurrentGridPosition, 0, VehicleSlot::fieldCount - 1);
}

// --- the season -----------------------------------------------------------------------------------

void CareerSeason::Write(SmartFile& file) const {
    CareerWriter writer(file);
    file.Puts("[CAREERSEASON]\n");
    ListSeasonKeys(*this, writer);
    settings.Write(file);
    file.Puts("[PLAYER]\n");
    player.Write(file);
    for (size_t i = 0; i < opponents.size(); ++i) {
        if (!opponents[i].Active) continue;
        file.Printf("%s%2.2zu]\n", opponentHeader.data(), i);
        opponents[i].Write(file);
    }
    file.Puts("\n");
}

bool CareerSeason::Read(CareerReader& reader) {
    bool hasLines = false;
    // Settings that the file lacks keep these values.
    settings.Take(playerFile->mode[championshipMode], SeasonSettings::current);
    for (; reader.NextLine(); hasLines = true) {
        if (reader.IsHeader("[PLAYER]")) {
            player.Read(reader);
        } else if (reader.IsHeader(opponentHeader)) {
            const std::string& text = reader.file.Text();
            const int number = std::atoi(text.c_str() + text.find(opponentHeader) + opponentHeader.size());
            SeasonDriverRecord surplus;
            if (!GetOpponent(number)) reader.ReportDamage("A season has no opponent of this number");
            (GetOpponent(number) ? opponents[size_t(number)] : surplus).Read(reader);
        } else {
            ListSeasonKeys(*this, reader);
            settings.ReadLine(reader);
        }
    }
    reader.KeepWithin(RaceSession, SessionNumber::practice, SessionNumber::count - 1);
    return hasLines;
}
