// What the upgrade definitions tell about a list of installed levels. vehicleupgrades_read.cpp reads them.
#include "vehicledata/upgrades/vehicleupgrades.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

namespace {

template <class Items>
auto FindByName(Items& items, std::string_view name) -> decltype(&items[0]) {
    for (auto& item : items)
        if (TextEqualNoCase(item.name, name)) return &item;
    return nullptr;
}

// Calls `visit` for every level that counts. That is the installed one, and for an incremental type also
// those below it, except the base.
template <class Visit>
void ForInstalledLevels(const UpgradeType& type, int installed, Visit visit) {
    for (int level = installed; level >= (type.Incremental ? 1 : installed); --level)
        if (level >= 0 && level < int(type.levels.size())) visit(type.levels[size_t(level)]);
}

// Calls `visit` with the place of each type's bits, for all types that fit into the bytes.
template <class Visit>
void ForPackedTypes(const std::vector<UpgradeType>& types, size_t byteCount, Visit visit) {
    size_t position = 0;
    for (const UpgradeType& type : types) {
        const size_t bits = size_t(VehicleUpgrades::BitsForLevelCount(int(type.levels.size())));
        if (position + bits > 8 * byteCount) {
            TRACE(1, "Too much data in vehicle upgrade list to pack into %d hardcoded bytes", int(byteCount));
            return;
        }
        visit(type, position, bits);
        position += bits;
    }
}

}  // namespace

const UpgradeType* VehicleUpgrades::FindType(std::string_view name) const { return FindByName(types, name); }
const UpgradeClass* VehicleUpgrades::FindClass(std::string_view name) const {
    return FindByName(classes, name);
}
const UpgradeConfig* VehicleUpgrades::FindTrackConfig(std::string_view trackName) const {
    const UpgradeConfig* any = nullptr;
    for (const UpgradeConfig& config : trackConfigs) {
        if (TextEqualNoCase(config.name, trackName)) return &config;
        if (config.name == "*") any = &config;
    }
    return any;
}

int VehicleUpgrades::InstalledPrice(const UpgradeList& list) const {
    int64_t price = 0;
    for (const UpgradeType& type : types) {
        const int last = int(type.levels.size()) - 1;
        int installed = list.GetLevel(type.name);
        if (installed > last) {
            TRACE(1, "Upgrade level exceeded (type=%s, index=%d, max=%d)", type.name.c_str(), installed,
                  last);
            installed = last;
        }
        ForInstalledLevels(type, installed, [&](const UpgradeLevel& level) { price += level.Price; });
    }
    return int(std::clamp<int64_t>(price, INT32_MIN, INT32_MAX));
}

std::string VehicleUpgrades::DetermineClass(const UpgradeList& list) const {
    if (classes.empty()) return {};
    size_t best = 0;
    int64_t score = 0;
    for (const UpgradeType& type : types)
        ForInstalledLevels(type, list.GetLevel(type.name), [&](const UpgradeLevel& level) {
            score += level.ClassScore < 0 ? level.Price : level.ClassScore;
            if (level.MinimumClass.empty()) return;
            for (size_t i = best + 1; i < classes.size(); ++i)
                if (TextEqualNoCase(classes[i].name, level.MinimumClass)) {
                    best = i;
                    return;
                }
        });
    const auto distance = [&](size_t i) { return std::abs(classes[i].MaxScoreForClass - score); };
    const size_t minimum = best;
    for (size_t i = minimum + 1; i < classes.size(); ++i)
        if (distance(i) < distance(best)) best = i;
    return classes[best].name;
}

// --- packed levels --------------------------------------------------------------------------------

int VehicleUpgrades::BitsForLevelCount(int levels) {
    if (levels > UpgradeList::levelCount) TRACE(1, "Only 64 levels allowed for each upgrade type, sorry");
    int bits = 1;
    while (bits < 6 && levels > 1 << bits) ++bits;
    return bits;
}

void VehicleUpgrades::PackInstalled(std::span<uint8_t> bytes, const UpgradeList& list) const {
    std::fill(bytes.begin(), bytes.end(), uint8_t(0));
    ForPackedTypes(types, bytes.size(), [&](const UpgradeType& type, size_t position, size_t bits) {
        const int installed = list.GetLevel(type.name);
        for (size_t i = 0; i < bits; ++i)
            bytes[(position + i) / 8] |= uint8_t((installed >> i & 1) << (position + i) % 8);
    });
}

void VehicleUpgrades::UnpackInstalled(std::span<const uint8_t> bytes, UpgradeList& list) const {
    ForPackedTypes(types, bytes.size(), [&](const UpgradeType& type, size_t position, size_t bits) {
        int level = 0;
        for (size_t i = 0; i < bits; ++i) level |= (bytes[(position + i) / 8] >> (position + i) % 8 & 1) << i;
        list.InstallLevel(type.name, std::min(level, std::max(int(type.levels.size()) - 1, 0)));
    });
}
