#include "screens/content/descriptions.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "screens/content/vehiclefigures.h"

// --- the vehicle ----------------------------------------------------------------------------------

// The text is made anew, since upgrades, distance and units may have changed on other pages.
void Options_VehicleDescription::OnPageEnter() { ForgetSource(); }

std::string Options_VehicleDescription::GetSourceKey() {
    const VehicleEntry* vehicle = GetCurrentVehicleEntry();
    return vehicle ? vehicle->description + vehicle->file : "";
}

std::string Options_VehicleDescription::ExpandTag(std::string_view tag) {
    const VehicleEntry* vehicle = GetCurrentVehicleEntry();
    if (!vehicle) return {};
    const VehicleArchives archives(vehicle->GetFolder());
    const std::string value = ReadVehicleKey(*vehicle, tag);
    return value.empty() ? DescribeVehicleFigure(*vehicle, tag) : value;
}

// --- the track ------------------------------------------------------------------------------------

// The key also has the track's own name, since not every track has a name for its race.
std::string Options_TrackScrollDescription::GetSourceKey() {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track ? ExpandTag("GrandPrixName") + track->name : "";
}

std::string Options_TrackScrollDescription::ExpandTag(std::string_view tag) {
    return GetTrackProperty(tag).value_or("");
}

bool Options_TrackScrollDescription::IsTag(std::string_view tag) { return GetTrackProperty(tag).has_value(); }

// --- skin and helmet ------------------------------------------------------------------------------

std::string Options_SkinDescription::GetSourceKey() {
    return playerFile->vehicleFile.current + playerFile->playerLivery.current;
}

std::string Options_SkinDescription::FillText() {
    const VehicleEntry* vehicle = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    if (!vehicle) return {};
    const std::string& livery = playerFile->playerLivery.current;
    const std::string_view usual = GetPathFileName(vehicle->defaultLivery);
    for (const VehicleSkin& skin : vehicle->skins) {
        // A player who has chosen no skin has the vehicle's default one, which may lie in a folder of skins.
        const bool worn = livery.empty() ? TextEqualNoCase(GetPathFileName(skin.texture), usual)
                                         : TextEqualNoCase(skin.texture, livery);
        if (!worn) continue;
        std::string text = TranslateText("Painted by: ") + skin.painter + '\n';
        for (const std::string& line : skin.extraLines) text += line + '\n';
        return text;
    }
    return {};
}

std::string Options_HelmetDescription::GetSourceKey() { return playerFile->helmet; }

// The profile may name the helmet with or without its picture's extension.
std::string Options_HelmetDescription::FillText() {
    const std::string& helmet = playerFile->helmet.current;
    SmartFile file;
    if (helmet.empty() || (!file.OpenRead(MakePath(Folder::helmets, helmet + ".txt")) &&
                           !file.OpenRead(helmetManager.FindHelmetFile(helmet) + ".txt")))
        return {};
    std::string text;
    for (std::string line; file.Gets(line);) text += line + '\n';
    return text;
}

// --- the mod --------------------------------------------------------------------------------------

void Options_KVNDescription::Initialize() {
    FillLines("OK! name\tversion\n");
    SetSelectable(false);
}

std::string Options_KVNDescription::ExpandTag(std::string_view tag) {
    const std::string file = MakePath(Folder::mods, playerFile->gameDescription.current);
    const FolderArchives archives(StripToFolder(file));
    KeyValueTree definition;
    if (!definition.ReadFile(file)) TRACE(1, "Could not open %s", file.c_str());
    return std::string(definition.root.GetValue(tag).value_or(""));
}
