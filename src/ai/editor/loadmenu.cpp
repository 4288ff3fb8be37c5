// The page that picks a file of the track's folder to load from. Only pit spots are ever read: from a shape
// of a text export, or from numbered curves that each end in a point.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aseimport.h"
#include "ai/path/restructure.h"
#include "foundation/configline.h"
#include "foundation/directoryscan.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "hud/editormessages.h"
#include "vehicle/vehicle.h"

namespace {

using Command = EditorCommand;

constexpr size_t mostFiles = 8;

struct LoadChoice {
    int32_t command;
    const char* label;
};
constexpr LoadChoice loadChoices[] = {
    {Command::loadPitSpots, "Load pit locations from file"},
    {129, "load fastest line from file"},
    {135, "load left line from file"},
    {130, "load right line from file"},
    {131, "load cheat speeds from file"},
    {132, "load start locations from file"},
    {133, "load teleport locations from file"},
    {134, "load pit lane from file"},
};

// The curves are numbered from 0 or from 1, with or without a leading 0.
std::vector<Vec3> ReadPitCurves(SmartFile& file) {
    constexpr float farthest = 1e5f;  // m
    std::vector<Vec3> points;
    int expected = 1;
    bool inCurve = false;
    ConfigLine line;
    const auto isHeader = [&](int number) {
        return line.LineEquals(FormatText("AICURVE_PITTOSTOP_%d", number)) ||
               line.LineEquals(FormatText("AICURVE_PITTOSTOP_0%d", number));
    };
    for (std::string text; file.Gets(text);) {
        line.Normalize(text);
        if (Vec3 v; inCurve && line.ReadFloats("pos", v.x, v.y, v.z) && v.Length() < farthest) {
            points.back() = {v.x, v.y, -v.z};
        } else if (!inCurve || !line.LineEquals("{")) {
            if (isHeader(0)) expected = 0, points.clear();
            inCurve = isHeader(expected);
            if (inCurve) ++expected, points.emplace_back();
        }
    }
    return points;
}

// The curves end under the car's middle, and a place is where its nose stands: `noseLength` m further on.
void SetPitSpotsFromCurves(AIDatabase& path, std::vector<Vec3> points, float noseLength) {
    points.resize(std::min(points.size(), path.pits.size()));
    Vec3 toNext;
    for (size_t i = 0; i < points.size(); ++i) {
        if (points[i] == Vec3()) continue;  // a curve without a point
        if (i + 1 < points.size() && points[i + 1] != Vec3()) toNext = points[i + 1] - points[i];
        const bool follows = i > 0 && points[i - 1] != Vec3();
        path.pits[i].position = points[i] - toNext.Normalized() * noseLength;
        path.pits[i].orientation = FaceAwayFrom(follows ? points[i] - points[i - 1] : toNext);
    }
}

bool LoadPitSpots(AIDatabase& path, const std::string& fileName) {
    SmartFile file;
    if (!file.OpenRead(fileName)) return false;
    if (UpperCase(fileName).ends_with(".ASE"))
        return SkipToShape(file, "pitpositions") &&
               ImportLocationsFromASE(path, file, AIDatabase::ImportedLocations::pitSpots);
    const VehicleSlot* const viewed = dynMan->GetViewedSlot();
    const std::vector<Vec3> points = ReadPitCurves(file);
    SetPitSpotsFromCurves(path, points, viewed ? viewed->vehicle->GetReferenceOffset().Length() : 0);
    return !points.empty();
}

}  // namespace

void WaypointEditor::ShowLoadMenu() {
    toolBox.Reset("Load Path Menu");
    for (const LoadChoice& choice : loadChoices) toolBox.AddItem("", choice.command, choice.label);
    toolBox.AddItem("", Command::back, backLabel);
}

void WaypointEditor::ShowFilePicker() {
    pickedFiles.clear();
    for (const char* pattern : {"*.ASE", "*.MTN", "*.AIW"}) {
        DirectoryScan scan;
        scan.Scan(pattern, StripToFolder(aiDatabase->aiwPath));
        scan.Sort();
        pickedFiles.insert(pickedFiles.end(), scan.begin(), scan.end());
    }
    pickedFiles.resize(std::min(pickedFiles.size(), mostFiles));
    toolBox.Reset();
    toolBox.AddItem("", Command::none, "Pick File to Load. ctrl ignore dry, shft ignore wet");
    for (int32_t command = Command::firstPickedFile; const std::string& fileName : pickedFiles)
        toolBox.AddItem("", command++, fileName);
    toolBox.AddItem("", Command::back, backLabel);
}

bool WaypointEditor::RunLoadCommand(int32_t command) {
    if (command == Command::loadMenu) {
        ShowLoadMenu();
    } else if (std::ranges::count(loadChoices, command, &LoadChoice::command) > 0) {
        loadsPitSpots = command == Command::loadPitSpots;
        ShowFilePicker();
    } else if (const auto picked = size_t(command - Command::firstPickedFile); picked < pickedFiles.size()) {
        if (!loadsPitSpots) {
            RecomputeDerivedValues(*aiDatabase);
            ShowEditorMessage("nothing was loaded: only pit locations can be read from a file");
        } else if (LoadPitSpots(*aiDatabase, pickedFiles[picked])) {
            NoteChange();
        }
        ShowMainMenu();
    } else {
        return false;
    }
    return true;
}
