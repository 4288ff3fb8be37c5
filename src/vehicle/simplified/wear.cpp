// What a physics model would do to a car that has none: it burns fuel, wears and warms its tyres, heats its
// brakes, and now and then breaks down.
#include "content/career/career.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/failurerate.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/specialfx.h"
#include "world/weather/weathersample.h"

namespace {

// Ages a car in half-second ticks. UpdateWearAndFailures is the entry: for a car in aiKinematic
// mode it burns fuel, renews the mass, wears the tyres, derives their grip and then runs the
// failure timers, while a car in localPhysics mode only has its driver aids recorded. Rates here
// are multiplied by wearStep, so the caller must come once in that time. InitFailureTimers draws
// the lives that the timers count down, and engineFailureEffects carries the state of a dying
// engine from one tick to the next. Brake temperatures have a shorter step of their own.
constexpr float wearStep = 0.5f;  // s

void BurnFuel(Vehicle& car) {
    if (car.fuel <= 0) return;
    // Without an engine table the throttle sets the filling, raised by boost: level 2 with an
    // effect of 0.05 at half throttle gives (0.1 + 1) * 0.5 = 0.55.
    const float filling =
        car.engineTable ? car.mixtureLevel : (float(car.boostLevel) * car.boostEffects[1] + 1) * car.throttle;
    car.fuel -= filling * car.engineSpeed * car.fuelConsumption * wearStep;
    if (car.fuel > 0) return;
    // Vehicle::Step expects fuel never to be negative. The early return above keeps an empty car
    // from reporting the failure again at each tick.
    car.fuel = 0;
    car.SetFailureReason(FailureReason::fuel);
}

void WearTyres(Vehicle& car) {
    if (car.velocity.LengthSquared() <= 1) return;
    float gripping = 0;
    for (const VehicleWheelState& wheel : car.wheels) gripping += wheel.saturation;
    // One strain serves all the wheels. With four saturations of 1 it is 1 - 0.93 = 0.07 of what
    // it is with four of 0, so a sliding car wears its tyres far faster than a gripping one.
    const float strain =
        (1 - 0.2325f * gripping) * float(playerFile->Current().tireWearMultiplier) * wearStep;
    for (VehicleWheelState& wheel : car.wheels) {
        if (wheel.load <= 0) continue;
        const float worn = wheel.load * strain * wheel.wearRate * (wheel.surface ? wheel.surface->wear : 1);
        wheel.SetTread(wheel.tread - worn);
    }
}

void UpdateGrip(Vehicle& car) {
    const float track =
        std::lerp(specialFX->aiDryGrip, specialFX->aiWetGrip, float(GetPhysicsWeather().GetWetness()));
    for (VehicleWheelState& wheel : car.wheels) {
        const float heat = wheel.warmUpRate * std::max(wheel.load, 0.f) * wheel.slipSpeed * wearStep;
        // The goal is 1.01 rather than 1, so that a tyre gets fully warm in finite time instead of
        // creeping towards it. From 0.5 with a heat of 0.1 it goes to 0.5 + 0.51 * 0.1 = 0.551.
        wheel.warmUp = std::min(1.f, wheel.warmUp + (1.01f - wheel.warmUp) * heat);
        const float warmth = std::lerp(wheel.coldGrip, 1.f, wheel.warmUp);
        wheel.grip = wheel.baseGrip * wheel.treadGrip * car.performance.strength * warmth * track;
    }
}

// --- failures -------------------------------------------------------------------------------------

void Announce(const Vehicle& car, const char* what) {
    PostAddMessageEvent(FormatText("Dev msg: %s %s", car.slot->GetDriverName().c_str(), what));
}

constexpr float comingEffect = -789;  // marks the effect that an engine will show when it fails

void WarnOfEngineFailure(Vehicle& car, float chance) {
    car.WeakenEngine(0.9f);
    const size_t effect = chance < 0.3f ? 0 : chance < 0.4f ? 1 : 2;
    // Only the delay of the chosen effect has a meaning: a chance of 0.2 gives 200 s, 0.35 gives
    // 22.5 s and 0.45 gives 2.5 s. The others can be negative, as the second is at 0.2.
    const float delays[] = {chance * 1000, (chance - 0.3f) * 450, (chance - 0.4f) * 50};  // s
    const bool scripted = playerFile->Current().failureRate == scriptedFailures;
    // The timer starts again, and the mark set below makes FailEngine blow the engine when it next
    // runs out.
    car.failureTimers[Vehicle::engineFailure] = scripted ? std::min(delays[effect], 60.f) : delays[effect];
    car.engineFailureEffects[effect] = comingEffect;
}

void BlowEngine(Vehicle& car, bool byImpact) {
    Announce(car, "blew engine");
    auto& [white, black, flames] = car.engineFailureEffects;
    const bool marked = white == comingEffect || black == comingEffect || flames == comingEffect;
    // An engine that gave a warning keeps the effect it was marked with. Otherwise one is drawn,
    // though a draw of 0.9 or more leaves the engine to die without any, as an impact also may.
    if (!marked && (!byImpact || NextRandomSigned() > 0.3f))
        if (const float chance = NextRandomUnit(); chance < 0.9f)
            (chance < 0.4f ? white : chance < 0.65f ? black : flames) = comingEffect;

    const auto strong = [] { return 1 - NextRandomUnit() * 0.3f; };
    if (white == comingEffect) {
        white = strong();
        if (const float chance = NextRandomUnit(); chance < 0.2f) black = chance + 0.1f;
    } else if (black == comingEffect) {
        black = strong();
        if (const float chance = NextRandomUnit(); chance < 0.2f)
            white = chance + 0.1f;
        else if (chance < 0.8f)
            flames = strong();
    } else if (flames == comingEffect) {
        flames = strong();
        black = strong();
    }
    car.WeakenEngine(0);
    car.damageState = Vehicle::majorDamage;
}

void FailEngine(Vehicle& car, bool byImpact) {
    // A sound engine has no effect and no mark. The draw that decides between warning and blowing
    // also picks the warning, so WarnOfEngineFailure gets a chance below 0.5.
    const bool sound = car.engineFailureEffects == std::array<float, 3>{};
    if (const float chance = sound ? NextRandomUnit() : 1; chance < 0.5f)
        WarnOfEngineFailure(car, chance);
    else
        BlowEngine(car, byImpact);
}

void FailBrakes(Vehicle& car, bool) {
    Announce(car, "lost brakes");
    (NextRandomSigned() > 0.6f ? car.rearBrake : car.frontBrake).torque /= 32;
    car.damageState = Vehicle::majorDamage;
}

void FailGearbox(Vehicle& car, bool) {
    Announce(car, "gearbox stuck");
    car.gearboxStuck = true;
    car.damageState = std::max<int32_t>(car.damageState, Vehicle::aeroDamage);
}

void FailSuspension(Vehicle& car, bool) {
    Announce(car, "suspension broke");
    car.wheels[size_t(RunTimeRandom()) % car.wheels.size()].restHeight += 0.05f;
    car.damageState = Vehicle::majorDamage;
}

bool IsRevving(const Vehicle& car) { return car.engineSpeed >= car.revLimit / 2; }
bool IsFast(const Vehicle& car) { return car.GetSpeed() >= 10; }
bool IsBraking(const Vehicle& car) { return car.brake > 0 && IsFast(car); }

// The parts that may fail, in the order of `failureTimers`. A part whose time is up fails when it is next
// strained.
constexpr struct {
    FailureReason reason;
    float life;  // as a multiple of the engine's
    bool (*isStrained)(const Vehicle&);
    // Only FailEngine uses byImpact; the others take it to fit the table.
    void (*fail)(Vehicle&, bool byImpact);
} failures[] = {
    {FailureReason::engine, 1, IsRevving, FailEngine},
    {FailureReason::brakes, 1.5f, IsBraking, FailBrakes},
    {FailureReason::gearbox, 1.65f, IsRevving, FailGearbox},
    {FailureReason::suspension, 1.8f, IsFast, FailSuspension},
};

void RunFailureTimers(Vehicle& car) {
    constexpr float hitEngine = FLT_MIN;
    // A positive timer counts down, 0 waits for strain, a negative one has failed and is skipped,
    // and hitEngine marks an impact. FLT_MAX stays as it is, since taking 0.5 from it is lost in
    // rounding.
    float& engine = car.failureTimers[Vehicle::engineFailure];
    // Boost ages the engine faster: level 2 with an effect of 1.5 takes 1.5 s on top of the usual
    // 0.5 s. The floor of 1e-7 lies above hitEngine, so that boost is not mistaken for an impact.
    if (engine > hitEngine)
        engine = std::max(engine - float(car.boostLevel) * car.boostEffects[2] * wearStep, 1e-7f);

    for (size_t i = 0; i < std::size(failures); ++i) {
        float& timer = car.failureTimers[i];
        if (timer < 0) continue;
        const bool byImpact = timer == hitEngine;
        timer -= wearStep;
        if (timer >= 0) continue;
        car.SetFailureReason(failures[i].reason);
        if (failures[i].isStrained(car))
            failures[i].fail(car, byImpact);
        else
            timer = byImpact ? hitEngine : 0;
    }
}

}  // namespace

