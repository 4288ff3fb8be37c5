// The articulated model: what physics says of it, and its solvers against each other.
#include "physics/model.h"

#include <gtest/gtest.h>

#include <random>

#include "foundation/units.h"
#include "physics/sparsesolver.h"

namespace {

// The reference that is returned points into model.bodies and holds until that vector grows.
pmModelBody& AddBody(pmModel& model, std::string_view name, double mass, const Vec3d& inertia,
                     const Vec3d& position) {
    pmModelBody& body = model.bodies.emplace_back();
    body.Init(name, mass, inertia);
    body.position = position;
    body.SetOrientationEuler({});
    return body;
}

// Records keep plain pointers to elements of model.bodies. Bodies added after a Tie must therefore
// fit into reserved room, or the pointers dangle.
void Tie(pmModelRecord& record, pmModel& model, int positive, int negative) {
    record.positiveBody = &model.bodies[size_t(positive)];
    record.negativeBody = &model.bodies[size_t(negative)];
}

// Steps the model once, under gravity.
void Step(pmModel& model, double step) {
    // The order matters: old forces are cleared before gravity is added, Solve finds the
    // constraint forces from what then acts on the bodies, and these are added before the step
    // uses the sum. Bodies of 1e9 and more stand for the fixed world and get no gravity.
    model.ClearForces();
    for (pmModelBody& body : model.bodies)
        if (body.mass < 1e9) body.force.y -= gravity * body.mass;
    model.Solve();
    model.ApplyConstraintForces();
    model.StepSemiImplicit(step);
}

// Sums the energy of motion, of spin and of height. Fixed bodies are left out, since their huge
// mass would drown the rest.
double Energy(const pmModel& model) {
    double sum = 0;
    for (const pmModelBody& body : model.bodies)
        if (body.mass < 1e9)
            sum += 0.5 * body.mass * body.velocity.LengthSquared() +
                   0.5 * Dot(body.angularVelocity, body.angularMomentum) +
                   gravity * body.mass * body.position.y;
    return sum;
}

// Far above the limit of 1e9 that Step and Energy use to tell the fixed world from moving bodies.
constexpr double fixedMass = 1e12;

TEST(Model, PendulumsKeepTheirLengthAndEnergy) {
    // A rod on a joint beside a ball on a bar, both dropped from level.
    pmModel model;
    model.bodies.reserve(3);
    AddBody(model, "world", fixedMass, {fixedMass, fixedMass, fixedMass}, {});
    AddBody(model, "rod", 2, {0.2, 0.2, 0.2}, {1, 0, 0});
    AddBody(model, "ball", 3, {0.1, 0.1, 0.1}, {1, 0, 2});
    // The point and the bar ends are given in world coordinates, as they stand before the first
    // step.
    model.joints.emplace_back().point = {0, 0, 0};
    Tie(model.joints[0], model, 1, 0);
    pmModelBar& bar = model.bars.emplace_back();
    Tie(bar, model, 2, 0);
    // The bar meets the ball at its centre, so the distance checked below is the length of the bar
    // itself.
    bar.positiveEnd = {1, 0, 2}, bar.negativeEnd = {0, 0, 2};
    model.Build();

    const double start = Energy(model);
    double lowest = 0;
    // Ten seconds at 2400 steps a second.
    for (int i = 0; i < 10 * 2400; ++i) {
        Step(model, 1.0 / 2400);
        ASSERT_NEAR((model.bodies[1].position - model.bodies[0].position).Length(), 1, 2e-4);
        ASSERT_NEAR((model.bodies[2].position - Vec3d(0, 0, 2)).Length(), 1, 2e-4);
        // Both bodies start at height 0, so the starting energy is about zero and a relative
        // tolerance would mean nothing. Falling by 1 m frees about 2 * 9.8 + 3 * 9.8 = 49 J.
        ASSERT_NEAR(Energy(model), start, 0.01 * 50);  // 1 % of the 50 J that swing
        lowest = std::min(lowest, model.bodies[2].position.y);
    }
    // Shows that the ball really swung through the bottom, one bar length below its pivot.
    EXPECT_NEAR(lowest, -1, 1e-3);
}

// A chassis with four corners, each of a spindle on five bars and a wheel on a joint and a hinge.
pmModel MakeCar(bool fixedSolver) {
    pmModel model;
    // Room for the chassis and four pairs of spindle and wheel. Tie takes pointers while bodies
    // are still being added, so the vector must not move.
    model.bodies.reserve(9);
    AddBody(model, "body", 900, {400, 1200, 1000}, {0, 0.4, 0});
    for (int corner = 0; corner < 4; ++corner) {
        const double side = corner % 2 == 0 ? 1 : -1, end = corner < 2 ? -1 : 1;
        const Vec3d centre(0.75 * side, 0.3, 1.3 * end);
        // Taken before the two calls of AddBody, this is the index of the spindle: 1, 3, 5 and 7.
        // Its wheel is the next one.
        const int spindle = int(model.bodies.size());
        AddBody(model, "spindle" + std::to_string(corner), 12, {0.3, 0.3, 0.3}, centre);
        AddBody(model, "wheel" + std::to_string(corner), 18, {1, 0.6, 0.6}, centre);
        model.joints.emplace_back().point = centre;
        Tie(model.joints.back(), model, spindle + 1, spindle);
        model.hinges.emplace_back().axis = {1, 0, 0};
        Tie(model.hinges.back(), model, spindle + 1, spindle);
        const double outer = 0.65 * side, inner = 0.3 * side, z = 1.3 * end;
        // Each pair runs from the spindle to the chassis. Five bars take five of the six freedoms
        // of the spindle and leave it one path of travel.
        const Vec3d bars[5][2] = {{{outer, 0.42, z}, {inner, 0.40, z - 0.15}},
                                  {{outer, 0.42, z}, {inner, 0.40, z + 0.15}},
                                  {{outer, 0.18, z}, {inner, 0.17, z - 0.15}},
                                  {{outer, 0.18, z}, {inner, 0.17, z + 0.15}},
                                  {{outer, 0.25, z + 0.1}, {inner, 0.24, z + 0.1}}};
        for (const auto& [from, to] : bars) {
            pmModelBar& bar = model.bars.emplace_back();
            bar.positiveEnd = from, bar.negativeEnd = to;
            Tie(bar, model, spindle, 0);
        }
    }
    model.Build(fixedSolver);
    return model;
}

TEST(Model, WholeCarFallsAsOneWithEitherSolver) {
    pmModel fast = MakeCar(true), general = MakeCar(false);
    EXPECT_TRUE(fast.HasFixedSolver());
    EXPECT_FALSE(general.HasFixedSolver());
    // Each corner has 3 rows of its joint, 2 of its hinge and 5 of its bars.
    EXPECT_EQ(fast.RowCount(), 40);
    for (pmModel* model : {&fast, &general}) {
        // The spin of the chassis and the upward speed of SPINDLE1 make the four corners move
        // differently, so the solvers are compared on more than a plain fall.
        model->bodies[0].SetAngularVelocity({0.5, 1, -0.3});
        model->bodies[3].velocity = {0, 2, 0};
    }
    Vec3d momentum;
    for (const pmModelBody& body : fast.bodies) momentum += body.velocity * body.mass;
    constexpr int steps = 400;
    for (int i = 0; i < steps; ++i) {
        Step(fast, 0.0025 / 6);
        Step(general, 0.0025 / 6);
    }
    for (size_t i = 0; i < fast.bodies.size(); ++i)
        EXPECT_LT((fast.bodies[i].position - general.bodies[i].position).Length(), 1e-9);
    // Inner forces move no centre of mass, and the bars are as long as before.
    double mass = 0;
    Vec3d now;
    for (const pmModelBody& body : fast.bodies) now += body.velocity * body.mass, mass += body.mass;
    // In 400 steps of 0.0025 / 6 s, a sixth of a second, gravity takes away gravity * mass / 6 of
    // upward momentum. Adding that back must leave the momentum of the start.
    EXPECT_LT((now - momentum + Vec3d(0, gravity * mass * steps * 0.0025 / 6, 0)).Length(), 1e-8 * mass);
    for (const pmModelBar& bar : fast.bars) {
        // Both ends are carried from body to world coordinates, so the length comes from the
        // present poses.
        const double length =
            ((bar.positiveBody->position + bar.positiveBody->orientation * bar.positiveLink->localOffset) -
             (bar.negativeBody->position + bar.negativeBody->orientation * bar.negativeLink->localOffset))
                .Length();
        EXPECT_NEAR(length, bar.positiveLink->restLength, 1e-3);
    }
}

TEST(Model, ReleasedRecordsSetTheirBodiesFree) {
    for (bool fixedSolver : {true, false}) {
        pmModel model = MakeCar(fixedSolver);
        pmModelBody* const spindle = model.FindBody("SPINDLE1");
        ASSERT_NE(spindle, nullptr);
        // Records can be released after Build. This frees the five bars of one spindle, while its
        // joint and hinge still hold the wheel.
        for (pmModelBar& bar : model.bars) bar.released = bar.positiveBody == spindle;
        model.ClearForces();
        spindle->force = {0, 1000, 0};
        model.Solve();
        for (const pmModelBarLink& link : spindle->barLinks) EXPECT_EQ(model.GetLinkForce(link), 0);
        model.ApplyConstraintForces();
        // Nothing else links the pushed spindle to the chassis, so no constraint force may reach
        // it.
        EXPECT_NEAR(model.bodies[0].force.Length(), 0, 1e-9);
        // The force now includes the pull of the wheel. The masses are 12 and 18, so the spindle
        // keeps 400 of the 1000 and the wheel takes 600.
        EXPECT_NEAR(spindle->force.y, 1000 * 12.0 / 30, 1e-6);  // the spindle still carries its wheel

        // The parts that are joined to the car move with it, and the free spindle stays.
        const Vec3d old = spindle->position;
        model.MoveConnected(model.bodies[0], {10, 1, 0}, {0, 1.5707963267948966, 0}, true);
        EXPECT_EQ(spindle->position, old);
        // The wheel stood at (0.75, -0.1, -1.3) from the chassis. The quarter turn makes that
        // (-1.3, -0.1, -0.75), which is added to (10, 1, 0).
        EXPECT_LT((model.FindBody("wheel0")->position - Vec3d(10 - 1.3, 0.9, -0.75)).Length(), 1e-12);
        // With false as the last argument, released bars count as connections too, so the spindle
        // is carried along.
        model.MoveConnected(model.bodies[0], {0, 0.4, 0}, {}, false);
        EXPECT_GT((spindle->position - old).Length(), 1);
    }
}

TEST(ModelBody, StepsFromTheSavedState) {
    pmModelBody body;
    body.Init("b", 2, {1, 2, 3});
    body.SetOrientationEuler({0.1, 0.2, 0.3});
    body.SetAngularVelocity({1, 2, 3});
    body.velocity = {4, 0, 0};
    body.force = {100, 0, 0};
    const pmModelBody before = body;
    body.StepExplicit(0.01);
    // The position advances by the old speed, 4 * 0.01. The speed that the force adds in this step
    // does not count yet.
    EXPECT_EQ(body.position, Vec3d(0.04, 0, 0));
    body.force = {};
    // StepExplicit saved the state it started from, with the force, so clearing the force after
    // the step must not matter.
    body.RestoreSaved();
    EXPECT_EQ(body.position, before.position);
    EXPECT_EQ(body.orientation, before.orientation);
    EXPECT_EQ(body.force, before.force);

    body.StepExplicit(0.01);
    // The result is the share of the step that was taken: all of it, as the force is still the
    // saved one.
    EXPECT_EQ(body.StepFromSaved(0.01), 1);
    body.RestoreSaved();
    body.StepExplicit(0.01);
    body.force = {100 + 1000, 0, 0};  // so large a change of the force needs a shorter step
    // The force has changed by 1000 from the saved 100, which gives 0.5 * (256 + 100) / 1000 =
    // 0.178 of the step.
    EXPECT_DOUBLE_EQ(body.StepFromSaved(0.01), 0.5 * (128 * 2 + 100) / 1000);
}

TEST(ModelBody, TorqueFreeSpinStaysStable) {
    // A wheel that wobbles: the energy and the momentum must stay for a minute.
    pmModelBody wheel;
    wheel.Init("wheel", 20, {0.9, 0.65, 0.65});
    wheel.SetOrientationEuler({});
    wheel.SetAngularVelocity({150, 2, 0});
    const Vec3d momentum = wheel.angularMomentum;
    // This is twice the energy of spin; the factor drops out of the ratio below.
    const double energy = Dot(wheel.angularVelocity, wheel.angularMomentum);
    for (int i = 0; i < 60 * 400; ++i) wheel.StepSemiImplicit(0.0025);
    // Without torque the momentum must come through 24000 steps bit for bit. The angular velocity
    // is what changes as the wheel turns.
    EXPECT_EQ(wheel.angularMomentum, momentum);
    EXPECT_NEAR(Dot(wheel.angularVelocity, wheel.angularMomentum) / energy, 1, 1e-3);
}

// Describes which blocks of a symmetric matrix may hold entries. A block is coupled with itself
// without being listed, and a pair names the lower block first, as the search for it expects.
struct PatternCase {
    int type;
    std::vector<int> blocks;                   // rows of each block
    std::vector<std::pair<int, int>> coupled;  // pairs of different blocks
};

TEST(ModelSolver, SolvesItsPatternOnly) {
    const PatternCase cases[] = {
        {0,
         {3, 3, 2, 2, 3, 3, 2, 2, 5, 5, 5, 5},
         {{0, 2},
          {0, 8},
          {2, 8},
          {1, 3},
          {1, 9},
          {3, 9},
          {4, 6},
          {4, 10},
          {6, 10},
          {5, 7},
          {5, 11},
          {7, 11},
          {8, 9},
          {8, 10},
          {8, 11},
          {9, 10},
          {9, 11},
          {10, 11}}},
        {1,
         {10, 5, 3, 3, 1, 2, 5, 5},
         {{0, 2}, {0, 4}, {1, 6}, {2, 4}, {2, 6}, {2, 7}, {3, 5}, {3, 7}, {4, 6}, {4, 7}, {5, 7}, {6, 7}}},
        {2, {10, 5, 5, 4, 5, 5}, {{0, 3}, {1, 4}, {2, 5}, {3, 4}, {3, 5}, {4, 5}}},
    };
    std::mt19937 random(3);
    std::uniform_real_distribution<double> value(-1, 1);
    for (const PatternCase& c : cases) {
        // Maps each row to its block: blocks of 3 and 2 rows give 0, 0, 0, 1, 1.
        std::vector<int> blockOf;
        for (size_t block = 0; block < c.blocks.size(); ++block)
            blockOf.insert(blockOf.end(), size_t(c.blocks[block]), int(block));
        const int n = int(blockOf.size());
        std::vector<std::vector<double>> dense(size_t(n), std::vector<double>(size_t(n) + 1));
        std::vector<double*> rows;
        for (auto& row : dense) rows.push_back(row.data());
        for (int i = 0; i < n; ++i)
            for (int k = 0; k <= i; ++k) {
                const std::pair pair(blockOf[size_t(k)], blockOf[size_t(i)]);
                // A row has at most 24 other entries, each of size 1 or less, so a diagonal of 30
                // outweighs them and the matrix can be solved without trouble.
                if (pair.first == pair.second || std::count(c.coupled.begin(), c.coupled.end(), pair))
                    rows[size_t(i)][k] = rows[size_t(k)][i] = i == k ? 30 : value(random);
            }
        for (int type = 0; type < 3; ++type)
            EXPECT_EQ(GetModelSolver(type)->MatchesPattern(rows.data(), n), type == c.type);
        pmModelSolver* const solver = GetModelSolver(c.type);
        // The first and last blocks are uncoupled in all three patterns, so an entry in this
        // corner must be refused. It is set back to zero before the systems are compared.
        double& missing = rows[0][n - 1];
        missing = 1;
        EXPECT_FALSE(solver->MatchesPattern(rows.data(), n));
        missing = 0;

        const int released = n / 2;
        // Only nonzero entries are written below, so whatever the solver held before must go
        // first.
        solver->Clear();
        for (int i = 0; i < n; ++i) {
            // The solver is given the lower triangle alone, diagonal included.
            for (int k = 0; k <= i; ++k)
                if (rows[size_t(i)][k] != 0) solver->GetRows()[i][k] = rows[size_t(i)][k];
            solver->GetVector()[i] = rows[size_t(i)][n] = value(random);
        }
        // Row numbers outside the matrix, here -1 and n, must be ignored.
        for (int row : {released, -1, n}) solver->ReleaseRow(row);
        // The same release on the dense system: row and column become those of the identity and
        // the right side zero. The unknown is then 0 and drops out of the other equations.
        for (int i = 0; i < n; ++i) rows[size_t(i)][released] = rows[size_t(released)][i] = i == released;
        rows[size_t(released)][n] = 0;
        ASSERT_EQ(SolveLinearSystem(rows.data(), n), 0);
        solver->FactorSolve();
        for (int i = 0; i < n; ++i) EXPECT_NEAR(solver->GetVector()[i], rows[size_t(i)][n], 1e-14);
    }
    EXPECT_EQ(GetModelSolver(3), nullptr);
}

}  // namespace
