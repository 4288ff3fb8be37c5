#include "content/catalogue/vehicleentry.h"

#include <set>

#include "ai/driver/talent.h"
#include "content/catalogue/filterexpression.h"
#include "content/contentfile.h"
#include "foundation/configline.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/unknownkey.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/cockpit/cockpitkeys.h"
#include "world/vidman.h"

std::string_view VehicleEntry::GetFolder() const { return StripToFolder(file); }

namespace {

// --- the vehicle file's lines ---------------------------------------------------------------------

// The file names that the vehicle file gives. The files are looked for when all its lines have been read.
struct NamedFiles {
    std::string physics, headPhysics, sounds, graphics, spinner, upgrades, cockpit, cameras, aiUpgradeClass;
};

template <class Record>
struct TextKey {
    const char* name;
    std::string Record::*value;
    int longest;  // characters
};

constexpr int anyLength = 767;

constexpr TextKey<NamedFiles> fileKeys[] = {
    {"HDVehicle", &NamedFiles::physics, anyLength},
    {"HeadPhysics", &NamedFiles::headPhysics, anyLength},
    {"Sounds", &NamedFiles::sounds, anyLength},
    {"Graphics", &NamedFiles::graphics, anyLength},
    {"Spinner", &NamedFiles::spinner, anyLength},
    {"Upgrades", &NamedFiles::upgrades, anyLength},
    {"Cockpit", &NamedFiles::cockpit, anyLength},
    {"Cameras", &NamedFiles::cameras, anyLength},
    {"AIUpgradeClass", &NamedFiles::aiUpgradeClass, anyLength},
};

constexpr TextKey<VehicleEntry> textKeys[] = {
    {"GenString", &VehicleEntry::genString, 15},
    {"Number", &VehicleEntry::number, 7},
    {"Team", &VehicleEntry::team, 63},
    {"PitGroup", &VehicleEntry::pitGroup, 63},
    {"Description", &VehicleEntry::description, 63},
    {"Engine", &VehicleEntry::engine, 63},
    {"Manufacturer", &VehicleEntry::manufacturer, 63},
    {"Category", &VehicleEntry::category, 255},
    {"FullTeamName", &VehicleEntry::fullTeamName, 127},
    {"TeamFounded", &VehicleEntry::teamFounded, 15},
    {"TeamHeadquarters", &VehicleEntry::teamHeadquarters, 63},
    {"TeamStarts", &VehicleEntry::teamStarts, 15},
    {"TeamPoles", &VehicleEntry::teamPoles, 15},
    {"TeamWins", &VehicleEntry::teamWins, 15},
    {"TeamWorldChampionships", &VehicleEntry::teamWorldChampionships, 15},
    {"DefaultLivery", &VehicleEntry::defaultLivery, anyLength},
    {"PitcrewLivery", &VehicleEntry::pitCrewLivery, anyLength},
};

template <class Record, size_t count>
bool ReadTexts(const ConfigLine& line, const TextKey<Record> (&keys)[count], Record& record) {
    std::string text;
    for (const TextKey<Record>& key : keys) {
        if (!line.ReadQuoted(key.name, text)) continue;
        record.*key.value = CopyStringN(text, key.longest);
        return true;
    }
    return false;
}

std::string SortedClasses(std::string_view text) {
    std::vector<std::string_view> words = SplitClassWords(text);
    std::stable_sort(words.begin(), words.end(), LessNoCase());
    std::string classes;
    for (const std::string_view word : words) (classes += classes.empty() ? "" : " ") += word;
    return CopyStringN(classes, 255);
}

void ReadTrackLivery(VehicleEntry& entry, const std::string& text) {
    const size_t comma = text.find(',');
    if (comma == std::string::npos) {
        TRACE(1, "Format is: TrackLivery=\"<trackname>,<liveryname>\" in file \"%s\"", entry.file.c_str());
        return;
    }
    const std::string_view view = text;
    entry.trackLiveries.push_back(
        {std::string(TrimBlanks(view.substr(0, comma))), std::string(TrimBlanks(view.substr(comma + 1)))});
}

// False when the line's key is unknown.
bool ReadLine(const ConfigLine& line, VehicleEntry& entry, NamedFiles& files) {
    if (ReadTexts(line, fileKeys, files)) return true;
    if (ReadTexts(line, textKeys, entry)) {
        if (entry.pitGroup.empty()) entry.pitGroup = entry.team;
        return true;
    }
    bool known = false;
    std::string text;
    const auto isText = [&](std::string_view key) {
        const bool is = line.ReadQuoted(key, text);
        known |= is;
        return is;
    };
    if (isText("Classes")) entry.classes = SortedClasses(text);
    if (isText("TrackLivery")) ReadTrackLivery(entry, text);
    if (isText("Driver")) entry.drivers[0] = CopyStringN(text, 63);
    for (size_t i = 0; i < entry.drivers.size(); ++i)
        if (isText(FormatText("Driver%zu", i + 1))) entry.drivers[i] = CopyStringN(text, 63);
    for (size_t i = 0; i < entry.extraTextures.size(); ++i) {
        const std::string key = FormatText("Extra%zu", i);
        if (isText(key)) entry.extraTextures[i] = text;
        known |= line.ReadInts(key + "TexStage", entry.extraStages[i]);
    }
    known |= line.ReadInts("BaseVehiclePrice", entry.baseVehiclePrice);
    known |= line.ReadInts("UnlockExperience", entry.unlockExperience);
    int red, green, blue;
    if (line.ReadInts("Color", red, green, blue)) {
        known = true;
        entry.color =
            0xFF000000 | uint32_t(red & 255) << 16 | uint32_t(green & 255) << 8 | uint32_t(blue & 255);
    }
    return known;
}

bool ReadLines(VehicleEntry& entry, NamedFiles& files) {
    const std::unique_ptr<MasFile> file = MasOpenFile(entry.file);
    if (!file) {
        TRACE(1, "Could not open %s", entry.file.c_str());
        return false;
    }
    entry.category = "Misc";
    ConfigLine line;
    int lineNumber = 0;
    for (std::string text; MasGets(*file, text);) {
        ++lineNumber;
        if (line.Normalize(text) == ConfigLine::content && !ReadLine(line, entry, files) &&
            !IsCockpitLine(text))
            ReportUnknownKey(entry.file, lineNumber, line.Text());
    }

    if (!entry.category.empty()) entry.category += ',';
    entry.category = CopyStringN(entry.category + entry.team, 255);
    if (entry.description.empty())
        entry.description = entry.number.empty() && entry.team.empty()
                                ? CopyStringN(StripExtension(GetPathFileName(entry.file)), 63)
                                : FormatText("#%.4s %.50s", entry.number.c_str(), entry.team.c_str());
    for (std::string* name : {&files.physics, &files.graphics, &files.spinner})
        *name = std::string(GetPathFileName(*name));
    return true;
}

void ReportMissingTalents(const VehicleEntry& entry) {
    const KeyValueNode* talents = talentTree.root.Find(entry.classes);
    if (!talents) {
        static std::set<std::string, LessNoCase> told;
        if (told.insert(entry.classes).second)
            TRACE(1, "No RCD file for %s classes: none in %s has a block of that name", entry.classes.c_str(),
                  MakePath(Folder::talent).c_str());
        return;
    }
    for (const std::string& driver : entry.drivers)
        if (!driver.empty() && !talents->Find(driver))
            TRACE(1, "%s has no talents of his own in the RCD file for %s", driver.c_str(),
                  entry.classes.c_str());
}

// --- the files that the vehicle needs -------------------------------------------------------------

struct Reference {
    const char* key;
    const char* extension;
};

// Looks for every file that the lines of a file name, and stops at the first that is missing.
bool CheckReferences(const std::string& fileName, std::span<const Reference> references) {
    const std::unique_ptr<MasFile> file = MasOpenFile(fileName);
    if (!file) {
        TRACE(1, "Could not open %s", fileName.c_str());
        return false;
    }
    ConfigLine line;
    std::string name;
    for (std::string text; MasGets(*file, text);) {
        if (line.Normalize(text) != ConfigLine::content) continue;
        for (const Reference& reference : references) {
            if (!line.ReadQuoted(reference.key, name)) continue;
            if (!FindContentFile(StripToFolder(fileName), name, reference.extension).empty()) continue;
            TRACE(1, "File missing: %s", name.c_str());
            return false;
        }
    }
    return true;
}

constexpr Reference physicsReferences[] = {{"DamageFile", ".INI"},       {"TireBrand", ".TBC"},
                                           {"PhysicalModelFile", ".PM"}, {"GearFile", ".INI"},
                                           {"Normal", ".INI"},           {"RestrictorPlate", ".INI"}};
constexpr Reference graphicsReferences[] = {{"MASFile", ".MAS"}};

const VehicleEntry* FindSharing(VehicleEntries catalogued, std::string VehicleEntry::*file,
                                const std::string& name) {
    for (const auto& other : catalogued)
        if (TextEqualNoCase((*other).*file, name)) return other.get();
    return nullptr;
}

// --- cameras, skins, upgrades ---------------------------------------------------------------------

// Adds the cameras that are used only with three screens.
void AddSideViewCameras(VehicleEntry& entry) {
    VehicleCameras added;
    if (!added.ReadFile(FindContentFile(entry.GetFolder(), "spec_cams", ".CAM"))) return;
    std::vector<oxaCam::oxaLocalCam>& further = entry.cameras.further;
    further.insert(further.end(), added.further.begin(), added.further.end());
    entry.cameras.sideViewCount = added.further.size();
}

bool LoadVehicleCameras(VehicleEntry& entry, VehicleEntries catalogued) {
    if (const VehicleEntry* other = FindSharing(catalogued, &VehicleEntry::cameraFile, entry.cameraFile)) {
        entry.cameras = other->cameras;
        entry.cameras.further.resize(other->cameras.further.size() - other->cameras.sideViewCount);
        entry.cameras.sideViewCount = 0;
        return true;
    }
    // Cameras that the vehicle's own file leaves out are taken from a file that all vehicles share.
    VehicleCameras cameras;
    cameras.ReadFile(MakePath(Folder::vehicles, "default.cam"));
    cameras.further.clear();
    if (!cameras.ReadFile(entry.cameraFile)) return false;
    entry.cameras = std::move(cameras);
    return true;
}

// The definitions of an upgrade file, read once and shared by its vehicles.
const VehicleUpgrades& GetSharedUpgrades(const std::string& fileName) {
    static std::map<std::string, VehicleUpgrades, LessNoCase> shared;
    const auto [found, added] = shared.try_emplace(fileName);
    if (added && !fileName.empty()) found->second.Read(fileName);
    return found->second;
}

void TakeUpgrades(VehicleEntry& entry, const std::string& aiClass) {
    entry.upgrades = &GetSharedUpgrades(entry.upgradesFile);
    if (const UpgradeClass* package = entry.upgrades->FindClass(aiClass)) entry.aiUpgrades = package->aiList;
    if (entry.baseVehiclePrice == -1) entry.baseVehiclePrice = entry.upgrades->BaseVehiclePrice;
    if (entry.unlockExperience == -1) entry.unlockExperience = entry.upgrades->UnlockExperience;
}

// --- finding the files ----------------------------------------------------------------------------

bool FindPhysics(VehicleEntry& entry, const NamedFiles& files, VehicleEntries catalogued) {
    entry.physicsFile = FindContentFile(entry.GetFolder(), files.physics, ".HDV");
    if (entry.physicsFile.empty()) return false;
    if (FindSharing(catalogued, &VehicleEntry::physicsFile, entry.physicsFile) ||
        CheckReferences(entry.physicsFile, physicsReferences))
        return true;
    TRACE(1, "May have failed to find HDV references for %s", entry.file.c_str());
    return false;
}

bool FindCameras(VehicleEntry& entry, const NamedFiles& files, VehicleEntries catalogued, bool usable) {
    const std::string vehicles = MakePath(Folder::vehicles);
    MasAddSearchPath(vehicles);
    const std::string name = files.cameras.empty() ? "default.cam" : files.cameras;
    entry.cameraFile = FindContentFile(entry.GetFolder(), name, ".CAM");
    const bool found = !entry.cameraFile.empty();
    const bool loaded = usable && found && LoadVehicleCameras(entry, catalogued);
    if (vidMan && vidMan->HasSideViews()) AddSideViewCameras(entry);
    MasRemoveSearchPath(vehicles);
    // When the vehicle is not usable, a camera file that exists was not read, which needs no report.
    if (!loaded && (usable || !found))
        TRACE(1, "Couldn't find cam file or load cam file %s for vehicle %s", name.c_str(),
              entry.file.c_str());
    return loaded;
}

bool FindGraphics(VehicleEntry& entry, const NamedFiles& files, VehicleEntries catalogued) {
    entry.graphicsFile = FindContentFile(entry.GetFolder(), files.graphics, ".GEN");
    return !entry.graphicsFile.empty() &&
           (FindSharing(catalogued, &VehicleEntry::graphicsFile, entry.graphicsFile) ||
            CheckReferences(entry.graphicsFile, graphicsReferences));
}

void FindSpinnerGraphics(VehicleEntry& entry, const NamedFiles& files) {
    entry.spinnerGraphicsFile = entry.graphicsFile;
    if (files.spinner.empty() || TextEqualNoCase(files.spinner, files.graphics)) return;
    const std::string found = FindContentFile(entry.GetFolder(), files.spinner, ".GEN");
    if (found.empty())
        TRACE(1, "Could not find special spinner GEN file %s, defaulting to normal GEN file %s",
              files.spinner.c_str(), files.graphics.c_str());
    else
        entry.spinnerGraphicsFile = found;
}

}  // namespace

