#include "screens/browsers/picturelists.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/lists/carousel.h"
#include "screens/menustate.h"

namespace {

constexpr std::string_view usualItemSize = "532,98";

// Empties the list, and gives the size of its items.
MenuSize BeginList(Options_DynamicPictureList& list, std::string_view usualSize) {
    constexpr int largest = 4096;
    list.Options_ScrollBox::Initialize();
    list.ClearItems();
    if (list.caption1.empty()) list.caption1 = usualSize;
    const std::string_view size = list.caption1;
    return {std::clamp(LeadingInt(size), 0, largest),
            std::clamp(LeadingInt(size.substr(size.find(',') + 1)), 0, largest)};
}

// "Cup.kvn" gives "Cupa.tga".
std::string MakePictureName(const std::string& file) {
    constexpr size_t extension = 4;
    return file.substr(0, file.size() - std::min(file.size(), extension)) + "a.tga";
}

}  // namespace

// --- mods -----------------------------------------------------------------------------------------

void Options_KVNPictureList::Initialize() {
    const auto [width, height] = BeginList(*this, "800,200");
    for (int i = 0; const std::optional<std::string> file = modManager.GetModFile(i); ++i)
        AddPicture(MakePath(Folder::mods, MakePictureName(*file)), width, height).name =
            modManager.GetName(i);
    currentIndex = modManager.current;
    LayoutItems();
}

void Options_KVNPictureList::AfterUpdate() { currentIndex = modManager.current; }
void Options_KVNPictureList::OnSelectionChanged(int index) { ChooseMod(index); }

// --- vehicles -------------------------------------------------------------------------------------

void Options_VEHPictureList::Initialize() {
    const auto [width, height] = BeginList(*this, usualItemSize);
    FilteredVehicleList offered = filteredVehicles;
    ListOfferedVehicles(offered);
    vehicles.clear();
    for (int i = 0; const VehicleEntry* vehicle = offered.GetEntry(i); ++i)
        vehicles.push_back(vehicle->catalogueIndex);
    std::ranges::sort(vehicles);
    for (int i = 0; const int index : vehicles) {
        const VehicleEntry& vehicle = *GetVehicleEntry(index);
        if (&vehicle == GetCurrentVehicleEntry()) currentIndex = i;
        Item& item = AddPicture(MakePictureName(vehicle.file), width, height);
        item.name = item.toolTip = vehicle.description;
        ++i;
    }
    LayoutItems();
}

void Options_VEHPictureList::OnSelectionChanged(int index) {
    if (size_t(index) < vehicles.size()) ChangePlayerVehicle(*GetVehicleEntry(vehicles[size_t(index)]));
}

// --- tracks ---------------------------------------------------------------------------------------

Options_TrackPictureList::Options_TrackPictureList(Kind listKind) : kind(listKind) {
    vertical = kind == venues;
}

// The venue that another browser names, else that of the player's track.
std::string Options_TrackPictureList::GetWantedVenue() const {
    const TrackEntry* track = FindTrackEntryByFile(playerFile->sceneFile.current);
    return menuState.SelectedVenueName.GetOr(track ? track->venue : "", playerFile->sceneFile.current);
}

void Options_TrackPictureList::Initialize() {
    const MenuSize size = BeginList(*this, usualItemSize);
    drawHighlights = false;
    shownTrack = playerFile->sceneFile;
    shownVenue = GetWantedVenue();
    trackNames.clear();
    kind == venues ? ListVenues(size) : ListLayouts(size);
    LayoutItems();
    Highlight(currentIndex);
}

// The current track stands for its venue, so that leaving the page does not change the layout.
void Options_TrackPictureList::ListVenues(MenuSize size) {
    std::map<std::string, int> itemOfIcon;
    currentIndex = -1;  // a track without an icon stays the player's until he chooses another
    chosen = false;
    for (const TrackEntry* track : ListOfferedTracks()) {
        const std::optional<std::string> icon = GetTrackProperty("VenueIcon", track->name);
        if (!icon) continue;
        const auto [known, isNew] = itemOfIcon.try_emplace(*icon, GetItemCount());
        if (isNew) {
            AddPicture(MakePath(Folder::locations, *icon), size.width, size.height).name = track->venue;
            trackNames.push_back(track->name);
        }
        if (track != GetCurrentTrackEntry()) continue;
        currentIndex = known->second;
        trackNames[size_t(currentIndex)] = track->name;
    }
}

void Options_TrackPictureList::ListLayouts(MenuSize size) {
    snap = true;
    scrollStep = 1;
    const TrackEntry* const own = FindTrackEntryByFile(playerFile->sceneFile.current);
    chosen = !own || !TextEqualNoCase(own->venue, shownVenue);
    for (const TrackEntry* track : ListOfferedTracks()) {
        if (!TextEqualNoCase(track->venue, shownVenue)) continue;
        if (track == GetCurrentTrackEntry()) currentIndex = GetItemCount(), chosen = track != own;
        const FolderArchives archives(StripToFolder(track->path));
        Item& item = AddPicture(track->path + "icon.tga", size.width, size.height);
        item.name = GetTrackLabel(*track);
        item.LoadPictures(fallbackPicture);
        trackNames.push_back(track->name);
    }
}

void Options_TrackPictureList::OnSelectionChanged(int index) {
    chosen = true;
    Highlight(index);
    if (const Item* item = GetCurrentItem<Item>(); item && kind == venues)
        menuState.SelectedVenueName.Set(item->name, shownTrack);
}

void Options_TrackPictureList::Highlight(int index) {
    const CarouselShaders shaders = LoadCarouselShaders();
    for (int i = 0; Item* item = GetItem<Item>(i); ++i)
        item->BindFirstSurfaceShader(i == index ? shaders.colour : shaders.grey);
    currentIndex = index;
}

void Options_TrackPictureList::Update() {
    const bool outdated = shownTrack != playerFile->sceneFile.current ||
                          (kind == layouts && !TextEqualNoCase(shownVenue, GetWantedVenue()));
    if (outdated && !menuState.CarouselScrolling) Initialize();
    SetVisible(!menuState.CarouselScrolling && GetTrackCount() > 0);
    Options_DynamicPictureList::Update();
}

void Options_TrackPictureList::Apply() {
    // The list may still show the last venue: `Update` waits until the carousel of venues stands still.
    if (kind == layouts && !TextEqualNoCase(shownVenue, GetWantedVenue())) Initialize();
    // A venue stands for its first layout only until a list of layouts has chosen a track.
    if (!GetCurrentItem() || (kind == venues && shownTrack != playerFile->sceneFile.current)) return;
    const std::string& track = trackNames[size_t(currentIndex)];
    if (menuState.PageOutAction == PageAction::alternative) {
        menuState.PendingTrack = track;
    } else if (menuState.PageOutAction == PageAction::normal && chosen) {
        SelectTrackByName(track);
        SetCurrentTrackFiles(*playerFile);
    }
}
