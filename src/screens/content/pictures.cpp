#include "screens/content/pictures.h"

#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/browsers/teamselect.h"
#include "screens/frontend.h"
#include "screens/menustate.h"

namespace {

std::string FindAnywhere(const std::string& fileName) {
    DirectoryScan scan;
    scan.Scan(fileName, FolderRegistry::Get().GetUserDataRoot(), {.recursive = true});
    return scan.Count() > 0 ? scan.GetPath(0) : "";
}

// The folder that holds the file or folder of the path, without a back-slash at its end.
std::string_view GetParentFolder(std::string_view path) {
    const std::string_view folder = StripToFolder(path);
    return folder.substr(0, folder.size() - !folder.empty());
}

}  // namespace

// --- pictures beside a file -----------------------------------------------------------------------

void Options_PictureRelativeImageFile::Draw() {
    if (std::string subject = GetBaseName(); !TextEqualNoCase(subject, baseName)) {
        baseName = std::move(subject);
        if (ownFrame.surface) screens->ReleaseSurfaceTexture(ownFrame.surface->name);
        const FolderArchives archives(StripToFolder(baseName));
        const std::string file = std::string(StripExtension(baseName)) + caption1;
        OptionsSurface* picture = baseName.empty() ? nullptr : screens->LoadSurface(file);
        if (picture) picture->GetTexture();  // loads it now, while its archive is open
        ownFrame.SetSurface(picture);
    }
    Options_Picture::Draw();
}

std::string Options_PictureTeamThemedDisplay::GetBaseName() const {
    if (playerFile->GetGameMode() != championshipMode) return menuState.PreviewVehicleFile;
    const CareerSeason* season = career.GetCurrentSeason();
    const CareerVehicle* vehicle = season ? career.FindVehicleByID(season->PlayerVehicleID) : nullptr;
    return vehicle ? vehicle->File : "";
}

std::string Options_PictureTeamParentDirectoryDependent::GetBaseName() const {
    const std::string folder(GetParentFolder(GetParentFolder(playerFile->vehicleFile.current)));
    // The base name's extension is cut off later, and a dot in the folder's name must not pass for one.
    return folder.empty() ? "" : folder + '\\' + std::string(GetPathFileName(folder)) + ".VEH";
}

std::string Options_PictureTrackDependent::GetBaseName() const {
    const TrackEntry* track = GetCurrentTrackEntry();
    // The base name's extension is cut off later, and a dot in the path must not pass for one.
    return track ? track->path + ".SCN" : "";
}

// --- pictures of the profile's choices ------------------------------------------------------------

void Options_ProfilePicture::UpdatePicture() {
    if (GetProfileKey() != profileKey) Initialize();
}

bool Options_ProfilePicture::Show(std::string_view file, std::string_view fallback) {
    OptionsSurface* picture = screens->LoadSurface(file, {.ofContent = true});
    if (!picture) picture = screens->LoadSurface(fallback);
    if (picture) ownFrame.SetSurface(picture);
    return picture != nullptr;
}

std::string Options_TeamThemeBGDisplay::GetProfileKey() const {
    return playerFile->gameDescription.current + '\n' + playerFile->vehicleFile.current + '\n' +
           playerFile->originalDriver.current;
}

const Options_TeamData* Options_TeamThemeBGDisplay::SelectPlayersTeam() {
    auto* teams = GetUniqueWidget<Options_TeamSelectScrollBox>(APP_Unique_ScrollBox_TeamSelect);
    if (!teams) return nullptr;
    const FilteredVehicleList vehiclesOfPage = filteredVehicles;  // put back below for the page's pickers
    teams->Initialize();
    filteredVehicles = vehiclesOfPage;
    return teams->GetCurrentItem<Options_TeamData>();
}

void Options_TeamThemeBGDisplay::Initialize() {
    profileKey = GetProfileKey();
    if (const Options_TeamData* team = SelectPlayersTeam())
        Show(std::string(StripToFolder(team->vehicleFile)) + team->manufacturer + caption2,
             "dfoptionsbk.jpg");
}

void Options_TeamThemeBGDisplay::UpdatePicture() {
    Options_ProfilePicture::UpdatePicture();
    SetVisible(ownFrame.surface != nullptr);
}

void Options_TeamThemeMainPageBGDisplay::Initialize() {
    profileKey = GetProfileKey();
    SelectPlayersTeam();
    const VehicleEntry* vehicle = FindVehicleEntry(playerFile->vehicleFile.current);
    Show(vehicle ? std::string(StripToFolder(vehicle->physicsFile)) + vehicle->manufacturer + "MainBK.jpg"
                 : "",
         "DFMainBk.jpg");
}

std::string Options_GameIconDisplay::GetProfileKey() const { return playerFile->gameDescription; }

void Options_GameIconDisplay::Initialize() {
    profileKey = GetProfileKey();
    Show(MakeModFileName(profileKey, ending), defaultIcon);
}

std::string Options_TeamIconDisplay::GetProfileKey() const { return playerFile->team; }

void Options_TeamIconDisplay::Initialize() {
    profileKey = GetProfileKey();
    Show(profileKey.empty() ? "" : FindAnywhere(profileKey + "Icon.tga"), defaultIcon);
}

std::string Options_FlagIconDisplay::GetProfileKey() const { return playerFile->nationality; }

void Options_FlagIconDisplay::Initialize() {
    profileKey = GetProfileKey();
    if (!Show(profileKey.empty() ? "" : FindAnywhere(profileKey + ".jpg"), defaultIcon))
        ownFrame.SetSurface(nullptr);
}

// --- movies ---------------------------------------------------------------------------------------

void Options_TeamThemeBinkDisplay::Initialize() {
    modFile = playerFile->gameDescription;
    caption1 = MakeModFileName(modFile, ending);
    Options_BinkAnimation::Initialize();
}

void Options_TeamThemeBinkDisplay::Update() {
    if (modFile != playerFile->gameDescription.current) Initialize();
}
