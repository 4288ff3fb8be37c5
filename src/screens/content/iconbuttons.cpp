#include "screens/content/iconbuttons.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/menustate.h"
#include "screens/settings/settingspinbox.h"
#include "screens/weather/weathersettings.h"
#include "ui/optionsscreens.h"

void Options_SmallDisplay::DrawFrame() {
    if (const auto place = GetOffsetRect(state == unclicked ? 0 : 2); place && icon && visible)
        DrawSprite(icon, place->left, place->top, place->Width(), place->Height());
    Options_ClickButton::DrawFrame();
}

void Options_Options_SmallDisplay::OnPageEnter() {
    constexpr int firstFrame = 5;
    const GameModeSettings& settings = GetChosenModeSettings();
    const OptionsFrame* frame = GetStateFrame(firstFrame + 4 * (settings.numRaceSessions > 0) +
                                              2 * (settings.numQualSessions > 0) + playerFile->runPractice1);
    icon = frame ? frame->surface : nullptr;
}

// All displays of a kind share one surface, which is loaded anew only for another file.
void Options_KVN_SmallDisplay::ShowIcon(std::string_view ofFile, std::string_view surfaceName,
                                        std::string_view defaultLabel) {
    const std::string file = std::string(StripExtension(ofFile)) + "SMicon.dds";
    icon = screens->FindSurface(surfaceName);
    label.clear();
    if (icon && TextEqualNoCase(icon->file, file)) return;
    screens->UnloadSurface(surfaceName);
    {
        const FolderArchives archives(StripToFolder(file));
        icon = screens->LoadSurface(file, {.loadNow = true, .lookupName = surfaceName});
    }
    if (icon) return;
    icon = screens->LoadSurface("DEFAULT_KVN_ICON.TGA", {.lookupName = surfaceName});
    label = defaultLabel;
}

void Options_KVN_SmallDisplay::DrawFrame() {
    Options_SmallDisplay::DrawFrame();
    const std::optional<MenuRect> place = GetOffsetRect(state == unclicked ? 0 : 2);
    if (label.empty() || !place || !visible) return;
    const MenuPen pen = GetPen().Coloured(opaqueWhite);
    const float scale = std::min(float(place->Width()) / float(std::max(pen.Measure(label).width, 1)), 1.0f);
    const int x = place->left + (place->Width() - pen.Scaled(scale, scale).Measure(label).width) / 2;
    pen.Scaled(scale, scale).Draw(label, x, place->top + place->Height() * 3 / 4);
}

void Options_KVN_SmallDisplay::OnPageEnter() {
    caption2 = modManager.GetName(modManager.current);
    ShowIcon(MakePath(Folder::mods, playerFile->gameDescription.current), "smallkvnicon", caption2);
}

void Options_VEH_SmallDisplay::OnPageEnter() {
    const int count = ListOfferedVehicles();
    bool offered = false;
    for (int i = 0; i < count && !offered; ++i)
        offered = TextEqualNoCase(filteredVehicles.GetEntry(i)->file, playerFile->vehicleFile.current);
    if (!offered && count > 0) ChangePlayerVehicle(*filteredVehicles.GetEntry(count / 2));

    const VehicleEntry* vehicle = FindVehicleEntry(playerFile->vehicleFile.current);
    caption2 = vehicle ? vehicle->description : "";
    ShowIcon(playerFile->vehicleFile.current, "smallvehicon", caption2);
}

void Options_SCN_SmallDisplay::OnPageEnter() {
    const std::vector<const TrackEntry*> tracks = ListOfferedTracks();
    const auto isChosen = [](const TrackEntry* track) {
        return TextEqualNoCase(track->name, playerFile->sceneDescription.current);
    };
    if (std::ranges::any_of(tracks, isChosen)) {
        SelectTrackByName(playerFile->sceneDescription.current);
    } else if (!tracks.empty()) {
        SelectTrackByName(tracks[tracks.size() / 2]->name);
        SetCurrentTrackFiles(*playerFile);
    }

    const TrackEntry* track = GetCurrentTrackEntry();
    caption2 = track ? GetTrackLabel(*track) : "";
    ShowIcon(playerFile->sceneFile.current, "smallscnicon", track ? track->venue : "");
    if (!track) return;
    // The player may have saved weather nodes for the track, which the chosen weather then fills or replaces.
    (void)weatherSchedule.Read(playerFile->GetProfileFolder() + "Settings\\" + track->name + '\\' +
                               track->name + ".wet");
    LoadWeatherPlan();
}
