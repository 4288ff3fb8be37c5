// The results of a session or a whole event: the head of the document, the drivers in the order of their best
// laps, and the dated files in the log folder.
#include <ctime>

#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/random.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/results/results.h"
#include "racecontrol/results/resultsdocument.h"
#include "racecontrol/steward.h"

namespace {

std::string GetResultsFolder() { return MakePath(Folder::log, "Results\\"); }

const char* GetSessionCode(int32_t session) {
    constexpr const char* codes[] = {"TD", "P1", "P2", "P3", "P4", "Q1", "Q2",
                                     "Q3", "Q4", "WU", "R1", "R2", "R3", "R4"};
    return size_t(session) < std::size(codes) ? codes[session] : "NA";
}

// Fills the local year, month, day, hour, minute and second into the format.
std::string FormatLocalTime(const char* format, std::time_t time) {
    std::tm local{};
    localtime_r(&time, &local);
    return FormatText(format, local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour,
                      local.tm_min, local.tm_sec);
}

void WriteTime(XmlLines& lines, int64_t time) {
    lines.Add("DateTime", std::to_string(time));
    lines.Add("TimeString", FormatLocalTime("%d/%02d/%02d %02d:%02d:%02d", time));
}

// --- the head -------------------------------------------------------------------------------------
void WriteEvent(XmlLines& lines, int64_t startTime) {
    constexpr int longestName = 255;
    const int32_t mode = game->GameMode();
    lines.Add("Setting", mode == grandPrixMode      ? "Race Weekend"
                         : mode == championshipMode ? "Season"
                         : mode == multiplayerMode  ? "Multiplayer"
                                                    : "Unknown");
    if (const auto host = netComm->GetSessionSettings()) {
        lines.Add("ServerName", host->serverName);
        lines.Add("ClientFuelVisible", host->GetFuelVisibility());
    }
    lines.Add("PlayerFile", playerFile->GetProfileName());
    WriteTime(lines, startTime);
    lines.Add("Mod", playerFile->gameDescription.current);
    lines.Add("Season", playerFile->season.current);
    lines.Add("TrackVenue", CopyStringN(GetVenueName(), longestName));
    lines.Add("TrackCourse", CopyStringN(GetTrackName(), longestName));
    lines.Add("TrackEvent", CopyStringN(GetEventName(), longestName));
    lines.Add("TrackLength", aiDatabase->lap_length, 1);
    lines.Add("GameVersion", ProgramVersion, 3);
}

void WriteConnection(XmlLines& lines) {
    constexpr const char* kinds[] = {
        "28K Modem", "56K Modem", "ISDN", "Cable/DSL 128 kbps upload", "Cable/DSL 256 kbps upload",
        "LAN",       "Custom"};
    const size_t kind = size_t(int32_t(mpFile->netConnectionType));
    lines.Add("Dedicated", netComm->IsServer());
    lines.Print("<ConnectionType upload=\"%d\" download=\"%d\">%s</ConnectionType>\n",
                int32_t(mpFile->upstreamRatedKBPS), int32_t(mpFile->downstreamRatedKBPS),
                kind < std::size(kinds) ? kinds[kind] : "Unknown");
    if (netComm->IsHosting()) lines.Add("MOTD", mpFile->motd.current);
}

// On a client the current settings are those that the server has sent.
void WriteSettings(XmlLines& lines) {
    const GameModeSettings& settings = playerFile->Current();
    const RaceLength length = settings.raceFinishCriteria <= RaceFinish::shareOfBoth
                                  ? GetChosenRaceLength()
                                  : RaceLength{settings.raceLaps, settings.raceTime};
    lines.Add("RaceLaps", length.laps);
    lines.Add("RaceTime", length.minutes);
    lines.Add("MechFailRate", settings.failureRate);
    lines.Add("DamageMult", settings.damageMultiplier);
    lines.Add("FuelMult", settings.fuelConsumptionMultiplier);
    lines.Add("TireMult", settings.tireWearMultiplier);
    lines.Add("VehiclesAllowed", settings.allowedVehicles.current);
    lines.Add("ParcFerme", settings.parcFerme);
    lines.Add("FixedSetups", bool(playerFile->fixedSetups));
    lines.Add("FreeSettings", settings.freeSettings);
    lines.Add("FixedUpgrades", bool(playerFile->fixedUpgrades));
}

// --- the drivers ----------------------------------------------------------------------------------
std::unique_ptr<VehicleSlot> MakeTemporarySlot(const DepartedDriver& driver) {
    auto slot = std::make_unique<VehicleSlot>();
    slot->SetVehicle(FindVehicleIndex(GetPathFileName(driver.vehicleFile)));
    slot->SetDriverName(driver.name);
    slot->drivers[0].id = driver.id;
    slot->SetUpgradeCode(driver.upgradeCode);
    VehicleScoring& score = *slot->scoring;
    score.StartSession();
    score.serverScored = driver.serverScored;
    score.UnpackScore(driver.score);
    std::copy_n(driver.lapRecords.begin(), std::min(driver.lapRecords.size(), score.lapRecords.size()),
                score.lapRecords.begin());
    return slot;
}

struct DriverList {
    std::vector<const VehicleSlot*> drivers;
    std::vector<std::unique_ptr<VehicleSlot>> temporaries;

