// The realtime tyre of one wheel, from a tyre file (.tgm): a rigid ring that the sidewalls hold on the rim,
// with a tread of elements that touch the ground.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "physics/rigidbody.h"

struct TerrainMaterial;

class RigidRingTire {
  public:
    static constexpr int nodeCount = 504;  // 72 angles with 7 nodes across the tread

    // The ring takes the rim's place and motion when there is one. Friction coefficients serve when the file
    // has none; gauge pressure in Pa, temperature in K. Stays unloaded, with a trace line, when the file
    // can't be read.
    void LoadFromFile(const pTavik::pmRigidBody* rim, std::string_view path, double radius,
                      double defaultStatic, double defaultSliding, double gaugePressure, double temperature);
    bool IsLoaded() const;
    double GetRadius() const;  // m, without load

    struct ProfilePoint {
        double lateral = 0, radial = 0;  // m
    };
    ProfilePoint GetProfilePoint(int k) const;  // outside of the tread and shoulders, 0 to 6

    void ResetState(const Vec3d& position, const Vec3d& angles, const Vec3d& velocity,
                    const Vec3d& angularVelocity);
    // One step against the ground. The rim's accumulators get the tyre's force and torque. `last`: the
    // readings are brought up to date. The thermal step may be 0.
    void Step(pTavik::pmRigidBody& rim, bool last, double step, double thermalStep);

    struct Readings {
        const TerrainMaterial* surface = nullptr;
        double gripLimit = 0, slideSpeed = 0, gripUsed = 0;  // N, m/s, 0 to 1
        std::array<double, 3> treadTemperatures{};           // K, over the first four sections
        double wear = 1;                                     // 1 new, 0 worn through
        double carcassTemperature = 0;                       // K
        double gasPressure = 0;                              // Pa, absolute
        double smoke = 0;                                    // of the burning tread, 1 much
    };
    Readings GetReadings() const;

    struct ContactNode {
        Vec3d position;  // world
        double temperature = 0;
        int16_t row = 0;
        uint16_t element = 0;
    };
    struct Pose {
        Vec3d position;  // world
        Matrix33d orientation;
        double loadedRadius = 0, deflection = 0, deflectionRate = 0;
    };
    Pose GetPose() const;
    struct NodeSample {
        double temperature = 0, deflection = 0;  // K, m
        double slide = 0;                        // 0 to 1
    };
    NodeSample GetNodeSample(int index) const;
    // False for a node that doesn't touch the ground.
    bool GetContactNode(int index, ContactNode& node) const;
};
