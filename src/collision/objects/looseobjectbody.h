// The rigid body of a loose object: a cone, a sign, or a part that came off a car. Each collision pass calls
// `Advance`, finds its contacts, then calls `ApplyForces`.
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
    double awakeUntil = never;  // s; after that it is held still for a while, and then no longer looked after
    double stateTime = 0;       // s, of its last state
    double awakeSpan = 25;      // s that it stays awake after a hit
    double friction = 0.5;
    double spring = 256, damper = 64;                 // N/m, N s/m; unused, as all contacts are equally stiff
    double linearDrag = 0.001, angularDrag = 0.0005;  // times the squared speed
    pTavik::pmRigidBody body;
    CollisionMesh mesh;            // moves with the body
    Instance* instance = nullptr;  // what the player sees of it
    int32_t poseRecord = -1;       // in the list of poses that wait for the main thread
    float boundingRadius = 1;      // m
    bool isVehiclePart = false;
    const Vehicle* below = nullptr;  // a vehicle that has this object under it, or pushes it
    int passesBelow = 0;

    void SetInstance(Instance* newInstance);
    void BuildCollisionMesh();  // from the instance, unless it is built already

    // Puts the object and its instance back to where they stand at a start, and returns its sphere. That lies
    // far away when the object has no instance. Main thread.
    ObjectSphere Place();
    void RiseToGround();     // lifts it when it has got under the ground
    void ApplyForces();      // gravity and air
    ObjectSphere Advance();  // moves it over one pass; returns a sphere around its way

    bool IsAwake(double now) const { return now <= restTime && now <= awakeUntil; }
    // False when the object has come to rest and needs no more steps. One that lies on the road is removed
    // then, and so is any part of a vehicle.
    [[nodiscard]] bool CheckRest(double now);
    [[nodiscard]] bool IsNearRacingLine() const;
    void Remove();  // far away, until the next start

  private:
    void Stop();
    void PlaceMesh();
};
