// The tyre of one wheel of the simplified model: its compound, its grip and forces, and the wheel's spin.
#include <numbers>

#include "foundation/units.h"
#include "tyre/edgegrip.h"
#include "vehicle/vehiclewheelstate.h"
#include "world/terrainmaterial.h"

// --- the compound ---------------------------------------------------------------------------------

namespace {

// How steeply the grip rises from no slip, in peak forces for each peak slip.
float MeasureInitialSlope(const TireBrand& brand, const TireParameters& tyre) {
    constexpr double probe = 0.0001, steepest = 3;  // beyond 3 the shape would overshoot its peak
    const auto grip = [&](const std::string& name) {
        const TireSlipCurve* const curve = brand.FindCurve(name);
        return curve ? curve->Evaluate(probe, 1) : probe;
    };
    const double sum = 2 * grip(tyre.LatCurve) + grip(tyre.BrakingCurve) + grip(tyre.TractiveCurve);
    return float(std::min(sum / (4 * probe), steepest));
}

}  // namespace

void VehicleWheelState::FitTyre(const TireBrand& brand, const TireParameters& parameters, float strength,
                                float wearScale) {
    tyre = &parameters;
    const double rate = tyre->GetSpringRate(pressure), softness = rate > 0 ? 1 / rate : 0;
    rollingResistance = float(softness * std::max(tyre->RollingResistance, 0.0));
    radiusDeflection = float(softness / 2);
    tyreRadius = float(tyre->Radius);
    radiusGrowth = float(tyre->RadiusRPM);
    constexpr double usualSpeed = 50, usualSquash = 0.98;  // m/s, share of the radius
    rollingRadius = float((usualSpeed / tyre->Radius * tyre->RadiusRPM + tyre->Radius) * usualSquash);
    rimRadius = float(tyre->Rim[0] > 0 ? tyre->Rim[0] : tyre->Radius / 2);

    baseGrip = float((tyre->DryLat + tyre->DryLong) * tyre->AIGripMult / 2);
    grip = baseGrip * strength;
    wearGrip[0] = 1;
    std::copy(tyre->WearGrip.begin(), tyre->WearGrip.end(), wearGrip.begin() + 1);
    SetTread(1);
    wearRate = float(tyre->WearRate) * wearScale;
    speedSensitivity = float(tyre->SpeedEffects[0]), speedEffect = float(tyre->SpeedEffects[1]);

    const auto peak = [&](size_t i) { return float(tyre->LatPeak[i] + tyre->LongPeak[i]) / 2; };
    peakSlip.Set(peak(0), peak(1), peak(2));
    const auto loss = [&](size_t i) { return float(tyre->LoadSensLat[i] + tyre->LoadSensLong[i]) / 2; };
    loadSensitivity.Fit(loss(0), loss(1), loss(2));
    const float slope = MeasureInitialSlope(brand, parameters);
    curveShape = {slope - 2, 3 - 2 * slope, slope};

    const double chill = (tyre->ReferenceTemp - tyre->OptimumTemp) * tyre->GripTempPress[0] /
                         (tyre->OptimumTemp + celsiusZero);
    coldGrip = float(1 - std::min(chill * chill, 1.0) / 2);  // half of the grip stays, as for the player
    warmUpRate = float(tyre->AIHeatRate);
    warmUp = 0;
    roadEffects = {float(tyre->RoadGrooveGripEffect), float(tyre->RoadMarbleGripEffect),
                   float(tyre->RoadDampnessGripEffect), float(tyre->RoadWetnessGripEffect)};
}

void VehicleWheelState::SetTread(float left) {
    tread = std::fmin(std::fmax(left, 0.f), 1.f);
    const float wear = (1 - tread) * float(wearGrip.size() - 1);
    const size_t i = std::min(size_t(wear), wearGrip.size() - 2);
    treadGrip = wearGrip[i] + (wearGrip[i + 1] - wearGrip[i]) * (wear - float(i));
}

float VehicleWheelState::GetGripForce(float withLoad) const {
    return grip * withLoad * loadSensitivity.At(std::max(withLoad, 0.f));
}

float VehicleWheelState::GetUsableTorque() const {
    return std::sqrt(std::max(0.f, peakForce * peakForce - lateralForce * lateralForce)) * rollingRadius;
}

float VehicleWheelState::GetBrakeGlow() const {
    return std::clamp((brakeTemperature - brakeGlowStart) * brakeGlowScale, 0.f, 1.f);
}

// --- the tyre's force -----------------------------------------------------------------------------

namespace {

// In the ground's plane: backwards along the wheel, and to the left along its axle.
struct TyreAxes {
    Vec3 rolling, axle;
};

TyreAxes FindTyreAxes(const VehicleWheelState& wheel) {
    constexpr float level = 0.995f, diagonal = 0.70710677f;
    const Vec3 axle(wheel.steerCos, 0, -wheel.steerSin), &normal = wheel.groundNormal;
    if (normal.y > level) return {{wheel.steerSin, 0, wheel.steerCos}, axle};
    Vec3 rolling = Cross(axle, normal);
    if (rolling.LengthSquared() < FLT_EPSILON)
        rolling = Cross(std::fabs(normal.x) < diagonal ? Vec3(1, 0, 0) : Vec3(0, 1, 0), normal);
    rolling = rolling.Normalized();
    return {rolling, Cross(normal, rolling)};
}

struct TyreForce {
    float along = 0, across = 0;  // N

