// The contact test: a spinning cuboid is thrown onto flat ground at a coarse step, so that the making and
// solving of contacts can be watched.
#pragma once

#include <array>
#include <vector>

#include "devtools/harness/physicstest.h"
#include "devtools/harness/stepclock.h"
#include "physics/contact.h"

class CCDTest final : public PhysicsTest {
  public:
    CCDTest() { SetUp(); }

    void SetUp() override;
    void Step(double seconds) override;
    void UpdateAndDraw() override;

    const pTavik::pmRigidBody& GetCuboid() const { return cuboid; }

  private:
    void StepOnce();
    void FindContacts();

    StepClock clock;
    pTavik::pmRigidBody world, cuboid;
    std::vector<pTavik::t_pmContact> contacts;  // found after a step, for the impulses of the next
};
