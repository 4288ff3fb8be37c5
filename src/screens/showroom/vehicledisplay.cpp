#include "screens/showroom/vehicledisplay.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/devices/keyboard.h"
#include "input/devices/mouse.h"
#include "input/scancodes.h"
#include "platform/system.h"
#include "scene/scene.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/showroom/vehicleparts.h"
#include "ui/optionsscreens.h"
#include "world/vehiclegraphics/vehiclegenfile.h"
#include "world/vehiclegraphics/vehicleskins.h"

namespace {

// The reload comes a little later, so that several changes make one reload.
void ScheduleReload() { menuState.ShowroomReloadDelay = 0.01f; }
bool IsReloadPending() { return menuState.ShowroomReloadDelay >= 0; }

// Opens the archive, and returns the scene file in it; "" when there is none.
std::string OpenShowroomArchive(std::string_view name) {
    const std::string path = MakePath(Folder::showroom, name);
    MasArchive* archive = nullptr;
    if (!platform::FileExists(path) || MasOpenArchive(archive, path, true) != 0) return {};
    for (int i = 0; !MasGetArchiveEntry(*archive, i).empty(); ++i)
        if (const std::string_view file = MasGetArchiveEntry(*archive, i); EndsWithNoCase(file, ".scn"))
            return std::string(file);
    MasReleaseArchive(archive, true);
    return {};
}

// Opens the profile's showroom, or else the first one, which then becomes the profile's.
std::string OpenShowroom() {
    if (std::string file = OpenShowroomArchive(playerFile->showroom.current); !file.empty()) return file;
    if (!EndsWithNoCase(playerFile->showroom.current, ".scn"))  // as in a new profile, which has chosen none
        TRACE(
            1,
            "couldn't find plrfile showroom.  spinner updating DRIVER_showroom to one that actually exists");
    DirectoryScan archives;
    archives.Scan("*.mas", MakePath(Folder::showroom), {.relativeNames = true, .archives = false});
    archives.Sort();
    for (const std::string& name : archives)
        if (std::string file = OpenShowroomArchive(name); !file.empty()) {
            playerFile->showroom.Set(name);
            return file;
        }
    TRACE(1, "couldn't find ANY installed showroom.  aborting load");
    return {};
}

void LoadSkins(const Instance* vehicle) {
    SkinNames skins;
    skins.fill(playerFile->playerLivery.current);
    if (std::string helmet = helmetManager.FindHelmetFile(playerFile->helmet.current); !helmet.empty())
        skins[SkinKind::helmet] = std::move(helmet);
    LoadShowroomSkins(FindVehicleIndex(menuState.ShownVehicleFile), skins, vehicle);
}

}  // namespace

Options_VehicleDisplay::Options_VehicleDisplay() { menuState.ShowroomLiveryOnly = true; }

void Options_VehicleDisplay::Initialize() {
    menuState.ShownVehicleFile.clear();
    menuState.ShowroomLiveryOnly = false;
    Options_3DSpinner::Initialize();
}

// --- each frame -----------------------------------------------------------------------------------

void Options_VehicleDisplay::UpdateScene() {
    HandleEnterKey();
    const bool hidden = playerFile->displayDriverStats;
    if (hidden || !IsReloadPending()) SetDisabled(hidden), SetVisible(!hidden);
    const VehicleEntry* entry = hidden ? nullptr : FindVehicleEntry(playerFile->vehicleFile.current);
    if (!entry) return;
    NoticeChanges(*entry);
    if (!vehicle) return;
    CentreSteering(*vehicle);
    if (!IsReloadPending()) ShowOwnershipSigns(*entry);
}

void Options_VehicleDisplay::HandleEnterKey() {
    if (!IsKeyTriggeredInFrame(ScanCode::enter) || !screens->AreKeysForShownPage()) return;
    if (TextEqualNoCase(caption1, "MIN")) {
        GoToPage("SHOWROOM_FULLSCREEN");
    } else if (TextEqualNoCase(caption1, "MAX")) {
        screens->GoBack();
        ShowMouseCursor();
    }
}

void Options_VehicleDisplay::NoticeChanges(const VehicleEntry& entry) {
    const std::string &livery = playerFile->playerLivery.current, &helmet = playerFile->helmet.current;
    if (!TextEqualNoCase(entry.file, menuState.ShownVehicleFile)) {
        menuState.ShownVehicleFile = entry.file;
        menuState.ShownLivery = livery;
        menuState.ShowroomLiveryOnly = false;
        ScheduleReload();
        if (career.Experience < entry.unlockExperience)
            ShowGameMessage(FormatText("%s %d", TranslateText("Additional experience points needed:").c_str(),
                                       AddSaturating(entry.unlockExperience, -int64_t(career.Experience))),
                            false);
    }
    if (menuState.ShowroomLiveryOnly && !TextEqualNoCase(livery, menuState.ShownLivery)) {
        menuState.ShownLivery = livery;
        ScheduleReload();
    }
    if (std::exchange(menuState.ShowroomRefreshRequest, false)) DressVehicle();
    if (helmet != menuState.ShownHelmet) {
        menuState.ShownHelmet = helmet;
        ScheduleReload();
    }
}

