// Reads upgrade files and the "trackconfig*.ini" files beside them.
#include <set>

#include "foundation/configline.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/unknownkey.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

// Icon levels count from 0, so the highest is one below levelCount.
constexpr int lastIconLevel = UpgradeList::levelCount - 1;

// NextLine compares what stands before the "=" with these, whatever the case. A key that Reader
// learns to read must be added here as well, or it is reported as unknown although it is read.
constexpr std::string_view knownKeys[] = {"UpgradeType",
                                          "UpgradeClass",
                                          "DisplayClassOverride",
                                          "BaseVehiclePrice",
                                          "UnlockExperience",
                                          "MaxScoreForClass",
                                          "UpgradeLevel",
                                          "Instance",
                                          "Incremental",
                                          "ResaleValue",
                                          "Picture",
                                          "Description",
                                          "MinimumClass",
                                          "Price",
                                          "ClassScore",
                                          "IconLevel",
                                          "GEN",
                                          "SFX",
                                          "HDV",
                                          "CPIT"};

// Gives the item with that name, and adds one when there is none. `existed` tells which was the case.
template <class Item>
Item& FindOrAdd(std::vector<Item>& items, std::string_view name, bool& existed) {
    // A linear search that ignores case, so a later spelling finds the item that the first one
    // made. The reference points into the vector and lasts only until that vector grows.
    for (Item& item : items)
        if (TextEqualNoCase(item.name, name)) {
            existed = true;
            return item;
        }
    existed = false;
    Item& item = items.emplace_back();
    item.name = name;
    return item;
}

// One above the highest icon level of the type, or 0 without levels: icons 0, 1 and 4 give 5.
// Negative icons never push the result below 0. The cap at INT32_MAX - 1 keeps the addition from
// overflowing.
int NextIconLevel(const UpgradeType& type) {
    int next = 0;
    for (const UpgradeLevel& level : type.levels)
        next = std::max(next, std::min(level.IconLevel, INT32_MAX - 1) + 1);
    return next;
}

}  // namespace

// Walks through the file once and remembers the type and the level that were named last, because
// the keys after them don't say whom they belong to. Both are kept as indices, since the vectors
// may move their items when they grow.
class VehicleUpgrades::Reader {
  public:
    Reader(VehicleUpgrades& definitions, MasFile& source, std::string_view sourceName, bool report)
        : upgrades(definitions), file(source), name(sourceName), reports(report) {}

    // Offers each line to the readers of file, type and level keys in that order. The order
    // matters: a line that names a type or level has to make it the current one before the keys
    // below it are assigned.
    void Read() {
        while (NextLine()) {
            if (kind != ConfigLine::content) continue;
            ReadFileKey();
            if (type >= 0) ReadTypeKey(upgrades.types[size_t(type)]);
            if (UpgradeLevel* current = CurrentLevel()) ReadLevelKey(*current);
        }
    }

  private:
    // Fetches a line for Read and also for ReadClass, so lines inside a class block are counted
    // and checked for unknown keys like the others. False at the end of the file.
    bool NextLine() {
        std::string text;
        if (!MasGets(file, text)) return false;
        ++lineNumber;
        kind = line.Normalize(text);
        // Without "=" the key is the whole line and the check below is skipped, so a lone brace is
        // not reported. "Price=300" gives "Price", 5 of 9 characters, and is looked up.
        const std::string_view key = std::string_view(line.Text()).substr(0, line.Text().find('='));
        if (reports && key.size() < line.Text().size() &&
            std::ranges::none_of(knownKeys, [&](auto known) { return TextEqualNoCase(known, key); }))
            ReportUnknownKey(name, lineNumber, key);
        return true;
    }
    // The level that was named last. It stays the current one when another type follows.
    UpgradeLevel* CurrentLevel() {
        // levelType and level are set together, so testing one of them is enough.
        return levelType < 0 ? nullptr : &upgrades.types[size_t(levelType)].levels[size_t(level)];
    }

