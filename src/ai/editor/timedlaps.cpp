// Timed laps of the viewed car: one that beats a driving line's best becomes that line, and a test run notes
// how the AI drives the forced line.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/restructure.h"
#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

using Command = EditorCommand;

struct CarSample {
    Vec3 position, angles;
    float speed = 0;  // m/s
};

std::optional<CarSample> SampleViewedCar() {
    const VehicleSlot* const viewed = dynMan->GetViewedSlot();
    if (!viewed) return std::nullopt;
    Vehicle& car = *viewed->vehicle;
    if (!replayMan->viewActive) {
        const StepLock lock;
        return CarSample{car.GetReferencePosition(), car.angles, car.GetSpeed()};
    }
    const std::lock_guard held(car.frameStateLock);
    const FrameState& shown = car.frameState;
    return CarSample{shown.position + shown.orientation * car.GetReferenceOffset(),
                     shown.orientation.GetEuler(), shown.velocity.Length()};
}

double Now() { return vidMan->graphicsTime; }

// Notes when and how the car passed the waypoint, as if it had driven straight on since the last sample.
void NotePassage(TimedLap& timing, const Waypoint& waypoint, const CarSample& car, bool recordLateral) {
    const Vec3 &from = timing.lastSamplePosition, travel = car.position - from;
    const float toWaypoint =
        Dot(waypoint.position - from, (waypoint.next->position - waypoint.position).Normalized());
    const float share = travel.LengthSquared() > 0 ? toWaypoint / travel.Length() : 0;
    const double time = timing.lastSampleTime + share * (Now() - timing.lastSampleTime);
    timing.passages[size_t(waypoint.index)] = {
        .lateral = recordLateral ? FindLateralOfCrossing(waypoint, from, travel) : 0,
        .speed = car.speed,
        .segmentTime = std::max(float(time - timing.lastPassageTime), 0.0f),
        .orientation = car.angles};
    timing.lastPassageTime = time;
}

void AddTimingButtons(DevToolBox& toolBox, const std::string& lineName) {
    toolBox.AddItem("", Command::stopTiming, FormatText("stop recording %s", lineName.c_str()));
    toolBox.AddItem("", Command::resetBestTime, FormatText("reset %s time", lineName.c_str()));
}

}  // namespace

void WaypointEditor::OnStartLineCrossed() {
    if (startLineNotification.exchange(false)) startLineCrossed = true;
}

void WaypointEditor::HandleCrossing() {
    const StepLock lock;
    timing.crossingHandled = true;
    if (state == EditorState::waitingForLine && BeginTimedLap()) {
        const DrivingLine& line = aiDatabase->drivingLines[size_t(display.currentLine)];
        toolBox.Reset(FormatText("recording %s", line.name.c_str()));
        AddTimingButtons(toolBox, line.name);
        toolBox.AddItem("", Command::none, "recording fast path");
        toolBox.AddItem("", Command::none,
                        FormatText("Old %s time = %.4f", line.name.c_str(), line.bestTime));
        state = EditorState::recordingBest;
    } else if (state == EditorState::recordingBest) {
        FinishRecordedLap();
    } else if (state == EditorState::testRun) {
        FinishTestRun();
    } else if (state == EditorState::main && readyForSpeedTrial && forcedLine >= 0 && BeginTimedLap()) {
        toolBox.Reset("test run");
        toolBox.AddItem("", Command::stopTiming, "stop recording");
        state = EditorState::testRun;
    }
}

bool WaypointEditor::BeginTimedLap() {
    const std::optional<CarSample> car = SampleViewedCar();
    const Waypoint* const next =
        car ? aiDatabase->ScanNearestWaypoint(car->position, Waypoint::mainPath) : nullptr;
    if (!next) return false;
    timing.passages.assign(aiDatabase->waypoints.size(), std::nullopt);
    timing.cursor = next->index;
    timing.lapStart = timing.lastPassageTime = timing.lastSampleTime = Now();
    timing.lastSamplePosition = car->position;
    NoteChange();
    return true;
}

