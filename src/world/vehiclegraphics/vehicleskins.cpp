/*
 * Paints a vehicle's materials. ApplyVehicleSkins picks a livery and a helmet for a slot,
 * LoadVehicleSkins goes through the kinds of skin, and LoadSkin turns each kind into a material
 * name and a short list of texture files to try. The materials must already bear the slot's suffix
 * from NameVehicleMaterials, because the names are rebuilt from the same pattern. The body texture
 * that was used is stored as the slot's skinName, from which the next choice of livery starts.
 */
#include "world/vehiclegraphics/vehicleskins.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "platform/system.h"
#include "scene/material.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// The material of each kind of skin, and what its texture's name has after the livery's name.
constexpr struct {
    // The place in this table is the SkinKind value, so the order must match that enum: entry 8 is
    // the steering wheel, entry 12 the helmet and entry 27 the pit box.
    std::string_view material, textureSuffix;
} skinKinds[SkinKind::count] = {
    {"wccarbody", ""},
    {"wcspinner", ""},
    {"wcwindow", "window"},
    {"wcwindshieldin", "windshieldin"},
    {"wcwindshieldout", "windshieldout"},
    {"wcwindowsin", "windowsin"},
    {"wcwindowsout", "windowsout"},
    {"wcrims", "rims"},
    {"wcswheel", "swheel"},
    {"wcdriver", "driver"},
    {"wcarms", "arms"},
    {"wcwing", "wing"},
    {"wchelmet", "helmet"},
    {"wcpitbody", "pitbody"},
    {"wcpithelmet", "pithelmet"},
    {"wclollipop", "lollipop"},
    {"wcrefueler", "refueler"},
    {"wcextra0", "extra0"},
    {"wcextra1", "extra1"},
    {"wcextra2", "extra2"},
    {"wcextra3", "extra3"},
    {"wcextra4", "extra4"},
    {"wcextra5", "extra5"},
    {"wcextra6", "extra6"},
    {"wcextra7", "extra7"},
    {"wcextra8", "extra8"},
    {"wcextra9", "extra9"},
    {"pitbox", "pitbox"},
};

constexpr size_t candidateCount = 3;

// Slot 7 gives "_007".
std::string GetSlotSuffix(int slot) { return FormatText("_%03d", slot); }

bool IsOwnVehicle(const VehicleSlot& slot) {
    const ControlMode mode = slot.GetControlMode();
    return slot.IsPlayer() && mode != unloadedVehicle && mode != remoteVehicle;
}

std::string ChooseHelmet(const VehicleSlot& slot) {
    const bool asInProfile = slot.helmet.empty() && IsOwnVehicle(slot);
    return asInProfile ? helmetManager.FindHelmetFile(playerFile->helmet.current) : slot.helmet;
}

// The skin applied last goes before the slot's body skin. The profile's livery counts only when
// both are empty and the vehicle is the player's own; other vehicles then get "", which leaves the
// choice to ListLiveries.
std::string ChooseLivery(const VehicleSlot& slot, const VehicleEntry& entry) {
    const std::string& chosen = slot.vehicle->graphics->skinName;
    const std::string& skin = chosen.empty() ? slot.bodySkin : chosen;
    if (skin.empty()) return IsOwnVehicle(slot) ? playerFile->playerLivery.current : "";
    // A name may also be a part of a skin's name, but a skin of exactly that name comes first.
    for (const VehicleSkin& painted : entry.skins)
        if (TextEqualNoCase(painted.texture, skin)) return painted.texture;
    // Both loops run to the end, so the last partial match wins, and a painted skin overrides a
    // track livery. "RED" matches "RED_07.DDS", for example. Without a match the name stays as it
    // was given.
    std::string livery = skin;
    for (const TrackLivery& special : entry.trackLiveries)
        if (ContainsNoCase(special.livery, skin)) livery = special.livery;
    for (const VehicleSkin& painted : entry.skins)
        if (ContainsNoCase(painted.texture, skin)) livery = painted.texture;
    return livery;
}

std::string FindEventLivery(const VehicleEntry& entry) {
    if (const auto event = GetTrackProperty("EventName"))
        for (const TrackLivery& special : entry.trackLiveries)
            if (TextEqualNoCase(special.track, *event)) return special.livery;
    return {};
}

// The liveries whose textures are looked for, the best first.
std::vector<std::string> ListLiveries(const VehicleEntry& entry, int kind, const std::string& skin) {
    // The shared folder is searched by file name alone: the skin "Team\RED.DDS" gives
    // "Misc\RED.DDS". An empty skin uses the default livery's file name there.
    const std::string& shared = skin.empty() ? entry.defaultLivery : skin;
    const bool ofPitCrew = kind >= SkinKind::firstOfPitCrew && kind < SkinKind::firstExtra;
    std::vector<std::string> liveries = {
        skin, shared.empty() ? "" : "Misc\\" + std::string(GetPathFileName(shared)), FindEventLivery(entry),
        ofPitCrew ? entry.pitCrewLivery : "", entry.defaultLivery};
    // Other players send the names of their skins, so a name that leads out of the vehicle's folder is
    // dropped.
    std::erase_if(liveries, [&](const std::string& name) {
        return name.empty() || (ContainsNoCase(skin, "..") && name == skin);
    });
    return liveries;
}

