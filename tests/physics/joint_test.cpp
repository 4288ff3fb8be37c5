// The constraint library: every type's rows against its errors, and mechanisms that do what physics says.
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "foundation/units.h"
#include "physics/constraint.h"
#include "physics/contact.h"
#include "physics/subsystem.h"

namespace {

using namespace pTavik;
using C = pmBaseConstraint;

constexpr double infinity = std::numeric_limits<double>::infinity();
// The joint tests run 400 steps to the second, hence the factor 400 in their loops.
constexpr double step = 0.0025;

pmRigidBody MakeBody(double mass, const Vec3d& inertia, const Vec3d& position = {}) {
    pmRigidBody body;
    body.SetMass(mass);
    body.SetInertiaKeepMomentum(inertia);
    body.position = position;
    return body;
}
// Infinite mass and inertia make a body that no finite impulse moves. Keep it out of
// Mechanism::bodies, where gravity would give it an infinite force.
pmRigidBody MakeWorld() { return MakeBody(infinity, {infinity, infinity, infinity}); }

std::unique_ptr<C> Make(std::string_view type) {
    auto constraint = C::Create(C::FindType(type));
    EXPECT_NE(constraint, nullptr) << type;
    return constraint;
}
void Set(C& constraint, std::initializer_list<std::pair<int, double>> values) {
    for (const auto& [number, value] : values)
        EXPECT_TRUE(constraint.SetScalarParam(number, value)) << number;
}

// Bodies and constraints, stepped in the order in which the game steps its own.
struct Mechanism {
    // These are plain pointers, so the bodies and constraints must outlive the Mechanism.
    std::vector<pmRigidBody*> bodies;
    std::vector<C*> constraints;
    pmSubsystem group;
    double h = step;

