#include "hud/scene/vehiclelabels.h"

#include <cmath>

#include "camera/cameramanager.h"
#include "camera/presentation/letterboxandlogos.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/scene/networkicons.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/vehiclescoring.h"
#include "render/devicetypes.h"
#include "render/textures/texture.h"
#include "scene/view.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

constexpr int mostLabels = 3;
constexpr float nearest = 3;  // m
constexpr int padding = 2;    // pixels

// The part of a view in which cars are labelled, in pixels of the view's target.
struct LabelArea {
    Texture* target;
    float viewShare;  // the view's share of the UI area's height
    int left, right, top, bottom;
    float farthest;  // m

    explicit LabelArea(const View& view)
        : target(view.renderTarget ? view.renderTarget : GetScreenTarget()),
          viewShare(float(view.height) / float(vidMan->uiHeight)),
          farthest(cameraManager->GetViewType() < ViewType::firstTrackside ? 400 : 175) {
        const PixelPoint origin =
            target == GetScreenTarget() ? PixelPoint{view.left, view.top} : PixelPoint();
        const float covered = std::max(GetMessageCenterHeight(), letterboxFade.GetLevel() * 0.1f);
        const float margin = (0.01f + covered) * float(vidMan->screenHeight) * viewShare;
        const int side = ToPixel(float(view.height) * viewShare * 0.05f);
        left = origin.x + side, right = origin.x + view.width - side;
        top = ToPixel(float(origin.y) + margin), bottom = ToPixel(float(origin.y + view.height) - margin);
    }
    bool Contains(int x, int y) const { return x > left && x < right && y > top && y < bottom; }
};

std::optional<VehicleLabel> MakeLabel(const VehicleSlot& slot, const View& view, const LabelArea& area) {
    constexpr float aboveCar = 0.25f, garageReach = 2;  // m
    if (slot.GetControlMode() <= localPhysics || !slot.shown) return {};
    const Vehicle& car = *slot.vehicle;
    const VehicleGraphics& drawn = *car.graphics;
    const float height = drawn.originOffset.y + car.graphicsLayout.bodyTop + aboveCar;
    const Vec3 anchor = drawn.referencePosition + drawn.body.orientation.Column(1) * height;
    // The place where the vehicle is seen. In an instant replay the vehicle itself is somewhere else.
    const Vec3 reference = drawn.referencePosition + drawn.body.orientation * car.GetReferenceOffset();
    const bool parked = (reference - car.slot->GetGarageLocation().position).Length() < garageReach;
    ScreenPoint seen;
    if (!ProjectToScreen(anchor, view, area.farthest, 0, seen) ||
        !area.Contains(ToPixel(seen.x), ToPixel(seen.y)) || seen.distance <= nearest ||
        (&slot != dynMan->GetViewedSlot() && parked))
        return {};
    return VehicleLabel{&slot, false, seen.distance, ToPixel(seen.x), anchor};
}

HudString GetLabelText(const VehicleLabel& label) {
    const StepLock lock;
    const VehicleSlot& slot = *label.vehicle;
    HudString text = slot.IsSafetyCar() ? Translated("Safety Car") : slot.GetDriverName();
    if (game->IsRaceSession() && slot.scoring->laps > 0 && playerFile->miscellaneous != 0)
        text = HudString::Format("%d ", slot.number) + text + HudString::Format(" (%d)", slot.scoring->place);
    if (slot.GetControlMode() == remoteVehicle)
        text +=
            HudString::Format(" [%d]", RoundToPixel(std::fabs(netComm->GetSlotLatency(slot.index)) * 1000));
    if (label.followed)
        text +=
            HudString::Format(" %d m", RoundToPixel(dynMan->GetViewedSlot()->scoring->GetFollowDistance()));
    return text;
}

// Draws a narrow wedge from the label's lower edge down to the car.
void DrawPointer(const VehicleLabel& label, const ScreenPoint& edge, View& view) {
    std::array<ScreenLine, 5> lines;
    for (size_t k = 0; k < lines.size(); ++k)
        lines[k] = {edge.left + (edge.right - edge.left) * (float(k) / float(lines.size() - 1)),
                    label.anchor};
    GetScreenTarget()->DrawLines(&view, lines, label.followed ? 0xFFEEEE00 : 0xFFBBBBBB);
}

