#include "screens/browsers/carousels.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "content/opponentfield.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/menustate.h"

namespace {

using Item = Options_MouselessScrollBox::Item;

constexpr std::string_view installedOverlay = "DEFAULT_KVN_INSTALLED.TGA";

template <class Test>
int FindLastItem(const Options_MouselessScrollBox& box, int otherwise, Test test) {
    for (int i = box.GetItemCount() - 1; i >= 0; --i)
        if (test(*box.GetItem<Item>(i))) return i;
    return otherwise;
}

// The value that the last page has handed over, which counts only once; else the profile's.
std::string TakeOr(std::string& handedOver, const std::string& otherwise) {
    return handedOver.empty() ? otherwise : std::exchange(handedOver, {});
}

}  // namespace

// --- vehicles -------------------------------------------------------------------------------------

void Options_VEHScrollBox::Rebuild() {
    BeginRebuild();
    files.clear();
    ListOfferedVehicles();
    std::optional<VehicleArchives> archives;
    std::string_view openFolder;
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i) {
        if (ContainsNoCase(vehicle->classes, "pacecar")) continue;
        if (std::exchange(openFolder, vehicle->GetFolder()) != vehicle->GetFolder())
            archives.emplace(openFolder);
        AddPicture(std::to_string(i), std::string(vehicle->GetFolder()) + "icon.dds", vehicle->description,
                   installedOverlay);
        files.push_back(vehicle->file);
    }
    SelectCurrentVehicle();
    LayoutItems();
}

bool Options_VEHScrollBox::SelectCurrentVehicle() {
    shownVehicle = playerFile->vehicleFile;
    const std::string wanted = TakeOr(menuState.AltPickedVehicleFile, shownVehicle);
    const auto found =
        std::ranges::find_if(files, [&](const std::string& file) { return TextEqualNoCase(file, wanted); });
    CentreOn(found == files.end() ? GetUnmovedCentre() : int(found - files.begin()));
    // While somebody else drives the player's own vehicle, that is not among the items. Then leaving the page
    // gives the player the vehicle that is shown.
    unchosenIndex = found != files.end() && wanted == shownVehicle ? currentIndex : -1;
    return found != files.end();
}

// A player who moves the carousel, or clicks the vehicle in its middle, has chosen that vehicle.
void Options_VEHScrollBox::SetCurrentItem(int index) {
    Options_MouselessScrollBox::SetCurrentItem(index);
    unchosenIndex = -1;
}

int Options_VEHScrollBox::OnMouseRelease() {
    if (GetCentreAtPointer() >= 0) unchosenIndex = -1;
    return Options_MouselessScrollBox::OnMouseRelease();
}

// Follows the profile's vehicle when another widget of the page has chosen one.
void Options_VEHScrollBox::Update() {
    Options_MouselessScrollBox::Update();
    // Lists the vehicles anew when somebody who joins at the same time has taken this one.
    if (GetCurrentItem() && IsTakenByAnother(files[size_t(currentIndex)])) Rebuild();
    if (shownVehicle == playerFile->vehicleFile.current) return;
    SelectCurrentVehicle();
    unchosenIndex = currentIndex;  // the vehicle was chosen elsewhere, even if it is not among the items
    PositionItems();
}

void Options_VEHScrollBox::Apply() {
    if (menuState.PageOutAction == PageAction::cancel || !GetCurrentItem()) return;
    const VehicleEntry* vehicle = GetVehicleEntry(FindVehicleIndex(files[size_t(currentIndex)]));
    if (!vehicle) return;
    if (menuState.PageOutAction == PageAction::alternative) {
        menuState.AltPickedVehicleFile = vehicle->file;
        menuState.AltPickedTeam = menuState.PendingTeam = vehicle->team;
        return;
    }
    if (currentIndex == unchosenIndex || vehicle->file == playerFile->vehicleFile.current) return;
    filteredVehicles.SetPosition(LeadingInt(GetCurrentItem<Item>()->name));
    ChangePlayerVehicle(*vehicle);
}

// --- venues ---------------------------------------------------------------------------------------

void Options_TrackScrollBox::Rebuild() {
    BeginRebuild();
    std::set<std::string> listed;
    for (const TrackEntry* track : ListOfferedTracks()) {
        const std::optional<std::string> ownIcon = GetTrackProperty("VenueIcon", track->name);
        if (!listed.insert(ownIcon ? *ownIcon : "without one: " + track->venue).second) continue;
        const std::string icon = ownIcon.value_or("Needs a VenueIcon in GDB");
        const std::optional<std::string> venue = GetTrackProperty("VenueName", track->name);
        const FolderArchives archives(StripToFolder(track->path));
        Item& item = AddPicture(track->name, MakePath(Folder::locations, icon), venue.value_or(icon),
                                installedOverlay);
        item.title = venue.value_or("");
    }
    SelectCurrentVenue();
    LayoutItems();
}

