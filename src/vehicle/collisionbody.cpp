// A vehicle's body in the collision pass: its shapes, and how its state goes to the pass and comes back.
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicle/vehiclegeometry.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

void BuildShape(CollisionPart& part, Instance* instance, uint32_t vertexBudget) {
    part.trackContacts = part.objectContacts = true;
    if (instance) part.mesh.BuildFromInstances(vertexBudget, 0, CollisionBuildKind::Track, *instance);
}

// The tyre collides with other cars only. With the track a smaller hub collides, which reaches it only when
// the suspension is fully compressed.
void BuildWheelShapes(CollisionPart& tyre, CollisionPart& hub, const Instance* instance) {
    tyre.objectContacts = hub.trackContacts = true;
    tyre.contactCoefficient = 0.8;
    const MeshBounds bounds = instance ? ComputeMeshBounds(*instance) : MeshBounds();
    if (bounds.IsEmpty()) return;
    const Vec3 size = bounds.maximum - bounds.minimum;
    const double radius = std::max(size.y, size.z) / 2;
    tyre.mesh.BuildCylinder(12, radius, size.x);
    hub.mesh.BuildCylinder(3, 0.7 * radius, size.x);
}

void MeasureExtents(Vehicle& car) {
    constexpr double slant = 0.08748870342969894;  // tangent of 5 degrees: a car may slide at that angle
    double front = 0, rear = 0, left = 0, right = 0, radius = 0;
    for (const CollisionPart& part : car.collision->parts)
        for (const CollisionLocalVertex& vertex : part.mesh.localVertices) {
            const Vec3d point = vertex.surface + part.position;
            front = std::max(front, std::fabs(point.x) * slant - point.z);
            rear = std::max(rear, std::fabs(point.x) * slant + point.z);
            left = std::max(left, point.x), right = std::max(right, -point.x);
            radius = std::max(radius, point.Length());
        }
    car.extents = {float(front + 0.05), float(rear + 0.05), float(left * 0.75), float(right * 0.75)};
    car.collision->boundingRadius = float(radius + 0.1);
}

struct PartBounds {
    FloatBox all, withoutTyres;  // in the body's axes
};

// Records the present pose of the body and of its parts as one end of their way through this pass.
void NotePoses(VehicleCollision& collision, SweptBox::Pose SweptBox::*end, PartBounds& bounds) {
    const pTavik::pmRigidBody& body = collision.rigidBody;
    collision.way.*end = collision.wayAboveTrack.*end = {body.position, body.orientation};
    for (size_t i = 0; i < collision.parts.size(); ++i) {
        CollisionPart& part = collision.parts[i];
        part.way.*
            end = {body.orientation * part.position + body.position, body.orientation * part.orientation};
        part.placed = false;
        const FloatBox box = part.way.GetBounds({part.position, part.orientation});
        bounds.all.Add(box);
        if (i < VehicleCollision::wheels || i >= VehicleCollision::hubs) bounds.withoutTyres.Add(box);
    }
}

void FollowWheel(Vehicle& car, size_t i) {
    CollisionPart& tyre = car.collision->parts[VehicleCollision::wheels + i];
    CollisionPart& hub = car.collision->parts[VehicleCollision::hubs + i];
    tyre.objectContacts = hub.trackContacts = !car.IsPartOff(i);
    if (car.IsPartOff(i)) return;
    if (car.controlMode == localPhysics) {
        const WheelPose pose = car.model->GetWheelPose(int(i));
        tyre.position = pose.position, tyre.orientation = pose.upright;
    } else {
        const VehicleWheelState& wheel = car.wheels[i];
        tyre.position = Vec3d(wheel.wheelPosition);
        tyre.orientation.SetRotationYZ(wheel.steerAngle, wheel.staticCamber);
    }
    hub.position = tyre.position, hub.orientation = tyre.orientation;
}

// Real bodywork gives way where it is hit hard. A rigid body would roll at every knock above or below its
// middle, and climb up the wall. So a fast car counts as harder to roll.
Vec3d GetContactInertia(const Vehicle& car) {
    constexpr float hard = 5;  // m/s
    const float roll = car.velocity.Length() > hard ? std::max(car.inertia.z, car.inertia.y) : car.inertia.z;
    return {double(car.inertia.x), double(car.inertia.y), double(roll)};
}

