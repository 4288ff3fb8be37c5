#include "screens/browsers/modcontent.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredtracklist.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"

void ChooseSkin(const VehicleEntry& vehicle, const VehicleSkin& skin) {
    SetSelectedSkin(skin.texture);
    if (CareerVehicle* owned = career.FindVehicle(vehicle.file)) owned->Skin = skin.texture;
    menuState.ShowroomRefreshRequest = menuState.ShowroomLiveryOnly = true;
}

std::vector<const TrackEntry*> ListOfferedTracks(std::optional<std::string_view> venue) {
    FilteredTrackList list;
    BuildFilteredTrackList(list, contentSettings.root.GetValue("Track Filter").value_or("*"), venue);
    std::vector<const TrackEntry*> tracks;
    for (const FilteredTrackList::Item& item : list.items) tracks.push_back(GetTrackEntry(item.trackIndex));
    return tracks;
}

int ListOfferedVehicles(FilteredVehicleList& list) {
    const std::string filter(contentSettings.root.GetValue("Vehicle Filter").value_or("*"));
    return list.Build(filter + "!AI_ONLY !PACECAR", 0);
}

std::string GetTrackLabel(const TrackEntry& track) {
    const std::string event = GetTrackText(track, "EventName");
    return event.empty() ? track.name : event;
}

std::string GetTrackText(const TrackEntry& track, std::string_view key) {
    return GetTrackProperty(key, track.name).value_or("");
}

std::string MakeModFileName(std::string_view modFile, std::string_view ending) {
    return MakePath(Folder::mods, StripExtension(modFile)).append(ending);
}
