// The weather plan: its values, presets, files and names.
#include "world/weather/weatherschedule.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/keywordfile.h"
#include "foundation/masmanager.h"
#include "foundation/random.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "racecontrol/sessiontypes.h"

namespace {

// One value of a node: its key in the file, its member and the range that editing allows.
struct NodeField {
    const char* name;
    int32_t WeatherNode::*value;
    int32_t least, most;
};
// The row numbers are the field numbers that callers pass, so the order must match them.
// `StartTime` also has to come first because `Write` follows this order and the reader opens a new
// node at that key.
constexpr NodeField nodeFields[WeatherSchedule::fieldCount] = {
    {"StartTime", &WeatherNode::StartTime, 0, 1440},
    {"Duration", &WeatherNode::Duration, 15, 1440},
    {"Sky", &WeatherNode::Sky, 0, 10},
    {"RainChange", &WeatherNode::RainChange, 0, 100},
    {"RainDensity", &WeatherNode::RainDensity, 0, 2},
    {"Temperature", &WeatherNode::Temperature, 0, 60},
    {"Humidity", &WeatherNode::Humidity, 0, 100},
    {"WindSpeed", &WeatherNode::WindSpeed, 0, 200},
    {"WindDirection", &WeatherNode::WindDirection, 0, 7},
};

constexpr int32_t severestFrost = -60;  // degrees Celsius that a file may have; the menus begin at 0

// In the order of `lists`; both reading and writing pair them by index.
constexpr const char* sectionLines[WeatherSchedule::listCount] = {"[Practice Info]", "[Qualifying Info]",
                                                                  "[Race Info]"};
constexpr size_t usualNodes = 5;
// Times are in minutes: 540 is nine o'clock, and five nodes of 30 then start at 540, 570, 600, 630
// and 660.
constexpr WeatherNode firstUsualNode{
    .StartTime = 540, .Duration = 30, .Temperature = 29, .Humidity = 30, .WindSpeed = 5};

// The nodes' weather under the settings sun, clouds and rain. Their start and duration are not used.
constexpr WeatherNode presets[] = {
    {0, 0, 0, 0, 0, 29, 30, 2, 2},
    {0, 0, 3, 0, 0, 26, 50, 2, 2},
    {0, 0, 7, 75, 1, 26, 60, 4, 2},
};

bool Exists(const WeatherSchedule& plan, int32_t list, int32_t node, int32_t field) {
    // The list is tested before it is used as an index, and negative numbers before the casts,
    // which would turn them into huge ones.
    return list >= 0 && list < WeatherSchedule::listCount && node >= 0 &&
           size_t(node) < plan.lists[size_t(list)].size() && field >= 0 &&
           field < WeatherSchedule::fieldCount;
}

// Lets each later node start when the one before it ends; node `after` itself keeps its start.
void ChainStartTimes(std::vector<WeatherNode>& nodes, size_t after) {
    for (size_t i = after + 1; i < nodes.size(); ++i) {
        // In 64 bits, because times from a file are not held to a range and their sum may overflow
        // 32.
        const int64_t start = int64_t(nodes[i - 1].StartTime) + nodes[i - 1].Duration;
        nodes[i].StartTime = int32_t(std::clamp<int64_t>(start, INT32_MIN, INT32_MAX));
    }
}

// Takes the lines of a file into a plan.
class PlanReader {
  public:
    // Keeps references only, so the file and the plan must outlive the reader.
    PlanReader(KeywordFile& source, WeatherSchedule& target) : file(source), plan(target) {}

    // False when a line is fatal or when nothing in the file was recognised. The first line is
    // skipped, being the title that `Write` puts there.
    [[nodiscard]] bool Read() {
        while (file.NextLine())
            if (file.LineNumber() > 1 && !ReadLine()) return false;
        return understood;
    }

  private:
    bool ReadLine() {
        for (size_t i = 0; i < plan.lists.size(); ++i) {
            if (!file.Contains(UpperCase(sectionLines[i]))) continue;
            list = &plan.lists[i];
            // Only a session that has a heading loses its present nodes; the others keep what the
            // caller put there.
            list->clear();
            // The list is empty now, and `back()` on it would be undefined.
            if (list == lastNodesList) lastNodesList = nullptr;
            return understood = true;
        }
        if (TextEqualNoCase(file.Key(), "abstractnodes")) {
            int flag = 0;
            if (!file.Ints("ABSTRACTNODES", flag)) return false;
            plan.abstractNodes = flag != 0;
            return understood = true;
        }
        for (const NodeField& field : nodeFields)
            if (TextEqualNoCase(file.Key(), field.name)) return understood = ReadField(field);
        // An unknown key is no error, but does not count as understood either.
        if (!file.Key().empty())
            file.Report("Unknown key \"%s\" is ignored", std::string(file.Key()).c_str());
        return true;
    }