    // Gravity goes into the velocities first, so that the constraints are solved against the
    // speeds the bodies would otherwise have. Positions then move with the solved velocities, and
    // the location passes take out the error that is left. Gravity is added to the force anew in
    // every step, which relies on IntegrateVelocity using that force up.
    void Step(int steps = 1) {
        for (int i = 0; i < steps; ++i) {
            for (pmRigidBody* body : bodies)
                body->force.y -= gravity * body->mass, body->IntegrateVelocity(h);
            for (C* c : constraints) c->PrepareRows();
            group.Solve();
            // Constraints that share a body undo part of each other's work, hence the repeated
            // passes.
            for (int k = 0; k < 8; ++k)
                for (C* c : constraints) c->IterateMotion();
            for (pmRigidBody* body : bodies) body->IntegratePosition(h);
            for (int k = 0; k < 2; ++k)
                for (C* c : constraints) c->IterateLocation();
        }
    }
    // Heights count from y = 0. Bodies of infinite mass are left out, as the sum would not stay
    // finite.
    double Energy() const {
        double sum = 0;
        for (const pmRigidBody* body : bodies)
            if (std::isfinite(body->mass))
                sum += body->KineticEnergy() + gravity * body->mass * body->position.y;
        return sum;
    }
};

// Holds each row's speed against a central difference of its error: the bodies move forward by
// 1e-5 s, then back by twice that, and the change in the error is divided by 2e-5. A row with a
// wrong sign or lever arm would show up as a gap between the two.
TEST(Joint, RowsAreTheRatesOfTheErrors) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> value(-1, 1);
    const auto vector = [&] { return Vec3d(value(random), value(random), value(random)); };
    for (int type = 0; type < C::typeCount; ++type)
        for (int round = 0; round < 20; ++round) {
            const auto joint = C::Create(type);
            pmRigidBody bodies[4];
            for (pmRigidBody& body : bodies) {
                body = MakeBody(1 + std::fabs(value(random)), {1, 2, 3}, vector());
                Matrix33d orientation;
                // Types 12 and 13 are tried only close to the unturned pose, and with a tolerance
                // of 0.02 instead of 1e-7.
                orientation.SetEuler(vector() * (type == 12 || type == 13 ? 0.01 : 0.6));
                body.ReplaceOrientation(orientation);
            }
            auto& [a, b, c, d] = bodies;
            // A type refuses bindings that are not its own, so the chain stops at the first one
            // that fits.
            ASSERT_TRUE(joint->BindPointPoint(a, b, step) || joint->BindRigidPoint(a, b, step) ||
                        joint->BindRigidRigid(a, b, step) || joint->BindThreeBodies(a, b, c, step) ||
                        joint->BindFourBodies(a, b, c, d, step));
            Matrix33d axes;
            axes.SetEuler(vector());
            // Vectors 0 to 2 are columns of a rotation and so perpendicular unit vectors; the
            // others are arbitrary. A type refuses parameters that it does not have, which is why
            // the results are dropped.
            for (int i = 0; i < C::vectorCount; ++i)
                static_cast<void>(joint->SetVectorParam(i, i < 3 ? axes.Column(i) : vector()));
            static_cast<void>(joint->SetScalarParam(C::Ratio, -2.5));
            static_cast<void>(joint->SetScalarParam(C::Weight, 0.3));
            // The rounds go through both signs and all three axes. Round 4, for example, gives
            // {-1, 1} here and {1, 1} for the second axis.
            static_cast<void>(joint->SetAxis(true, {round % 2 ? 1 : -1, round % 3}));
            static_cast<void>(joint->SetAxis(false, {round % 4 < 2 ? 1 : -1, round / 3 % 3}));

            for (pmRigidBody& body : bodies) {
                body.velocity = vector();
                body.angularVelocity = vector();
            }
            const auto errors = [&] {
                std::vector<double> list;
                for (size_t i = 0; i < joint->GetRows().size(); ++i)
                    list.push_back(joint->GetScalarParam(C::CurrentError + int(i)).value_or(0));
                return list;
            };
            const auto move = [&](double seconds) {
                for (pmRigidBody& body : bodies) {
                    body.position += body.velocity * seconds;
                    body.Turn(body.angularVelocity * seconds);
                }
            };
            constexpr double little = 1e-5;
            errors();
            std::vector<double> speeds;
            // A row that is not measured counts as zero speed, so its error has to stay constant
            // as well.
            for (const pmRow& row : joint->GetRows()) speeds.push_back(row.measured ? row.Speed() : 0);
            move(little);
            const std::vector<double> after = errors();
            move(-2 * little);
            const std::vector<double> before = errors();
            const double tolerance = type == 12 || type == 13 ? 0.02 : 1e-7;
            for (size_t i = 0; i < speeds.size(); ++i)
                EXPECT_NEAR((after[i] - before[i]) / (2 * little), speeds[i], tolerance)
                    << C::GetTypeName(type) << " row " << i;
        }
}

