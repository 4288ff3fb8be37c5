// The pages on which grid places, pit spots, garages and the safety car's places are taken from where the
// viewed car stands. A button of 0 or more records that place; those below turn the page or leave.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/restructure.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"
#include "input/devices/keyboard.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t exitButton = -2, growButton = -3, firstPageButton = -4;
constexpr int32_t perPage = 8;

constexpr int32_t garagesPerPit = 3, pitsPerGaragePage = 4,
                  garagesPerPage = garagesPerPit * pitsPerGaragePage;
constexpr int32_t garagePages = 13, firstGaragePageButton = -2, garageExitButton = -15;

const char* DescribePlace(const LocationEntry& entry) { return entry.IsZero() ? "(empty)" : "(done)"; }

// Records where the viewed car stands as a place that no spur leads to, such as a garage. False when the
// table has no such place.
bool RecordPlace(std::vector<LocationEntry>& table, int32_t index) {
    const VehicleSlot* const viewed = dynMan->GetViewedSlot();
    if (!viewed || size_t(index) >= table.size()) return false;
    const Vehicle::Pose pose = viewed->vehicle->GetReferencePose();
    table[size_t(index)].position = pose.position;
    table[size_t(index)].orientation = pose.angles;
    return true;
}

int32_t GetPageOf(int32_t command) { return command >= 0 ? command / perPage : firstPageButton - command; }

void AddPageButton(DevToolBox& toolBox, int32_t page) {
    toolBox.AddItem("", firstPageButton - page,
                    FormatText("see slots %d-%d", page * perPage + 1, (page + 1) * perPage));
}

int32_t GetGarageIndex(int32_t item) {
    return item / garagesPerPit + item % garagesPerPit * aiDatabase->pitspots;
}

// Records a place that a spur leads to. The spurs are removed, and made anew before the next session.
bool RecordJoinedPlace(AIDatabase& path, std::vector<LocationEntry>& table, int32_t index) {
    if (!RecordPlace(table, index)) return false;
    WaypointEditor::ResetSpecialWaypoints(path);
    return true;
}

// Makes room for more grid places. The spurs are removed first, since their branches are numbered by the
// tables' sizes.
void GrowGrids(AIDatabase& path) {
    WaypointEditor::ResetSpecialWaypoints(path);
    path.startinggrid += perPage;
    for (std::vector<LocationEntry>* table : {&path.grid, &path.altGrid, &path.teleport})
        table->resize(size_t(path.startinggrid));
    NumberSpurBranches(path);
}

}  // namespace

void WaypointEditor::ShowLocationMenu() {
    using Command = EditorCommand;
    const int32_t done = aiDatabase->trackState;
    toolBox.Reset("Location Recording Menu");
    toolBox.AddItem("", Command::pitLocations,
                    std::string("add pit location") + DoneMark(done & TrackState::pitLocationsDone));
    toolBox.AddItem("", Command::garageLocations, "add garage location");
    toolBox.AddItem("", Command::auxLocations, "add aux location");
    toolBox.AddItem("", Command::altStartLocations, "add alt start location");
    toolBox.AddItem("", Command::startLocations,
                    std::string("add start location") + DoneMark(done & TrackState::startLocationsDone));
    toolBox.AddItem("", Command::back, backLabel);
}

bool WaypointEditor::OpenLocationMenu(int32_t command) {
    switch (command) {
        case EditorCommand::locationMenu:
            ShowLocationMenu();
            return true;
        case EditorCommand::auxLocations:
            state = EditorState::auxLocations;
            ShowAuxMenu();
            return true;
        case EditorCommand::startLocations:
        case EditorCommand::altStartLocations:
            state = command == EditorCommand::startLocations ? EditorState::startLocations
                                                             : EditorState::altStartLocations;
            ShowStartMenu(0);
            return true;
        case EditorCommand::pitLocations:
            state = EditorState::pitLocations;
            currentPit = -1;
            ShowPitMenu(0);
            return true;
        case EditorCommand::garageLocations:
            state = EditorState::garageLocations;
            ShowGarageMenu(0);
            return true;
        default:
            return false;
    }
}

void WaypointEditor::RunLocationCommand(int32_t command) {
    AIDatabase& path = *aiDatabase;
    if (state == EditorState::pitLocations) StepThroughPits();
    if (command == EditorCommand::none) return;
    if (command == (state == EditorState::garageLocations ? garageExitButton : exitButton))
        return ReturnToMainMenu();

    switch (state) {
        case EditorState::auxLocations:
            if (RecordPlace(path.aux, command)) NoteChange();
            return ShowAuxMenu();
        case EditorState::pitLocations:
            if (RecordJoinedPlace(path, path.pits, command)) NoteChange();
            return ShowPitMenu(GetPageOf(command));
        case EditorState::garageLocations:
            if (command < 0) return ShowGarageMenu(firstGaragePageButton - command);
            if (!RecordPlace(path.garages, GetGarageIndex(command))) return;
            NoteChange();
            ShowEditorMessage("position noted!!");
            return ShowGarageMenu(command / garagesPerPage, command);
        default:
            RunGridCommand(command);
    }
}

