#include "world/vehiclegraphics/vehiclegenfile.h"

#include "content/catalogue/vehicleentry.h"
#include "foundation/configline.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

enum DetailLevel { showroom, low, medium, high, full };

struct TemplateLine {
    std::string text;  // normalised
    int number = 0;
};

// A line that is only a comment is empty here, so that the scene has the same line numbers.
std::optional<std::vector<TemplateLine>> ReadLines(std::string_view fileName) {
    const std::optional<std::string> content = ReadTextFile(fileName);
    if (!content) {
        TRACE(1, "Could not open %s", std::string(fileName).c_str());
        return std::nullopt;
    }
    std::vector<TemplateLine> lines;
    ConfigLine line;
    int number = 0;
    for (std::string_view rest = *content; !rest.empty();) {
        const std::string_view text = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(text.size() + 1, rest.size()));
        ++number;
        const bool isComment = line.Normalize(text) == ConfigLine::comment;
        lines.push_back({isComment ? "" : line.Text(), number});
    }
    return lines;
}

class GenEvaluator {
  public:
    GenEvaluator(const VehicleEntry& vehicle, const std::string& file, int slotIndex, const UpgradeList* list)
        : entry(vehicle), fileName(file), slot(slotIndex), installed(list) {}

    int level = showroom;
    bool highDashboard = false;

    std::string Evaluate(const std::vector<TemplateLine>& lines) {
        for (next = 0; next < lines.size();) EvaluateLine(lines[next++]);
        return output + "\n";
    }

  private:
    void EvaluateLine(const TemplateLine& line) {
        std::string_view rest = line.text;
        for (size_t open; (open = rest.find('<')) != std::string_view::npos;) {
            const size_t close = rest.find('>', open);
            if (close == std::string_view::npos) {
                TRACE(1, "< does not have matching > in %s, line %d", fileName.c_str(), line.number);
                break;
            }
            const std::string token = UpperCase(rest.substr(open + 1, close - open - 1));
            std::optional<std::string> text = EvaluateToken(token);
            if (!text) {
                TRACE(1, "Vehicle gen token \"%s\" unknown (%s, line %d)", token.c_str(), fileName.c_str(),
                      line.number);
                text = FormatText("unknown_token_%s", token.c_str());
            }
            output.append(rest.substr(0, open)).append(*text);
            rest.remove_prefix(close + 1);
        }
        output.append(rest).append("\n");
    }

    // Text that turns the rest of the line into a comment, unless the condition holds.
    static std::string OnlyIf(bool condition) { return condition ? "" : "//"; }

    std::optional<std::string> EvaluateToken(const std::string& token) {
        const std::pair<std::string_view, bool> conditions[] = {
            {"NOTSPIN", level != showroom}, {"SPIN", level == showroom}, {"LOW", level == low},
            {"MED", level == medium},       {"HIGH", level == high},     {"MAX", level == full},
            {"DASHLOW", !highDashboard},    {"DASHHIGH", highDashboard}};
        for (const auto& [name, holds] : conditions)
            if (token == name) return OnlyIf(holds);
        if (token == "ID") return FormatText("%03d", slot);
        if (token == "VEHDIR") return MakePath(Folder::vehicles);
        if (token == "TEAMDIR") return std::string(entry.GetFolder());
        if (token == "STARTUPGRADES") return OnlyIf(StartBlock());
        if (token == "STOPUPGRADES") return OnlyIf(RepeatBlock());
        if (token == "UPNUMBER") return level == showroom ? FormatText("_%d", upgradeNumber) : "";
        if (auto value = FindUpgradeValue(token)) return value;
        return PickCharacters(token);
    }

    // The showroom needs every level of the upgrades, so their block is written once for each level.
    bool StartBlock() {
        if (level != showroom) return false;
        blockStart = next;
        upgradeNumber = 0;
        blockFoundLevel = false;
        return true;
    }

    bool RepeatBlock() {
        if (!blockStart || !std::exchange(blockFoundLevel, false)) return false;
        next = *blockStart;
        ++upgradeNumber;
        return true;
    }