TEST(Joint, TakesItsOwnBodiesAndParameters) {
    pmRigidBody a = MakeBody(1, {1, 1, 1}), b = a, c = a, d = a;
    const auto bar = Make("bar_0");
    EXPECT_FALSE(bar->BindRigidRigid(a, b, step));
    EXPECT_EQ(bar->GetBodyAPoint(), nullptr);
    EXPECT_TRUE(bar->BindPointPoint(a, b, step));
    EXPECT_EQ(bar->GetBodyAPoint(), &a);
    EXPECT_EQ(bar->GetScalarParam(C::MinError), 1.0);
    EXPECT_EQ(bar->GetScalarParam(C::SpringStability), 1.0);
    EXPECT_EQ(bar->GetScalarParam(C::Ratio), std::nullopt);
    EXPECT_FALSE(bar->SetScalarParam(C::MaxError, std::nan("")));
    EXPECT_FALSE(bar->SetScalarParam(C::AccumImpulse, infinity));
    EXPECT_FALSE(bar->SetScalarParam(C::Contacting, 3e38));
    // A maximum below zero is accepted but stored as 0, unlike the values above, which are
    // refused.
    EXPECT_TRUE(bar->SetScalarParam(C::MaxForceOrTorque, -5));
    EXPECT_EQ(bar->GetScalarParam(C::MaxForceOrTorque), 0.0);
    EXPECT_FALSE(bar->SetVectorParam(C::LocalOffsetA, {}));
    EXPECT_TRUE(bar->BindPointPoint(a, b, step));  // sets everything back to its default
    EXPECT_EQ(bar->GetScalarParam(C::MaxForceOrTorque), infinity);

    const auto gearbox = Make("Gearbox_Z");
    EXPECT_TRUE(gearbox->BindThreeBodies(a, b, c, step));
    EXPECT_FALSE(gearbox->SetAxis(true, {1, 0}));
    EXPECT_FALSE(gearbox->SetScalarParam(C::Ratio, 0));
    const auto lever = Make("Lever_2");
    EXPECT_TRUE(lever->BindThreeBodies(a, b, c, step));
    // The lever does not keep the order of its arguments: the first body becomes body C.
    EXPECT_EQ(lever->GetBodyC(), &a);
    EXPECT_TRUE(Make("Differential")->BindFourBodies(a, b, c, d, step));
    const auto hinge = Make("AngularHinge");
    EXPECT_TRUE(hinge->GetOriOffset());
    EXPECT_FALSE(hinge->SetOriOffset({}));
    EXPECT_FALSE(hinge->SetVectorParam(C::LocalAxisA, {}));
    hinge->PrepareRows();  // a hinge without bodies has no rows
    EXPECT_EQ(C::Create(25), nullptr);
    EXPECT_EQ(C::GetTypeName(25), "Invalid");
    EXPECT_EQ(C::FindType("nothing"), -1);
}

TEST(Joint, PendulumKeepsItsLengthAndGainsNoEnergy) {
    pmRigidBody world = MakeWorld(), ball = MakeBody(2, {0.01, 0.01, 0.01}, {1, 0, 0});
    const auto bar = Make("Bar_2");
    ASSERT_TRUE(bar->BindRigidRigid(ball, world, step));
    Mechanism m{{&ball}, {bar.get()}, {}};
    double energy = m.Energy(), lowest = 0;
    for (int i = 0; i < 10 * 400; ++i) {
        m.Step();
        ASSERT_NEAR(ball.position.Length(), 1, 1e-9);
        // Each step is held against the one before and not against the start, so a gain cannot
        // hide behind an earlier loss. The ball starts at rest at y = 0, that is with zero energy.
        ASSERT_LE(m.Energy(), energy + 1e-9);
        energy = m.Energy();
        lowest = std::min(lowest, ball.position.y);
    }
    EXPECT_NEAR(lowest, -1, 1e-3);
    EXPECT_GT(energy, -0.16 * 2 * gravity);  // it has lost at most 16 % of what it can
}