// A rigid body would also tumble where real bodywork gives way. So no contact makes a car roll or pitch fast.
void LimitTumbling(const Vehicle& car, pTavik::pmRigidBody& body) {
    constexpr double most = 4;  // rad/s of roll and pitch, unless the car turned faster before the contact
    const Vec3& before = car.angularVelocity;
    Vec3d after = body.orientation.TransposeTimes(body.angularVelocity);
    const double tumbling = std::hypot(after.x, after.z);
    const double allowed = std::max(most, std::hypot(double(before.x), double(before.z)));
    if (tumbling <= allowed) return;
    after.x *= allowed / tumbling, after.z *= allowed / tumbling;
    body.angularVelocity = body.orientation * after;
}

// Moves the physics model to where the pass has put the body, and gives it the pass's impulses as a force
// that acts until the next pass.
void CorrectModel(Vehicle& car) {
    const pTavik::pmRigidBody& body = car.collision->rigidBody;
    const Vec3d place(car.position);
    const Matrix33d before = ConvertMatrix<double>(car.orientation);
    // Moving the model puts its tyres on the road anew, so it is left alone where the body has hardly moved.
    // Otherwise a car that only leans on another, or drags a loose part along, would lose grip in every pass.
    const auto differs = [](const Vec3d& a, const Vec3d& b) { return (a - b).Length() > 1e-4; };
    if (differs(body.position, place) || differs(body.orientation.Column(0), before.Column(0)) ||
        differs(body.orientation.Column(2), before.Column(2))) {
        Matrix33d turn;
        turn.SetTransposeProduct(before, body.orientation);
        car.model->MoveBy(body.position - place, turn);
    }

    constexpr double perPass = 1 / double(Vehicle::tickLength);
    const Vec3d change = body.orientation.TransposeTimes(body.angularVelocity) - Vec3d(car.angularVelocity);
    const Vec3d momentum(change.x * double(car.inertia.x), change.y * double(car.inertia.y),
                         change.z * double(car.inertia.z));
    const Vec3d force = (body.velocity - Vec3d(car.velocity)) * (body.mass * perPass);
    const Vec3d torque = body.orientation * momentum * perPass;
    car.model->SetCollisionForce(force, torque);
}

}  // namespace

void CollisionPart::MeasureMesh() {
    FloatBox box;
    for (const CollisionLocalVertex& vertex : mesh.localVertices)
        box.Add(vertex.inner), box.Add(vertex.surface);
    if (!mesh.localVertices.empty()) way.SetLocalBounds(box);
}

const CollisionMesh& CollisionPart::PlaceMesh() {
    if (std::exchange(placed, true) || mesh.IsEmpty()) return mesh;
    mesh.position = way.before.position, mesh.orientation = way.before.orientation;
    mesh.UpdateWorldInnerVertices();
    mesh.position = way.after.position, mesh.orientation = way.after.orientation;
    mesh.UpdateWorldVertices();
    mesh.RefitBounds();
    return mesh;
}

void Vehicle::ClearCollisionBody() { collision->parts = {}; }

void Vehicle::BuildCollisionBody() {
    constexpr uint32_t allVertices = INT32_MAX;
    ClearCollisionBody();
    auto& parts = collision->parts;
    BuildShape(parts[VehicleCollision::body], graphics->body.instance, allVertices);
    parts[VehicleCollision::body].contactCoefficient = 0.4;
    for (size_t i = 0; i < wheels.size(); ++i)
        BuildWheelShapes(parts[VehicleCollision::wheels + i], parts[VehicleCollision::hubs + i],
                         graphics->wheels[i].tyre.instance);
    BuildShape(parts[VehicleCollision::frontWing], graphics->frontWing.instance, allVertices);
    BuildShape(parts[VehicleCollision::rearWing], graphics->rearWing.instance, allVertices);
    for (CollisionPart& part : parts) part.MeasureMesh();
    if (IsLoaded()) SetUpCollisionBody();
}

