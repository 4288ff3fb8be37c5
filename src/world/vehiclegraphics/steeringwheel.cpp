// The steering wheel that the player sees in his cockpit, and the arms that turn it.
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "scene/instance.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

// Draws a part or leaves it out. A part that the view mode has hidden stays hidden.
void SetRendered(Instance& instance, bool on) {
    if (instance.IsVisible()) instance.SetVisibility(1, on);
}

}  // namespace

// A player who has a real wheel before him may not want to see a second one move.
void ShowSteering(VehicleGraphics& graphics) {
    const VehicleGraphics::Fittings& fittings = *graphics.fittings;
    const bool ownSeat =
        graphics.controlMode == localPhysics && graphics.viewMode == VehicleViewMode::cockpit;
    const int32_t display = ownSeat ? playerFile->steeringWheel.current : movingWheel;
    const float range = std::min(float(controller->steeringWheelRange), fittings.steeringLock);
    const float degrees =
        display == standingWheel || display == noWheelOrArms ? 0 : graphics.steering * range / 2;

    if (Instance* wheel = fittings.steeringWheel) {
        if (playerFile->steeringWheel == noWheelOrArms) SetRendered(*wheel, !ownSeat);
        Matrix33 turn;
        const Vec3 axis = fittings.info.steeringWheelAxis.Normalized();
        if (axis != Vec3()) turn.RotateAxisAngle(degrees * piF / 180, axis);
        wheel->SetOrientation(turn.GetEuler());
    }
    if (Instance* driver = fittings.driver.instance) {
        SetRendered(*driver, graphics.driverShown && display < noWheelOrArms);
        fittings.driver.ShowSteering(2 * degrees / fittings.steeringLock);
    }
}