TEST(Joint, FourBarLinkageStaysClosed) {
    // The linkage is made of a crank, a coupler and a rocker on the ground. Its hinges and ball joints hold
    // it more often than needed.
    for (bool grouped : {false, true}) {
        // Crank and rocker are both 0.2 long, coupler and ground both 0.5, so the linkage is a
        // parallelogram. Its four pins fall into one line twice in each turn, and there it could
        // fold over, which makes it a hard case for the solver.
        pmRigidBody world = MakeWorld();
        pmRigidBody crank = MakeBody(1, {0.01, 0.01, 0.01}, {0, 0.1, 0});
        pmRigidBody coupler = MakeBody(2, {0.1, 0.1, 0.1}, {0.25, 0.2, 0});
        pmRigidBody rocker = MakeBody(1, {0.01, 0.01, 0.01}, {0.5, 0.1, 0});
        struct Joint {
            pmRigidBody *a, *b;
            Vec3d at;
        };
        // The pins are given in world coordinates for the starting pose and are turned into each
        // body's own coordinates below.
        const Joint joints[] = {{&crank, &world, {0, 0, 0}},
                                {&coupler, &crank, {0, 0.2, 0}},
                                {&rocker, &coupler, {0.5, 0.2, 0}},
                                {&world, &rocker, {0.5, 0, 0}}};
        std::vector<std::unique_ptr<C>> owned;
        Mechanism m{{&crank, &coupler, &rocker}, {}, {}};
        for (const Joint& joint : joints) {
            for (const char* type : {"IsoBallJoint_2", "AngularHinge"}) {
                owned.push_back(Make(type));
                C& c = *owned.back();
                ASSERT_TRUE(c.BindRigidRigid(*joint.a, *joint.b, step));
                // An odd count means that the ball joint has just been added. So owned has ball
                // joints at even places and hinges at odd ones, which the motor and the error
                // check below rely on.
                if (owned.size() % 2 == 1) {
                    EXPECT_TRUE(c.SetVectorParam(C::LocalOffsetA, joint.a->WorldToLocalPoint(joint.at)));
                    EXPECT_TRUE(c.SetVectorParam(C::LocalOffsetA + 1, joint.b->WorldToLocalPoint(joint.at)));
                } else {
                    EXPECT_TRUE(c.SetVectorParam(C::LocalAxisA, {0, 0, 1}));
                    EXPECT_TRUE(c.SetVectorParam(C::LocalAxisB, {0, 0, 1}));
                }
                m.constraints.push_back(&c);
                // Grouped constraints stay in the list too, because Mechanism::Step prepares and
                // corrects them from there.
                if (grouped) m.group.AddConstraint(c);
            }
        }
        if (grouped) {
            // Each of the four pins has a ball joint with three rows and a hinge with three: 4 x 6
            // = 24.
            EXPECT_EQ(m.group.CountRestrictedMotions(), 24);
            EXPECT_EQ(m.group.CountUniqueMotions(), 6);
        }
        // owned[1] is the hinge between crank and ground. Four seconds at 6 rad/s make 24 rad,
        // almost four turns, so the linkage passes its in-line positions several times.
        Set(*owned[1], {{C::Motor, 6}, {C::MinForceOrTorque, -100}, {C::MaxForceOrTorque, 100}});
        double most = 0;
        for (int i = 0; i < 4 * 400; ++i) {
            m.Step();
            for (size_t k = 0; k < std::size(joints); ++k)
                for (int row = 0; row < 3; ++row)
                    most = std::max(most, std::fabs(*owned[2 * k]->GetScalarParam(C::CurrentError + row)));
        }
        EXPECT_LT(most, 1e-3) << "grouped " << grouped;
        EXPECT_NEAR(crank.angularVelocity.z, 6, 0.2);
    }
}

TEST(Joint, DoorStopsAtItsLimit) {
    for (bool locationSolving : {true, false}) {
        pmRigidBody frame = MakeWorld(), door = MakeBody(20, {1, 2, 1}, {0.4, 0, 0});
        const auto pin = Make("IsoBallJoint_2"), hinge = Make("AngularHinge"), limit = Make("RotJoint");
        // The frame is body A of the limit but body B of the other two. Bound this way, the
        // limit's error grows as the door turns about +y.
        ASSERT_TRUE(pin->BindRigidRigid(door, frame, step) && hinge->BindRigidRigid(door, frame, step) &&
                    limit->BindRigidRigid(frame, door, step));
        // The door's centre is 0.4 away from the hinge line, so this offset puts the pin at the
        // origin.
        EXPECT_TRUE(pin->SetVectorParam(C::LocalOffsetA, {-0.4, 0, 0}));
        EXPECT_TRUE(hinge->SetVectorParam(C::LocalAxisA, {0, 1, 0}) &&
                    hinge->SetVectorParam(C::LocalAxisB, {0, 1, 0}));
        EXPECT_TRUE(limit->SetAxis(true, {1, 1}) && limit->SetAxis(false, {1, 1}));
        Set(*limit, {{C::MinError, -0.5}, {C::MaxError, 0.5}, {C::LocationSolving, locationSolving}});
        door.angularVelocity = {0, 2, 0};
        // The centre has to move along with the turning door, here at 2 x 0.4 = 0.8 m/s, or the
        // pin would have to jerk it into place in the first step.
        door.velocity = Cross(door.angularVelocity, door.position);
        door.UpdateAngularMomentum();
        Mechanism m{{&door}, {pin.get(), hinge.get(), limit.get()}, {}};
        double widest = 0;
        for (int i = 0; i < 400; ++i) {
            m.Step();
            widest = std::max(widest, *limit->GetScalarParam(C::CurrentError));
        }
        // At 2 rad/s the door turns 0.005 rad in one step and can pass the limit by that much
        // before it is stopped. Without location solving this overshoot remains; with it, at most
        // 0.001 is accepted.
        EXPECT_NEAR(widest, 0.5, locationSolving ? 1e-3 : 2 * step);
        EXPECT_NEAR(door.angularVelocity.y, 0, 1e-3);
    }
}

