// The flaps of the wings, which the driver opens on the straights.
#include "game/dynman.h"
#include "input/controller.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Moves a flap, which the button opens and the pedals close.
void MoveFlap(CarAerodynamics::Wing& wing, bool button, bool allowed, const VehicleControls& pedals,
              double step) {
    const bool pressed = button && !wing.flapButton;
    wing.flapButton = button;
    if (controller->holdFlapButton)
        wing.flapRequested = button && (pressed || wing.flapRequested);
    else if (pressed)
        wing.flapRequested = !wing.flapRequested;
    if (!allowed || double(pedals.throttle) < wing.flapMinThrottle ||
        double(pedals.brake) > wing.flapMaxBrake)
        wing.flapRequested = false;
    wing.flap = wing.flapRequested ? std::min(1.0, wing.flap + wing.flapOpenRate * step)
                                   : std::max(0.0, wing.flap - wing.flapCloseRate * step);
}

}  // namespace

void HighDetailVehicle::MoveFlaps(const VehicleControls& controls) {
    const bool mayOpenRear = owner && dynMan && dynMan->GetRearFlapState(*owner) == DynMan::rearFlapMayOpen;
    MoveFlap(aero.frontWing, controls.frontFlap, true, controls, stepLength);
    MoveFlap(aero.rearWing, controls.rearFlap, mayOpenRear, controls, stepLength);
}
