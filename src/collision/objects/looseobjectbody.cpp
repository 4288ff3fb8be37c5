#include "collision/objects/looseobjectbody.h"

#include "ai/path/waypoint.h"
#include "collision/mesh/trianglemeshbuilder.h"
#include "collision/trackheight.h"
#include "foundation/units.h"
#include "scene/instance.h"

namespace {

constexpr double farAway = 1e9;  // m

// Air drag grows with the square of the speed, but is limited to what one step can integrate.
Vec3d GetDrag(const Vec3d& speed, double coefficient) {
    constexpr double largest = 16384;
    Vec3d squares{speed.x * speed.x, speed.y * speed.y, speed.z * speed.z};
    const double size = squares.Length();
    if (size > largest) squares *= largest / size;
    Vec3d drag;
    for (int axis = 0; axis < 3; ++axis)
        drag[axis] = std::copysign(coefficient * squares[axis], -speed[axis]);
    return drag;
}

}  // namespace

bool IsFinite(const pTavik::pmRigidBody& body) {
    return body.position.IsFinite() && body.velocity.IsFinite() && body.angularVelocity.IsFinite() &&
           body.orientation.Row(0).IsFinite() && body.orientation.Row(1).IsFinite() &&
           body.orientation.Row(2).IsFinite();
}

void LooseObjectBody::SetInstance(Instance* newInstance) {
    if (instance == newInstance) return;
    instance = newInstance;
    mesh.Clear();
}

void LooseObjectBody::BuildCollisionMesh() {
    constexpr uint32_t vertexBudget = 50;
    constexpr double tolerance = 0.001;  // m
    constexpr double margin = 1.001;
    if (mesh.IsEmpty() && instance)
        mesh.BuildFromInstances(vertexBudget, tolerance, CollisionBuildKind::Track, *instance);
    boundingRadius = float(mesh.GetBoundingRadius() * margin);
}

void LooseObjectBody::PlaceMesh() {
    mesh.position = body.position;
    mesh.orientation = body.orientation;
}

void LooseObjectBody::Stop() {
    body.velocity = body.angularMomentum = {};
    body.UpdateAngularVelocity();
}

ObjectSphere LooseObjectBody::Place() {
    Matrix33d orientation;
    orientation.SetEuler(angles);
    body.SetPose(orientation, position);
    Stop();
    stateTime = 0, awakeUntil = awakeSpan;  // simulation time begins anew at each start
    below = nullptr;
    if (!instance) return {Vec3(-farAway, -farAway, -farAway), 0};
    instance->SetPositionAndOrientation(Vec3(position), Vec3(angles));
    return Advance();
}

// Lifts an object that is under the ground back onto it. A car that drives over an object can press it
// through the ground's shell, and below that nothing would hold it.
void LooseObjectBody::RiseToGround() {
    constexpr double shell = TriangleMeshBuilder::defaultThickness, reach = 0.5;  // m
    const GroundHit ground = QueryTrackGroundHeight(body.position, reach);
    if (!ground || ground.height - body.position.y < shell) return;
    double lowest = 0;  // m, of the lowest vertex against the object's centre
    for (const CollisionLocalVertex& vertex : mesh.localVertices)
        lowest = std::min(lowest, Dot(body.orientation.Row(1), vertex.surface));
    body.position.y = ground.height - lowest;
    body.velocity.y = std::max(body.velocity.y, 0.0);
}

void LooseObjectBody::ApplyForces() {
    body.force = GetDrag(body.velocity, linearDrag) - Vec3d(0, body.mass * gravity, 0);
    body.torque = GetDrag(body.angularVelocity, angularDrag);
    body.IntegrateVelocity(passStep);
}

ObjectSphere LooseObjectBody::Advance() {
    const Vec3d start = body.position;
    PlaceMesh();
    mesh.UpdateWorldInnerVertices();
    body.IntegratePosition(passStep);
    PlaceMesh();
    mesh.UpdateWorldVertices();
    mesh.RefitBounds();
    return {Vec3((start + body.position) * 0.5),
            float((body.position - start).Length() * 0.5) + boundingRadius};
}

void LooseObjectBody::Remove() {
    body.SetPose({}, {farAway, farAway, farAway});
    Stop();
}