    bool ReadField(const NodeField& field) {
        int value = 0;
        const bool isNumber = file.Ints(UpperCase(field.name), value);  // `Ints` reports anything else
        // A bad number leaves the node's value alone. A bad start time still opens a node,
        // otherwise the lines after it would overwrite the previous one.
        if (!isNumber && field.value != &WeatherNode::StartTime) return true;
        const bool isTime = field.value == &WeatherNode::StartTime || field.value == &WeatherNode::Duration;
        const int32_t least = field.value == &WeatherNode::Temperature ? severestFrost : field.least;
        // Merely reported: the value is stored all the same.
        if (!isTime && (value < least || value > field.most))
            file.Report("%s is %d, but goes from %d to %d", field.name, value, least, field.most);
        if (field.value == &WeatherNode::StartTime) {
            // One node too many makes the whole plan count as damaged, and `Read` falls back to
            // the defaults.
            if (list->size() >= WeatherSchedule::mostNodes) {
                file.Report("a session has %zu nodes at most", WeatherSchedule::mostNodes);
                return false;
            }
            list->emplace_back();
            lastNodesList = list;
        }
        // Null until a first start time has come; values before that have no node and are dropped.
        if (lastNodesList) lastNodesList->back().*field.value = value;
        return true;
    }

    KeywordFile& file;
    WeatherSchedule& plan;
    std::vector<WeatherNode>*list = &plan.lists[WeatherSchedule::practice], *lastNodesList = nullptr;
    bool understood = false;  // at least one line made sense
};

template <size_t count>
std::string_view FindName(const char* const (&names)[count], int32_t number, std::string_view otherwise) {
    return number >= 0 && size_t(number) < count ? names[number] : otherwise;
}

}  // namespace

WeatherSchedule::List WeatherSchedule::GetSessionList(int32_t session) {
    // Numbers outside the known sessions get the practice list. The warm-up shares the race's.
    if (session < SessionNumber::qualifying || session >= SessionNumber::count) return practice;
    return session < SessionNumber::warmup ? qualifying : race;
}

void WeatherSchedule::SetDefaults() {
    abstractNodes = true;
    for (auto& nodes : lists) {
        nodes.assign(usualNodes, firstUsualNode);
        ChainStartTimes(nodes, 0);
    }
}

void WeatherSchedule::ApplyPreset(int32_t setting) {
    // The setting is also the index into `presets`.
    if (setting >= WeatherSetting::sun && setting <= WeatherSetting::rain) {
        for (auto& nodes : lists) {
            // The plan gets the usual number of nodes: further ones would go on with their own weather, and a
            // single one would draw its rain only once.
            const size_t kept = nodes.size();
            nodes.resize(usualNodes, firstUsualNode);
            // Kept nodes hold their times, and only added ones are chained on: with 2 kept, nodes
            // 2 to 4 get new starts. With 5 or more kept, nothing changes here.
            ChainStartTimes(nodes, kept == 0 ? 0 : kept - 1);
            // Begins at `sky`, so that the start and duration survive.
            for (WeatherNode& node : nodes)
                for (int field = sky; field < fieldCount; ++field)
                    node.*nodeFields[field].value = presets[setting].*nodeFields[field].value;
        }
        return;
    }
    if (setting != WeatherSetting::tracksPlan && setting != WeatherSetting::playersPlan) return;
    // Without a track there is no path to read from, and the plan stays as it is.
    if (!GetCurrentTrackEntry()) return;
    SetDefaults();  // the present plan may be another track's, and a file need not have every session
    // A missing or damaged plan of the player's falls through to the track's. The defaults are in
    // place in either case, since `Read` restores them after damage.
    if (setting == WeatherSetting::playersPlan && Read(GetPlayerPlanPath())) return;
    if (!Read(GetTrackPlanPath())) TRACE(3, "The track brings no weather plan");
}

// Takes the node before the list, the reverse of `SetNodeValue`; as both are plain integers, a
// mix-up compiles. Gives -1 where there is no such value.
int32_t WeatherSchedule::GetNodeValue(int32_t node, int32_t list, int32_t field) const {
    return Exists(*this, list, node, field) ? lists[size_t(list)][size_t(node)].*nodeFields[field].value : -1;
}

