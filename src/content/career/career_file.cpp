// The career file: its own keys, its vehicles and best times, and what happens to a damaged file. The
// sections of seasons are in careerseason_file.cpp.
#include "content/career/career.h"
#include "content/career/careerlines.h"
#include "foundation/engineerror.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/tracelog.h"
#include "game/osman.h"
#include "platform/system.h"

namespace {

void ListCareerKeys(auto& career, auto& line) {
    line("Experience", career.Experience);
    line("Money", career.Money);
    line("CurSeasIndex", career.CurSeasIndex);
    line("SinglePlayerVehicle", career.SinglePlayerVehicle);
    line("SinglePlayerFilter", career.SinglePlayerFilter);
    line("MultiPlayerFilter", career.MultiPlayerFilter);
    line("AIAggression", career.AIAggression, Digits::four);
    line("SinglePlayerAIStrength", career.SinglePlayerAIStrength);
    line("MultiPlayerAIStrength", career.MultiPlayerAIStrength);
    line("AbortedSeasons", career.AbortedSeasons);
    line("TotalLaps", career.TotalLaps);
    line("TotalRaces", career.TotalRaces);
    line("TotalRacesWithAI", career.TotalRacesWithAI);
    line("TotalPointsScored", career.TotalPointsScored, Digits::points);
    line("TotalChampionships", career.TotalChampionships);
    line("TotalWins", career.TotalWins);
    line("TotalPoles", career.TotalPoles);
    line("TotalLapRecords", career.TotalLapRecords);
    line("AvgStartPosition", career.AvgStartPosition, Digits::six);
    line("AvgFinishPosition", career.AvgFinishPosition, Digits::six);
    line("AvgRaceDistance", career.AvgRaceDistance, Digits::six);
    line("AvgOpponentStrength", career.AvgOpponentStrength, Digits::six);
}

void ListVehicleKeys(auto& vehicle, auto& line) {
    line("ID", vehicle.ID);
    line("File", vehicle.File);
    line("Skin", vehicle.Skin);
    line("MetersDriven", vehicle.MetersDriven);
    line("MoneySpent", vehicle.MoneySpent);
    line("FreeVehicle", vehicle.FreeVehicle);
    line("Seat", vehicle.Seat);
    line("RearviewSize", vehicle.RearviewSize);
    line("Mirror", vehicle.Mirror);
    line("MirrorPhysical", vehicle.MirrorPhysical);
    line("MirrorLeft", vehicle.MirrorLeft);
    line("MirrorCenter", vehicle.MirrorCenter);
    line("MirrorRight", vehicle.MirrorRight);
    line("FFBSteeringTorqueMult", vehicle.FFBSteeringTorqueMult, Digits::three);
}

// Reads the value of a line such as: ClassRecord="name",laps,best,qualifying,race
std::optional<TrackClassRecord> ParseClassRecord(const std::string& text) {
    const size_t open = text.find('"'), close = text.find('"', open + 1);
    if (close == std::string::npos) return std::nullopt;
    TrackClassRecord record{text.substr(open + 1, close - open - 1)};
    const int read = std::sscanf(text.c_str() + close + 1, ",%d,%f,%f,%f", &record.laps, &record.bestLap,
                                 &record.bestQualifyingLap, &record.bestRaceLap);
    const bool finite = std::isfinite(record.bestLap + record.bestQualifyingLap + record.bestRaceLap);
    return read == 4 && finite ? std::optional(record) : std::nullopt;
}

template <class Section>
void ReadSection(CareerReader& reader, std::vector<std::unique_ptr<Section>>& list) {
    if (auto section = std::make_unique<Section>(); section->Read(reader)) list.push_back(std::move(section));
}

}  // namespace

// --- sections -------------------------------------------------------------------------------------

void CareerVehicle::Write(SmartFile& file) const {
    CareerWriter writer(file);
    file.Puts("[VEHICLE]\n");
    ListVehicleKeys(*this, writer);
    file.Puts("UpgradeList:\n");
    upgrades.Write(file);
    file.Puts("\n");
}

bool CareerVehicle::Read(CareerReader& reader) {
    bool hasKeys = false;
    while (reader.NextLine()) {
        if (reader.IsHeader("UPGRADELIST:")) {
            while (reader.NextLine())
                if (reader.HasKey(reader.file.Key()) &&
                    !upgrades.ReadLine(std::string(reader.file.RawText())))
                    reader.ReportDamage("The line is no upgrade");
            break;
        }
        ListVehicleKeys(*this, reader);
        hasKeys |= reader.WasTaken();
    }
    return hasKeys;
}

