// Who has which pit, and the objects along the pit lane that show it.
#include "racecontrol/pits/pitboxes.h"

#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "platform/system.h"
#include "racecontrol/field.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehicleskins.h"

namespace {

// Used for the mod's tag as well as for the group's part of a logo's file name.
constexpr size_t tagLength = 4;

// The short name of the mod in the logos' file names: the year in its name, else its first letters.
std::string GetModTag() {
    const KeyValueNode& root = contentSettings.root;
    const std::string_view name = root.GetValue("Mod Name").value_or(root.GetValue("Game Name").value_or(""));
    // The search runs from the end, so the last four digits in a row win: "Cup 2005 B" gives
    // "2005". The first four letters are not tested, because the return below yields them anyway.
    for (size_t end = name.size(); end > tagLength; --end) {
        const std::string_view part = name.substr(end - tagLength, tagLength);
        if (part.find_first_not_of("0123456789") == part.npos) return std::string(part);
    }
    return std::string(name.substr(0, tagLength));
}

void Show(Instance* object, bool shown) {
    // A track need not have each object for each pit, so null is passed over here.
    if (object) object->SetVisibility(shown, shown, true);
}

}  // namespace

void PitBoxes::PutUpLogos() {
    const std::string path = MakePath(Folder::locations, "LOGOMAP.MAS");
    MasArchive* archive = nullptr;
    // Without the archive the materials stay untouched.
    if (!platform::FileExists(path) || MasOpenArchive(archive, path) != 0) return;
    const std::string mod = GetModTag();
    // Ends at the first pit without a group. The list holds no more than `mostPits` groups.
    for (int pit = 0; const auto name = GetPitGroupName(pit); ++pit) {
        // For pit 3, group "Redline" and tag "2005", the material is PBOX03 and the pictures are
        // LogoRedl2005.bmp, LogoRedl.bmp and PBOX03.bmp, from the most particular to the most
        // general.
        const std::string group(name->substr(0, tagLength)), material = FormatText("PBOX%02d", pit);
        AdjustMaterialTexture(
            nullptr, material, 0,
            {FormatText("Logo%s%s.bmp", group.c_str(), mod.c_str()), FormatText("Logo%s.bmp", group.c_str()),
             FormatText("%s.bmp", material.c_str())});
    }
    // Released only after the loop, as the logos are looked for while the archive is open.
    MasReleaseArchive(archive);
}

void PitBoxes::FindPitBoxObjects() {
    PutUpLogos();
    // Doors and tents are numbered from 0 but boxes from 1: pit 0 has PDOOR00, PTENT00 and
    // PITBOX01.
    for (int pit = 0; pit < mostPits; ++pit)
        objects[size_t(pit)] = {FindTrackObject(FormatText("PDOOR%02d", pit)),
                                FindTrackObject(FormatText("PTENT%02d", pit)),
                                FindTrackObject(FormatText("PITBOX%02d", pit + 1))};
}

bool PitBoxes::IsPitBoxObject(const Instance& instance) const {
    return std::ranges::any_of(objects, [object = &instance](const Objects& pit) {
        return pit.door == object || pit.tent == object || pit.box == object;
    });
}

void PitBoxes::UpdatePitBoxObjects() {
    Expect(HoldsSteps());
    std::bitset<mostPits> occupied;
    // A vehicle without a pit has -1, which becomes a huge number as `size_t` and fails this test.
    for (const VehicleSlot& slot : field::Slots())
        if (size_t(slot.pit) < mostPits) occupied.set(size_t(slot.pit));
    for (size_t pit = 0; pit < mostPits; ++pit) {
        // A closed door marks a free pit; tent and box take its place once a vehicle has the pit.
        Show(objects[pit].door, !occupied[pit]);
        Show(objects[pit].tent, occupied[pit]);
        Show(objects[pit].box, occupied[pit]);
    }
}

void PitBoxes::ShowAllPitBoxObjects() {
    for (const Objects& pit : objects)
        for (Instance* object : {pit.door, pit.tent, pit.box}) Show(object, true);
}