void Vehicle::InitFailureTimers(const VehicleDefinition& definition) {
    failureTimers.fill(FLT_MAX);
    const int32_t rate = playerFile->Current().failureRate;
    if (rate != normalFailures && rate != timeScaledFailures) return;
    const bool scaled =
        rate == timeScaledFailures && game->IsRaceSession() && steward->rules.raceTimeScale > 0;
    for (size_t i = 0; i < failureTimers.size(); ++i) {
        // Each part has its own draw. An average of 10000, a variation of 1000 and a draw of 0.5
        // give the engine 10500; the same draw gives the brakes 15750.
        double life = (definition.engine.LifetimeAvg + RandomNormal() * definition.engine.LifetimeVar) *
                      failures[i].life;
        if (scaled) life /= steward->rules.raceTimeScale;
        // A negative timer would stand for a part that has failed already.
        failureTimers[i] = float(std::fmin(std::fmax(life, 0.0), FLT_MAX));
    }
}

void Vehicle::UpdateKinematicWear() {
    BurnFuel(*this);
    // Must follow BurnFuel, because the mass includes the fuel.
    UpdateMass();
    WearTyres(*this);
    UpdateGrip(*this);
    // The tables are renewed at random intervals, so that not all cars do it in the same step.
    if (const auto now = float(game->GetSimTime()); std::fabs(now - tablesTime) > 5.5f) {
        // A draw of 1 puts the next renewal 7.5 s ahead, a draw of -1 only 3.5 s.
        tablesTime = now + 2 * NextRandomSigned();
        ComputePerformanceTables();
    }
    if (IsQualifyingOrRaceSession() && !slot->scoring->IsFollowingSafetyCar()) RunFailureTimers(*this);
}

