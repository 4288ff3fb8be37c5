#include "ai/editor/driveredit.h"

#include <algorithm>

#include "ai/driver/aidriver.h"
#include "ai/driver/talent.h"
#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "devtools/devtoolbox.h"
#include "foundation/folderregistry.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"

namespace {

constexpr int32_t drivingLineKey = 0, stepsKey = 13;
constexpr int stepCount = 8;
constexpr float tenth = 0.1f;

struct Ability {
    int32_t number;  // a button's value is this plus `addDriverKey` or `addTrackKey`
    const char *key, *driverButton, *trackButton;
    const char* firstValue = "100.0";
    float least = 0;
};
constexpr Ability abilities[] = {
    {1, "Aggression", "Add Aggression", "Add Track Specific Aggression"},
    {2, "Reputation", "Add Reputation", "Add Track Specific Reputation"},
    {4, "Composure", "Add Composure", "Add Track Specific Composure"},
    {5, "Speed", "Add Speed", "Add Track Specific Speed"},
    {6, "QualifySpeed", "Add Qualifying Speed", "Add Track Specific Qualifying Speed"},
    {7, "WetSpeed", "Add Wet Speed", "Add Track Specific Wet Speed"},
    {8, "StartSkill", "Add Start Skill", "Add Track Specific Start Skill"},
    {9, "Crash", "Add Crash", "Add Track Specific Crash"},
    {10, "CompletedLaps", "Add CompletedLaps", "Add Track Specific CompletedLaps"},
    {11, "MinRacingSkill", "Add Min Skill", "Add Track Specific MinRacingSkill"},
    {12, "CorneringCaution", "Add Corner Caution", "Add Track Specific Corning Caution", "50.0", tenth},
};

constexpr std::pair<const char*, const char*> newDriver[] = {{"Nationality", "American"},
                                                             {"DateofBirth", "26-2-1984"},
                                                             {"Starts", "0"},
                                                             {"Poles", "0"},
                                                             {"Wins", "0"},
                                                             {"DriversChampionships", "0"},
                                                             {"Aggression", "100.0"},
                                                             {"Reputation", "100.0"},
                                                             {"Courtesy", "100.0"},
                                                             {"Composure", "100.0"},
                                                             {"Speed", "100.0"},
                                                             {"QualifySpeed", "100.0"},
                                                             {"WetSpeed", "100.0"},
                                                             {"StartSkill", "100.0"},
                                                             {"Crash", "0.0"},
                                                             {"Recovery", "100.0"},
                                                             {"CompletedLaps", "100.0"},
                                                             {"MinRacingSkill", "90.0"}};

int32_t GetAddCommand(int32_t key, bool forTrack) {
    return key + (forTrack ? DriverEdit::addTrackKey : DriverEdit::addDriverKey);
}

// Adds a node under the step lock, since a pit stop may read the talents at any time.
KeyValueNode& Append(KeyValueNode& parent, std::string_view name,
                     std::optional<std::string_view> value = {}) {
    const StepLock lock;
    return *talentTree.AddNode(name, value, std::string(talentTree.GetSourceName(parent.source)), &parent);
}

void AppendSteps(KeyValueNode& section, const std::array<float, stepCount>& speeds) {
    Append(section, "StepDistance", "5.0");
    for (int i = 0; const float speed : speeds)
        Append(section, FormatText("StepSpeed%d", ++i), FormatText("%.1f", speed));
}

const VehicleEntry* GetViewedEntry() {
    const VehicleSlot* const viewed = dynMan->GetViewedSlot();
    return viewed ? GetVehicleEntry(viewed->vehicleIndex) : nullptr;
}

}  // namespace

void DriverEdit::Reset() {
    selected = nullptr;
    fields.clear();
}

bool DriverEdit::Run(int32_t command) {
    switch (command) {
        case save:
            Save();
            return true;
        case sendToDriver:
            SendToDriver();
            return true;
        case showTrackOverrides:
            ShowTrackMenu();
            return true;
        case createDriver:
            CreateDriver();
            break;
        case addTrackOverrides:
            if (const KeyValueNode* const track = GetSeasonRacesNode(); track && selected)
                Append(*selected, track->name);
            break;
        case loadCurrentDriver:
        case editDriverStats:
            SelectViewedDriver();
            break;
        default:
            if (command < addDriverKey || command > addTrackKey + stepsKey) return false;
            const bool forTrack = command >= addTrackKey;
            AddKey(command - GetAddCommand(0, forTrack), forTrack);
    }
    ShowMenu();
    return true;
}

// --- changing the talent files --------------------------------------------------------------------

