// The tyre tool's test rig: a rim that is driven over flat ground at a set speed, slip, camber and height,
// with a realtime tyre on it. Forward is -z.
#pragma once

#include <string>

#include "devtools/harness/stepclock.h"
#include "tyre/rigidring/rigidringtire.h"

class TireTestRig {
  public:
    bool runPhysics = false, singleStepPending = false;
    double timeMultiplier = 1;
    double sampleRate = 2400;  // steps a second
    StepClock clock;

    // --- for the tyre these count from the next `Mount` ---
    double nominalRadius = 0.325;  // m
    double width = 0.3675;         // m, for the picture only
    double staticFriction = 1.5, slidingFriction = 0.9;
    double gaugePressure = 200000;  // Pa
    double temperature = 298.15;    // K

    bool freeRolling = false;  // the rim's spin follows the tyre's torque
    pTavik::pmRigidBody rim;   // its x axis is the axle
    RigidRingTire tire;
    Vec3d force, torque;  // N, N m: what the rig held in the latest step

    TireTestRig();
    void Mount(const std::string& path);  // fits a fresh tyre; the rim keeps its place and motion
    void Step(double seconds);

    double GetForwardVelocity() const { return -rim.velocity.z; }  // m/s
    void SetForwardVelocity(double speed) { rim.velocity.z = -speed; }
    double GetSidewaysVelocity() const { return rim.velocity.x; }
    void SetSidewaysVelocity(double speed) { rim.velocity.x = speed; }
    double GetSpin() const;  // rad/s, forwards
    void SetSpin(double spin);
    double GetSurfaceSpeed() const { return GetSpin() * nominalRadius; }  // m/s
    void SetSurfaceSpeed(double speed) { SetSpin(speed / nominalRadius); }
    double GetDeflection() const { return nominalRadius - rim.position.y; }  // m
    void SetDeflection(double deflection) { rim.position.y = nominalRadius - deflection; }
    double GetSlipAngle() const;  // degrees
    void SetSlipAngle(double degrees);
    double GetSlipRatio() const;  // per cent
    void SetSlipRatio(double percent) { SetSurfaceSpeed(GetForwardVelocity() * (1 + percent / 100)); }
    double GetCamber() const;  // degrees
    void SetCamber(double degrees);

  private:
    void ResetRim();
    void StepOnce(double step);
};