std::string ReadVehicleKey(const VehicleEntry& entry, std::string_view key) {
    const std::unique_ptr<MasFile> file = MasOpenFile(entry.file);
    if (!file) TRACE(1, "Could not open %s", entry.file.c_str());
    ConfigLine line;
    std::string value;
    for (std::string text; file && MasGets(*file, text);)
        if (line.Normalize(text) == ConfigLine::content && line.ReadQuoted(key, value)) break;
    return value;
}

int ReadVehicleFile(VehicleEntry& entry, std::string_view filter, VehicleEntries catalogued) {
    NamedFiles files;
    if (!ReadLines(entry, files)) return -1;
    ReportMissingTalents(entry);
    if (!ParseFilterExpression(entry.classes, filter)) return -1;

    entry.archive = MasFindArchiveFor(entry.file);
    LoadVehicleSkins(entry);

    // Every file is looked for even when one is missing, so that the log names all missing ones.
    const std::string_view folder = entry.GetFolder();
    bool usable = FindPhysics(entry, files, catalogued);
    usable = FindCameras(entry, files, catalogued, usable);
    entry.headPhysicsFile = FindContentFile(folder, files.headPhysics, ".INI");
    entry.soundFile = FindContentFile(folder, files.sounds, ".SFX");
    usable &= !entry.headPhysicsFile.empty() && !entry.soundFile.empty();
    usable &= FindGraphics(entry, files, catalogued);
    FindSpinnerGraphics(entry, files);
    entry.upgradesFile = FindContentFile(folder, files.upgrades, ".INI");
    entry.cockpitFile = FindContentFile(folder, files.cockpit, ".INI");
    const std::string compressed =
        std::string(StripExtension(entry.defaultLivery)) + ".dds";  // a compressed picture is preferred
    if (!entry.defaultLivery.empty() && FindContentFileQuietly(folder, compressed, "").empty() &&
        FindContentFile(folder, entry.defaultLivery, ".TGA").empty())
        TRACE(1, "The default livery of %s is missing", entry.file.c_str());
    TakeUpgrades(entry, files.aiUpgradeClass);
    if (usable) return 0;
    TRACE(1, "Not using vehicle %s because one or more important references could not be found",
          entry.file.c_str());
    return -1;
}
