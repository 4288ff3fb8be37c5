// The strip in the stat bar: the lap as a line, and each car as a dot with its place.
#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "foundation/boundedlist.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "hud/race/racehudpage.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/timing.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

using P = HudParam;

bool IsOnMap(const VehicleSlot& slot) {
    constexpr double longestSilence = 5;  // s
    if (!slot.IsInUse() || !slot.scoring->IsRunning() || !slot.inSession) return false;
    return slot.GetControlMode() != remoteVehicle ||
           vidMan->graphicsTime - slot.receivedTime <= longestSilence;
}

uint32_t GetDotColour(const VehicleSlot& slot, bool leader, const VehicleSlot* followed) {
    if (IsPlayerVehicleActive() && slot.IsPlayer()) return 0xFF0000;
    if (&slot == dynMan->GetViewedSlot()) return 0x6040FF;
    if (&slot == followed) return 0xE0E060;
    return leader ? 0x60C060 : slot.IsSafetyCar() ? 0x909090 : 0x60A0E0;
}

// How far from the line a car is drawn, as a fraction of the HUD's height. Where the pit lane runs beside the
// track, the cars in it are drawn on one side and those on the track on the other.
float GetSideStep(const VehicleSlot& slot) {
    constexpr float step = 0.005f;
    const bool onPitLane =
        slot.GetControlMode() == remoteVehicle ? slot.locationFlag : slot.vehicle->IsOnPitLane();
    const Waypoint* const waypoint = onPitLane ? slot.vehicle->GetNearestWaypoint() : nullptr;
    if (!waypoint || !waypoint->branch) return 0;
    return waypoint->branchId != Waypoint::mainPath ? -step : step;
}

struct MapDot {
    char glyph = 0;
    uint32_t colour = 0;
    float share = 0, sideStep = 0;  // shares of the lap and of the height
};

// The leader's dot comes after those of the other drivers, so that it lies on top.
BoundedList<MapDot, VehicleSlot::count> CollectDots() {
    const StepLock lock;
    const VehicleSlot* const followed = GetVehicleToFollow();
    const float length = aiDatabase->lap_length;
    BoundedList<MapDot, VehicleSlot::count> dots;
    const auto add = [&](const VehicleSlot* slot, int icon, bool leader) {
        if (!slot || !IsOnMap(*slot)) return;
        const float share = length > 0 ? std::clamp(slot->vehicle->GetLapDistance() / length, 0.0f, 1.0f) : 0;
        dots.push_back({char(icon), GetDotColour(*slot, leader, followed), share, GetSideStep(*slot)});
    };
    for (int place = dynMan->GetActiveCount() - 1; place >= 0; --place)
        add(FindSlotInPlace(place),
            place < HudIcon::numberedPlaces ? HudIcon::firstPlace + place : HudIcon::anyPlace, place == 0);
    if (dynMan->IsSafetyCarInUse()) add(&dynMan->GetSafetyCar(), HudIcon::paceCar, false);
    return dots;
}

void DrawDot(const TextPen& pen, const MapDot& dot) {
    constexpr float aboveMiddle = 0.57f;  // of the glyph's height
    const FlatRect place = GetHudArea().Part(
        {std::lerp(GetHudParameter(P::AUTOMAP_XSTART), GetHudParameter(P::AUTOMAP_XEND), dot.share),
         GetHudParameter(P::AUTOMAP_YCENTER) + dot.sideStep});
    const std::string_view glyph(&dot.glyph, 1);
    const float height = float(pen.Measure(glyph).height);
    pen.Draw(glyph, ToPixel(place.x), ToPixel(place.y - aboveMiddle * height), fullAlpha | dot.colour,
             Anchor::topCentre);
}

}  // namespace

void DrawAutomap() {
    constexpr int32_t inRaces = 1, elsewhere = 2;
    if (!(playerFile->automap & (game->IsRaceSession() ? inRaces : elsewhere)) ||
        replayMan->IsPlayingBack() || !hudState.iconFont)
        return;
    const float scale = hudState.scaleX * GetHudParameter(P::TVOP_specialfontScale);
    const TextPen pen{hudState.iconFont.get(), scale, scale};
    for (const MapDot& dot : CollectDots()) DrawDot(pen, dot);
}
