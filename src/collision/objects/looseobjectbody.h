// The rigid body of a loose object: a cone, a sign, or a part that came off a car. It is steered by the
// collision pass: forces, contacts, `Advance`.
#pragma once

#include <limits>

#include "collision/mesh/collisionmesh.h"
#include "physics/rigidbody.h"

class Instance;
class Vehicle;

struct ObjectSphere {
    Vec3 centre;
    float radius = 0;

    bool Overlaps(const ObjectSphere& other) const {
        const float reach = radius + other.radius;
        return (centre - other.centre).LengthSquared() <= reach * reach;
    }
};

[[nodiscard]] bool IsFinite(const pTavik::pmRigidBody& body);

class LooseObjectBody {
  public:
    static constexpr double passStep = 0.02;  // s between two collision passes
    static constexpr double never = std::numeric_limits<float>::max();

    Vec3d position, angles;     // where it stands at every start
    double restTime = never;    // s of simulation time, after which nothing keeps it awake
    double awakeUntil = never;  // s; then it is held still for a while, and then forgotten
    double stateTime = 0;       // s, of its last state
    double awakeSpan = 25;      // s that it stays awake after a hit
    double friction = 0.5;
    double spring = 256, damper = 64;                 // N/m, N s/m; the pass makes all contacts equally stiff
    double linearDrag = 0.001, angularDrag = 0.0005;  // times the squared speed
    pTavik::pmRigidBody body;
    CollisionMesh mesh;            // moves with the body
    Instance* instance = nullptr;  // what is seen of it
    int32_t poseRecord = -1;       // in the list of poses that wait for the main thread
    float boundingRadius = 1;      // m
    bool isVehiclePart = false;
    const Vehicle* below = nullptr;  // a vehicle that it has got under, or into
    int passesBelow = 0;

    void SetInstance(Instance* newInstance);
    void BuildCollisionMesh();  // from the instance, unless it is there

    // Back to where it stands at a start, with its instance; main thread. The sphere of an object without an
    // instance lies far away.
    ObjectSphere Place();
    void RiseToGround();     // when it has got under it
    void ApplyForces();      // gravity and air
    ObjectSphere Advance();  // moves it over one pass; a sphere around its way

    bool IsAwake(double now) const { return now <= restTime && now <= awakeUntil; }
    // False when it needs no more attention. What lies on the road is then gone.
    [[nodiscard]] bool CheckRest(double now);
    [[nodiscard]] bool IsNearRacingLine() const;
    void Remove();  // far away, until the next start

  private:
    void Stop();
    void PlaceMesh();
};
