#include "camera/replay/interpolation.h"

#include "camera/cameramanager.h"
#include "collision/objects/looseobjects.h"
#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "render/renderdevice.h"
#include "vehicle/rollinggear.h"
#include "vehicle/vehicle.h"

namespace {

void Clear(GameEvent& sample, float time) {
    sample = {};
    sample.payload = {};
    sample.time = time;
}

GameEvent BeginResult(const GameEvent& like, int type, float time) {
    GameEvent result;
    result.Init(Delivery::repeated, like.category, time, type, like.payloadLength, like.slot);
    return result;
}

// --- vehicles -------------------------------------------------------------------------------------

float GetLaterWeight(const SampledPose& earlier, const SampledPose& later, float time) {
    constexpr float longestGap = 5;       // s
    constexpr float speedTolerance = 25;  // m/s
    const float span = later.time - earlier.time;
    if (earlier.time <= -InterpolationState::never) return 1;
    if (!(span > 0) || span > longestGap) return 0;
    const float fastest =
        std::sqrt(std::max(earlier.velocity.LengthSquared(), later.velocity.LengthSquared()));
    const float reach = (fastest + speedTolerance) * span;
    if ((later.position - earlier.position).LengthSquared() >= reach * reach) return 1;
    return std::clamp((time - earlier.time) / span, 0.f, 1.f);
}

// The cubic that passes both samples with their velocities.
Vec3 FitCubicPosition(const SampledPose& earlier, const SampledPose& later, double u) {
    const double span = later.time - earlier.time, rest = 1 - u;
    const Vec3d from(earlier.position), way = Vec3d(later.position) - from;
    const Vec3d bend = Vec3d(earlier.velocity) * (u * rest * rest) - Vec3d(later.velocity) * (u * u * rest);
    return Vec3(from + way * (u * u * (3 - 2 * u)) + bend * span);
}

// --- loose objects --------------------------------------------------------------------------------

Matrix33 Turned(Matrix33 orientation, const Vec3& rotation) {
    if (const float angle = rotation.Length(); angle > 0)
        orientation.RotateAxisAngle(angle, rotation / angle);
    return orientation;
}

// An object may turn several times between two samples, so it is turned by its spin. The angle by which that
// misses the later orientation is spread over the time between them.
GameEvent InterpolateObjectState(float time, const GameEvent& earlier, const GameEvent& later) {
    const float span = later.time - earlier.time;
    const float share = span > 0 ? std::clamp((time - earlier.time) / span, 0.f, 1.f) : 0;
    const ObjectLocation from = ObjectLocation::Read(earlier), to = ObjectLocation::Read(later);
    const Matrix33 turnedFrom = QuaternionToMatrix33(from.orientation);
    const Vec3 spinFrom = GetRecordedObjectSpin(earlier), spinTo = GetRecordedObjectSpin(later);
    Matrix33 left;
    left.SetTransposeProduct(Turned(turnedFrom, (spinFrom + spinTo) * (span / 2)),
                             QuaternionToMatrix33(to.orientation));
    const Vec3 residual = QuaternionToRotationVector(Matrix33ToQuaternion(left));
    const Vec3 meanSpin = Vec3Lerp(spinFrom, spinTo, share / 2);

    ObjectLocation now = from;
    now.position = Vec3Lerp(from.position, to.position, share);
    now.velocity = Vec3Lerp(from.velocity, to.velocity, share);
    now.angularMomentum = Vec3Lerp(from.angularMomentum, to.angularMomentum, share);
    now.orientation =
        Matrix33ToQuaternion(Turned(Turned(turnedFrom, meanSpin * (span * share)), residual * share));
    GameEvent result = BeginResult(earlier, earlier.type, time);
    now.Write(result);
    return result;
}

void AssumeRolling(const Vehicle& car, LocationState& state, GameEvent& location) {
    state.steering = state.brake = 0;
    Matrix33 orientation;
    orientation.SetEuler(state.angles);
    const float speed = orientation.TransposeTimes(state.velocity).z;
    for (size_t i = 0; i < car.wheels.size(); ++i) state.wheelSpin[i] = speed / car.wheels[i].rollingRadius;
    const RollingGear rolling =
        FindRollingGear(car, speed, car.MeanOfDriven([&](size_t i) { return state.wheelSpin[i]; }));
    // In neutral the engine idles, or stays off if it was.
    state.engineSpeed = rolling.gear > 0 ? rolling.engineSpeed : std::min(state.engineSpeed, car.idleSpeed);
    if (rolling.gear == 0) state.throttle = 0;
    location.SetHeader(location.category, location.session, location.delivery, location.slot,
                       LocationState::TypeOfGear(rolling.gear), location.payloadLength);
}

// A short message lacks the gear, the revs, the turning of the wheels and the driver's controls. A near
// vehicle keeps those of its last full message, which is recent. That of a far vehicle may be minutes old:
// the vehicle is taken to roll at its speed, without acceleration, brakes or steering.
void CompleteShortMessage(const Vehicle& car, float spin, bool isNear, GameEvent& location) {
    LocationState state = LocationState::Read(location);
    constexpr float mostTold = 1;  // rad/s; a short message cannot tell of a faster turn
    const float before = state.angularVelocity.y;
    const bool spinsOn = isNear && std::fabs(spin) >= mostTold && before * spin > mostTold;
    state.angularVelocity = {0, spinsOn ? before : spin, 0};
    if (!isNear || state.velocity == Vec3()) state.acceleration = {};
    if (!isNear) AssumeRolling(car, state, location);
    state.Write(location);
}

}  // namespace

