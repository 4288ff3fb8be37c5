#include "devtools/harness/contacttest.h"

#include "foundation/units.h"
#include "physics/constraintsystem.h"
#include "render/colorbatch.h"

namespace {

constexpr double stepsPerSecond = 40, stepLength = 1 / stepsPerSecond;
constexpr int impulsePasses = 15, penetrationPasses = 2;

constexpr std::array<Vec3d, 8> corners = {{{-0.5, -0.4, -0.3},
                                           {-0.5, -0.4, 0.3},
                                           {-0.5, 0.4, -0.3},
                                           {-0.5, 0.4, 0.3},
                                           {0.5, -0.4, -0.3},
                                           {0.5, -0.4, 0.3},
                                           {0.5, 0.4, -0.3},
                                           {0.5, 0.4, 0.3}}};

}  // namespace

void CCDTest::SetUp() {
    clock.time = -1;  // s; steps begin at 0, so the cuboid hangs in the air for a second
    world = pTavik::MakeStaticBody("world");
    cuboid.Reset();
    cuboid.SetName("cuboid");
    cuboid.SetMass(14.3);
    cuboid.SetInertia({1.89, 2.34, 2.87});
    cuboid.position = {0.18, 2.01, 0.02};
    // Given in the cuboid's axes: `SetOrientation` turns the velocity as well.
    cuboid.velocity = {2.5, 0.02, -1.31};
    Matrix33d orientation;
    orientation.SetEuler(0.291, 0.113, -0.057);
    cuboid.SetOrientation(orientation);
    cuboid.angularVelocity = {-0.52, -3.011, 1.208};
    cuboid.UpdateAngularMomentum();
    contacts.clear();
}

void CCDTest::Step(double seconds) {
    clock.Run(seconds, stepsPerSecond, [this] { StepOnce(); });
}

void CCDTest::StepOnce() {
    cuboid.force.y -= cuboid.mass * gravity;
    cuboid.IntegrateVelocity(stepLength);
    for (pTavik::t_pmContact& contact : contacts) contact.Update();
    for (int pass = 0; pass < impulsePasses; ++pass)
        for (pTavik::t_pmContact& contact : contacts) contact.SolveImpulse();
    cuboid.IntegratePosition(stepLength);
    FindContacts();
    for (int pass = 0; pass < penetrationPasses; ++pass)
        for (pTavik::t_pmContact& contact : contacts) contact.CorrectPenetration();
}

void CCDTest::FindContacts() {
    contacts.clear();
    for (const Vec3d& corner : corners) {
        const Vec3d point = cuboid.orientation * corner + cuboid.position;
        if (point.y >= 0) continue;
        pTavik::t_pmContact& contact = contacts.emplace_back();
        contact.Bind(world, cuboid, stepLength);
        contact.spring = 10000, contact.damper = 2;
        contact.Prepare();
        contact.allowance = 0.02;
        contact.friction = -0.1;
        contact.normal = {0, 1, 0};
        contact.firstPoint = {point.x, 0, point.z};
        contact.secondPoint = corner;
    }
}

void CCDTest::UpdateAndDraw() {
    constexpr uint32_t white = 0xFFFFFF;
    std::array<Vec3d, 8> points = corners;
    for (Vec3d& point : points) point = cuboid.orientation * point + cuboid.position;
    AddColorBox(points, white);
}