// Draws a label at a height, and gives the height for the next one.
int DrawVehicleLabel(const VehicleLabel& label, int y, Font* font, View& view, const LabelArea& area) {
    const float size = std::sqrt(area.viewShare) * (0.55f - label.distance / area.farthest * 0.275f);
    const TextPen pen{font, size * GetHudArea().width / HudState::designWidth,
                      size * GetHudArea().height / HudState::designHeight, area.target};
    const HudString text = GetLabelText(label);
    const auto [width, height] = pen.Measure(text);
    ScreenPoint edge;
    if (width <= 0 || height <= 0 ||
        !ProjectToScreen(label.anchor, view, area.farthest, float(y + height + padding), edge))
        return y;

    DrawPointer(label, edge, view);
    const int left = label.screenX - width / 2, boxHeight = height + 2 * padding;
    const int boxLeft = left - padding - vidMan->uiLeft, boxTop = y - padding - vidMan->uiTop;
    DrawStatusBitmap(StatusBitmap::labelBackdrop, boxLeft, boxTop, width + 2 * padding, boxHeight,
                     0x66FFFFFF);
    pen.Draw(text, left, y, label.followed ? 0xFFFFFF44 : opaqueWhite);
    if (!onScreen->showVehicleLabels)  // the label is there only because the car lags
        DrawStatusBitmap(StatusBitmap::netProblem, boxLeft + width + 2 * padding + 1, boxTop, boxHeight,
                         boxHeight, PulseColor(0x00FFFFFF, opaqueWhite));
    return y + boxHeight;
}

void ToggleLabels() {
    PFLong& setting = playerFile->displayVehicleLabels;
    onScreen->showVehicleLabels = !onScreen->showVehicleLabels;
    setting.SetClamped(onScreen->showVehicleLabels ? setting | GetVehicleLabelsBit()
                                                   : setting & ~GetVehicleLabelsBit());
}

}  // namespace

int32_t GetVehicleLabelsBit() { return IsNetworkGame() ? 2 : 1; }

bool IsSeatingShown() {
    return mpFile->showSeating && playerFile->displayVehicleLabels & GetVehicleLabelsBit();
}

VehicleLabels CollectVehicleLabels(const View& view) {
    const StepLock lock;
    const LabelArea area(view);
    const VehicleSlot* const followed = dynMan->GetViewedSlot() ? GetVehicleToFollow() : nullptr;
    const auto sortKey = [](const VehicleLabel& label) { return label.followed ? nearest : label.distance; };
    VehicleLabels labels;
    const auto add = [&](const VehicleSlot& slot) {
        std::optional<VehicleLabel> label = MakeLabel(slot, view, area);
        if (!label) return;
        label->followed = &slot == followed;
        labels.insert(std::ranges::lower_bound(labels, sortKey(*label), {}, sortKey), *label);
    };
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) add(*dynMan->GetSlot(i));
    if (dynMan->IsSafetyCarInUse()) add(dynMan->GetSafetyCar());
    return labels;
}

void DrawVehicleLabels() {
    if (IsFrameControlActive(CC_DisplayVehicleLabels)) ToggleLabels();
    const bool all = onScreen->showVehicleLabels;
    if (!all && !(IsNetworkGame() && mpFile->displayLaggyLabels)) return;
    View* const view = cameraManager->GetActiveView();
    Font* const font = FindFont("FTFU30WH");
    if (!view || !font) return;
    const LabelArea area(*view);
    int y = area.top, count = 0;
    for (const VehicleLabel& label : CollectVehicleLabels(*view)) {
        if (!all && !ReadBetweenSteps([&] { return netComm->IsSlotLagging(label.vehicle->index); })) continue;
        y = DrawVehicleLabel(label, y, font, *view, area);
        if (++count == mostLabels) break;
    }
}