    // Handles the keys that stand outside of types. A class is the exception among them: its whole
    // block is consumed within this call.
    void ReadFileKey() {
        std::string text;
        bool existed = false;
        if (line.ReadQuoted("UpgradeType", text)) {
            const UpgradeType& found = FindOrAdd(upgrades.types, text, existed);
            // Kept as an index because adding another type may move the whole vector. levelType
            // stays as it is until this type names a level.
            type = int(&found - upgrades.types.data());
            if (existed && reports)
                TRACE(1,
                      "Just FYI, upgrade type \"%s\" at line %d in file \"%s\" already existed, so we will "
                      "attempt to edit it",
                      text.c_str(), lineNumber, name.c_str());
        } else if (line.ReadQuoted("UpgradeClass", text)) {
            UpgradeClass& found = FindOrAdd(upgrades.classes, text, existed);
            if (existed && reports)
                TRACE(1,
                      "Just FYI, upgrade class \"%s\" at line %d in file \"%s\" already existed, so we will "
                      "attempt to edit it",
                      text.c_str(), lineNumber, name.c_str());
            ReadClass(found);
        } else if (line.ReadQuoted("DisplayClassOverride", text)) {
            upgrades.DisplayClassOverride = text;
        } else if (!line.ReadInts("BaseVehiclePrice", upgrades.BaseVehiclePrice)) {
            (void)line.ReadInts("UnlockExperience", upgrades.UnlockExperience);
        }
    }

    void ReadClass(UpgradeClass& found) {
        // An empty line ends the block just as the closing one does, and so does the end of the
        // file.
        while (NextLine() && kind != ConfigLine::empty && kind != ConfigLine::closing) {
            if (line.LineEquals("AILIST")) {
                // The list reads from the file directly, past NextLine. Counting the line breaks
                // between the two positions brings lineNumber up to date: three of them add 3, and
                // later messages name the right line.
                const int64_t start = file.position;
                found.aiList.Read(file);
                lineNumber += int(std::count(file.Data() + start, file.Data() + file.position, '\n'));
            } else {
                (void)line.ReadInts("MaxScoreForClass", found.MaxScoreForClass);
            }
        }
        // Clears the line that ended the block. The readers of types and levels, which come next, must not
        // take it for one of theirs.
        line.Normalize({});
    }

    // Runs for the type named last. "UpgradeLevel" makes a level current, and the other keys
    // change the type itself.
    void ReadTypeKey(UpgradeType& current) {
        std::string text;
        if (line.ReadQuoted("UpgradeLevel", text)) {
            bool existed = false;
            // Must come before FindOrAdd: a level just added has icon 0 and would count itself, so
            // the first level of a type would get 1 instead of 0.
            const int icon = NextIconLevel(current);
            UpgradeLevel& found = FindOrAdd(current.levels, text, existed);
            // These indices hold until the reader is done, since nothing is removed from types or
            // levels before CheckTypes.
            levelType = type, level = int(&found - current.levels.data());
            if (!existed) {
                // Only a new level gets a number. One that is being edited keeps the icon it has,
                // even if that came from an "IconLevel" line.
                found.IconLevel = icon;
                CheckIconLevel(found);
            } else if (reports) {
                TRACE(
                    1,
                    "Just FYI, upgrade type \"%s\", level \"%s\", at line %d in file \"%s\" already existed, "
                    "so we will attempt to edit it",
                    current.name.c_str(), text.c_str(), lineNumber, name.c_str());
            }
        } else if (line.ReadQuoted("Instance", text)) {
            // An instance that the type already has, in whatever case, is not added a second time.
            const auto same = [&](const std::string& instance) { return TextEqualNoCase(instance, text); };
            if (std::none_of(current.instances.begin(), current.instances.end(), same))
                current.instances.push_back(text);
            else if (reports)
                TRACE(1,
                      "Just FYI, upgrade type \"%s\", instance \"%s\", at line %d in file \"%s\" already "
                      "existed, so we will attempt to edit it",
                      current.name.c_str(), text.c_str(), lineNumber, name.c_str());
        } else {
            (void)line.ReadBools("Incremental", current.Incremental);
            (void)line.ReadFloats("ResaleValue", current.ResaleValue);
        }
    }

