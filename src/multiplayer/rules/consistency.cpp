#include "multiplayer/rules/consistency.h"

#include "camera/sentcameraoffsets.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/configline.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "tyre/tiremanager.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/specialfx.h"

namespace {

// The seeds and offsets may have any values, as long as they are the same on all nodes.
using Seeds = ConsistencyRecord::Seeds;
constexpr Seeds programSeeds{0x4B, 0x32}, terrainSeeds{0x54, 0x44}, trackSeeds{0x47, 0x44},
    vehicleSeeds{0x56, 0x48};
constexpr uint32_t trackBase = 0x4B56, terrainOffset = 0x1F3, brandOffset = 0x2A7;

// A sum of files, each of which counts once; a missing one is left out.
class FileSum {
  public:
    explicit FileSum(Seeds fileSeeds) : seeds(fileSeeds) {}
    uint32_t value = 0;

    FileSum& Add(std::string_view path) {
        if (path.empty() || !counted.emplace(path).second) return *this;
        if (const auto sum = ComputeFileChecksum(path, seeds[0], seeds[1])) value += sum->whole;
        return *this;
    }

  private:
    Seeds seeds;
    std::set<std::string, LessNoCase> counted;
};

void ChecksumVehicleFiles(const VehicleEntry& entry, FileSum& sum) {
    for (const std::string* file :
         {&entry.file, &entry.physicsFile, &entry.graphicsFile, &entry.upgradesFile})
        sum.Add(*file);
}

uint32_t ChecksumTrackDatabase(const TrackEntry& track) {
    return FileSum(trackSeeds).Add(track.path + ".gdb").value + uint32_t(track.checksum);
}

void AddNamedFiles(std::string_view upgradeLine, const VehicleEntry& entry, FileSum& sum) {
    constexpr std::pair<std::string_view, std::string_view> keys[] = {{"GearFile", ".INI"},
                                                                      {"DamageFile", ".INI"},
                                                                      {"RestrictorPlate", ".INI"},
                                                                      {"Normal", ".INI"},
                                                                      {"PhysicalModelFile", ".PM"}};
    ConfigLine line;
    line.Normalize(upgradeLine);
    std::string name;
    for (const auto& [key, extension] : keys)
        if (line.ReadQuoted(key, name)) sum.Add(FindContentFileQuietly(entry.GetFolder(), name, extension));
    if (!line.ReadQuoted("TireBrand", name)) return;
    const std::string brandName = GetTrackProperty("TireBrandOverride").value_or(name);
    if (const TireBrand* brand =
            tireManager.FindBrand(std::string(entry.GetFolder()) += StripExtension(brandName)))
        sum.value += uint32_t(brand->Checksum) + brandOffset;
}

}  // namespace

// --- sums -----------------------------------------------------------------------------------------

void ConsistencyRecord::ComputeConsistencyChecksums() {
    programSum = trackSum = 0;
    if (!netComm->IsHosting() || !mpFile->postResults) return;
    programSum = FileSum(programSeeds).Add(platform::GetWorkingFolder() + "Kelvane Dedicated.exe").value;
    trackSum = trackBase + FileSum(terrainSeeds).Add(GetTerrainDataFileName()).value + terrainOffset +
               uint32_t(SpecialFX::consistencyValue);
    if (const TrackEntry* track = GetCurrentTrackEntry()) trackSum += ChecksumTrackDatabase(*track);
}

void ConsistencyRecord::OnSlotLoaded(int slot) {
    const int awaitingView = slots[size_t(slot)].awaitingView;
    ForgetSlot(slot);
    SendDrivingView(slot, awaitingView);
    if (!mpFile->postResults) return;
    ChecksumSlotVehicle(slot);
    CheckVehicleFiles(slot);
}

void ConsistencyRecord::ChecksumSlotVehicle(int slot) {
    FileSum sum(seeds);
    if (const VehicleEntry* entry = GetVehicleEntry(dynMan->slots[size_t(slot)].vehicleIndex))
        ChecksumVehicleFiles(*entry, sum);
    slots[size_t(slot)].definition = int32_t(sum.value);
}

void ConsistencyRecord::CheckVehicleFiles(int slot) {
    const VehicleEntry* entry = GetVehicleEntry(dynMan->slots[size_t(slot)].vehicleIndex);
    if (!entry) return;
    FileSum sum(vehicleSeeds);
    ChecksumVehicleFiles(*entry, sum);
    uint32_t weight = 999;
    for (const UpgradeType& type :
         entry->upgrades ? std::span(entry->upgrades->types) : std::span<const UpgradeType>())
        for (const UpgradeLevel& level : type.levels)
            for (const std::string& line : level.hdvLines) {
                for (const char character : line) sum.value += uint8_t(character) * weight++;
                AddNamedFiles(line, *entry, sum);
            }
    slots[size_t(slot)].withUpgrades = sum.value;
}

// --- the answer -----------------------------------------------------------------------------------

void ConsistencyRecord::SendConsistencyAnswer() {
    constexpr int length = 23;
    if (receivedSeeds) seeds = *receivedSeeds;
    answerOwed = !trackOpen || trackOpenDelay >= 0;
    if (answerOwed) return;
    const auto settings = netComm->GetSessionSettings();
    if (settings && !settings->NamesCurrentTrack()) return;
    GameEvent event = MakeNetEvent(EventCategory::system, SystemEvent::AuthResponse, length);
    netComm->SendEvent(event, SendKind::urgent, noNode);
}

void ConsistencyRecord::Advance(float step) {
    if (trackOpenDelay >= 0) trackOpenDelay -= step;
    if (answerOwed) SendConsistencyAnswer();
}