void DriverEdit::SelectViewedDriver() {
    const VehicleEntry* const entry = GetViewedEntry();
    const KeyValueNode* const block = entry ? talentTree.root.Find(entry->classes) : nullptr;
    selected = block ? block->Find(entry->drivers[0]) : nullptr;
}

void DriverEdit::AddKey(int32_t key, bool forTrack) {
    KeyValueNode* const section = selected && forTrack ? FindTrackTalent(*selected) : selected;
    if (!section) return;
    if (key == drivingLineKey) Append(*section, "DrivingLine", "FASTEST");
    if (key == stepsKey) AppendSteps(*section, {15, 25, 35, 45, 55, 65, 85, 200});
    for (const Ability& ability : abilities)
        if (key == ability.number) Append(*section, ability.key, ability.firstValue);
}

void DriverEdit::CreateDriver() {
    const VehicleEntry* const entry = GetViewedEntry();
    if (!entry) return;
    KeyValueNode* block = talentTree.root.Find(entry->classes);
    if (block && block->Find(entry->drivers[0])) return;
    if (!block) {
        {
            const StepLock lock;
            block = talentTree.AddNode(entry->classes, {},
                                       MakePath(Folder::talent, EscapeFileName(entry->classes) + ".rcd"));
        }
        AppendSteps(Append(*block, "default"), {25, 32, 40, 55, 75, 95, 115, 200});
    }
    selected = &Append(*block, entry->drivers[0]);
    for (const auto& [key, value] : newDriver) Append(*selected, key, value);
}

void DriverEdit::ApplyChanges() {
    for (Field& field : fields) {
        if (field.whole == field.appliedWhole && field.value == field.appliedValue) continue;
        field.appliedWhole = field.whole;
        field.appliedValue = field.value;
        const StepLock lock;
        if (field.kind == Field::count) field.leaf->value = FormatText("%d", field.whole);
        if (field.kind == Field::number) field.leaf->value = FormatText("%.1f", field.value);
        if (field.kind == Field::line && size_t(field.whole) < aiDatabase->drivingLines.size())
            field.leaf->value = aiDatabase->drivingLines[size_t(field.whole)].name;
    }
}

bool DriverEdit::Save() {
    if (!selected) return false;
    const std::string fileName(talentTree.GetSourceName(selected->source));
    MakeDirectoryTree(StripToFolder(fileName));
    // All classes that came from this file are written, so that none gets lost.
    const bool saved = WriteSafely(fileName, [&](SmartFile& file) {
        for (const auto& block : talentTree.root.children)
            if (block->source == selected->source) block->Write(file, 0, false);
    });
    if (!saved) TRACE(1, "Cannot write \"%s\"", fileName.c_str());
    ShowEditorMessage(saved ? "Saved: " + fileName : "DID NOT SAVE, check file is not read only");
    return saved;
}

void DriverEdit::SendToDriver() const {
    VehicleSlot* const viewed = dynMan->GetViewedSlot();
    if (!viewed || !selected) return;
    const StepLock lock;
    viewed->aiDriver->LoadTalent(selected->name);
}

// --- pages ----------------------------------------------------------------------------------------

void DriverEdit::BeginPage() {
    ApplyChanges();
    toolBox.Reset("Driver Edit");
    fields.clear();
}

void DriverEdit::ShowMenu() {
    constexpr int32_t largestCount = 999999;
    BeginPage();
    if (selected) {
        AddDriverChoice();
        for (const char* key : {"Starts", "Poles", "Wins", "DriversChampionships"})
            if (Field* const field = AddField(*selected, key, Field::count))
                toolBox.AddIntVar(key, field->whole, largestCount, "superfluous");
        AddAbilities(*selected, false);
        if (TextEqualNoCase(selected->name, "default")) AddSteps(*selected, false);
        AddDrivingLine(*selected, false);
        if (FindTrackTalent(*selected))
            toolBox.AddItem("", showTrackOverrides, "Enter Track OverRides Menu");
        else
            toolBox.AddItem("", addTrackOverrides, "Add Track Overrides");
    } else {
        toolBox.AddItem("", createDriver, "Make new driver RCD file");
    }
    toolBox.AddItem("", save, "Save");
    toolBox.AddItem("", sendToDriver, "Send Changes to Driver");
    toolBox.AddItem("", loadCurrentDriver, "Load Current Driver");
    AddTrackValues();
    toolBox.AddItem("", back, "<-- Back");
    for (const char* group : {"track", "superfluous", "ability"})
        toolBox.Define(FormatText("/%s close ", group));
}

