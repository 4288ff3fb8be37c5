// The upgrades that a driver owns for a car: buying, installing and selling them, and the block of lines in
// which they are saved.
#include "vehicledata/upgrades/upgradelist.h"

#include <cstdio>

#include "foundation/configline.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"

namespace {

int Clamp(int level) { return std::clamp(level, 0, UpgradeList::levelCount - 1); }

}  // namespace

UpgradeListEntry* UpgradeList::Find(std::string_view name) {
    for (UpgradeListEntry& entry : entries)
        if (TextEqualNoCase(entry.name, name)) return &entry;
    return nullptr;
}

int UpgradeList::GetLevel(std::string_view name) const {
    const UpgradeListEntry* entry = Find(name);
    return entry ? entry->installed : 0;
}

bool UpgradeList::HasLevel(std::string_view name, int level) const {
    if (level < 0 || level >= levelCount) return false;
    const UpgradeListEntry* entry = Find(name);
    return level == 0 || (entry && entry->owned >> level & 1);
}

void UpgradeList::InstallLevel(std::string_view name, int level) {
    UpgradeListEntry* entry = Find(name);
    if (!entry) entry = &entries.emplace_back(UpgradeListEntry{std::string(name)});
    entry->installed = Clamp(level);
    entry->owned |= uint64_t(1) << entry->installed;
}

void UpgradeList::RemoveLevel(std::string_view name, int level) {
    if (level == 0 || !HasLevel(name, level)) return;
    for (UpgradeListEntry& entry : entries) {
        if (!TextEqualNoCase(entry.name, name)) continue;
        entry.owned &= ~(uint64_t(1) << level);
        entry.installed = levelCount - 1;
        while (entry.installed > 0 && !(entry.owned >> entry.installed & 1)) --entry.installed;
    }
}

void UpgradeList::Write(SmartFile& file) const {
    for (const UpgradeListEntry& entry : entries)
        file.Printf("%s=%d,%d,%d\n", entry.name.c_str(), entry.installed, int32_t(entry.owned),
                    int32_t(entry.owned >> 32));
}

void UpgradeList::Read(MasFile& file) {
    std::string text;
    ConfigLine line;
    while (MasGets(file, text)) {
        const ConfigLine::Kind kind = line.Normalize(text);
        if (kind == ConfigLine::empty || kind == ConfigLine::closing) return;
        if (kind == ConfigLine::content) ReadLine(std::string(TrimBlanks(text)));
    }
}

bool UpgradeList::ReadLine(const std::string& text) {
    const size_t equals = text.find('=');
    if (equals == std::string::npos) return false;
    int installed = 0, first = 1, second = 0;
    std::sscanf(text.c_str() + equals + 1, "%d ,%d ,%d", &installed, &first, &second);
    UpgradeListEntry& entry = entries.emplace_back(UpgradeListEntry{UpperCase(text.substr(0, equals))});
    entry.installed = Clamp(installed);
    entry.owned = uint64_t(uint32_t(second)) << 32 | uint32_t(first) | 1 | uint64_t(1) << entry.installed;
    return true;
}