bool HasPosition(const GameEvent& vehicleState) {
    return vehicleState.Get<float>(LocationState::positionAt) < missingPosition;
}

SampledPose SampledPose::Read(float time, const uint8_t* payload) {
    float position[3], angles[3];
    std::memcpy(position, payload + LocationState::positionAt, sizeof position);
    std::memcpy(angles, payload + LocationState::anglesAt, sizeof angles);
    return {time,
            {position[0], position[1], position[2]},
            UnpackVector40(payload + LocationState::velocityAt),
            EulerToQuaternion(angles[0], angles[1], angles[2])};
}

InterpolatedPose InterpolatePose(const SampledPose& earlier, const SampledPose& later, float time) {
    const float weight = GetLaterWeight(earlier, later, time);
    if (weight == 0) return {earlier.position, earlier.orientation, weight};
    if (weight == 1) return {later.position, later.orientation, weight};
    return {FitCubicPosition(earlier, later, weight),
            Quaternion::Slerp(earlier.orientation, later.orientation, weight), weight};
}

GameEvent InterpolateVehicleState(float time, const GameEvent& earlier, const GameEvent& later) {
    time = std::min(std::max(time, earlier.time), later.time);
    InterpolatedPose pose = InterpolatePose(SampledPose::Read(earlier.time, earlier.payload.data()),
                                            SampledPose::Read(later.time, later.payload.data()), time);
    const LocationState from = LocationState::Read(earlier), to = LocationState::Read(later);
    const bool laterIsNearer = pose.laterWeight >= 0.5f;
    const auto blend = [&](auto a, auto b) { return a + (b - a) * pose.laterWeight; };

    // Switches, lost parts and the gear are those of the nearer sample.
    LocationState state = laterIsNearer ? to : from;
    for (float LocationState::*value :
         {&LocationState::steering, &LocationState::throttle, &LocationState::brake,
          &LocationState::fadeDistance, &LocationState::fadeAmount})
        state.*value = blend(from.*value, to.*value);
    for (Vec3 LocationState::*value :
         {&LocationState::velocity, &LocationState::angularVelocity, &LocationState::acceleration})
        state.*value = blend(from.*value, to.*value);
    for (size_t i = 0; i < state.wheelSpin.size(); ++i) {
        state.suspensionTravel[i] = blend(from.suspensionTravel[i], to.suspensionTravel[i]);
        state.wheelSpin[i] = blend(from.wheelSpin[i], to.wheelSpin[i]);
    }
    if (earlier.type == later.type) state.engineSpeed = blend(from.engineSpeed, to.engineSpeed);
    pose.orientation.Normalize();
    state.position = pose.position;
    state.angles = QuaternionToEuler(pose.orientation);

    const GameEvent& nearer = laterIsNearer ? later : earlier;
    GameEvent result = BeginResult(nearer, nearer.type, time);
    state.Write(result);
    return result;
}