    bool Has(const DepartedDriver& departed) const {
        return std::ranges::any_of(drivers, [&](const VehicleSlot* slot) {
            return std::ranges::any_of(slot->drivers, [&](const SlotDriver& driver) {
                return driver.id == departed.id && TextEqualNoCase(driver.name, departed.name);
            });
        });
    }
};

DriverList ListDrivers(int32_t session) {
    DriverList list;
    for (const VehicleSlot& slot : field::Slots()) list.drivers.push_back(&slot);
    if (session < SessionNumber::race && playerFile->disconnectedResults)
        for (const DepartedDriver& departed : departedDrivers | std::views::reverse)
            if (departed.session == session && !list.Has(departed))
                list.drivers.push_back(list.temporaries.emplace_back(MakeTemporarySlot(departed)).get());

    std::ranges::stable_sort(list.drivers, {}, [](const VehicleSlot* slot) {
        const VehicleScoring& score = *slot->scoring;
        const bool disqualified = score.finishStatus == disqualifiedVehicle,
                   timed = !disqualified && score.bestLap > 0;
        return std::tuple(!score.serverScored, disqualified, timed ? score.bestLap : neverTime,
                          timed ? 0 : score.place);
    });
    return list;
}

// --- files ----------------------------------------------------------------------------------------
void WriteBatchTemplate(int32_t session, const DriverList& list) {
    std::string text =
        "// Server or administrator can run batch files by chatting \"/batch <file>\".\n"
        "// This example is a template based on the last session run, and includes\n"
        "// drivers who disconnected before the results were written.\n";
    for (int place = 0; const VehicleSlot* slot : list.drivers) {
        const std::string& name = slot->GetDriverName();
        // A name of several lines would smuggle commands in.
        text += FormatText("/editgrid %d %s\n", ++place, name.substr(0, name.find_first_of("\r\n")).c_str());
    }
    MakeDirectoryTree(GetResultsFolder());
    const std::string path =
        MakePath(Folder::log, "Results\\BatchTemplate") + GetSessionCode(session) + ".ini";
    if (!WriteBinaryFile(path, text)) TRACE(1, "could not write %s", path.c_str());
}

void WriteDrivers(int32_t session) {
    int32_t mostLaps = 0;
    for (const VehicleSlot& slot : field::Slots()) mostLaps = std::max(mostLaps, slot.scoring->laps);
    XmlLines lines;
    lines.Add("MostLapsCompleted", mostLaps);

    const DriverList list = ListDrivers(session);
    WriteBatchTemplate(session, list);
    for (int rank = 0; const VehicleSlot* slot : list.drivers) WriteDriverRecord(lines, *slot, ++rank);
    steward->results->EndSession(lines.text);
}

bool IsResultsName(const std::string& name, std::string_view code) {
    int end = 0;
    std::sscanf(name.c_str(), "%*d_%*d_%*d_%*d_%*d_%*d-%*d%n", &end);
    return end > 0 && TextEqualNoCase(name.substr(size_t(end)), std::string(code) + ".XML");
}

// Deletes the oldest results of the same kind, so that with the new file there are as many as the player
// wants.
void PruneResults(std::string_view newName, std::string_view code) {
    const size_t wanted = size_t(int32_t(playerFile->numberRaceResults));
    std::vector<std::string> names;
    for (const platform::FolderEntry& entry : platform::ListFolder(GetResultsFolder()))
        if (!entry.folder && EndsWithNoCase(entry.name, ".xml")) names.push_back(entry.name);
    if (names.size() <= wanted) return;
    std::erase_if(names, [&](const std::string& name) {
        return TextEqualNoCase(name, newName) || !IsResultsName(name, code);
    });
    std::ranges::sort(names, LessNoCase());
    for (size_t i = 0; i < names.size() && names.size() - i >= wanted; ++i)
        DeleteFileForced(GetResultsFolder() + names[i]);
}

}  // namespace