void WaypointEditor::ShowAuxMenu() {
    toolBox.Reset("Aux Location Menu");
    toolBox.AddItem("", 0, FormatText("Pace Car Formation Start %s", DescribePlace(aiDatabase->aux[0])));
    toolBox.AddItem("", 1, FormatText("Pace Car Pit Start %s", DescribePlace(aiDatabase->aux[1])));
    toolBox.AddItem("", exitButton, "exit aux loc");
}

// --- the two grids --------------------------------------------------------------------------------

void WaypointEditor::RunGridCommand(int32_t command) {
    AIDatabase& path = *aiDatabase;
    const bool alternate = state == EditorState::altStartLocations;
    std::vector<LocationEntry>& table = alternate ? path.altGrid : path.grid;
    if (command == growButton) {
        GrowGrids(path);
        NoteChange();
        return ShowStartMenu(0);
    }
    if (RecordJoinedPlace(path, table, command)) {
        if (alternate) path.trackState |= TrackState::startLocationsDone;
        const auto [branchId, spacing] = alternate ? path.autogenaltgrid : path.autogengrid;
        if (branchId >= 0) GenerateGrid(path, table, branchId, float(spacing));
        NoteChange();
    }
    ShowStartMenu(GetPageOf(command));
}

void WaypointEditor::ShowStartMenu(int32_t page) {
    const bool alternate = state == EditorState::altStartLocations;
    const std::vector<LocationEntry>& table = alternate ? aiDatabase->altGrid : aiDatabase->grid;
    const char* const kind = alternate ? "alt start" : "start";
    const int32_t first = page * perPage, count = aiDatabase->startinggrid;
    toolBox.Reset(alternate ? "Alt Start Locations Menu" : "Start Locations Menu");
    for (int32_t place = first; place < std::min(first + perPage, count); ++place)
        toolBox.AddItem(
            "", place,
            FormatText("record %s loc %d %s", kind, place + 1, DescribePlace(table[size_t(place)])));
    AddPageButton(toolBox, first + 2 * perPage <= count ? page + 1 : 0);
    toolBox.AddItem("", exitButton, FormatText("exit %s loc", kind));
    toolBox.AddItem("", growButton, FormatText("create 8 more %s positions", kind));
}

// --- pits and garages -----------------------------------------------------------------------------

void WaypointEditor::ShowPitMenu(int32_t page, std::string_view pageLabel, int32_t nextPage) {
    const int32_t first = page * perPage, count = aiDatabase->pitspots;
    toolBox.Reset("Pit Locations Menu");
    for (int32_t pit = first; pit < first + perPage; ++pit) {
        const std::string label = pit < count ? FormatText("record pit loc %d %s", pit + 1,
                                                           DescribePlace(aiDatabase->pits[size_t(pit)]))
                                              : "N/A";
        toolBox.AddItem("", pit, pit == currentPit ? label + "<<<<<<" : label);
    }
    if (pageLabel.empty())
        AddPageButton(toolBox, first + perPage < count ? page + 1 : 0);
    else
        toolBox.AddItem("", firstPageButton - nextPage, pageLabel);
    toolBox.AddItem("", exitButton, "exit pit loc");
}

// Ctrl+N and Ctrl+P put the player's car into the next and the previous pit.
void WaypointEditor::StepThroughPits() {
    constexpr int32_t cycle = 44;
    constexpr std::array pageLabels{"see slots 9-16",  "see slots 17-24", "see slots 25-32",
                                    "see slots 33-40", "see slots 40-48", "see slots 0-8"};
    const bool forward = TakeKeys(ScanCode::leftCtrl, ScanCode::n);
    if (!forward && !TakeKeys(ScanCode::leftCtrl, ScanCode::p)) return;
    const int32_t pit = forward ? (currentPit + 1) % cycle : currentPit > 0 ? currentPit - 1 : cycle - 1;
    const LocationEntry& spot = aiDatabase->pits[size_t(pit)];
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player || spot.IsZero()) return;

    const StepLock lock;
    currentPit = pit;
    player->vehicle->SetReferencePose(spot.orientation, spot.position, false);
    const int32_t page = pit / perPage;
    ShowPitMenu(page, pageLabels[size_t(page)], (page + 1) % int32_t(pageLabels.size()));
}

void WaypointEditor::ShowGarageMenu(int32_t page, int32_t marked) {
    toolBox.Reset("Garage Locations Menu");
    for (int32_t item = page * garagesPerPage; item < (page + 1) * garagesPerPage; ++item) {
        const int32_t pit = item / garagesPerPit + 1, garage = item % garagesPerPit + 1;
        const LocationEntry& entry = aiDatabase->garages[size_t(GetGarageIndex(item))];
        const char* const mark = item == marked                              ? "(done!!!)"
                                 : entry.IsZero() && garage == garagesPerPit ? "(not required)"
                                                                             : DescribePlace(entry);
        toolBox.AddItem("", item, FormatText("record pit %d garage %d %s", pit, garage, mark));
    }
    const int32_t next = (page + 1) % garagePages;
    toolBox.AddItem(
        "", firstGaragePageButton - next,
        FormatText("see pits %d-%d garages", next * pitsPerGaragePage + 1, (next + 1) * pitsPerGaragePage));
    toolBox.AddItem("", garageExitButton, "exit garage loc");
}