// The livery "ALPHA.DDS" has its rims in "ALPHArims.DDS". A full name, as helmets have it, is taken as it is.
std::string MakeTextureName(const VehicleEntry& entry, std::string_view livery, std::string_view suffix) {
    if (StartsWithNoCase(livery, FolderRegistry::Get().GetUserDataRoot())) return std::string(livery);
    const std::string_view stem = StripExtension(livery), extension = livery.substr(stem.size());
    // The folder is joined without a separator, so it must end in one. A livery without an
    // extension gets ".dds": "ALPHA" with the suffix "rims" becomes "ALPHArims.dds".
    return std::string(entry.GetFolder())
        .append(stem)
        .append(suffix)
        .append(extension.empty() ? ".dds" : extension);
}

// Returns the file that was used, "" for none.
std::string LoadSkin(const VehicleEntry& entry, int kind, const std::string& skin,
                     std::string_view materialSuffix, const Instance* owner) {
    const std::string material = std::string(skinKinds[kind].material).append(materialSuffix);
    std::string_view suffix = skinKinds[kind].textureSuffix;
    int stage = 0;
    // A kind below firstExtra gives a negative difference, which becomes a huge size_t and fails
    // the test. Kind 8 gives -9 and is left out; kind 19 gives 2 and uses the third extra texture,
    // if the entry has one.
    if (const size_t extra = size_t(kind - SkinKind::firstExtra); extra < entry.extraTextures.size()) {
        if (!entry.extraTextures[extra].empty()) suffix = entry.extraTextures[extra];
        stage = entry.extraStages[extra];
    }
    std::vector<std::string> files;
    // The track map goes first and takes up one of the three places.
    if (kind == SkinKind::steeringWheel) files.push_back("SWHEEL_TRACKMAP.DDS");
    for (const std::string& livery : ListLiveries(entry, kind, skin))
        files.push_back(MakeTextureName(entry, livery, suffix));
    // This both pads and cuts the list. One livery is followed by two copies of the material's own
    // name, such as "wcrims_007.dds"; with three or more liveries that name is never tried.
    files.resize(candidateCount, material + ".dds");
    // A negative result turns into a huge number here, so the range test below rejects it as well.
    const size_t used = size_t(AdjustMaterialTexture(owner, material, stage, files));
    return used < files.size() ? files[used] : "";
}

}  // namespace

// Looks materials up by their plain names. Once one is renamed, to "WCRIMS_007" for example, it no
// longer answers to the plain name, so this must run before the next vehicle's materials are
// loaded.
void NameVehicleMaterials(int slot) {
    for (const auto& kind : skinKinds)
        if (Material* material = GetMaterialLibrary().FindMaterial(kind.material))
            material->SetName(UpperCase(kind.material) + GetSlotSuffix(slot));
}

void ApplyVehicleSkins(VehicleSlot& slot, int kind, std::string_view suffix) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) return;
    SkinNames skins;
    // Every kind starts with the livery's name; the helmet replaces its own entry only if one was
    // found.
    skins.fill(ChooseLivery(slot, *entry));
    if (std::string helmet = ChooseHelmet(slot); !helmet.empty())
        skins[SkinKind::helmet] = std::move(helmet);
    const std::string ending = suffix.empty() ? GetSlotSuffix(slot.index) : std::string(suffix);
    const std::string bodySkin = LoadVehicleSkins(*entry, skins, ending, nullptr, kind);
    // For other kinds the body isn't loaded and the returned name is empty, which would wipe the
    // stored skin.
    if (kind == SkinKind::body || kind == SkinKind::ofVehicle) slot.vehicle->graphics->skinName = bodySkin;
}

std::string LoadVehicleSkins(const VehicleEntry& entry, const SkinNames& skins, std::string_view suffix,
                             const Instance* owner, int kind) {
    const std::string folder(entry.GetFolder()), teamFile = folder + "TEAM.MAS";
    MasArchive* team = nullptr;
    // The team archive stays open for the whole loop and is released only if it was opened.
    const bool hasTeam = platform::FileExists(teamFile) && MasOpenArchive(team, teamFile) == 0;
    std::string body;
    for (int each = 0; each < SkinKind::count; ++each) {
        // ofVehicle equals count, which the loop never reaches, so it needs its own case. The pit
        // box is loaded only when asked for by its own kind.
        if (kind == SkinKind::ofVehicle ? each == SkinKind::pitBox : each != kind) continue;
        std::string used = LoadSkin(entry, each, skins[size_t(each)], suffix, owner);
        if (each == SkinKind::body) body = std::move(used);
    }
    if (hasTeam) MasReleaseArchive(team);
    // Below the vehicle's folder the subfolder is kept, as in "Misc\RED.DDS"; a texture from
    // elsewhere is cut to its file name.
    return StartsWithNoCase(body, folder) ? body.substr(folder.size()) : std::string(GetPathFileName(body));
}

void LoadShowroomSkins(int catalogueIndex, const SkinNames& skins, const Instance* owner) {
    // The empty suffix selects the materials' plain names, not those of a slot.
    if (const VehicleEntry* entry = GetVehicleEntry(catalogueIndex))
        LoadVehicleSkins(*entry, skins, {}, owner, SkinKind::ofVehicle);
}
