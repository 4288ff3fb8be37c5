// Two ways to bring the mesh to rest: damped motion in small steps, and Newton's method point by point.
#include "foundation/linear.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

// The cavity pressure is found once, from the shape before the step, and held while the points
// move. Both methods take it as a plain number.
void QuasiStaticTireModel::RelaxStep(bool oneSection, bool newton) {
    if (!HasBody()) return;
    if (newton)
        NewtonSweep(oneSection, CavityPressure(oneSection));
    else
        StepExplicitly(oneSection, CavityPressure(oneSection));
}

// With one section solved, the cells of section 0 and of the last section are refreshed. The
// others keep old rotations, which is why leaving that mode can ask for a full refresh.
void QuasiStaticTireModel::RefreshRotations(bool oneSection) {
    if (!oneSection) {
        for (TireMeshCell& cell : cells) cell.UpdateRotations();
        return;
    }
    // The list needs one type, so the zero is written unsigned to match NumSections - 1.
    for (const size_t section : {0u, NumSections - 1})
        for (TireMeshCell& cell : SectionCells(section)) cell.UpdateRotations();
}

// --- one section for all --------------------------------------------------------------------------

void QuasiStaticTireModel::CopyFirstSection(size_t to) {
    // The velocity is turned with the position, so a copied section goes on moving as the first
    // one does. Force and scratch are not copied.
    const std::span<TireMeshPoint> first = SectionPoints(0), copies = SectionPoints(to);
    for (size_t i = 0; i < first.size(); ++i) {
        copies[i].position = sectionTurns[to] * first[i].position;
        copies[i].velocity = sectionTurns[to] * first[i].velocity;
    }
}

void QuasiStaticTireModel::CopyToNeighbourSections() {
    // The remainder keeps the index in range: with a single section it gives 0, the section
    // itself, instead of a section 1 that does not exist.
    CopyFirstSection(1 % NumSections);
    CopyFirstSection(NumSections - 1);
}

void QuasiStaticTireModel::CopyToAllSections() {
    for (size_t s = 1; s < NumSections; ++s) CopyFirstSection(s);
}

void QuasiStaticTireModel::SetOneSectionMode(bool on, bool refreshRotations) {
    // The other sections go stale while one section is solved, so they are rebuilt from the first
    // on leaving the mode. Entering it needs no copying.
    if (solver.oneSection && !on) {
        CopyToAllSections();
        if (refreshRotations) RefreshRotations(false);
    }
    solver.oneSection = on;
}

// --- damped motion --------------------------------------------------------------------------------

void QuasiStaticTireModel::StepExplicitly(bool oneSection, double cavityPressure) {
    constexpr int stepsPerRotation = 32;
    // Added as unsigned, so that the counter wraps from 2147483647 to -2147483648 without signed
    // overflow. Both sides of the wrap keep the rhythm of 32.
    solver.stepCounter = int32_t(uint32_t(solver.stepCounter) + 1);
    if (solver.stepCounter % stepsPerRotation == 0) RefreshRotations(oneSection);
    const std::span<TireMeshPoint> solved = SolvedPoints(oneSection);
    // Saves the last step's force before it is computed anew; the lead below needs both.
    for (TireMeshPoint& point : solved) point.scratch = point.force;
    if (oneSection)
        ComputeForcesOneSection(cavityPressure);
    else
        ComputeForces(cavityPressure);

    if (solver.adaptiveDamping) {  // strong while anything moves fast, weak for the last slow creep
        double fastest = 0;
        for (const TireMeshPoint& point : points) fastest = std::max(fastest, point.velocity.LengthSquared());
        fastest = std::sqrt(fastest);
        // With one section, a fastest speed of 0.1 gives 0.9996 - 0.001 = 0.9986, and from 0.96
        // upwards the floor of 0.99 holds. With the full mesh the floor is reached at 9.8.
        solver.damping = std::max(0.99, oneSection ? 0.9996 - 0.01 * fastest : 0.9998 - 0.001 * fastest);
    }
    // This share of the force's last change is added in advance, which damps the quickest vibrations.
    constexpr double lead = 0.1;
    const double step = solver.timeStepMultiplier * solver.timeStep;
    for (TireMeshPoint& point : solved) {
        // A force that went from 10 to 12 counts as 12.2. The velocity is updated first and the
        // new one moves the point; using the old velocity would make the motion less stable.
        const Vec3d force = point.force + (point.force - point.scratch) * lead;
        point.velocity = point.velocity * solver.damping + force * (point.inverseMass * step);
        point.position += point.velocity * step;
    }
    if (oneSection) CopyToNeighbourSections();
}