    const UpgradeLevel* ChooseLevel(const UpgradeType& type) {
        if (level != showroom) {
            const size_t number = installed ? size_t(installed->GetLevel(type.name)) : 0;
            return number < type.levels.size() ? &type.levels[number] : nullptr;
        }
        if (size_t(upgradeNumber) >= type.levels.size())
            return type.levels.empty() ? nullptr : &type.levels.back();
        blockFoundLevel = true;
        return &type.levels[size_t(upgradeNumber)];
    }

    std::optional<std::string> FindUpgradeValue(std::string_view token) {
        if (!entry.upgrades) return std::nullopt;
        std::optional<std::string> values;
        for (const UpgradeType& type : entry.upgrades->types)
            if (const UpgradeLevel* chosen = ChooseLevel(type))
                for (const UpgradeToken& pair : chosen->tokens)
                    if (TextEqualNoCase(pair.name, token)) values = values.value_or("") + pair.value;
        return values;
    }

    // A token like "21" stands for the second and the first character of the vehicle's GenString.
    std::optional<std::string> PickCharacters(std::string_view token) const {
        if (token.empty()) return std::nullopt;
        std::string characters;
        for (const char digit : token) {
            const size_t place = size_t(digit - '1');
            if (place >= entry.genString.size()) return std::nullopt;
            characters += entry.genString[place];
        }
        return characters;
    }

    const VehicleEntry& entry;
    const std::string& fileName;
    int slot;
    const UpgradeList* installed;
    std::string output;
    size_t next = 0;  // index of the next line
    std::optional<size_t> blockStart;
    int upgradeNumber = 0;
    bool blockFoundLevel = false;
};

bool KnowsShowroom(const std::vector<TemplateLine>& lines) {
    return std::ranges::any_of(lines, [](const TemplateLine& line) {
        return line.text.find("<SPIN>") != std::string::npos ||
               line.text.find("<NOTSPIN>") != std::string::npos;
    });
}

void ChooseDetail(GenEvaluator& evaluator, int slot) {
    const ControlMode mode = dynMan->slots.at(size_t(slot)).GetControlMode();
    const PlayerFile& profile = *playerFile;
    evaluator.highDashboard = !netComm->IsServer() && (mode == localPhysics || mode == replayPlayback);
    evaluator.level = low + (netComm->IsServer()       ? profile.opponentDetail.minimum
                             : evaluator.highDashboard ? profile.playerDetail.current
                                                       : profile.opponentDetail.current);
}

}  // namespace

bool ReadVehicleGenFile(const VehicleEntry& entry, std::string_view outputFile, int slot,
                        const UpgradeList* installed, std::string_view showroomFile) {
    const std::string& fileName = showroomFile.empty() ? entry.graphicsFile : entry.spinnerGraphicsFile;
    const auto lines = ReadLines(fileName);
    if (!lines) return false;

    GenEvaluator evaluator(entry, fileName, slot, installed);
    std::string scene;
    if (showroomFile.empty()) {
        ChooseDetail(evaluator, slot);
    } else {
        const auto room = ReadLines(showroomFile);
        if (!room) return false;
        for (const TemplateLine& line : *room) scene += line.text + "\n";
        if (TextEqualNoCase(fileName, entry.graphicsFile) && !KnowsShowroom(*lines)) evaluator.level = full;
    }
    scene += evaluator.Evaluate(*lines);

    if (SmartFile output; output.OpenWrite(outputFile) && output.Puts(scene) && output.Close()) return true;
    TRACE(1, "Could not open %s", std::string(outputFile).c_str());
    return false;
}

void ReportMissingFiles(const VehicleEntry& entry, std::string_view graphicsFile,
                        const MissingFiles& missing) {
    for (const MissingFiles::File& file : missing.files)
        TRACE(1, "%s cannot be loaded. %s asks for it, for the vehicle %s", file.name.c_str(),
              file.askedBy.empty() ? std::string(graphicsFile).c_str() : file.askedBy.c_str(),
              entry.file.c_str());
}
