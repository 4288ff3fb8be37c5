// An AI driver's feet: from speeds that it must keep, and slides that it feels, to throttle and brake.
#include <algorithm>
#include <numeric>

#include "ai/driver/driving.h"
#include "game/game.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float slideMemory = 0.5f;  // s

void Limit(float& throttle, float most) { throttle = std::min(throttle, most); }

// Before a bend the brake comes on gently, but the more firmly the later the driver brakes.
void ShapeBraking(AIDriver& driver) {
    float& effort = driver.pedals.brakeEffort;
    effort = std::min(1.0f, effort - 0.1f * std::min(0.0f, driver.speed.trackSpeedMargin));
    driver.controls.brakeOut *=
        std::lerp(effort, 1.0f, std::clamp((20 - driver.place.currentSpeed) * 0.2f, 0.0f, 1.0f));
}

void KeepToCaps(AIDriver& driver) {
    SpeedCaps& caps = driver.caps;
    const float speed = driver.place.currentSpeed;
    caps.hardSpeedCap = std::min(caps.hardSpeedCap, caps.pitLaneSpeed);
    if (const float nearness = (caps.softSpeedCap - speed) * 0.2f;
        safetyCar.deployed && std::abs(nearness) < 1) {
        const float hold = driver.GetVehicle().GetHoldSpeedThrottle();
        if (hold <= driver.controls.throttleOut)
            Limit(driver.controls.throttleOut,
                  nearness > 0 ? std::lerp(hold, 1.0f, nearness) : (nearness + 1) * hold);
    }
    caps.hardSpeedCap = std::max(caps.hardSpeedCap, caps.speedFloor);
    caps.softSpeedCap = std::max(caps.softSpeedCap, caps.speedFloor);

    const float accelBand = std::max(0.1f, driver.speed.availableAccel) * 0.5f;
    const float deceleration = std::max(0.1f, driver.speed.initialDecel);
    const float coastBand = 2 * AIDriver::stepInterval * CoastDeceleration(driver);
    // At the end of a queue there is less time to be gentle.
    const float softTime =
        std::max(AIDriver::stepInterval, 0.5f - 0.02f * float(driver.traffic.brakingChain));
    driver.ApplySpeedError(caps.hardSpeedCap - speed, accelBand, deceleration * 2 * AIDriver::stepInterval,
                           coastBand);
    driver.ApplySpeedError(caps.softSpeedCap - speed, accelBand, deceleration * softTime, coastBand);
}

// 1 while the axle grips, less as it slides; its worse wheel counts most.
float AxleTraction(const PedalHistory& history, size_t leftWheel) {
    const auto mean = [](const PedalHistory::Ring& ring) { return (ring[0] + ring[1] + ring[2]) / 3; };
    const float left = mean(history.wheelTraction[leftWheel]),
                right = mean(history.wheelTraction[leftWheel + 1]);
    return 0.7f * std::min(left, right) + 0.3f * std::max(left, right);
}

void CatchSlides(AIDriver& driver) {
    PedalControl& pedals = driver.pedals;
    Vehicle& car = driver.GetVehicle();
    const float now = driver.driverClock, speed = driver.place.currentSpeed;
    const bool steersIntoSlide = driver.controls.steerOut * car.localVelocity.x < 0;
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        const float traction = car.wheels[i].saturation;
        pedals.history.wheelTraction[i][pedals.history.pedalRingIndex] =
            traction == 0 && steersIntoSlide ? 1 : traction;
    }
    car.tractionCut = 0;
    if (now <= pedals.slideCheckFrom) return;

    const float front = AxleTraction(pedals.history, 0), rear = AxleTraction(pedals.history, 2);
    if (front < 0.75f) pedals.understeerUntil = now + slideMemory;
    if (rear < 0.9f) pedals.oversteerUntil = now + slideMemory, pedals.oversteerYaw = car.angularVelocity.y;
    if (pedals.oversteerYaw * car.angularVelocity.y < 0) pedals.oversteerUntil = 0;

    float& throttle = driver.controls.throttleOut;
    const bool understeers = now < pedals.understeerUntil;
    if (car.driveLayout == Vehicle::frontDrive) {
        if (front < 0.9f && rear > 0.9f && speed > 15) throttle = 0;
    } else if (now < pedals.oversteerUntil) {
        if (speed <= 12 && driver.recovery.spinCounter == 0) return;
        driver.recovery.recovering = true;
        if (understeers) return;
        const float eased =
            std::min(throttle, std::lerp(car.GetNeutralThrottle(), throttle, std::min(rear, 0.89f) / 0.9f));
        car.tractionCut = std::min(1.0f, (throttle - eased) * 4);
        throttle = eased;
    } else if (understeers && !steersIntoSlide) {
        Limit(throttle, car.GetNeutralThrottle());
    }
}

