// The state of a slot's vehicle as other players and the replay get it.
#include "game/events/locationstate.h"
#include "game/vehicleslot.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

bool VehicleSlot::ShowsWarningLight() const { return IsSafetyCar() && ::safetyCar.deployed; }

GameEvent VehicleSlot::PackState(double time) const {
    const Vehicle& car = *vehicle;
    LocationState state;
    state.steering = car.steering, state.throttle = car.throttle, state.brake = car.brake;
    state.engineSpeed = car.engineSpeed;
    for (size_t part = 0; part < partCount; ++part) state.partFlags |= uint32_t(car.IsPartOff(part)) << part;
    state.driverShown = true;
    state.onPitLane = GetControlMode() == remoteVehicle ? locationFlag : car.IsOnPitLane();
    state.headLights = car.headlightsOn;
    state.rainLight = state.pitLimiter = car.IsSpeedLimiterOn();
    state.frontFlap = car.frontFlapOpen, state.rearFlap = car.rearFlapOpen;
    state.inPlace = scoring->formation.inPlace;
    state.safetyCarStatus = state.warningLight = ShowsWarningLight();
    state.wiperState = wiperState;
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        state.suspensionTravel[i] = car.wheels[i].wheelPosition.y - car.wheels[i].restHeight;
        state.wheelSpin[i] = car.wheels[i].spinSpeed;
    }
    state.velocity = car.velocity, state.angularVelocity = car.angularVelocity;
    state.acceleration = car.acceleration;
    // The simplified motion is up to a tick behind the step.
    const auto lag = float(std::clamp(time - car.lastStepTime, 0.0, double(Vehicle::tickLength)));
    // Late in a long race the time in an event, a float, is some milliseconds off: the position is given for
    // that time.
    const auto rounding = float(float(time) - time);
    state.position = car.position + car.velocity * (lag + rounding);
    state.angles = car.angles;

    GameEvent event;
    event.Init(Delivery::repeated, EventCategory::location, float(time), LocationState::TypeOfGear(car.gear),
               LocationState::size, index);
    state.Write(event);
    return event;
}