TEST(Joint, FrictionStopsAWheel) {
    pmRigidBody axle = MakeWorld(), wheel = MakeBody(20, {1.2, 0.7, 0.7});
    const auto hinge = Make("AngularHinge");
    ASSERT_TRUE(hinge->BindRigidRigid(wheel, axle, step));
    // With no motor speed set, the two limits make the hinge a brake of at most 300 N m in either
    // direction.
    Set(*hinge, {{C::MinForceOrTorque, -300}, {C::MaxForceOrTorque, 300}});
    wheel.angularVelocity = {60, 0, 0};
    wheel.UpdateAngularMomentum();
    Mechanism m{{&wheel}, {hinge.get()}, {}};
    m.Step(48);
    EXPECT_NEAR(wheel.angularVelocity.x, 30, 1e-6);  // 300 N m on 1.2 kg m2 for 0.12 s
    // The remaining 30 rad/s take 48 more steps at 250 rad/s2. The two extra steps show that the
    // brake does not drive the wheel backwards.
    m.Step(50);
    EXPECT_NEAR(wheel.angularVelocity.x, 0, 1e-9);
}

TEST(Joint, SpringsSagAndSlipAsTheyShould) {
    pmRigidBody ceiling = MakeWorld(), load = MakeBody(20, {1, 1, 1}, {0, -1, 0});
    const auto bar = Make("Bar_2");
    ASSERT_TRUE(bar->BindRigidRigid(load, ceiling, step));
    Set(*bar, {{C::SpringRate, 2000}, {C::DamperRate, 200}});
    Mechanism m{{&load}, {bar.get()}, {}};
    m.Step(10 * 400);
    // At rest the spring carries the weight, so it is stretched by weight over spring rate. The
    // damper is at half of the critical 2 * sqrt(2000 * 20) = 400, so after ten seconds no swing
    // is left to measure.
    EXPECT_NEAR(load.position.y, -1 - 20 * gravity / 2000, 1e-6);

    // Dry friction: the load slips while the force is at its limit, and stays where it stops.
    ASSERT_TRUE(bar->BindRigidRigid(load, ceiling, step));
    // Binding again has put the bar back to its defaults, so the spring and damper no longer act.
    load.position = {0, -1, 0}, load.velocity = {0, -2, 0};
    Set(*bar, {{C::MinForceOrTorque, -400}, {C::MaxForceOrTorque, 400}, {C::AutoError, 2}});
    m.Step(400);
    const double stopped = load.position.y;
    // This is the stopping distance v2 / 2a. The bar slows the load by 400 / 20 = 20 m/s2, of
    // which gravity takes nearly half, so the 2 m/s are gone after about 0.2 s and 0.2 m.
    EXPECT_NEAR(stopped, -1 - 0.5 * 4 / (400 / 20.0 - gravity), 0.01);
    m.Step(400);
    EXPECT_NEAR(load.position.y, stopped, 1e-6);
}