    float Size() const { return std::sqrt(along * along + across * across); }
    void Scale(float factor) { along *= factor, across *= factor; }
};

// A wheel that does not turn holds on to the place where it stopped.
std::optional<TyreForce> HoldOn(const VehicleWheelState& wheel, const TyreAxes& axes, const Vec3& velocity,
                                const Matrix33& orientation) {
    constexpr float reach = 0.075f, spring = 40000, damper = 3000;  // m, N/m, N s/m
    const Vec3 offset(wheel.anchor.x - wheel.worldPosition.x, 0, wheel.anchor.z - wheel.worldPosition.z);
    if (wheel.spinSpeed != 0 || !(offset.LengthSquared() < reach * reach)) return {};
    const Vec3 pull = orientation.TransposeTimes(offset) * spring - velocity * damper;
    const TyreForce force{Dot(pull, axes.rolling), Dot(pull, axes.axle)};
    if (force.Size() < wheel.peakForce) return force;
    return {};
}

// The cosine of the angle at which the wheel leans to its side. How the ground rises along the wheel does not
// count.
float FindUprightness(const VehicleWheelState& wheel) {
    const Vec3& normal = wheel.groundNormal;
    const float lean = normal.x * wheel.steerCos - normal.z * wheel.steerSin;
    return std::copysign(std::sqrt(std::max(0.f, 1 - lean * lean)), normal.y);
}

// The part of the tyre's force that acts on the wheel's spin. A pass is too long for a stiff tyre: the whole
// force would swing the slip over to its other side. Brake and engine may take the slip there, since holding
// it at 0 against them would cost half of their force.
float LimitSpinForce(const VehicleWheelState& wheel, float along, float slip) {
    const float radius = wheel.rollingRadius, free = wheel.driveTorque - along * radius;
    const float resisting = wheel.spinSpeed == 0 ? std::clamp(free, -wheel.brakeTorque, wheel.brakeTorque)
                                                 : std::copysign(wheel.brakeTorque, wheel.spinSpeed);
    const float slipPerTorque = 2 * radius * wheel.passTime * wheel.inverseInertia;
    const float slipAfter = slip - (free - resisting) * slipPerTorque;
    if (slip * slipAfter >= 0) return along;
    return std::clamp(along - slipAfter / (slipPerTorque * radius), std::min(along, 0.f),
                      std::max(along, 0.f));
}

TyreForce Slide(VehicleWheelState& wheel, float rollingSpeed, float lateralSpeed) {
    constexpr float slowest = 13;  // m/s: below it slip counts as at this speed
    const float slip = rollingSpeed - wheel.spinSpeed * wheel.rollingRadius;
    wheel.slipSpeed = std::sqrt(lateralSpeed * lateralSpeed + slip * slip);
    const float speed = std::sqrt(rollingSpeed * rollingSpeed + lateralSpeed * lateralSpeed);
    const TireLoadCurveF& curve = wheel.peakSlip;
    const float load = wheel.load + speed * wheel.speedEffect;
    const float peakSlip = curve.Base + (load > curve.LoadFactor ? curve.Range : load * curve.RangePerLoad);
    const float peakSpeed = peakSlip * std::max(speed, slowest);

    TyreForce force{-slip, -lateralSpeed};
    force.Scale(wheel.peakForce / peakSpeed);
    const float usage = wheel.slipSpeed / peakSpeed;
    if (usage > 1) {
        wheel.saturation = 1 / usage;
        wheel.usage = std::min(usage, 1e4f);
        force.Scale(wheel.saturation);
        wheel.brakeTorque *= 0.75f * wheel.saturation + 0.25f;
    } else {
        wheel.usage = usage;
        force.Scale((wheel.curveShape[0] * usage + wheel.curveShape[1]) * usage + wheel.curveShape[2]);
    }
    const float onWheel = LimitSpinForce(wheel, force.along, slip);
    wheel.driveTorque -= onWheel * wheel.rollingRadius;
    force.along = (force.along + onWheel) / 2;
    return force;
}

}  // namespace

void VehicleWheelState::ComputeTyreForce(float speedFactor, const Vec3& contactVelocity,
                                         const Matrix33& orientation) {
    slipSpeed = saturation = usage = peakForce = lateralForce = 0;
    force = {};
    if (load <= 0) return;
    const float squash = 2 * radiusDeflection * load;  // m that the tyre is pressed in
    brakeTorque += rollingResistance * load + (surface ? surface->resistance : 0) * squash;
    peakForce = GetGripForce(load) * groundGrip * surfaceGrip * speedFactor *
                float(GetEdgeGrip(double(FindUprightness(*this))));
    saturation = 1;

    const TyreAxes axes = FindTyreAxes(*this);
    auto onGround = HoldOn(*this, axes, contactVelocity, orientation);
    if (onGround) {
        driveTorque -= onGround->along * rollingRadius;
    } else {
        anchor = {worldPosition.x, worldPosition.z};
        onGround = Slide(*this, Dot(contactVelocity, axes.rolling), Dot(contactVelocity, axes.axle));
    }
    lateralForce = onGround->across;
    force = axes.rolling * onGround->along + axes.axle * onGround->across;
}

void VehicleWheelState::IntegrateSpin() {
    wheelPosition.y = restHeight + travel;
    const float change =
        (spinSpeed > 0 ? driveTorque - brakeTorque : driveTorque + brakeTorque) * inverseInertia;
    const float after = spinSpeed + change * passTime;
    if (spinSpeed * after > 0) {
        spinAngle += spinSpeed * passTime;
        spinSpeed = after;
    } else {  // the brake stops the wheel, but cannot turn it back
        const float untilStop = spinSpeed == 0 ? 0 : std::min(-spinSpeed / change, passTime);
        spinAngle += spinSpeed * untilStop;
        const float surplus = driveTorque - std::clamp(driveTorque, -brakeTorque, brakeTorque);
        spinSpeed = surplus * inverseInertia * (passTime - untilStop);
    }
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    if (std::fabs(spinAngle) > 8 * turn) spinAngle = std::fmod(spinAngle, turn);
}