void Options_TrackScrollBox::SelectCurrentVenue() {
    SelectTrackByName(TakeOr(menuState.PendingTrack, playerFile->sceneDescription.current));
    const std::string venue = GetVenueName();
    CentreOn(FindLastItem(*this, 0, [&](const Item& item) { return TextEqualNoCase(item.title, venue); }));
}

void Options_TrackScrollBox::SetCurrentItem(int index) {
    Options_MouselessScrollBox::SetCurrentItem(index);
    if (const Item* item = GetCurrentItem<Item>())
        menuState.SelectedVenueName.Set(item->title, playerFile->sceneFile.current);
}

// --- mods -----------------------------------------------------------------------------------------

void Options_KVNScrollBox::Rebuild() {
    if (menuState.PageInAction == PageAction::cancel) {
        menuState.PageInAction = PageAction::normal;
        return;
    }
    BeginRebuild();
    for (int i = 0; const std::optional<std::string> file = modManager.GetModFile(i); ++i) {
        const std::string path = MakePath(Folder::mods, *file);
        const FolderArchives archives(StripToFolder(path));
        KeyValueTree definition;
        (void)definition.ReadFile(path);  // an unreadable one has no label
        const std::string version(definition.root.GetValue("Mod Version").value_or(""));
        AddPicture(*file, MakeModFileName(*file, "icon.dds"), modManager.GetName(i) + ' ' + version,
                   installedOverlay);
    }
    SelectCurrentMod();
    fallbackIndex = currentIndex;
    const Item* const item = GetCurrentItem<Item>();
    ownIndex = item && TextEqualNoCase(item->name, playerFile->gameDescription.current) ? currentIndex : -1;
    LayoutItems();
}

// One mod's name may be a part of another's. The loaded mod is looked for first, or merely leaving the page
// would load the other.
void Options_KVNScrollBox::SelectCurrentMod() {
    const std::string& file = playerFile->gameDescription.current;
    const int similar = FindLastItem(*this, GetItemCount() / 2, [&](const Item& item) {
        return item.name.find(StripExtension(file)) != item.name.npos;
    });
    CentreOn(
        FindLastItem(*this, similar, [&](const Item& item) { return TextEqualNoCase(item.name, file); }));
    PublishHighlight();
}

void Options_KVNScrollBox::PublishHighlight() {
    const Item* item = GetCurrentItem<Item>();
    menuState.HighlightedKVNFile = item ? item->name : "";
    highlightedIndex = currentIndex;
}

void Options_KVNScrollBox::Update() {
    Options_MouselessScrollBox::Update();
    if (currentIndex != highlightedIndex) PublishHighlight();
}

void Options_KVNScrollBox::Apply() {
    if (menuState.PageOutAction == PageAction::cancel || !MayChangeMod()) return;
    if (!GetCurrentItem() || currentIndex == ownIndex) return;
    if (!ChooseMod(currentIndex)) {
        playerFile->gameDescription.Set("XXXX");
        modManager.SelectMod(fallbackIndex, true);
    }
    career.GrantAllVehicles();
}

// --- showrooms ------------------------------------------------------------------------------------

void Options_ShowroomScrollBox::Rebuild() {
    BeginRebuild();
    const std::string folder = MakePath(Folder::showroom);
    const FolderArchives archives(folder);
    DirectoryScan showrooms;
    ScanWithCoreFolder(folder, "*.mas", showrooms);
    for (const std::string& path : showrooms) {
        const std::string_view file = GetPathFileName(path), stem = StripExtension(file);
        AddPicture(file, folder + std::string(stem) + ".tga", stem, "DEFAULT_KVN_INSTALLED_OUT.TGA");
    }
    SelectCurrentShowroom();
    LayoutItems();
}

void Options_ShowroomScrollBox::SelectCurrentShowroom() {
    CentreOn(FindNamedItem(playerFile->showroom.current, GetItemCount() / 2));
}

void Options_ShowroomScrollBox::Apply() {
    constexpr float atOnce = 0.01f;  // s
    const Item* item = GetCurrentItem<Item>();
    if (menuState.PageOutAction == PageAction::cancel || !item || item->name == playerFile->showroom.current)
        return;
    menuState.ShowroomReloadDelay = atOnce;
    menuState.ShowroomLiveryOnly = false;
    playerFile->showroom.Set(item->name);
}