    void ReadLevelKey(UpgradeLevel& current) {
        // Looked up by levelType and not by type: after a new "UpgradeType" line the current level
        // still belongs to the earlier type.
        const UpgradeType& owner = upgrades.types[size_t(levelType)];
        const std::string_view text = line.Text();
        std::string value;
        const auto rest = [&](std::string_view prefix) { return std::string(text.substr(prefix.size())); };
        // Branches with an empty body are intended: the call has already stored the value, and the
        // match ends the chain.
        if (line.ReadQuoted("Picture", current.Picture)) {
        } else if (line.ReadQuoted("Description", value)) {
            // Descriptions add up over several lines: "Soft " and then "rubber" give "Soft
            // rubber". Editing an existing level also appends to its text.
            current.Description += value;
        } else if (line.ReadQuoted("MinimumClass", current.MinimumClass)) {
        } else if (line.ReadInts("Price", current.Price)) {
            // Level 0 is the base of the type. The price is kept; there is only a message.
            if (current.Price != 0 && level == 0 && reports)
                TRACE(
                    1,
                    "Base level for upgrade type \"%s\" is not expected to have a non-zero price (line %d in "
                    "file \"%s\")",
                    owner.name.c_str(), lineNumber, name.c_str());
        } else if (line.ReadInts("ClassScore", current.ClassScore)) {
        } else if (line.ReadInts("IconLevel", current.IconLevel)) {
            // The given number has already replaced the automatic one at this point, for
            // incremental types too.
            if (owner.Incremental && reports)
                TRACE(1,
                      "Should not override upgrade icon level \"%s\" on incremental type \"%s\" (line %d in "
                      "file \"%s\")",
                      current.name.c_str(), owner.name.c_str(), lineNumber, name.c_str());
            CheckIconLevel(current);
        } else if (text.starts_with("GEN=")) {
            // The prefix is 4 characters long. It and the three below must match exactly, case
            // included.
            ReadToken(current, text.substr(4));
        } else if (text.starts_with("SFX=")) {
            current.sfxLines.push_back(rest("SFX="));
        } else if (text.starts_with("HDV=")) {
            current.hdvLines.push_back(rest("HDV="));
        } else if (text.starts_with("CPIT=")) {
            current.cpitLines.push_back(rest("CPIT="));
        }
    }

    // Reads a line <NAME>="value" of a level.
    void ReadToken(UpgradeLevel& current, std::string_view text) {
        // For <WING>="2" the brackets are at 0 and 5 and the "=" is at 6, which gives the name
        // WING and the value 2. A line that lacks one of these is reported and adds no token.
        const size_t open = text.find('<');
        if (open == std::string_view::npos)
            return ReportToken("Token definition is missing angle brackets <>");
        const size_t close = text.find('>', open);
        if (close == std::string_view::npos)
            return ReportToken("Token definition is missing end angle brackets >");
        // Searching from the closing bracket on keeps an "=" inside the name from being taken for
        // the separator.
        const size_t equals = text.find('=', close);
        if (equals == std::string_view::npos) return ReportToken("Token definition is missing =");
        std::string_view value = text.substr(equals + 1);
        // Quotes are optional. Without them the value is all that follows the "="; without a
        // closing one it runs to the end of the line.
        if (const size_t quote = value.find('"'); quote != std::string_view::npos) {
            value.remove_prefix(quote + 1);
            value = value.substr(0, value.find('"'));
        }
        current.tokens.push_back({std::string(text.substr(open + 1, close - open - 1)), std::string(value)});
    }

    void ReportToken(const char* message) const {
        if (reports) TRACE(1, "%s, line %d in file \"%s\"", message, lineNumber, name.c_str());
    }
    // Only reports. The number stays in the level, so code that uses it as an index or a shift has
    // to limit it, as CheckTypes does.
    void CheckIconLevel(const UpgradeLevel& current) const {
        if (reports && (current.IconLevel < 0 || current.IconLevel > lastIconLevel))
            TRACE(1, "Upgrade level \"%s\" %d out of range (0-%d), line %d in file \"%s\"",
                  current.name.c_str(), current.IconLevel, UpgradeList::levelCount, lineNumber, name.c_str());
    }

