// A test world that runs in place of the game. The loop of testharness.h owns window, camera and keys; the
// world advances by the time that it is given and draws itself into the colour batch. Main thread.
#pragma once

#include <optional>

#include "foundation/vector.h"

class PhysicsTest {
  public:
    PhysicsTest() = default;
    PhysicsTest(const PhysicsTest&) = delete;  // constraints and tool bars point into the test
    PhysicsTest& operator=(const PhysicsTest&) = delete;
    virtual ~PhysicsTest() = default;

    // `TearDown` and then `SetUp` reset the world. A new world is set up already.
    virtual void TearDown() {}
    virtual void SetUp() {}

    virtual void Step(double /*seconds*/) {}  // called in every frame, with 0 in a pause
    virtual void UpdateAndDraw() {}           // called before `Step`, while the world is shown
    virtual double GetElapsedTime() const { return 0; }
    // Without a point the camera circles the origin.
    virtual std::optional<Vec3> GetFocusPoint() const { return {}; }
    // True when the test has changed the camera's angles.
    virtual bool AdjustCameraAngles(float& /*pitch*/, float& /*yaw*/) { return false; }
};