void Vehicle::UpdateWearAndFailures() {
    Expect(HoldsSteps());
    if (!IsLoaded()) return;
    if (controlMode == aiKinematic) {
        UpdateKinematicWear();
        slot->statusBits |= VehicleSlot::drivenByAI;
    } else if (controlMode == localPhysics) {
        ReportModelStatus();
    }
    odometer += GetSpeed() * wearStep;
    constexpr float moving = 1;  // m/s
    // The lap back to the pits after the flag does not count: the AI drives it in place of the player.
    if (slot->IsPlayer() && slot->scoring->IsRunning() && GetSpeed() > moving)
        (controlMode == localPhysics ? career.session.ownTime : career.session.otherTime) += wearStep;
}

void Vehicle::UpdateBrakeTemperatures() {
    Expect(HoldsSteps());
    constexpr float step = 0.1f;  // s
    const WeatherSample& sample = GetPhysicsWeather();
    const auto ambient = float(sample.GetTrackTemperature() + sample.airTemperature) / 2;
    for (const size_t left : {0, 2}) {
        const Brake& axle = GetBrake(left);
        const auto power = [&](const VehicleWheelState& wheel) {
            // Friction and rolling resistance also slow the wheel but do not heat the brake, so
            // they are taken off first.
            const float braking = wheel.brakeTorque - axle.friction - wheel.rollingResistance * wheel.load;
            return std::fabs(wheel.spinSpeed) * std::max(0.f, braking);
        };
        const float before = wheels[left].brakeTemperature;
        const float heating = (power(wheels[left]) + power(wheels[left + 1])) / 2 * axle.heating;
        // Below the ambient temperature this turns negative and warms the brake. With a base of
        // 0.01, a speed factor of 0.001, 50 m/s and 300 degrees of excess it is 0.06 * 300 = 18
        // degrees per second.
        const float cooling =
            (axle.coolingSpeed * std::fabs(localVelocity.z) + axle.coolingBase) * (before - ambient);
        // Both wheels of an axle share one temperature, which is why only the left one is read
        // above.
        wheels[left].brakeTemperature = wheels[left + 1].brakeTemperature =
            before + (heating - cooling) * step;
    }
}
