// A vehicle in the collision pass: one rigid body with the shapes of its parts. The pass moves the body, the
// vehicle takes the result back.
#pragma once

#include <array>

#include "collision/mesh/collisionmesh.h"
#include "collision/mesh/sweptbox.h"
#include "physics/rigidbody.h"

struct CollisionPart {
    bool trackContacts = false;
    bool objectContacts = false;      // with other vehicles and loose objects
    double contactCoefficient = 0.5;  // of friction
    Vec3d position;                   // in the collision body's axes
    Matrix33d orientation;
    SweptBox way;         // in this pass
    bool placed = false;  // the mesh has followed it
    CollisionMesh mesh;   // inner points: pose before the pass, surface points: pose after it

    void MeasureMesh();  // when that has been built
    // For those few parts whose way comes near something.
    const CollisionMesh& PlaceMesh();
};

struct VehicleCollision {
    // Wheels and hubs: front left, front right, rear left, rear right.
    enum Part { body = 0, wheels = 1, hubs = 5, frontWing = 9, rearWing = 10, partCount = 11 };

    std::array<CollisionPart, partCount> parts;
    pTavik::pmRigidBody rigidBody;
    float mass = 1;              // kg, of the dry vehicle as its file has it
    bool meetsObjects = true;    // takes part in contacts with vehicles and loose objects at all
    bool touched = false;        // it has a contact in this pass
    bool damagePending = false;  // it got impulses in this pass
    float boundingRadius = 0;    // m, of all parts about the body's position
    // Around all parts in this pass, and around those but the tyres, which stand on the track.
    SweptBox way, wayAboveTrack;

    // What the pass has dealt out, in N s and in the body's axes.
    struct Impulses {
        Vec3 sum, pointSum;  // of all impulses; of their points, weighted
        float weight = 0;    // of the points
        // As far as they may do damage.
        Vec3 total, frontZone, middleZone, rearZone, frontWing, rearWing;
        std::array<Vec3, 4> wheels;
        std::array<Vec3, 12> parts;
    } impulses;
};
