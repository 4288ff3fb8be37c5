// A test machine for tyres: a rim that is held over level ground and runs along -z, and the loads on it.
#pragma once

#include <string>

#include "support/examplecar.h"
#include "tyre/rigidring/rigidringtire.h"

class TireRig {
  public:
    static constexpr double step = 1.0 / 2400;  // s

    RigidRingTire tire;
    pTavik::pmRigidBody rim;
    const CollisionMesh* ground = nullptr;
    double deflection = 0;                           // m that the rim is lower than the tyre's radius
    double speed = 0, slipAngle = 0, slipRatio = 0;  // m/s; rad, towards +x; above 0 when the wheel drives

    explicit TireRig(double pressure = 140000, double temperature = 353,
                     const std::string& file = ExampleCarFile("wren_front.tgm")) {
        tire.LoadFromFile(nullptr, file, 0.3, 2.7, 1.9, pressure, temperature);
        rim.position.y = tire.GetRadius();
        tire.ResetState(rim.position, {}, {}, {});
    }

    struct Loads {
        Vec3d force, torque;  // on the rim
    };
    // The mean loads over the second half of the time.
    Loads Run(double seconds = 0.3) {
        const int count = int(seconds / step) / 2;
        Loads mean;
        for (int i = -count; i < count; ++i) {
            Step();
            if (i >= 0) mean.force += rim.force / count, mean.torque += rim.torque / count;
        }
        return mean;
    }
    // Sets the rim so low that it carries the load, and finds the spin at which it rolls freely.
    void Load(double load) {
        constexpr double roughRate = 500000, roughSlipRate = 300000;  // N/m, N
        for (int round = 0; round < 14; ++round) {
            const Vec3d force = Run(0.08).force;
            deflection += (load - force.y) / roughRate;
            if (speed > 0) rollingRadius *= 1 - force.z / roughSlipRate;
        }
    }

  private:
    void Step() {
        rim.force = rim.torque = {};
        rim.velocity = {speed * std::tan(slipAngle), (tire.GetRadius() - deflection - rim.position.y) * 200,
                        -speed};
        rim.angularVelocity = {-speed * (1 + slipRatio) / rollingRadius, 0, 0};
        tire.Step(&rim, ground, true, step, steps++ % 3 == 0 ? 3 * step : 0);
        rim.position += rim.velocity * step;
        rim.Turn(rim.angularVelocity * step);
    }
    double rollingRadius = 0.296;  // m
    int steps = 0;
};
