// A new path is recorded from the player's car and stored as the main path, a pit lane or a further piece.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/restructure.h"
#include "game/dynman.h"
#include "hud/editormessages.h"
#include "vehicle/vehicle.h"

namespace {

// Allows for more pit lanes. The spurs are removed first, since their branches are numbered after the pit
// lanes.
void MakeRoomForPitLane(AIDatabase& path, int32_t lane) {
    if (path.pitlanes >= lane) return;
    WaypointEditor::ResetSpecialWaypoints(path);
    path.pitlanes = lane;
    NumberSpurBranches(path);
}

// A recorded lap never ends just where it began, and the AI would brake for a kink there in every lap. So the
// end of the lap is bent to lead over to its start.
void JoinEnds(std::vector<Vec3>& lap) {
    constexpr size_t longestBlend = 40;
    const size_t blended = std::min(longestBlend, lap.size() / 2);
    const Vec3 missing = lap[0] - (lap[1] - lap[0]) - lap.back();
    for (size_t i = 0; i < blended; ++i) {
        const float share = 1 - float(i) / float(blended);
        lap[lap.size() - 1 - i] += missing * (share * share * (3 - 2 * share));
    }
}

struct Passage {
    Vec3 position, velocity;
};

// Where the car was between two frames. A straight line would not do: the car may be in a bend, and a slow
// machine draws a frame only every few metres.
Vec3 Interpolate(const Passage& from, const Passage& to, float t) {
    const Vec3 way = to.position - from.position;
    const auto heading = [&](const Vec3& velocity) {
        constexpr float slowest = 1;  // m/s
        return velocity.Length() > slowest ? velocity.Normalized() * way.Length() : way;
    };
    const float back = 1 - t;
    return from.position + way * (t * t * (3 - 2 * t)) + heading(from.velocity) * (t * back * back) -
           heading(to.velocity) * (t * t * back);
}

}  // namespace

void WaypointEditor::BeginRecording() {
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player) return;
    toolBox.Reset("waypoint editor");
    toolBox.AddItem("", EditorCommand::recordPath, "press to stop");
    state = EditorState::recordingPath;
    NoteChange();
    markers.ShowRecording({});
    recording = {player->vehicle->position};
    recordedTo = player->vehicle->position, recordedVelocity = player->vehicle->velocity;
    recordingClosed = false;
    markers.ShowRecording(recording);
}

void WaypointEditor::RecordStep() {
    constexpr float leastSpacing = 0.05f;  // m
    constexpr size_t longestOpenLine = 6;  // a line this short is near its start without being closed
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player) return;
    const float spacing = std::max(aiDatabase->waypointspan, leastSpacing);
    const Passage last{recordedTo, recordedVelocity};
    const Passage now{player->vehicle->position, player->vehicle->velocity};
    recordedTo = now.position, recordedVelocity = now.velocity;
    const auto isFull = [&] { return aiDatabase->WaypointCount() + std::ssize(recording) >= mostWaypoints; };
    const auto recordAt = [&](const Vec3& car) {
        while (!recordingClosed && !isFull() && (car - recording.back()).Length() > spacing) {
            recording.push_back(recording.back() + (car - recording.back()).Normalized() * spacing);
            recordingClosed = recording.size() > longestOpenLine &&
                              (recording.back() - recording.front()).Length() < spacing;
        }
    };
    const int parts = std::clamp(int((now.position - last.position).Length()), 1, 100);  // a metre each
    for (int part = 1; part <= parts; ++part) recordAt(Interpolate(last, now, float(part) / float(parts)));
    if (recordingClosed) JoinEnds(recording);
    markers.ShowRecording(recording);
    if (recordingClosed || isFull()) ShowPathTypeMenu();
}

void WaypointEditor::ShowPathTypeMenu() {
    using Command = EditorCommand;
    state = EditorState::main;
    toolBox.Reset("Choose Path Type");
    toolBox.AddItem("", Command::storeAsMain, "add new path as main");
    toolBox.AddItem("", Command::storeAsFirstPit, "add new path and mark as 1st pit");
    if (aiDatabase->pitlanes > 0)
        toolBox.AddItem("", Command::storeAsSecondPit, "add new path and mark as 2nd pit");
    toolBox.AddItem("", Command::storeAsFirstExtension, "add new path and mark as 1st pit extension");
    toolBox.AddItem("", Command::storeAsSecondExtension, "add new path and mark as 2nd pit extension");
    toolBox.AddItem("", Command::storeAsGeneric, "add new generic path");
}

void WaypointEditor::StoreRecording(int32_t command) {
    using Command = EditorCommand;
    AIDatabase& path = *aiDatabase;
    if (recording.size() < 2) {  // begun by mistake: a lone waypoint would spoil the path
        recording = {};
        markers.ShowRecording(recording);
        ShowEditorMessage("nothing was recorded: the car has not moved");
        return ReturnToMainMenu();
    }
    const bool second = command == Command::storeAsSecondPit || command == Command::storeAsSecondExtension;
    const int32_t lane = Waypoint::firstPitLane + second;
    switch (command) {
        case Command::storeAsMain:
            if (!path.InUse().empty())  // a pit lane may have been recorded first
                return Ask("replace main path and pit lanes?", Command::replaceMainPath,
                           Command::choosePathType);
            [[fallthrough]];
        case Command::replaceMainPath:
            StoreAsMainPath();
            break;
        case Command::storeAsFirstPit:
            path.trackState |= TrackState::hasPitLane;
            [[fallthrough]];
        case Command::storeAsSecondPit:
            MakeRoomForPitLane(path, lane);
            DeletePath(lane);
            AppendRecordedPath(lane);
            break;
        case Command::storeAsFirstExtension:
        case Command::storeAsSecondExtension:
            MakeRoomForPitLane(path, lane);
            path.PitExtensionsStart = std::min(path.PitExtensionsStart, path.WaypointCount());
            AppendRecordedPath(lane);
            break;
        default:
            AppendRecordedPath(Waypoint::mainPath);
    }
    NoteNewLinks();
}

// Replaces the whole path. Of what has been done to it, only the grid and the pit places still count.
void WaypointEditor::StoreAsMainPath() {
    AIDatabase& path = *aiDatabase;
    path.ReleaseWaypoints();
    path.trackState &= TrackState::pitLocationsDone | TrackState::startLocationsDone;
    AppendRecordedPath(Waypoint::mainPath);
    if (IsMainPathClosed(path)) path.trackState |= TrackState::mainPathComplete;
    // The new waypoints are measured at once: without the road's edges the AI would drive along the walls.
    path.trackState |= TrackState::corridorsFound;
}

void WaypointEditor::AppendRecordedPath(int32_t branchId) {
    AppendChain(*aiDatabase, recording, branchId, recordingClosed);
    recording = {};
    markers.ShowRecording(recording);
}

void WaypointEditor::DeletePath(int32_t branchId) {
    AIDatabase& path = *aiDatabase;
    ResetSpecialWaypoints(path);
    for (Waypoint& waypoint : path.waypoints)
        if (waypoint.branchId == branchId) waypoint.inUse = false;
    CompactWaypoints(path);
    path.RelinkWaypoints();
    // When the last extension of the pits has been deleted, the next pit lane must not count as one.
    if (path.PitExtensionsStart >= path.WaypointCount())
        path.PitExtensionsStart = PathSettings::noPitExtensions;
}