// A pit box takes the colours of one of its vehicles. In a race that is the one that starts further ahead.
void PitBoxes::UpdatePitBoxNumbers() {
    // Cleared before the vehicles are read, so that a change which another thread reports
    // meanwhile sets it again and is not lost.
    numbersStale = false;
    std::array<VehicleSlot*, mostPits> owners{};
    for (VehicleSlot& slot : field::Slots()) {
        if (size_t(slot.pit) >= mostPits) continue;
        VehicleSlot*& owner = owners[size_t(slot.pit)];
        // Only a smaller number replaces the owner, so on a tie the vehicle found first keeps the
        // pit.
        if (!owner ||
            (game->IsRaceSession() ? slot.gridNumber < owner->gridNumber : slot.index < owner->index))
            owner = &slot;
    }
    for (size_t pit = 0; pit < mostPits; ++pit) {
        const VehicleEntry* const entry = owners[pit] ? GetVehicleEntry(owners[pit]->vehicleIndex) : nullptr;
        if (!objects[pit].box || !entry) continue;
        // The picture may lie in an archive, which was closed when the vehicle had been loaded.
        const VehicleArchives archives(entry->GetFolder());
        // Counts from 1, like the names of the PITBOX objects.
        ApplyVehicleSkins(*owners[pit], SkinKind::pitBox, FormatText("%02d", int(pit) + 1));
    }
}

// --- the season's list of pits --------------------------------------------------------------------

std::vector<PitBoxes::Group> PitBoxes::ParsePitGroupOrder() {
    constexpr int fewest = 1, most = 3;  // vehicles in a pit
    std::vector<Group> list;
    const KeyValueNode* order = FindSeasonKey("PITGROUPORDER");
    if (!order) return list;
    for (const auto& entry : order->children) {
        const std::string text = entry->value.value_or("");
        // Reading stops at the comma. Text that does not begin with a number gives 0, which the
        // range test turns down.
        const int64_t share = std::strtoll(text.c_str(), nullptr, 10);
        const size_t comma = text.find(',');
        // In "2, Alpha" the comma is at 1 and the name starts at 3. `npos` stands both for no
        // comma and for nothing but blanks after it.
        const size_t name = comma == text.npos ? comma : text.find_first_not_of(" \t", comma + 1);
        // An entry that is turned down takes no pit, so those after it move up by one.
        if (list.size() == mostPits)
            TRACE(1, "Cannot handle number of teams in PitGroupOrder: %s", text.c_str());
        else if (share < fewest || share > most)
            TRACE(1, "Number sharing pit out of range (%d-%d) in PitGroupOrder: %s", fewest, most,
                  text.c_str());
        else if (name == text.npos)
            TRACE(1, "PitGroupOrder must be in format \"<number sharing pit>, <pit group name>\": %s",
                  text.c_str());
        else
            list.push_back({text.substr(name), int32_t(share)});
    }
    const auto reverse = GetTrackProperty("ReversePitOrder");
    // Each value but "False" reverses the list, even an empty one. It happens after the bad
    // entries are dropped, so pit 0 gets the last group that was accepted.
    if (reverse && !TextEqualNoCase(*reverse, "False")) std::ranges::reverse(list);
    return list;
}

const std::vector<PitBoxes::Group>& PitBoxes::GetGroups() {
    // An empty list counts as read too, so a season without groups is parsed once and not at each
    // call.
    if (!groups) groups = ParsePitGroupOrder();
    return *groups;
}

std::optional<std::string_view> PitBoxes::GetPitGroupName(int pit) {
    const auto& list = GetGroups();
    if (size_t(pit) >= list.size()) return std::nullopt;
    // The view points into the stored list and must not be kept beyond `Clear`.
    return list[size_t(pit)].name;
}

std::optional<int> PitBoxes::FindPitGroup(std::string_view name) {
    // Case does not matter, and when a name is listed twice the first pit is found.
    for (int pit = 0; const auto group = GetPitGroupName(pit); ++pit)
        if (TextEqualNoCase(*group, name)) return pit;
    return std::nullopt;
}

int32_t PitBoxes::GetPitGroupShare(int pit) {
    constexpr int32_t withoutGroups = 2;
    const auto& list = GetGroups();
    if (list.empty()) return withoutGroups;
    // A pit beyond the list takes as many vehicles as the first group's.
    return list[size_t(pit) < list.size() ? size_t(pit) : 0].share;
}

void PitBoxes::Clear() {
    // The next question about a group reads the season's list anew.
    groups.reset();
    // Until `FindPitBoxObjects` runs again the pointers are null, and `Show` passes over them.
    objects.fill({});
}
