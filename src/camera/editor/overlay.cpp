// What the camera editor draws over the scene: paths, triggers, the lines to activation zones, and what helps
// to place a sound.
#include <cfloat>

#include "camera/basecameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "foundation/text.h"
#include "hud/editormessages.h"
#include "racecontrol/trackside/trackobjects.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "sound/ambientsound.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, cyan = 0x00FFFF;

// Draws lines and texts into the editor's view. Their points are world positions.
class Overlay {
  public:
    explicit Overlay(View& editorView) : view(editorView) {}

    void AddPath(const MovementPath& path, uint32_t color) {
        constexpr int pieces = 32;
        const auto at = [&](int i) { return -path.Evaluate(path.GetLength() * float(i) / pieces); };
        for (int i = 0; i < pieces && !path.IsEmpty(); ++i) lines.push_back({at(i), at(i + 1), color, color});
    }

    void LabelTriggers(const oxaCam::oxaStaticCam& camera) const {
        for (int i = 0; const CameraTrigger& trigger : camera.triggers)
            if (const std::string number = std::to_string(i++); const auto at = Project(trigger.position))
                DrawDebugText(number, int(at->x), int(at->y));
    }

    void AddZones(const oxaCam::oxaStaticCam& camera, bool all) {
        constexpr float shortestLine = 2, labelSight = 500;  // m
        for (size_t i = 0; const ActivationZone& zone : camera.zones) {
            const bool current = i++ == camera.current.zone;
            if ((!current && !all) || zone.IsOutOfReach()) continue;
            const float length = (zone.location - camera.position).Length();
            if (length <= shortestLine) continue;
            const uint32_t color = current ? green : white;
            lines.push_back({-camera.position, -zone.location, color, color});
            if (const auto at = Project(-zone.location, labelSight))
                DrawDebugText(FormatText("%.1f", length), int(at->x), int(at->y));
        }
    }

    void AddSound(const Vec3& sound, const Vec3& vehicle) {
        lines.push_back({vehicle, sound, cyan, cyan});
        if (const auto at = Project(vehicle))
            DrawDebugText(FormatText("%.2f", (sound - vehicle).Length()), int(at->x), int(at->y));
    }

    void LabelInstances() const {
        constexpr float sight = 100, plainSizeAt = 30;  // m
        constexpr float largest = 4;                    // a limit, since near names would fill the screen
        for (int i = 0; i < view.scene->GetInstanceCount(); ++i) {
            Instance& instance = *view.scene->GetInstance(i);
            if (instance.meshes.empty()) continue;
            if (const auto at = Project(GetPlaceOfObject(instance), sight))
                DrawDebugText(instance.name, int(at->x), int(at->y),
                              std::min(plainSizeAt / at->distance, largest));
        }
    }

    void DrawLines() const {
        if (!lines.empty())
            renderDevice->DrawWorldLines(&view, renderDevice->GetActiveColorTarget(), lines, ownLineColors);
    }

  private:
    std::optional<ScreenPoint> Project(const Vec3& point, float sight = FLT_MAX) const {
        ScreenPoint at;
        const bool onScreen = ProjectToScreen(point, view, sight, 0, at) &&
                              std::fabs(at.x - float(view.centerX)) <= float(view.width) / 2 &&
                              std::fabs(at.y - float(view.centerY)) <= float(view.height) / 2;
        return onScreen ? std::optional(at) : std::nullopt;
    }

    View& view;
    std::vector<ScreenLine> lines;
};

}  // namespace

void CameraEditor::DrawOverlay() const {
    if (!active) return;
    drag.Draw();
    if (page == Page::sounds) return;
    Overlay overlay(*GetEditorView());
    if (page == Page::oneSound) {
        if (const VehicleGraphics* vehicle = GetViewedGraphics())
            overlay.AddSound(selectedSound->position, vehicle->referencePosition);
        overlay.LabelInstances();
        return overlay.DrawLines();
    }
    for (const ListedCamera& listed : ListEditedCameras()) {
        if (!listed.trackside) continue;
        const bool selected = selection.cameras.contains(listed.place);
        if (const auto* tracking = dynamic_cast<const oxaCam::oxaTrackingCam*>(listed.trackside))
            overlay.AddPath(tracking->path, page == Page::movementPath ? blue : red);
        if (selected) overlay.LabelTriggers(*listed.trackside);
        if (selected || listed.IsInGroups(groupMask)) overlay.AddZones(*listed.trackside, selected);
    }
    overlay.DrawLines();
}
