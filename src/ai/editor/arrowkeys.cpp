// With Ctrl or Shift the arrow keys change the selected waypoints. What is shown decides what they change: of
// widths, Up and Down the left one, Left and Right the right one. Alt makes most steps a tenth as large.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/selectionedits.h"
#include "ai/editor/waypointeditor.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"
#include "input/devices/keyboard.h"

namespace {

using Display = EditorDisplay;

constexpr float roadStep = 0.75f, borderStep = 0.075f, lineStep = 0.025f, moveStep = 0.05f;  // m
constexpr float turnStep = 0.025f;                                                           // rad

// Works out anew what depends on a moved waypoint's place: for that waypoint, the one after it and two before
// it.
void UpdateAround(Waypoint& moved) {
    constexpr int affected = 4;
    moved.UpdateLinePoints();
    Waypoint* at = moved.next ? moved.next : &moved;
    for (int i = 0; at && i < affected; ++i, at = at->prev) {
        at->UpdateDerived();
        at->UpdateLapDistance();
    }
}

struct Nudge {
    const Display& display;
    float sign;
    bool fine, mayMove;
    bool ambiguous = false, movedLines = false;

    float Step(float size) const { return sign * (fine ? size / 10 : size); }
    WaypointLine* FindVisibleLine(Waypoint& w) const {
        return display.visibleLines[0] == Display::noLine ? nullptr
                                                          : &w.lines[size_t(display.visibleLines[0])];
    }

    void ScaleRadius(WaypointLine& line) const {
        constexpr float straight = 1e-5f, widestRadius = 1e4f;  // 1/m, m: a straight begins with this radius
        const bool crest = display.textKinds[0] == Display::crestRadius;
        float& curvature = crest ? line.crestCurvature : line.turnCurvature;
        if (std::fabs(curvature) <= straight) curvature = (curvature > 0 ? 1 : -1) / widestRadius;
        const float factor = fine ? 1.01f : 1.1f;
        curvature = sign > 0 ? curvature / factor : curvature * factor;
        line.flags |= crest ? WaypointLine::crestLocked : WaypointLine::turnLocked;
    }

    void Turn(Vec3& angles) const {
        Matrix33 axes, turn;
        axes.SetEuler(angles);
        turn.SetEuler(0, Step(turnStep), 0);
        angles = (axes * turn).GetEuler();
    }

    void StepDriftType(WaypointLine& line) const {
        constexpr int lastType = 31;
        const int type = std::clamp(int(line.flags / driftTypeUnit) + int(sign), 0, lastType);
        line.flags = line.flags % driftTypeUnit + uint32_t(type) * driftTypeUnit;
    }

    // The first press only frees a locked curvature.
    void ShiftLine(Waypoint& w, WaypointLine& line) {
        movedLines = true;
        if (line.flags & WaypointLine::turnLocked) {
            line.flags &= ~WaypointLine::turnLocked;
        } else {
            line.lateral += Step(lineStep);
            UpdateAround(w);
        }
    }

    void Move(Waypoint& w, float dx, float dz) {
        if (!mayMove || !display.Shows(Display::mainWaypoints)) return;
        w.MoveHorizontal(sign * dx, sign * dz);
        UpdateAround(w);
        movedLines = true;
    }

    void UpOrDown(Waypoint& w) {
        WaypointLine* const line = FindVisibleLine(w);
        const uint32_t shown =
            display.flags & (Display::cutTrack | Display::alphaValues | Display::collisionCorridors);
        if (display.Shows(Display::corridors))
            w.cutEdgeLeft = (w.roadLeft += Step(roadStep)) + w.cutLeft;
        else if (line && !display.Shows(Display::orientation))
            ScaleRadius(*line);
        else if (shown == Display::collisionCorridors)
            w.wallLeft += sign * borderStep;
        else if (shown == Display::cutTrack)
            w.cutEdgeLeft = w.roadLeft + (w.cutLeft += sign * borderStep);
        else if (shown == Display::alphaValues)
            w.lockedAlpha = 1;
        else if (shown != 0)
            ambiguous = true;
        else
            Move(w, moveStep, 0);
    }

    void LeftOrRight(Waypoint& w) {
        WaypointLine* const line = FindVisibleLine(w);
        const uint32_t shown = display.flags & (Display::cutTrack | Display::collisionCorridors);
        if (display.Shows(Display::corridors))
            w.cutEdgeRight = (w.roadRight += Step(roadStep)) + w.cutRight;
        else if (display.Shows(Display::orientation))
            Turn(w.lines[size_t(display.currentLine)].orientation);
        else if (line)
            display.textKinds[0] == Display::driftMode ? StepDriftType(*line) : ShiftLine(w, *line);
        else if (shown == Display::collisionCorridors)
            w.wallRight += sign * borderStep;
        else if (shown == Display::cutTrack)
            w.cutEdgeRight = w.roadRight + (w.cutRight += sign * borderStep);
        else if (shown != 0)
            ambiguous = true;
        else
            Move(w, 0, moveStep);
    }
};

struct Arrow {
    int key;
    float sign;
    void (Nudge::*change)(Waypoint&);
};
constexpr Arrow arrows[] = {{ScanCode::up, 1, &Nudge::UpOrDown},
                            {ScanCode::down, -1, &Nudge::UpOrDown},
                            {ScanCode::left, -1, &Nudge::LeftOrRight},
                            {ScanCode::right, 1, &Nudge::LeftOrRight}};

}  // namespace

void WaypointEditor::ArrowKeyEdit() {
    const int modifier = IsKeyDownInFrame(ScanCode::leftCtrl) ? ScanCode::leftCtrl : ScanCode::leftShift;
    const Arrow* const arrow =
        std::ranges::find_if(arrows, [&](const Arrow& a) { return TakeKeys(modifier, a.key); });
    if (arrow == std::end(arrows)) return;

    const StepLock lock;
    Nudge nudge{display, arrow->sign, IsKeyDownInFrame(ScanCode::leftAlt), modifier == ScanCode::leftShift};
    for (Waypoint& waypoint : SelectedWaypoints(*aiDatabase)) {
        (nudge.*arrow->change)(waypoint);
        NoteChange();
    }
    if (nudge.ambiguous) ShowEditorMessage("Ambiguous command received, doing nothing");
    if (!nudge.movedLines) return;
    aiDatabase->ComputeLineGeometry();
    RefreshMarkers();
}