// Finds the longest time step that still lessens the forces in a hard case: a tyre that is cold, empty,
// spinning, and pressed into the ground.
void QuasiStaticTireModel::SearchTimeStep() {
    // The trial overwrites conditions and solver settings freely, so both are kept whole and put
    // back at the end.
    const Conditions conditionsBefore = conditions;
    const Solver solverBefore = solver;
    solver.damping = 0.9;
    solver.oneSection = false;
    conditions.groundNormal = {0, 1, 0};
    conditions.groundOffset = 0.95 * LowestNode();
    conditions.constantPressure = true;
    conditions.gasPressure = 600;
    conditions.carcassTemperature = 250;
    conditions.spin = 400;

    // Bisection: the first try is about 5e-6, and 13 halvings narrow the range to about 1.2e-9.
    // The lower end is the longest step that passed.
    double stable = 1e-11, unstable = 1e-5, atStart = 0;
    for (int round = 0; round < 13; ++round) {
        solver.timeStep = (stable + unstable) / 2;
        // Each trial starts from a newly built mesh, so the motion of the last one does not carry
        // over and the residual of round 0 serves for the later rounds too.
        BuildMesh();
        if (round == 0) atStart = ForceResidual(false, true).sum;
        RelaxStep(false, false);
        RelaxStep(false, false);
        (ForceResidual(false, false).sum < atStart ? stable : unstable) = solver.timeStep;
    }
    conditions = conditionsBefore;
    solver = solverBefore;
    // Must follow the restoring of the solver, which would overwrite it. The 1% taken off keeps
    // the step below the limit that was found.
    solver.timeStep = 0.99 * stable;
    BuildMesh();
}

// --- Newton's method ------------------------------------------------------------------------------

void QuasiStaticTireModel::NewtonSweep(bool oneSection, double cavityPressure) {
    const std::span<TireMeshPoint> solved = SolvedPoints(oneSection);
    // Keeps the place from before both passes, for the over-relaxation below. StepExplicitly uses
    // the same field for forces, so neither may count on what the other left there.
    for (TireMeshPoint& point : solved) point.scratch = point.position;
    // A point sees the new places of those solved before it, so one pass carries a change mainly
    // in its own direction. The second pass carries it back.
    for (const bool backwards : {false, true}) {
        RefreshRotations(oneSection);
        const TreadLoad load = ShareTreadLoad(oneSection);
        for (size_t i = 0; i < solved.size(); ++i)
            SolvePoint(backwards ? solved.size() - 1 - i : i, oneSection, cavityPressure, load);
    }
    // Without over-relaxation the neighbour sections already follow, since SolvePoint moves them
    // along. With a factor of 1.5, a point that moved 2 mm ends 3 mm from its start, and the
    // copies must be renewed.
    if (!(solver.overRelaxation > 1)) return;
    for (TireMeshPoint& point : solved)
        point.position += (point.position - point.scratch) * (solver.overRelaxation - 1);
    if (oneSection) CopyToNeighbourSections();
}

// Moves a point to where its force vanishes, or at least is no greater.
void QuasiStaticTireModel::SolvePoint(size_t index, bool oneSection, double cavityPressure,
                                      const TreadLoad& load) {
    TireMeshPoint& point = points[index];
    // Nodes run fastest, then layers, then sections. With 50 nodes and 4 layers, index 230 gives
    // 230 / 50 = 4, so layer 0 of section 1.
    const size_t layer = index / nodes.size() % NumLayers, section = index / nodes.size() / NumLayers;
    // Moves the point and gives the force there. With one section, its images in the sections on
    // either side move too, so the slope is that of the whole ring moving and not of one point
    // between fixed neighbours.
    const auto moveTo = [&](const Vec3d& position) {
        point.position = position;
        if (oneSection) {
            point.neighbours[0]->position = sectionTurns[1 % NumSections] * position;
            point.neighbours[4]->position = sectionTurns.back() * position;
        }
        return point.force = PointForce(section, layer, point, cavityPressure, load);
    };
    const Vec3d start = point.position, force = moveTo(start);

    constexpr double nudge = 1e-13;  // m
    double system[3][4];
    // Each nudge along an axis gives one column of the force's slope, by forward difference. The
    // fourth column holds the negated force, so the solution is the move that would cancel it.
    for (int column = 0; column < 3; ++column) {
        Vec3d nudged = start;
        nudged[column] += nudge;
        const Vec3d slope = (moveTo(nudged) - force) / nudge;
        for (int row = 0; row < 3; ++row) system[row][column] = slope[row];
        system[column][3] = -force[column];
    }
    if (SolveLinear3(system) == 0) {
        const Vec3d move(system[0][3], system[1][3], system[2][3]);
        const Vec3d after = moveTo(start + move), change = after - force;
        if (after.LengthSquared() <= force.LengthSquared()) return;
        // The full step made the force greater. Taking the force as linear along the move, this
        // finds where it is least: from 10 to -20 the change is -30, further is -2/3, and a third
        // of the move is tried.
        const double further = -Dot(after, change) / change.LengthSquared();
        if (moveTo(start + move * (1 + further)).LengthSquared() <= force.LengthSquared()) return;
    }
    // Puts back the place, the neighbours and the force alike. A force that has become NaN fails
    // both comparisons and ends here too.
    moveTo(start);
}