TEST(Joint, BreaksOnceOverloaded) {
    pmRigidBody ceiling = MakeWorld(), load = MakeBody(20, {1, 1, 1}, {0, -1, 0});
    const auto bar = Make("Bar_2");
    ASSERT_TRUE(bar->BindRigidRigid(load, ceiling, step));
    Set(*bar, {{C::MinForceOrTorque, -150}, {C::Breakability, 1}});  // N: the load weighs more
    Mechanism m{{&load}, {bar.get()}, {}};
    m.Step(3);
    EXPECT_EQ(bar->GetScalarParam(C::MinForceOrTorque), 0.0);
    EXPECT_EQ(bar->GetScalarParam(C::MaxForceOrTorque), infinity);  // the broken bar may still push
    m.Step(400);
    // One second of free fall is about 4.9 m, starting from -1.
    EXPECT_LT(load.position.y, -5);

    // The mended bar holds a lighter load, even when it is read from a file that was saved while it bore that
    // load.
    load = MakeBody(10, {1, 1, 1}, {0, -1, 0});
    // Setting the limit again mends the bar. It is still bound to load, because only the contents
    // of that body were replaced. The 10 kg now pull with about 98 N, well below 150.
    Set(*bar, {{C::MinForceOrTorque, -150}});
    m.Step(3);
    EXPECT_EQ(bar->GetScalarParam(C::MinForceOrTorque), -150.0);
    const double impulse = bar->GetScalarParam(C::AccumImpulse).value_or(0);
    EXPECT_LT(impulse, 0);
    // Binding clears all parameters, as for a bar that has just been created. Its saved impulse
    // goes in before Breakability, and a bar that already bears its load must not be taken for an
    // overloaded one.
    ASSERT_TRUE(bar->BindRigidRigid(load, ceiling, step));
    Set(*bar, {{C::MinForceOrTorque, -150}, {C::AccumImpulse, impulse}, {C::Contacting, 3}});
    Set(*bar, {{C::Breakability, 1}});
    m.Step(3);
    EXPECT_EQ(bar->GetScalarParam(C::MinForceOrTorque), -150.0);
}

TEST(Joint, GearsKeepTheirRatio) {
    pmRigidBody housing = MakeWorld(), in = MakeBody(5, {0.1, 0.1, 0.1}), left = in, right = in;
    const auto differential = Make("Differential"), gearbox = Make("Gearbox");
    ASSERT_TRUE(gearbox->BindThreeBodies(in, left, housing, step));
    Set(*gearbox, {{C::Ratio, 3}});
    // Setting the angular velocity leaves the angular momentum behind, so it has to be updated
    // before the first step.
    const auto spin = [](pmRigidBody& body, const Vec3d& w) {
        body.angularVelocity = w;
        body.UpdateAngularMomentum();
    };
    spin(in, {0, 0, 100});
    Mechanism m{{&in, &left}, {gearbox.get()}, {}};
    m.Step(100);
    // The input drops from 100 to 90 while it brings the output up to 30.
    EXPECT_NEAR(in.angularVelocity.z / left.angularVelocity.z, 3, 1e-5);
    // Through the ratio of 3 the output's inertia counts for a ninth at the input.
    EXPECT_NEAR(in.angularVelocity.z, 100 / (1 + 1 / 9.0), 1e-3);

    in = left = right = MakeBody(5, {0.1, 0.1, 0.1});  // back to where they were
    ASSERT_TRUE(differential->BindFourBodies(in, left, right, housing, step));
    Set(*differential, {{C::Ratio, 3.5}});
    // These speeds do not fit the ratio at first: the outputs' mean of 3 times 3.5 is 10.5, not
    // 70. The gears settle near 61.6 for the input and 24.6 and 10.6 for the outputs. Both outputs
    // gain the same amount, which keeps their difference at 10 - (-4) = 14.
    spin(in, {0, 0, 70}), spin(left, {10, 0, 0}), spin(right, {-4, 0, 0});
    m = {{&in, &left, &right}, {differential.get()}, {}};
    m.Step(100);
    EXPECT_NEAR((left.angularVelocity.x + right.angularVelocity.x) / 2 * 3.5, in.angularVelocity.z, 1e-3);
    EXPECT_NEAR(left.angularVelocity.x - right.angularVelocity.x, 14, 1e-6);  // the outputs still differ
}