    VehicleUpgrades& upgrades;
    MasFile& file;
    const std::string name;
    const bool reports;
    int lineNumber = 0;
    ConfigLine line;
    ConfigLine::Kind kind = ConfigLine::empty;
    // Indices into types and, for level, into the levels of levelType; -1 until one is named. type
    // and levelType differ between a new type's line and its first level.
    int type = -1, levelType = -1, level = -1;
};

void VehicleUpgrades::Read(std::string_view fileName) {
    // Lasts for the whole run and is shared by all objects, so reading the same file for a second
    // car stays silent. Names that differ only in case count as the same.
    static std::set<std::string, LessNoCase> filesRead;
    const bool first = filesRead.emplace(fileName).second;
    const auto file = MasOpenFile(fileName);
    // Without the file, what was read before stays untouched, and the track configurations are not
    // read either.
    if (!file) return;
    Reader(*this, *file, fileName, first).Read();

    CheckTypes(fileName, first);
    for (UpgradeClass& found : classes) {
        // Needs all types and lists, hence after the reader, and must precede the sorting: a class
        // without MaxScoreForClass takes its package price as its score, for example 300.
        found.packagePrice = InstalledPrice(found.aiList);
        if (found.MaxScoreForClass < 0) found.MaxScoreForClass = found.packagePrice;
    }
    SortClasses();
    int bits = 0;
    for (const UpgradeType& type : types) bits += BitsForLevelCount(int(type.levels.size()));
    // 50 bits bring the plain message, 70 the one with "ATTENTION!". Neither changes what was
    // read.
    if (first && bits > 48)
        TRACE(1,
              "%sUpgrades in file \"%s\" use %d out of 64 allowed bits for proper replay/multiplayer "
              "functionality",
              bits > 64 ? "ATTENTION!: " : "", std::string(fileName).c_str(), bits);
    // Counted after CheckTypes, so types without levels don't help to reach three.
    HasClassPackages = types.size() >= 3 && classes.size() >= 2;
    ReadTrackConfigs(fileName);
}

void VehicleUpgrades::CheckTypes(std::string_view fileName, bool report) {
    const std::string file(fileName);
    // Types without levels go whether or not this is reported. That shifts the indices of the
    // types behind them, so it may run only when no Reader is at work.
    std::erase_if(types, [&](const UpgradeType& type) {
        if (type.levels.empty() && report)
            TRACE(1, "Cannot have upgrade type (\"%s\") without any levels (in file \"%s\")",
                  type.name.c_str(), file.c_str());
        return type.levels.empty();
    });
    if (!report) return;
    for (const UpgradeType& type : types) {
        // One bit for each icon in use. Icons 0, 1 and 3 give binary 1011: bit 3 is set and bit 2
        // is not, so 3 is reported. The clamp keeps a wild number from shifting out of range.
        uint64_t used = 0;
        for (const UpgradeLevel& level : type.levels)
            used |= uint64_t(1) << std::clamp(level.IconLevel, 0, lastIconLevel);
        // Starts at 1, as icon 0 has none below it.
        for (int icon = 1; icon <= lastIconLevel; ++icon)
            if ((used >> icon & 1) && !(used >> (icon - 1) & 1))
                TRACE(1, "Upgrade type (\"%s\") has discontinuous icon level %d (in file \"%s\")",
                      type.name.c_str(), icon, file.c_str());
    }
}

// Sorts the classes by ascending score. Of two with equal scores, the later one in the file comes first.
void VehicleUpgrades::SortClasses() {
    // The stable sort keeps equal scores in the order it finds them, so reversing first puts the
    // later class in front: A and B, both 100, end up as B, A.
    std::reverse(classes.begin(), classes.end());
    std::stable_sort(classes.begin(), classes.end(), [](const UpgradeClass& a, const UpgradeClass& b) {
        return a.MaxScoreForClass < b.MaxScoreForClass;
    });
}

// Lines are "track"="class", or "track": with a list of levels on the lines after it.
void VehicleUpgrades::ReadTrackConfigs(std::string_view fileName) {
    for (UpgradeConfig& config :
         ReadUpgradeConfigs("trackconfig*.ini", StripToFolder(fileName), "TrackConfigs"))
        trackConfigs.push_back(std::move(config));
}