void TrackStats::Write(SmartFile& file) const {
    file.Printf("[PLAYERTRACKSTAT]\nTrackName=%s\nTrackFile=%s\n", trackName.c_str(), trackFile.c_str());
    for (const TrackClassRecord& record : classes)
        file.Printf("ClassRecord=%s,%d,%.4f,%.4f,%.4f\n", CareerWriter::Quote(record.className).c_str(),
                    record.laps, record.bestLap, record.bestQualifyingLap, record.bestRaceLap);
}

bool TrackStats::ReadLine(CareerReader& reader) {
    const auto read = [&](std::string_view key, std::string& text) {
        if (!reader.HasKey(key)) return;
        const std::string_view line = reader.file.RawText();
        const std::string_view value = TrimBlanks(line.substr(line.find('=') + 1));
        if (value.starts_with('"'))
            reader.file.Quoted(key, text);
        else
            text = UpperCase(value);
    };
    read("TrackName", trackName);
    read("TrackFile", trackFile);
    if (reader.HasKey("ClassRecord")) {
        if (const auto record = ParseClassRecord(reader.file.Text()))
            classes.push_back(*record);
        else
            reader.ReportDamage("A class record needs a name and four numbers");
    }
    // Older files have one record for all classes.
    int32_t laps = -1;
    float bestLap = -1;
    reader("TotalNumLaps", laps);
    reader("BestLapTime", bestLap, Digits::four);
    if (laps >= 0) FindOrAddClass(TrackClassRecord::allClasses).laps = laps;
    if (bestLap > 0) FindOrAddClass(TrackClassRecord::allClasses).bestLap = bestLap;
    return reader.WasTaken();
}

// --- the whole file -------------------------------------------------------------------------------

void Career::WriteFile(SmartFile& out) const {
    CareerWriter writer(out);
    out.Puts("[CAREER]\n");
    ListCareerKeys(*this, writer);
    for (const auto& vehicle : vehicles) vehicle->Write(out);
    for (const auto& vehicle : unavailableVehicles) vehicle->Write(out);
    for (const auto& season : seasons) season->Write(out);
    for (const TrackStats& track : trackStats) track.Write(out);
    out.Puts("\n");
}

void Career::ReadFile(CareerReader& reader) {
    std::vector<TrackStats> tracks;
    bool begun = false;
    while (reader.NextLine()) {
        if (reader.IsHeader("[CAREER]"))
            begun = true;
        else if (reader.IsHeader("[CAREERSEASON]"))
            ReadSection(reader, seasons);
        else if (reader.IsHeader("[VEHICLE]"))
            ReadSection(reader, vehicles);
        else if (reader.IsHeader("[PLAYERTRACKSTAT]"))
            tracks.emplace_back();
        else if (tracks.empty() || !tracks.back().ReadLine(reader))
            ListCareerKeys(*this, reader);
    }
    if (!begun) reader.ReportDamage("This is no career file");
    if (reader.file.NextLine()) reader.ReportDamage("A blank line has ended the file before this one");
    for (TrackStats& track : tracks)
        if (!track.trackFile.empty() && !FindTrackStats(track.trackFile))
            trackStats.push_back(std::move(track));
}

bool Career::Load(std::string_view fileName) {
    file = fileName;
    bool read = false;
    if (platform::FileExists(file)) {
        CareerReader reader;
        fileIsProtected = !reader.file.Open(file);
        if (!fileIsProtected) {
            ReadFile(reader);
            read = !reader.IsDamaged();
        }
        if (!read) KeepDamagedFile();
    }
    SplitVehicles();
    if (!read && !Save(file)) TRACE(1, "Career %s cannot be written", file.c_str());
    GrantAllVehicles();
    return read;
}

bool Career::Save(std::string_view fileName) {
    file = std::string(fileName);
    if (fileIsProtected) {
        SetEngineError(1, "%s cannot be read, and is not replaced", platform::DiskPath(file).c_str());
        return false;
    }
    if (!platform::FileExists(file)) GiveStartingVehicle();
    return WriteSafely(file, [this](SmartFile& out) { WriteFile(out); });
}

void Career::KeepDamagedFile() {
    std::string kept = file + ".damaged";
    for (int number = 2; platform::FileExists(kept); ++number)
        kept = file + ".damaged" + std::to_string(number);
    fileIsProtected = fileIsProtected || !platform::RenameFile(file, kept);
    if (fileIsProtected) {
        TRACE(1, "Career %s is damaged, and nothing is kept", file.c_str());
        return ShowMessage(
            TranslateText("Your career file cannot be read. Nothing that you earn is kept until "
                          "you repair or delete it:") +
                " " + platform::DiskPath(file),
            "Career");
    }
    TRACE(1, "Career %s is damaged and kept as %s", file.c_str(), kept.c_str());
    ShowMessage(TranslateText("Your career file is damaged. The career goes on with what could be read; the "
                              "damaged file is kept as") +
                    " " + kept,
                "Career");
}
