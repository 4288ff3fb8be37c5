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
    SweptBox way;         // its way in this collision pass
    bool placed = false;  // the mesh has been placed for this pass
    CollisionMesh mesh;   // inner points: pose before the pass, surface points: pose after it

    void MeasureMesh();  // once the mesh has been built
    // Places the mesh for this pass. Needed only for the few parts whose way comes near something.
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
    // Boxes around the way of all parts in this pass, and of all but the tyres, which stand on the track.
    SweptBox way, wayAboveTrack;

    // The impulses that the body got in this pass, in N s and in the body's axes.
    struct Impulses {
        Vec3 sum, pointSum;  // of all impulses; of their points, weighted by their size
        float weight = 0;    // sum of the weights
        // The part of the impulses that may do damage, summed by where it acts.
        Vec3 total, frontZone, middleZone, rearZone, frontWing, rearWing;
        std::array<Vec3, 4> wheels;
        std::array<Vec3, 12> parts;
    } impulses;
};