void DriverEdit::ShowTrackMenu() {
    BeginPage();
    if (KeyValueNode* const section = selected ? FindTrackTalent(*selected) : nullptr) {
        AddAbilities(*section, true);
        AddSteps(*section, true);
        AddDrivingLine(*section, true);
    }
    toolBox.AddItem("", editDriverStats, "go back to RCD edit");
}

void DriverEdit::AddDriverChoice() {
    KeyValueNode* const block = selected->parent;
    std::vector<platform::BarChoice> names;
    int32_t index = 0;
    for (const auto& section : block->children) {
        if (section.get() == selected) index = int32_t(names.size());
        names.push_back({int32_t(names.size()), section->name});
    }
    platform::DefineBarChoices("Driver Names", std::move(names));
    const auto choose = [this, block](int32_t choice) {
        if (KeyValueNode* const section = block->GetChild(choice)) selected = section;
        ShowMenu();
    };
    toolBox.AddCallbackVar(
        "Driver",
        platform::BarVariable::With<int32_t>([index] { return index; }, choose).From("Driver Names"));
}

DriverEdit::Field* DriverEdit::AddField(KeyValueNode& section, std::string_view key, Field::Kind kind) {
    KeyValueNode* const leaf = section.Find(key);
    if (!leaf) return nullptr;
    const float value = kind == Field::line ? float(FindDrivingLine(leaf->value.value_or("")).value_or(0))
                                            : ReadTalentNumber(section, key).value_or(0);
    return &fields.emplace_back(Field{kind, leaf, int32_t(value), int32_t(value), value, value});
}

bool DriverEdit::AddNumber(KeyValueNode& section, std::string_view key, float least, float most,
                           std::string_view group) {
    Field* const field = AddField(section, key, Field::number);
    if (field) toolBox.AddFloatVar(key, field->value, least, most, tenth, group);
    return field != nullptr;
}

void DriverEdit::AddAbilities(KeyValueNode& section, bool forTrack) {
    const char* const group = forTrack ? "" : "ability";
    for (const Ability& ability : abilities)
        if (!AddNumber(section, ability.key, ability.least, 100, group))
            toolBox.AddItem(group, GetAddCommand(ability.number, forTrack),
                            forTrack ? ability.trackButton : ability.driverButton);
}

void DriverEdit::AddSteps(KeyValueNode& section, bool forTrack) {
    const char* const group = forTrack ? "" : "base parameters";
    if (!AddNumber(section, "StepDistance", forTrack ? tenth : 0.5f, forTrack ? 100 : 10, group))
        toolBox.AddItem(group, GetAddCommand(stepsKey, forTrack),
                        forTrack ? "Add Track Specific Speed Steps" : "Add Step Distance");
    for (int step = 1; step <= stepCount; ++step)
        AddNumber(section, FormatText("StepSpeed%d", step), forTrack ? tenth : float(step),
                  forTrack ? 100 : float(120 + 10 * step), group);
}

void DriverEdit::AddDrivingLine(KeyValueNode& section, bool forTrack) {
    Field* const field = AddField(section, "DrivingLine", Field::line);
    if (!field) {
        toolBox.AddItem("", GetAddCommand(drivingLineKey, forTrack), "Add Driving line");
        return;
    }
    platform::DefineBarChoices("Current Path", WaypointEditor::BuildPathEnum(false));
    toolBox.AddCallbackVar("Current Path", platform::BarVariable::Of(field->whole).From("Current Path"));
}

void DriverEdit::AddTrackValues() {
    PathSettings& track = *aiDatabase;
    // The values that follow are saved with the track's path, not with the drivers.
    const auto add = [&](const char* name, float& value, float least, float most, float step = 0.01f) {
        const auto set = [&value](float changed) {
            const StepLock lock;
            value = changed;
            waypointEditor->NoteChange();
        };
        toolBox.AddCallbackVar(name, platform::BarVariable::With<float>([&value] { return value; }, set),
                               FormatText("min=%f max=%f step=%f group=track", least, most, step));
    };
    const PathSettings limits;  // the reader of the path's file has the same limits
    add("Worst %", track.WorstAdjust, limits.WorstAdjust, 2);
    add("100 %", track.MidAdjust, 0.5f, 2);
    add("Best %", track.BestAdjust, 0.5f, limits.BestAdjust);
    add("AI Spread", track.AIRange, 0.01f, 1);
    add("Acceleration effect", track.AISpec[0], 0, 0.99f);
    add("Max Speed effect", track.AISpec[1], 0, 1);
    add("Corner effect", track.AISpec[2], 0, 1);
    add("Brake effect", track.AISpec[3], 0, 1);
    add("Draft Stickiness", track.AIDraftStickiness, -10, 50, 0.05f);
}
