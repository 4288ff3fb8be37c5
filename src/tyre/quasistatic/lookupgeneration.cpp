// Fills the lookup: at each grid point the tyre comes to rest six times, free, under four loads on its tread,
// and just touching the ground.
#include "foundation/linear.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

using Lookup = RigidRingLookup;
using Matrix66 = double[6][6];

enum Phase { unloaded, sideForce, driveTorque, radialForce, steerTorque, onGround, phaseCount };
enum Freedom { x, y, z, turnX, turnY, turnZ };
constexpr double testForce = 400, testTorque = 125;  // N, N m

Phase PhaseOf(uint32_t job) { return Phase(job % phaseCount); }

ProfilePosition SurfaceOf(std::span<const double> block, size_t node) {
    return {block[Lookup::NodeStart(node) + Lookup::surfaceX],
            block[Lookup::NodeStart(node) + Lookup::surfaceY]};
}

// The mean normal of the triangles around the point, each weighted by its angle at the point.
Vec3d SurfaceNormal(const TireMeshPoint& point) {
    Vec3d sum;
    double angles = 0;
    point.VisitFans([&](const Vec3d& a, const Vec3d& b) {
        const double angle = std::acos(std::clamp(Dot(a.Normalized(), b.Normalized()), -1.0, 1.0));
        sum += Cross(b, a).Normalized() * angle;
        angles += angle;
    });
    return angles > 0 ? sum / angles : Vec3d(0, -1, 0);
}

// Columns of the inverse that can't be worked out stay as they are.
void Invert(const Matrix66& matrix, Matrix66& inverse) {
    for (int column = 0; column < 6; ++column) {
        double system[6][7], *rows[6];
        for (int i = 0; i < 6; ++i) {
            std::copy_n(matrix[i], 6, system[i]);
            system[i][6] = i == column;
            rows[i] = system[i];
        }
        if (SolveLinearSystem(rows, 6) != 0) continue;
        for (int i = 0; i < 6; ++i) inverse[i][column] = rows[i][6];
    }
}

std::string FormatMatrix(const Matrix66& matrix) {
    std::string text;
    for (const auto& row : matrix) {
        for (const double value : row) text += FormatText("%25.12f ", value);
        text += "\n";
    }
    return text;
}

std::string FormatContactReport(const std::vector<TireNode>& nodes) {
    using Contact = TireNode::Contact;
    const auto lowestSection = [&](double Contact::*value) {
        std::string line;
        for (const TireNode& node : nodes)
            line += FormatText("%.7f ", node.contacts[node.contacts.size() / 2].*value);
        return line + "\n";
    };
    std::string text = "zero camber & zero inclination deflections\n" + lowestSection(&Contact::deflection) +
                       "zero camber & zero inclination loads\n" + lowestSection(&Contact::load) +
                       "individual node-inclination tables\n";
    constexpr std::pair<const char*, double Contact::*> columns[] = {{"Cambers", &Contact::camber},
                                                                     {"Inclinations", &Contact::inclination},
                                                                     {"Deflections", &Contact::deflection},
                                                                     {"Loads", &Contact::load}};
    for (size_t n = 0; n < nodes.size(); ++n)
        for (size_t i = 0; i < nodes[n].contacts.size(); ++i)
            for (const auto& [title, value] : columns)
                text += FormatText("Node=%d InclinationIndex=%d %s\n%.7f \n", int(n), int(i), title,
                                   nodes[n].contacts[i].*value);
    return text;
}

// A report that can't be written does not stop the work.
void WriteReport(std::string_view name, std::string_view text) { std::ignore = WriteBinaryFile(name, text); }

}  // namespace

uint32_t QuasiStaticTireModel::LookupJobCount() const {
    return uint32_t(phaseCount * results.GridPointCount());
}

double QuasiStaticTireModel::ConvergencePercent() {
    const double tolerance = solver.oneSection ? 0.0002 : 0.02;  // N
    const Residual residual = ForceResidual(solver.oneSection, false);
    const double left = residual.largest + residual.sum / double(points.size());
    return tolerance >= left ? 100 : 100 * std::sqrt(tolerance / left);
}

bool QuasiStaticTireModel::GenerateLookupJob(uint32_t job) {
    if (job >= LookupJobCount()) return false;
    results.NumNodes = uint32_t(nodes.size());
    if (results.data.size() != results.GridPointCount() * results.BlockSize() && !results.AllocateData())
        return false;
    if (job != generation.job) {
        SetUpJob(job);
        return false;
    }
    for (int steps = solver.oneSection ? 1000 : 100; steps > 0; --steps) RelaxStep(solver.oneSection, false);
    if (!HasBody() || !(ConvergencePercent() >= 100)) return false;

    // The ring is measured over all sections. Otherwise its response would shrink with the number of
    // sections.
    if (solver.oneSection) CopyToAllSections();
    const std::span<double> block = results.Block(job / phaseCount);
    if (PhaseOf(job) == unloaded)
        RecordFreeShape(block);
    else if (PhaseOf(job) == onGround)
        RecordContact(job, block);
    else
        RecordResponse(job, block);
    return true;
}

