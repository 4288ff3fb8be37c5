// The page on which driving lines are chosen, shown, named, copied and deleted.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "foundation/configline.h"
#include "foundation/text.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"

namespace {

using Command = EditorCommand;

constexpr std::string_view textKindChoices =
    " val='0 {calculated speed}, 1 {recorded speed}, 2 {ai speed}, 3 {radius}, 4 {recorded time}, "
    "5 {ai time}, 6 {ID}, 7 {AI thinking}, 8 {drift mode}, 9 {crest radius}, 10 {Abstract}'";

void AddLineChoice(DevToolBox& toolBox, std::string_view name, int32_t& line, bool withNone) {
    platform::DefineBarChoices(name, WaypointEditor::BuildPathEnum(withNone));
    toolBox.AddCallbackVar(name, platform::BarVariable::Of(line).From(name));
}

// Marks a driving line as deleted, or takes that mark away. The first three cannot be deleted, as the AI
// needs them.
bool ToggleDeleted(AIDatabase& path, int32_t line) {
    constexpr int32_t firstAdded = 3;
    if (line < firstAdded) return false;
    const std::string& name = path.drivingLines[size_t(line)].name;
    if (std::erase(path.deletedLines, name) == 0) path.deletedLines.push_back(name);
    return true;
}

// Whether the name can be read back from the path file, whose reader takes comments, quotes and braces for
// something else.
bool ComesBackFromFile(std::string_view name) {
    ConfigLine line;
    std::string read;
    return line.Normalize("definepath=" + std::string(name)) == ConfigLine::content &&
           line.ReadQuoted("definepath", read) && TextEqualNoCase(read, name);
}

}  // namespace

std::vector<platform::BarChoice> WaypointEditor::BuildPathEnum(bool withNone) {
    std::vector<platform::BarChoice> choices;
    if (withNone) choices.push_back({EditorDisplay::noLine, "NONE"});
    for (int32_t i = 0; const DrivingLine& line : aiDatabase->drivingLines)
        choices.push_back(
            {i++, line.name + (std::ranges::count(aiDatabase->deletedLines, line.name) ? " [X]" : "")});
    return choices;
}

void WaypointEditor::ShowPathMenu() {
    constexpr float largestOffset = 20;  // m
    constexpr const char* visibleLabels[] = {"Visible/Actionable Path (w)", "Visible Path 2 (g)",
                                             "Visible Path 3 (r)"};
    constexpr const char* textLabels[] = {"text for Path 1", "text for Path 2", "text for Path 3"};
    toolBox.Reset("Path manipulation");
    AddLineChoice(toolBox, "Current Path", display.currentLine, false);
    toolBox.AddItem("", Command::deleteLine, "(Un)Delete Current Path");
    toolBox.AddItem("", Command::recordBest, "Record a new best path");
    for (size_t i = 0; const char* label : visibleLabels)
        AddLineChoice(toolBox, label, display.visibleLines[i++], true);
    toolBox.AddFloatVar("Copy Offset", copyOffset, -largestOffset, largestOffset, 0.1f);
    toolBox.AddItem("", Command::copyLine, "Copy Path 2 onto Path 1");
    toolBox.AddItem("", Command::nameLine, "Name a new path");
    toolBox.AddBoolVar("Ready AI speed trial", readyForSpeedTrial);
    toolBox.AddItem("", Command::toggleSpeedText,
                    display.Shows(EditorDisplay::speedText) ? "hide Speed Text" : "show Speed Text");
    for (size_t i = 0; const char* label : textLabels)
        toolBox.AddEnumVar(label, display.textKinds[i++], textKindChoices);
    toolBox.AddItem("", Command::back, backLabel);
}

bool WaypointEditor::RunLineCommand(int32_t command) {
    constexpr size_t longestName = 127;
    switch (command) {
        case Command::recordBest:
            toolBox.Reset(FormatText("Recording %s Path",
                                     aiDatabase->drivingLines[size_t(display.currentLine)].name.c_str()));
            toolBox.AddItem("", Command::none, "Waiting to cross line");
            startLineNotification = true;
            state = EditorState::waitingForLine;
            return true;
        case Command::copyLine:
            CopyLine(false);
            return true;
        case Command::deleteLine:
            if (ToggleDeleted(*aiDatabase, display.currentLine)) NoteChange();
            break;
        case Command::nameLine:
            if (optionsScreens)
                AddDrivingLine(PromptForText("", "Edit Caption1", longestName));
            else
                ShowEditorMessage("a name is typed in the menus: start without +skipoptions");
            break;
        case Command::toggleSpeedText:
            display.flags ^= EditorDisplay::speedText;
            break;
        case Command::pathMenu:
            break;
        default:
            return false;
    }
    ShowPathMenu();
    return true;
}

void WaypointEditor::AddDrivingLine(std::string_view name) {
    constexpr float untimed = 99999.9f;  // s
    std::vector<DrivingLine>& lines = aiDatabase->drivingLines;
    name = TrimBlanks(name);
    if (name.empty()) return;
    if (std::ssize(lines) >= Waypoint::maxLines)
        return ShowEditorMessage(FormatText("a track has at most %d paths", Waypoint::maxLines));
    // Names must differ: a line is deleted, and chosen by drivers, by its name.
    if (std::ranges::any_of(lines, [&](const DrivingLine& line) { return TextEqualNoCase(line.name, name); }))
        return ShowEditorMessage("a path of that name exists");
    if (!ComesBackFromFile(name)) return ShowEditorMessage("the path file cannot hold such a name");

    const StepLock lock;
    lines.push_back({std::string(name), untimed});
    for (Waypoint& waypoint : aiDatabase->waypoints) waypoint.lines.resize(lines.size());
    NoteMovedLines();
}

void WaypointEditor::CopyLine(bool selectedOnly) {
    const int32_t target = display.visibleLines[0], source = display.visibleLines[1];
    if (target == EditorDisplay::noLine || source == EditorDisplay::noLine) return;
    for (Waypoint& waypoint : aiDatabase->InUse()) {
        if (selectedOnly && !waypoint.selected) continue;
        waypoint.lines[size_t(target)] = waypoint.lines[size_t(source)];
        waypoint.lines[size_t(target)].lateral += copyOffset;
    }
    NoteMovedLines();
}