// Lets a sliding car run wide. A pit lane has no room for that.
void GiveWayToSlide(AIDriver& driver) {
    if (driver.route.IsOffMainPath()) return;
    const float step = driver.speed.turnSum < 0 ? 0.06f : -0.06f;  // m
    for (const float usage : {driver.pedals.frontGripMax, driver.pedals.rearGripMax})
        if (usage > 2) driver.lateral.lateralOffset += step;
}

void EaseOff(AIDriver& driver) {
    const Vehicle& car = driver.GetVehicle();
    const VehicleScoring& scoring = *driver.slot->scoring;
    float& throttle = driver.controls.throttleOut;
    if (car.gear == car.forwardGears)
        Limit(throttle, std::lerp(1.0f, driver.pace.speedScale * driver.pace.lightFactor,
                                  driver.talent.maxSpeedEffect));
    if (game->GetSessionPhase() == SessionPhase::over && scoring.laps >= steward->lapLimit)
        Limit(throttle, (car.GetHoldSpeedThrottle() + 1) / 2);
    if (scoring.blueFlag.shown) Limit(throttle, (car.GetHoldSpeedThrottle() + 2) / 3);
}

}  // namespace

float CoastDeceleration(const AIDriver& driver) {
    const Vehicle& car = driver.GetVehicle();
    const float speed = driver.place.currentSpeed;
    return car.performance.effectiveDrag * speed * speed * car.inverseMass - car.GetWindDrag();
}

float MarginFilter::Filter(float margin) {
    const float previous = previousTrackSpeedMargin;
    if (mode == Mode::off && margin < 0 && previous >= 0) {
        mode = Mode::braking;
    } else if (mode == Mode::braking && margin > 0 && previous <= 0) {
        mode = Mode::damping;
    }
    if (mode == Mode::damping) {
        if (margin * previous < 0)
            margin = 0;
        else if (previous > 1)
            mode = Mode::off;
        else if (margin > 0)
            margin = std::min(margin, previous == 0 ? 0.01f : 2 * previous);
        else if (previous > -1)
            margin = std::max(margin, previous == 0 ? -0.01f : 16 * previous);
    }
    return previousTrackSpeedMargin = margin;
}

float PedalHistory::SmoothMargin(float margin) {
    const size_t i = pedalRingIndex;
    marginRing[i] = margin;
    return std::min(margin, (2 * margin + 1.5f * marginRing[(i + 2) % 3] + marginRing[(i + 1) % 3]) * 2 / 9);
}

void PedalHistory::SmoothPedals(DriverControls& controls) {
    const size_t i = pedalRingIndex;
    const auto smooth = [i](Ring& ring, float value) {
        ring[i] = value;
        return (3 * value + 2 * ring[(i + 2) % 3] + ring[(i + 1) % 3]) / 6;
    };
    controls.throttleOut = smooth(throttleRing, controls.throttleOut);
    controls.brakeOut = std::max(controls.brakeOut, smooth(brakeRing, controls.brakeOut));
    pedalRingIndex = (i + 1) % 3;
}

// `error` is how much faster the car may go, in m/s; below 0 it is too fast. The throttle is full when at
// least `accelBand` is missing. The brake is first touched when the car is `brakeStartBand` too fast, and is
// full at `fullBrakeBand`.
void AIDriver::ApplySpeedError(float error, float accelBand, float fullBrakeBand, float brakeStartBand) {
    const Vehicle& car = GetVehicle();
    brakeStartBand = std::max(brakeStartBand, 0.0f);
    float throttle = 0, brake = 0;
    if (error < -brakeStartBand) {
        const float excess = -error - brakeStartBand, span = fullBrakeBand - brakeStartBand;
        brake = car.GetLockupBrake() * (excess < span ? excess / span : 1);
    } else if (error < 0) {
        throttle = car.GetHoldSpeedThrottle() * (error / brakeStartBand + 1);
    } else {
        const float wheelspin = std::min(1.0f, pedals.rearGripMax - 1);
        throttle = wheelspin > 0 ? std::lerp(1.0f, car.GetTractionThrottle(), wheelspin) : 1;
        if (error < accelBand) throttle = std::lerp(car.GetHoldSpeedThrottle(), throttle, error / accelBand);
    }
    controls.throttleOut = std::min(controls.throttleOut, throttle);
    controls.brakeOut = std::max(controls.brakeOut, brake);
}

void AIDriver::ComputePedals() {
    ShapeBraking(*this);
    KeepToCaps(*this);
    CatchSlides(*this);
    if (driverClock < mistakes.mistakeTimer2) controls.throttleOut /= 2;
    if (driverClock < mistakes.mistakeTimer3) controls.brakeOut /= 2;
    GiveWayToSlide(*this);
    if (state == DriverState::gimpped && DistanceOffRoad(*route.Ahead(), place.lateralPosition) > -0.25f) {
        controls.throttleOut = 0;
        controls.brakeOut = 1;
    }
    EaseOff(*this);
    pedals.history.SmoothPedals(controls);
    HoldOffTrack();
}