void Steward::WriteResultsFile() {
    if (game->GameMode() == replayMode) return;
    XmlLines lines;
    lines.text =
        "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
        "<!DOCTYPE kV [\n"
        "<!ENTITY kVEnt \"Kelvane Entity\">\n"
        "]>\n"
        "<KelvaneXML version=\"1.0\">\n"
        "<RaceResults>\n";
    WriteEvent(lines, eventStartTime);
    WriteConnection(lines);
    WriteSettings(lines);
    results->Open(lines.text);
}

void Steward::WriteRaceSettings() {
    constexpr float unlimited = 200000;  // minutes
    if (!results->IsOpen() && !playerFile->multiSessionResults) WriteResultsFile();
    const float minutes =
        std::round((game->IsRaceSession() ? times.raceTimeLimit : times.phaseEnd - times.phaseStart) / 60);
    XmlLines lines;
    WriteTime(lines, std::time(nullptr));
    lines.Add("Laps", lapLimit);
    lines.Add("Minutes", std::abs(minutes) <= unlimited ? int32_t(minutes) : 0);
    results->BeginSession(game->GetSession(), lines.text);
}

void Steward::WriteSessionResults() {
    Expect(HoldsSteps());
    constexpr double shortestSession = 5;  // s: a session that was merely skipped has no results
    const std::optional<int32_t> session = results->EndStream();
    if (!session) return;
    pluginManager->NotifySessionEnd();
    if (game->GetSimTime() > shortestSession)
        WriteDrivers(*session);
    else
        results->DropSession();
    if (!playerFile->multiSessionResults) FinishResultsFile();
}

void Steward::FinishResultsFile() {
    Expect(HoldsSteps());
    WriteSessionResults();  // of a session that still runs
    const std::optional<std::string> text = results->Close();
    if (!text) return;
    const char* code = playerFile->multiSessionResults ? "" : GetSessionCode(results->GetLastSession());
    const std::string date = FormatLocalTime("%d_%02d_%02d_%02d_%02d_%02d", std::time(nullptr));
    const std::string name = date + FormatText("-%02d%s.xml", RunTimeRandom() % 100, code);
    const std::string path = GetResultsFolder() + name;
    MakeDirectoryTree(GetResultsFolder());
    if (!WriteBinaryFile(path, *text)) {
        TRACE(1, "could not write results.xml as \"%s\"", path.c_str());
        return;
    }
    lastResultsFile = path;
    pluginManager->WriteCustomOptions();
    PruneResults(name, code);
}