void QuasiStaticTireModel::SetUpJob(uint32_t job) {
    const Phase phase = PhaseOf(job);
    const Lookup::State state = results.GetGridPoint(job / phaseCount);
    solver.oneSection = phase < radialForce;
    solver.adaptiveDamping = true;
    conditions = {
        .gasPressure = state.gaugePressure + tyre_physics::airPressure,
        .gasTemperature = conditions.gasTemperature,
        .carcassTemperature = state.carcassTemperature,
        .spin = std::sqrt(state.rotationSquared),
        .externalForce = {phase == sideForce ? testForce : 0, phase == radialForce ? testForce : 0, 0},
        .externalTorque = {phase == driveTorque ? testTorque : 0, phase == steerTorque ? testTorque : 0, 0}};
    BuildMesh();
    if (phase == onGround) {
        conditions.groundOffset = 0;
        for (size_t s = 0; s < NumSections; ++s)
            for (size_t n = 0; n < nodes.size(); ++n)
                conditions.groundOffset =
                    std::min(conditions.groundOffset,
                             RestPosition(s, SurfaceOf(results.Block(job / phaseCount), n)).y);
    }
    generation.job = job;
}

void QuasiStaticTireModel::RecordFreeShape(std::span<double> block) {
    const Vec3d totalInertia = ComputeTotalInertia(), ringInertia = ComputeRingInertia();
    for (int axis = 0; axis < 3; ++axis) {
        block[size_t(Lookup::totalInertia + axis)] = totalInertia[axis];
        block[size_t(Lookup::ringInertia + axis)] = ringInertia[axis];
    }
    block[Lookup::ringCentreX] = RingCentre().x;
    block[Lookup::ringRotationX] = RingMeanRotation().x;
    block[Lookup::cavityVolume] = CavityVolume(true);
    for (size_t n = 0; n < nodes.size(); ++n) {
        const TireMeshPoint& point = Point(0, NumLayers - 1, n);
        const Vec3d normal = SurfaceNormal(point);
        const std::span<double> values = block.subspan(Lookup::NodeStart(n));
        values[Lookup::surfaceX] = point.position.x, values[Lookup::surfaceY] = point.position.y;
        values[Lookup::normalX] = normal.x, values[Lookup::normalY] = normal.y;
    }
}

void QuasiStaticTireModel::RecordResponse(uint32_t job, std::span<double> block) {
    const Phase phase = PhaseOf(job);
    const bool byForce = phase == sideForce || phase == radialForce;
    const double perUnit = 1 / (byForce ? testForce : testTorque);
    const Vec3d shift = RingCentre(), turn = RingMeanRotation();
    Matrix66& matrix = generation.ringMatrix;
    if (phase == sideForce || phase == driveTorque) {
        double* const row = matrix[byForce ? x : turnX];
        row[x] = (shift.x - block[Lookup::ringCentreX]) * perUnit;
        row[turnX] = (turn.x - block[Lookup::ringRotationX]) * perUnit;
    } else {  // the response to a load along z is that to one along y, turned by 90 degrees
        double *const row = matrix[byForce ? y : turnY], *const turned = matrix[byForce ? z : turnZ];
        row[y] = shift.y * perUnit, row[z] = shift.z * perUnit;
        row[turnY] = turn.y * perUnit, row[turnZ] = turn.z * perUnit;
        turned[z] = row[y], turned[y] = -row[z];
        turned[turnZ] = row[turnY], turned[turnY] = -row[turnZ];
    }

    Matrix66 inverse{};
    Invert(matrix, inverse);
    constexpr Freedom kept[12][2] = {{x, x},     {x, turnX}, {y, y},         {y, z},
                                     {y, turnY}, {y, turnZ}, {turnX, x},     {turnX, turnX},
                                     {turnY, y}, {turnY, z}, {turnY, turnY}, {turnY, turnZ}};
    for (size_t i = 0; i < std::size(kept); ++i)
        block[Lookup::stiffness + i] = inverse[kept[i][0]][kept[i][1]];

    constexpr uint32_t sampledJob = 224;
    if (job == sampledJob)
        WriteReport("test224.txt",
                    "forcetooffset\n" + FormatMatrix(matrix) + "offsettoforce\n" + FormatMatrix(inverse));
}

// Records for each node how deep it would be in the ground if the ring were rigid and under the same load,
// and the load that the node really carries.
void QuasiStaticTireModel::RecordContact(uint32_t job, std::span<const double> block) {
    generation.groundForce = TotalGroundForce();
    generation.cavityVolume = CavityVolume(false);
    const Vec3d force = GroundForceVector(), moment = GroundForceMoment();
    Vec3d shift, turn;
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j)
            (j < 3 ? shift : turn)[j % 3] += generation.ringMatrix[i][j] * (i < 3 ? force : moment)[i % 3];
    Matrix33d orientation, halfway;
    orientation.SetEuler(turn);
    halfway.SetEuler(turn / 2);
    const Vec3d position = halfway * shift, &normal = conditions.groundNormal;
    const double camber = std::asin(Dot(normal, orientation.Column(0)));

    for (size_t n = 0; n < nodes.size(); ++n) {
        auto& contacts = nodes[n].contacts;
        for (size_t i = 0; i < contacts.size(); ++i) {
            const size_t s = (NumSections * contacts.size() + i - contacts.size() / 2) % NumSections;
            const Vec3d surface = orientation * RestPosition(s, SurfaceOf(block, n)) + position;
            contacts[i] = {camber, std::asin(sectionTurns[s].sine),
                           conditions.groundOffset - Dot(normal, surface),
                           Point(s, NumLayers - 1, n).groundForce};
        }
    }

    WriteFile(FormatText("QuasiStaticPartialResults_%d_%d.tgm", int(job + 1), int(LookupJobCount())), false);
    const Lookup::State state = results.GetGridPoint(job / phaseCount);
    WriteReport(FormatText("quasi_output p=%d t=%d r=%d.txt", int(std::lrint(state.gaugePressure)),
                           int(std::lrint(state.carcassTemperature)), int(std::lrint(state.rotationSquared))),
                FormatContactReport(nodes));
}
