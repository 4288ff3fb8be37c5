// The forces of springs, dampers, anti-roll bars and third springs between the wheels and the chassis.
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/terrainmaterial.h"

// Works in three passes, since the anti-roll bar and the third spring need both wheels of an axle:
// first each wheel's own spring, then what the axle adds, and last the total is put on the bodies.
// A detached spring is left out and takes its axle's shared parts with it.
void HighDetailVehicle::ComputeSuspensionForces() {
    for (HighDetailWheel& wheel : wheels) {
        if (wheel.springDetached) continue;
        const pmModelBody& carrier = *wheel.carrier;
        wheel.suspensionOffset = carrier.orientation * wheel.springOnSuspension;
        wheel.chassisOffset = chassis->orientation * wheel.springOnChassis;
        const Vec3d along =
            carrier.position + wheel.suspensionOffset - chassis->position - wheel.chassisOffset;
        wheel.springLength = along.Length();
        wheel.springDirection = along.Normalized();
        wheel.springTravel = wheel.springRestLength - wheel.springLength;
        // The minus makes the speed positive while the spring shortens, like the travel.
        wheel.springSpeed =
            -Dot(carrier.GetVelocityAt(wheel.suspensionOffset) - chassis->GetVelocityAt(wheel.chassisOffset),
                 wheel.springDirection);
        wheel.springForce = wheel.spring.Force(wheel.springTravel, wheel.springSpeed);
    }
    for (int axle = 0; axle < 2; ++axle) {
        HighDetailWheel &left = At(2 * axle), &right = At(2 * axle + 1);
        if (left.springDetached || right.springDetached) continue;
        // A left spring 0.02 m shorter than the right, at a rate of 50000, gives 1000 N more on
        // the left and 1000 N less on the right.
        const double roll = (right.springLength - left.springLength) * antiSway[size_t(axle)].rate;
        left.springForce += roll;
        right.springForce -= roll;
        if (!hasThirdSprings) continue;
        const double heave = thirdSprings[size_t(axle)].Force((left.springTravel + right.springTravel) / 2,
                                                              (left.springSpeed + right.springSpeed) / 2);
        left.springForce += heave / 2;
        right.springForce += heave / 2;
    }
    for (HighDetailWheel& wheel : wheels) {
        if (wheel.springDetached) continue;
        const Vec3d force = wheel.springDirection * wheel.springForce;
        wheel.carrier->AddForceAtPoint(wheel.suspensionOffset, force);
        // The same force the other way, so the spring adds no net push to the car.
        chassis->SubtractForceAtPoint(wheel.chassisOffset, force);
    }
}