TEST(Contact, BoxStandsOnAGentleSlopeAndSlidesDownASteepOne) {
    constexpr double h = 0.02, friction = 0.5;
    // Friction of 0.5 holds up to a slope of atan(0.5), about 26.6 degrees. So the box stands at
    // 20 and slides at 35, where sin - 0.5 * cos leaves about 0.16 of gravity.
    for (double slope : {20.0, 35.0}) {
        const double angle = slope * 3.141592653589793 / 180;
        Matrix33d tilted;
        tilted.SetEuler(0, 0, -angle);
        pmRigidBody ground = MakeWorld(), box = MakeBody(100, {20, 20, 20});
        box.SetPose(tilted, tilted * Vec3d(0, 0.5, 0));
        // The contact normal points from the box into the ground, as it does in the next test.
        const Vec3d normal = -tilted.Column(1), down = tilted.Column(0);
        const auto contacts = [&] {
            std::vector<t_pmContact> list;
            for (int corner = 0; corner < 4; ++corner) {
                t_pmContact contact;
                contact.Bind(box, ground, h);
                contact.spring = 1e6, contact.damper = 10, contact.allowance = 0.04;
                contact.friction = -friction;
                contact.normal = normal;
                // The lowest bit of corner picks the side in x and the next one the side in z, so
                // corner 2 is {-0.5, -0.5, 0.5}. The point is in the box's own coordinates.
                contact.firstPoint = {corner % 2 ? 0.5 : -0.5, -0.5, corner / 2 ? 0.5 : -0.5};
                const Vec3d at = box.position + box.orientation * contact.firstPoint;
                // Taking away the part along the slope's normal gives the point of the slope right
                // below the corner. That works because the slope passes through the origin.
                contact.secondPoint = at - tilted.Column(1) * Dot(at, tilted.Column(1));
                contact.Prepare();
                list.push_back(contact);
            }
            return list;
        };
        // Unlike in Mechanism::Step, positions move first, and the contacts are then built anew
        // from the new pose, so they carry no impulse over from the last step. Gravity enters the
        // velocity before the impulses are solved, so they can cancel it within the same step.
        const auto run = [&](int steps) {
            for (int i = 0; i < steps; ++i) {
                box.IntegratePosition(h);
                auto list = contacts();
                for (int k = 0; k < 4; ++k)
                    for (t_pmContact& contact : list) contact.CorrectPenetration();
                box.force.y -= gravity * box.mass;
                box.IntegrateVelocity(h);
                for (t_pmContact& contact : list) contact.Update();
                for (int k = 0; k < 20; ++k)
                    for (t_pmContact& contact : list) contact.SolveImpulse();
            }
        };
        // The first second lets the box settle on its corners. Over the next 50 steps of 0.02 s,
        // again one second, the gain in speed equals the acceleration.
        run(50);
        const double before = Dot(box.velocity, down);
        run(50);
        const double acceleration = Dot(box.velocity, down) - before;  // in one second
        const double expected = slope > 30 ? gravity * (std::sin(angle) - friction * std::cos(angle)) : 0;
        EXPECT_NEAR(acceleration, expected, 0.01) << slope;
    }
}

TEST(Contact, StopsWhatWouldMeetWithinTheStep) {
    constexpr double h = 0.02, gap = 0.03;
    for (const double speed : {1.0, 3.0, 50.0}) {
        pmRigidBody ground = MakeWorld(), box = MakeBody(100, {20, 20, 20});
        box.position.y = gap;
        box.velocity.y = -speed;
        t_pmContact contact;
        contact.Bind(box, ground, h);
        contact.spring = 1e9, contact.damper = 10;
        contact.normal = {0, -1, 0};
        contact.Prepare();
        contact.Update();
        for (int i = 0; i < 20; ++i) contact.SolveImpulse();
        // The box may close the gap within the step but not go further: 0.03 / 0.02 = 1.5 m/s. At
        // 1 m/s it would not arrive in time and keeps its speed, while 3 and 50 are both cut down
        // to 1.5.
        EXPECT_NEAR(-box.velocity.y, std::min(speed, gap / h), 0.02);
    }
}

}  // namespace
