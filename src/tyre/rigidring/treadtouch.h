// How one element of the tread touches the road.
#pragma once

#include "tyre/rigidring/rigidringtire.h"

// One element on the ground in one step.
struct RigidRingTire::Touch {
    struct Pair {  // in the ground's plane
        double lateral = 0, longitudinal = 0;

        double Squared() const { return lateral * lateral + longitudinal * longitudinal; }
        Pair operator*(double factor) const { return {lateral * factor, longitudinal * factor}; }
    };

    Vec3d point, across, along;  // world
    double depth = 0;            // m
    double uprightness = 1;      // cosine of the angle at which the tyre leans
    Vec3d velocity;
    Pair slip;                         // m/s
    double elasticLoad = 0, load = 0;  // N
    double grippingLoad = 0;           // N, less what the marbles carry
    RoadCondition road;
    double temperature = 0;                     // K where rubber and road meet
    double baseFriction = 0, grip = 0;          // factor on all friction; N that it can hold without sliding
    Pair force;                                 // N
    double dampingPower = 0, slidingPower = 0;  // W

    double Weathering(const RigidRingRealtimeParameters& p,
                      RigidRingRealtimeParameters::Mechanism mechanism) const {
        return (p.grooveEffects[mechanism] * road.groove + 1) *
               (p.dampnessEffects[mechanism] * road.dampness + 1);
    }
};