void Options_VehicleDisplay::ShowOwnershipSigns(const VehicleEntry& entry) {
    const bool owned = career.FindVehicle(entry.file), unlocked = career.Experience >= entry.unlockExperience;
    const std::pair<std::string_view, bool> signs[] = {
        {"LOCKED", !owned && !unlocked}, {"PURCHASED", owned}, {"NOT_PURCHASED", !owned && unlocked}};
    for (const auto& [name, shown] : signs)
        if (Instance* sign = scene->FindInstance(name)) sign->SetVisibility(shown, shown, true);
}

// --- loading --------------------------------------------------------------------------------------

void Options_VehicleDisplay::LoadScene() {
    if (menuState.ShownVehicleFile.empty()) return;
    if (std::exchange(menuState.ShowroomLiveryOnly, true)) {
        ApplyLiveries();
        return;
    }
    ReleaseScene();
    BuildScene();
    ClosePackageArchives();
    DressVehicle();
}

// Builds the scene from one temporary file, which holds the room and the vehicle.
void Options_VehicleDisplay::BuildScene() {
    const std::string room = OpenShowroom(), composed = MakePath(Folder::userData, "tmpvehicle.scn");
    const VehicleEntry* entry = FindVehicleEntry(menuState.ShownVehicleFile);
    if (room.empty() || !entry) return;
    const VehicleArchives archives(entry->GetFolder());
    if (!ReadVehicleGenFile(*entry, composed, 0, nullptr, room)) return;
    sceneName = composed;
    {
        const MissingFiles missing;  // counts no liveries, since another one takes the place of a missing one
        Options_3DSpinner::LoadScene();
        ReportMissingFiles(*entry, entry->spinnerGraphicsFile, missing);
    }
    MasSetBaseFolder({});
    DeleteFileForced(composed);
    if (!scene) return;
    TakeCareerUpgrades(entry->file);
    SetUpVehicle();
    scene->PrepareResources(true, true);
}

void Options_VehicleDisplay::SetUpVehicle() {
    vehicle = scene->FindInstance("SLOT000");
    if (!vehicle) return;
    if (ReflectionMapper* mapper = scene->GetReflectionMapper(0)) {
        mapper->AddReflector(vehicle, true);
        mapper->SetTrackingInstance(vehicle);
    }
    LoadSkins(vehicle);
    PrepareWheels(*vehicle);
}

// Opens the vehicle's archives again, since liveries may lie there: they were closed when the scene had been
// built.
void Options_VehicleDisplay::ApplyLiveries() {
    const VehicleEntry* entry = FindVehicleEntry(menuState.ShownVehicleFile);
    if (!entry || !vehicle) return;
    const VehicleArchives archives(entry->GetFolder());
    LoadSkins(vehicle);
}

void Options_VehicleDisplay::TakeCareerUpgrades(std::string_view vehicleFile) {
    const CareerVehicle* owned = career.FindVehicle(vehicleFile);
    menuState.currentUpgrades = owned ? owned->upgrades : UpgradeList();
}

void Options_VehicleDisplay::DressVehicle() {
    const VehicleEntry* entry = FindVehicleEntry(menuState.ShownVehicleFile);
    if (!entry || !vehicle) return;
    if (entry->upgrades) ShowInstalledParts(*vehicle, *entry->upgrades, menuState.currentUpgrades);
    HideCockpit(*vehicle);
    StandOnFloor(*vehicle);
}

// --- on the main page -----------------------------------------------------------------------------

void Options_MainPageVehicleDisplay::OnPageEnter() {
    Options_VehicleDisplay::OnPageEnter();
    entryPending = true;
    CheckOnEntry();
}

void Options_MainPageVehicleDisplay::Update() {
    CheckOnEntry();
    Options_VehicleDisplay::Update();
}

void Options_MainPageVehicleDisplay::CheckOnEntry() {
    if (!entryPending || game->GetState() != GameState::Setup) return;
    entryPending = false;
    if (vehicle) {
        TakeCareerUpgrades(playerFile->vehicleFile.current);
        DressVehicle();
    }
    dynMan->keepCurrentField = false;
}
