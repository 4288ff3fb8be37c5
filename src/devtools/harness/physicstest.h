// A test world that runs in place of the game. The loop of testharness.h owns window, camera and keys; the
// world advances by the time that it is given and draws itself into the colour batch. Main thread.
#pragma once

#include <optional>

#include "foundation/vector.h"

class PhysicsTest {
  public:
    PhysicsTest() = default;
    PhysicsTest(const PhysicsTest&) = delete;  // constraints and bars point into it
    PhysicsTest& operator=(const PhysicsTest&) = delete;
    virtual ~PhysicsTest() = default;

    // Both in turn are a reset. A new world is set up already.
    virtual void TearDown() {}
    virtual void SetUp() {}

    virtual void Step(double /*seconds*/) {}  // in every frame, with 0 in a pause
    virtual void UpdateAndDraw() {}           // before the frame's step
    virtual double GetElapsedTime() const { return 0; }
    virtual std::optional<Vec3> GetFocusPoint() const { return {}; }  // none: the origin
    // True when it has changed them.
    virtual bool AdjustCameraAngles(float& /*pitch*/, float& /*yaw*/) { return false; }
};
