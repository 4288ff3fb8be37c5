#include "multiplayer/rules/banlist.h"

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "net/netinterface.h"
#include "racecontrol/field.h"

namespace {

std::string GetPath() { return MakePath(Folder::userData, "bans.txt"); }

std::optional<BanEntry> ReadEntry(std::string_view line) {
    const size_t first = line.find(' ');
    if (first == line.npos || !platform::ParseAddress(line.substr(0, first))) return {};
    BanEntry entry{.address = std::string(line.substr(0, first)), .name = {}};
    if (const size_t second = line.find(' ', first + 1); second != line.npos) {
        entry.uniqueId =
            int16_t(std::strtoll(std::string(line.substr(first, second - first)).c_str(), nullptr, 10));
        entry.name = line.substr(second + 1);
    }
    return entry;
}

BanEntry Describe(int node, std::string_view name, int16_t uniqueId) {
    BanEntry player{platform::AddressText(netComm->net->GetNodeAddress(node)), uniqueId, std::string(name)};
    std::ranges::replace_if(
        player.name, [](char character) { return uint8_t(character) < ' '; }, ' ');
    return player;
}

// How many of the four groups of two addresses are equal, counted from the first.
int CountEqualGroups(std::string_view a, std::string_view b) {
    return a == b ? 4 : int(std::count(a.begin(), std::ranges::mismatch(a, b).in1, '.'));
}

}  // namespace

bool BanEntry::Recognises(const BanEntry& player) const {
    constexpr int enough = 4;
    const bool idIsKnown = uniqueId != 0 && uniqueId != -1;  // 0 and -1 are nobody's own
    return CountEqualGroups(address, player.address) + 2 * (!name.empty() && name == player.name) +
               2 * (idIsKnown && uniqueId == player.uniqueId) >=
           enough;
}

bool BanList::LoadBans() {
    const std::string path = GetPath();
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) {
        if (!platform::FileExists(path)) return true;
        TRACE(1, "%s cannot be read: nobody is kept out", path.c_str());
        return false;
    }
    entries.clear();
    otherLines.clear();
    std::istringstream lines(*text);
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        if (line.ends_with('\r')) line.pop_back();
        if (const std::optional<BanEntry> entry = ReadEntry(line)) {
            entries.push_back(*entry);
            if (netComm->net) netComm->net->AddBan(entry->address);
        } else if (!line.empty()) {
            TRACE(1, "%s, line %d: this is not an address, an id and a name", path.c_str(), number);
            otherLines.push_back(line);
        }
    }
    return true;
}

void BanList::SaveBans() {
    if (unsaved.empty()) return;
    const bool isComplete = LoadBans();  // the file may have been edited meanwhile
    for (const BanEntry& entry : unsaved)
        if (std::ranges::find(entries, entry) == entries.end()) entries.push_back(entry);
    std::string text;
    for (const std::string& line : otherLines) text += line + '\n';
    for (const BanEntry& entry : entries)
        text += FormatText("%s %d %s\n", entry.address.c_str(), entry.uniqueId, entry.name.c_str());
    if (isComplete && WriteBinaryFile(GetPath(), text))
        unsaved.clear();
    else
        TRACE(1, "Cannot write %s", GetPath().c_str());
}

void BanList::AddBan(const BanEntry& player) {
    if (std::ranges::find(entries, player) != entries.end()) return;
    unsaved.push_back(player);
    SaveBans();
    if (netComm->net) netComm->net->AddBan(player.address);
}

bool BanList::TurnAway(int node, std::string_view name, int16_t uniqueId) {
    // An administrator stays. He may have banned somebody behind the same router, and would be out himself
    // with the next session.
    if (dedicatedServer->IsAdministrator(node)) return false;
    const BanEntry player = Describe(node, name, uniqueId);
    if (std::ranges::none_of(entries, [&](const BanEntry& entry) { return entry.Recognises(player); }))
        return false;
    AddBan(player);
    netComm->boots->BootNode(node, "Banned from server.", player.name);
    return true;
}

void BanList::BanSlot(int index) {
    VehicleSlot* slot = field::Find(index);
    if (!slot || netComm->opponents->RemoveAI(index, true)) return;
    const int node = netComm->players->GetSlotOwner(index);
    const auto player = netComm->players->GetPlayerInfoOfNode(node);
    if (!player) return;
    if (node != netComm->GetLocalNodeId()) AddBan(Describe(node, player->info.name, player->info.uniqueId));
    netComm->boots->BootNode(node);
}