void WaypointEditor::RunTimedLap(int32_t command) {
    constexpr double clearOfLine = 10;  // s
    if (command == Command::stopTiming) return ReturnToMainMenu();
    if (command == Command::resetBestTime) {
        aiDatabase->drivingLines[size_t(display.currentLine)].bestTime = DrivingLine::noTime;
        toolBox.Reset("Recording Fastest Path");
        toolBox.AddItem("", Command::stopTiming, "stop recording best");
        toolBox.AddItem("", Command::resetBestTime, "reset best time");
        toolBox.AddItem("", Command::none, FormatText("Old Best time = %.4f", DrivingLine::noTime));
        toolBox.AddItem("", Command::none, "recording fast path");
    } else if (state == EditorState::recordingBest || forcedLine >= 0) {
        TimingStep(state == EditorState::recordingBest);
    }
    if (timing.crossingHandled && Now() - timing.lapStart > clearOfLine) {
        timing.crossingHandled = false;
        startLineNotification = true;
    }
}

int WaypointEditor::TimingStep(bool recordLateral) {
    const std::optional<CarSample> car = SampleViewedCar();
    const Waypoint* at = aiDatabase->GetWaypoint(timing.cursor);
    if (!car || !at) return 0;
    timing.passages.resize(aiDatabase->waypoints.size());
    int passed = 0;
    for (; !at->IsChainEnd() && passed < aiDatabase->WaypointCount() &&
           Dot(car->position - at->position, at->next->position - at->position) > 0;
         ++passed) {
        NotePassage(timing, *at, *car, recordLateral);
        at = at->next;
        // A replayed car crosses no timing lines, so the first waypoint stands for the finish line.
        if (recordLateral && replayMan->viewActive && at->index == 0) startLineCrossed = true;
    }
    // The lap may end a frame before the car reaches the waypoint behind which it began. So the next waypoint
    // is noted ahead of time.
    if (!at->IsChainEnd() && !timing.passages[size_t(at->index)]) {
        const double lastPassageTime = timing.lastPassageTime;
        NotePassage(timing, *at, *car, recordLateral);
        timing.lastPassageTime = lastPassageTime;
    }
    timing.cursor = at->index;
    timing.lastSampleTime = Now();
    timing.lastSamplePosition = car->position;
    return passed;
}

void WaypointEditor::CheckReplayStart() {
    constexpr float near = 20;  // m
    if (!replayMan->viewActive) return;
    timing.cursor = 0;
    const std::optional<CarSample> car = SampleViewedCar();
    const Waypoint* const first = aiDatabase->GetWaypoint(timing.cursor);
    if (car && first && (car->position - first->position).Length() < near && TimingStep(false) > 0)
        startLineCrossed = true;
}

void WaypointEditor::FinishRecordedLap() {
    const auto lineIndex = size_t(display.currentLine);
    DrivingLine& line = aiDatabase->drivingLines[lineIndex];
    const auto lapTime = float(Now() - std::exchange(timing.lapStart, Now()));
    toolBox.Reset("recording best");
    AddTimingButtons(toolBox, line.name);
    if (line.bestTime <= lapTime) {
        toolBox.AddItem("", Command::none, FormatText("Old time stands = %.4f!", line.bestTime));
        return;
    }
    if (!replayMan->viewActive) TimingStep(true);
    for (Waypoint& waypoint : aiDatabase->InUse()) {
        const std::optional<TimedLap::Passage>& passage = timing.passages[size_t(waypoint.index)];
        if (!passage || waypoint.branchId != Waypoint::mainPath) continue;
        WaypointLine& entry = waypoint.lines[lineIndex];
        entry.lateral = passage->lateral;
        entry.recordedTime = passage->segmentTime;
        entry.recordedSpeed = waypoint.testSpeed = passage->speed;
        entry.orientation = passage->orientation;
        entry.flags = 0;
    }
    line.bestTime = lapTime;
    toolBox.AddItem("", Command::none, FormatText("New Best time = %.4f!", lapTime));
    NoteMovedLines();
}

void WaypointEditor::FinishTestRun() {
    if (forcedLine >= 0) {
        TimingStep(false);
        for (Waypoint& waypoint : aiDatabase->InUse()) {
            const std::optional<TimedLap::Passage>& passage = timing.passages[size_t(waypoint.index)];
            if (!passage) continue;
            waypoint.lines[size_t(forcedLine)].testTime = passage->segmentTime;
            waypoint.lines[size_t(forcedLine)].testSpeed = passage->speed;
        }
    }
    timing.lapStart = Now();
    forcedLine = -1;
    ReturnToMainMenu();
}