void WeatherSchedule::SetNodeValue(int32_t list, int32_t node, int32_t field, int32_t value) {
    constexpr int32_t heavy = 2;
    // A value out of range is refused, not clamped.
    if (!Exists(*this, list, node, field) || value < nodeFields[field].least ||
        value > nodeFields[field].most)
        return;
    auto& nodes = lists[size_t(list)];
    nodes[size_t(node)].*nodeFields[field].value = value;
    // Lengthening a node from 30 to 45 minutes at 540 moves the next start from 570 to 585, and
    // all later ones with it.
    if (field == startTime || field == duration) ChainStartTimes(nodes, size_t(node));
    // Choosing a sky replaces the rain density, so a density of one's own must be set after the
    // sky.
    if (field == sky) nodes[size_t(node)].RainDensity = value >= firstStormySky ? heavy : 0;
}

void WeatherSchedule::PickSkies(List list) {
    constexpr int32_t certain = 100;
    for (int32_t node = 0; node < int32_t(lists[list].size()); ++node) {
        // The added 1 lets the last sky, 10, be drawn as well.
        const int32_t drawn = RunTimeRandom() % (nodeFields[sky].most + 1);
        // Goes through the setter so that the rain density follows the sky.
        SetNodeValue(list, node, sky, drawn);
        SetNodeValue(list, node, rainChange, drawn >= firstRainySky ? certain : 0);
    }
}

double GetRainLimit() {
    const KeyValueNode* limit = FindKeyInTrees("LimitWeather", GetSeasonRacesNode(), FindSeasonNode());
    // No entry means no limit.
    if (!limit) return 1;
    // Text that is no number reads as 0, and so does an empty value: then no rain is let through.
    // NaN needs its own test because `clamp` would return it unchanged.
    const double value = std::strtod(limit->value.value_or("").c_str(), nullptr);
    return std::isnan(value) ? 0 : std::clamp(value, 0.0, 1.0);
}

// --- files ----------------------------------------------------------------------------------------
bool WeatherSchedule::Read(std::string_view path) {
    const FolderArchives archives(StripToFolder(path));  // a track's own plan may lie in an archive
    KeywordFile file;
    // A file that cannot be opened leaves the plan untouched.
    if (!file.Open(path)) return false;
    if (PlanReader(file, *this).Read()) return true;
    TRACE(1, "The weather plan \"%s\" is damaged and is not used", std::string(path).c_str());
    // The reader writes straight into this plan, so a failure may leave it half filled.
    SetDefaults();
    return false;
}

bool WeatherSchedule::Write(std::string_view path) const {
    // This title must stay the first line, which the reader passes over.
    std::string text = FormatText("[Weather Info]\nabstractnodes=%d\n", int(abstractNodes));
    for (size_t i = 0; i < lists.size(); ++i) {
        text += FormatText("\n%s\n", sectionLines[i]);
        for (const WeatherNode& node : lists[i])
            for (const NodeField& field : nodeFields)
                text += FormatText("%s=(%d)\n", field.name, node.*field.value);
    }
    MakeDirectoryTree(StripToFolder(path));
    return WriteBinaryFile(path, text + "\n");
}

std::string WeatherSchedule::GetTrackPlanPath() {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track ? std::string(StripToFolder(track->path)) + track->name + ".wet" : "";
}

std::string WeatherSchedule::GetPlayerPlanPath() {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track ? playerFile->GetProfileFolder() + "Settings\\" + track->name + "\\" + track->name + "s.wet"
                 : "";
}

// --- names ----------------------------------------------------------------------------------------
std::string GetSkyTypeName(int32_t sky) {
    // Indexed by the sky's number, 0 to 10, so it must grow together with the range in
    // `nodeFields`. Unlike the names below, these are translated.
    static constexpr const char* names[] = {
        "Clear",           "Light Clouds",          "Partially Cloudy",        "Mostly Cloudy",
        "Overcast",        "Light Cloudy & Rain",   "Partially Cloudy & Rain", "Mostly Cloudy & Rain",
        "Overcast & Rain", "Mostly Cloudy & Storm", "Overcast & Storm"};
    return TranslateText(FindName(names, sky, "invalid!"));
}

std::string_view GetWindDirectionName(int32_t direction) {
    // Clockwise in steps of 45 degrees, 0 to 7.
    static constexpr const char* names[] = {"North", "North East", "East", "South East",
                                            "South", "SouthWest",  "West", "North West"};
    return FindName(names, direction, "Straight up!");
}

std::string_view GetRainDensityName(int32_t density) {
    static constexpr const char* names[] = {"Light", "Medium", "Heavy"};
    return FindName(names, density, "Hurricane!");
}

std::string_view GetNodeFieldName(int32_t field) {
    // These are the keys of the plan file, so renaming one for display would change the format.
    return field >= 0 && field < WeatherSchedule::fieldCount ? nodeFields[field].name : "failure!";
}

std::string_view GetNodeSlotName(int32_t slot) {
    // One name for each of the usual five nodes.
    static constexpr const char* names[] = {"Start", "%25", "%50", "%75", "Finish"};
    return FindName(names, slot, "failure!");
}
