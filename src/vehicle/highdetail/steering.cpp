// From the steering wheel to the front wheels: less lock at speed, help with opposite lock, and the rack.
#include <algorithm>
#include <cmath>

#include "input/controller.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// A smooth step from 0 to 1, level at both ends.
double Smooth(double x) { return (3 - 2 * x) * x * x; }

}  // namespace

// The angle from where the car points to where it moves, positive to the right.
double HighDetailVehicle::GetSlideAngle() const {
    return -std::atan2(Dot(chassis->velocity, chassis->orientation.Column(0)), GetForwardSpeed());
}

void HighDetailVehicle::ScaleSteering(StepInput& input) {
    const double speed = chassis->velocity.Length();
    // In m/s. Slower cars get more lock, as they need it in the pits.
    const double endOfOverride = double(controller->steerRatioSpeed);
    steeringGear.lock.current = steeringGear.lock.set;
    if (speed < endOfOverride)
        steeringGear.lock.current +=
            (steeringGear.lock.maximum - steeringGear.lock.set) * (1 - Smooth(speed / endOfOverride));
    steeringGear.lock.fraction = steeringGear.lock.current * steeringGear.lock.inverseMaximum;

    constexpr double fullySensitive = 64;  // m/s
    double& share = input.steeringShare;
    if (speedSensitiveSteering > 0)
        share -= speedSensitiveSteering * (speed < fullySensitive ? Smooth(speed / fullySensitive) : 1);
    if (input.aids[aidOppositeLock] > 0 && speed > 3 && GetForwardSpeed() > 0 &&
        steeringGear.lock.current > 0) {
        // A driver who steers into a slide gets as much steering as it takes to catch the car.
        const double slide = GetSlideAngle(), wanted = std::fabs(slide) / steeringGear.lock.current;
        if (slide * steering > 0 && wanted > share) share = std::min(wanted, 1.0);
    }
    steering *= share;
}

// --- the rack -------------------------------------------------------------------------------------

void SteeringGear::Steer(double steering) {
    askedAngle = steering * lock.current;
    for (size_t side = 0; side < bars.size(); ++side)
        if (pmModelBar* const bar = bars[side].bar)
            bar->positiveLink->restLength = bar->negativeLink->restLength =
                bars[side].restLength + lock.rackTravel[side] * steering * lock.fraction;
}

double SteeringGear::GetBarForce(const pmModel& model, size_t side) const {
    const pmModelBar* const bar = bars[side].bar;
    return bar ? model.GetLinkForce(*bar->positiveLink) : 0;
}