// --- the samples of one thing ---------------------------------------------------------------------

void InterpolationState::Reset() {
    lastReceivedTime = lastFullTime = -never;
    lastReceivedSession = noSession;
    ClearEarlier();
    ClearLater();
}

void InterpolationState::ClearEarlier() { Clear(earlier, -never); }
void InterpolationState::ClearLater() { Clear(later, never); }

void InterpolationState::AddSample(const GameEvent& record, float time) {
    if (record.time <= time && record.time > earlier.time) record.CopyTo(earlier);
    if (record.time > time && record.time < later.time) record.CopyTo(later);
}

GameEvent InterpolationState::Evaluate(float time) const {
    if (!IsVehicleStateType(earlier.type)) return InterpolateObjectState(time, earlier, later);
    GameEvent state = InterpolateVehicleState(time, earlier, later);
    ClampToTrackWidth(state, 0);
    return state;
}

bool StoreReceivedState(const GameEvent& record, InterpolationState& state) {
    constexpr float restartedClock = 5;  // s: beyond it a message is not late: the clock was set back
    constexpr float recent = 1;          // s: near vehicles get full messages at least this often
    const bool full = IsVehicleStateType(record.type);
    if (record.payloadLength != (full ? LocationState::size : simpleLocationSize)) return false;
    const float age = state.lastReceivedTime - record.time;
    if (state.HasLater() && record.session == state.lastReceivedSession && age >= 0 && age <= restartedClock)
        return false;
    state.lastReceivedTime = record.time;
    state.lastReceivedSession = record.session;

    SimpleLocation compact;
    std::copy_n(record.payload.begin(), compact.size(), compact.begin());
    if (full)
        record.CopyTo(state.later), state.lastFullTime = record.time;
    else if (state.HasLater())
        MergeSimpleLocation(compact, state.later, record.time);
    else
        state.later = ExpandSimpleLocation(record.slot, compact, record.time);

    Vehicle* vehicle = record.slot < VehicleSlot::count ? dynMan->slots[record.slot].vehicle.get() : nullptr;
    const Vec3 position = LocationState::Read(state.later).position;
    if (vehicle && vehicle->IsLoaded() && position.IsFinite()) {
        vehicle->QueryRideHeight(position);
        const bool isNear = std::fabs(record.time - state.lastFullTime) <= recent;
        if (!full) CompleteShortMessage(*vehicle, SpinOfSimpleType(record.type), isNear, state.later);
    }
    return true;
}

void DrawSampleMarker(uint32_t color, const Vec3& position, float size, const Vec3& angles,
                      uint32_t secondColor, std::optional<Vec3> secondPoint) {
    View* const view = cameraManager->GetActiveView();
    Texture* const target = renderDevice->GetActiveColorTarget();
    if (!view || !target) return;
    Matrix33 orientation;
    orientation.SetEuler(angles);
    const float length = 1.5f * size + 1;
    const Vec3 top = position + Vec3(0, (size + 1) * 2 / 3, 0);
    const Vec3 back = orientation.Column(2) * length, side = orientation.Column(0) * length;
    const auto draw = [&](const Vec3& from, const Vec3& to, uint32_t lineColor) {
        const ScreenLine line{from, to};
        target->DrawLines(view, {&line, 1}, lineColor);
    };
    draw(position, top, ~color & 0xFFFFFF);
    draw(top, top + back, color);
    for (const Vec3& barb : {back + side, back - side})
        draw(top, top + barb.Normalized() * (length / 4), color);
    if (secondPoint) draw(position, *secondPoint, secondColor);
}