void Vehicle::SetUpCollisionBody() {
    Expect(HoldsSteps());
    constexpr float floorRoom = 0.05f;  // m above the real floor, whose springs touch the ground first
    auto& parts = collision->parts;
    const Vec3 origin = bodyOrigin + Vec3(0, floorRoom, 0);
    parts[VehicleCollision::body].position = Vec3d(origin);
    parts[VehicleCollision::frontWing].position = Vec3d(origin + graphics->frontWing.position);
    parts[VehicleCollision::rearWing].position = Vec3d(origin + graphics->rearWing.position);
    for (size_t i = 0; i < wheels.size(); ++i)
        parts[VehicleCollision::wheels + i].position = parts[VehicleCollision::hubs + i].position =
            Vec3d(wheels[i].wheelPosition);
    MeasureExtents(*this);
    collision->rigidBody.Reset();
    SyncCollisionBody();
}

void Vehicle::SyncCollisionBody() {
    Expect(HoldsSteps());
    pTavik::pmRigidBody& body = collision->rigidBody;
    collision->touched = false;
    if (IsLoaded()) {
        // A person's car counts as far heavier than others, so that it pushes them aside and stays where it
        // is.
        constexpr double heavy = 100;
        const bool unyielding = slot->playerControl && controlMode != aiKinematic;
        body.SetMass(unyielding ? heavy * collision->mass : mass);
        body.SetInertia(GetContactInertia(*this) * (unyielding ? heavy : 1));
    }
    body.SetPose(ConvertMatrix<double>(orientation), Vec3d(position));
    body.velocity = Vec3d(velocity);
    body.angularVelocity = Vec3d(orientation * angularVelocity);
    body.UpdateAngularMomentum();
}

// `SyncCollisionBody` makes a person's car a hundred times as heavy as it is. For the impulses it has its
// real mass again: one that stops the heavy body would throw the car back faster than it came. The same goes
// for the car of another player, which others would otherwise hit like a wall.
void Vehicle::PrepareForImpulses() {
    if (controlMode == aiKinematic || !collision->touched) return;
    pTavik::pmRigidBody& body = collision->rigidBody;
    body.SetMass(mass);
    body.angularVelocity = body.orientation * Vec3d(angularVelocity);
    body.SetInertia(GetContactInertia(*this));
    body.UpdateAngularMomentum();
}

void Vehicle::ClearCollisionForce() { model->ClearCollisionForce(); }

Vehicle::Sphere Vehicle::UpdateCollisionGeometry() {
    Expect(HoldsSteps());
    PartBounds bounds;
    NotePoses(*collision, &SweptBox::before, bounds);
    const Vec3 before(collision->rigidBody.position);
    SyncCollisionBody();
    for (size_t i = 0; i < wheels.size(); ++i) FollowWheel(*this, i);
    for (const size_t wing : {0, 1}) {
        CollisionPart& part = collision->parts[VehicleCollision::frontWing + wing];
        part.trackContacts = part.objectContacts = !IsPartOff(frontWingPart + wing);
    }
    NotePoses(*collision, &SweptBox::after, bounds);
    collision->way.SetLocalBounds(bounds.all);
    collision->wayAboveTrack.SetLocalBounds(bounds.withoutTyres);
    return {(before + position) / 2, (position - before).Length() / 2 + collision->boundingRadius};
}

void Vehicle::ApplyCollisionResult() {
    Expect(HoldsSteps());
    if (!collision->touched) return;
    pTavik::pmRigidBody& body = collision->rigidBody;
    if (!body.position.IsFinite() || !body.velocity.IsFinite() || !body.angularVelocity.IsFinite())
        return SyncCollisionBody();
    LimitTumbling(*this, body);
    if (controlMode == localPhysics) CorrectModel(*this);
    position = Vec3(body.position);
    orientation = ConvertMatrix<float>(body.orientation);
    velocity = Vec3(body.velocity);
    localVelocity = orientation.TransposeTimes(velocity);
    angularVelocity = Vec3(body.orientation.TransposeTimes(body.angularVelocity));
}
