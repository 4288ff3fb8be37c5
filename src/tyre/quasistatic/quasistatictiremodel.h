// The analysis of a tyre: its construction is turned about the axle into a mesh of rubber and cords, which
// comes to rest under pressure, rotation and loads. What is measured on the resting mesh fills the lookup of
// the realtime tyre.
//
// Fill the construction or read a file, `Setup`, then `RelaxStep` or `GenerateLookupJob`. For one thread.
#pragma once

#include <array>
#include <cstdint>
#include <numbers>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "tyre/quasistatic/construction.h"
#include "tyre/quasistatic/elements.h"
#include "tyre/quasistatic/rigidringlookup.h"

struct RigidRingRealtimeParameters;

class QuasiStaticTireModel {
  public:
    // --- the construction: changes count from the next BuildMesh ----------------------------------
    std::vector<TireNode> nodes;
    uint32_t NumLayers = 2;                             // of points, from the inner surface to the outer
    uint32_t NumSections = 100;                         // around the axle
    double RimVolume = 0.014;                           // m3 of the cavity that the rim takes
    double RealtimeCamberLimit = std::numbers::pi / 4;  // rad: steeper than this is sidewall

    struct Conditions {
        double ambientPressure = tyre_physics::airPressure;        // Pa
        bool constantPressure = true;                              // else the amount of gas is constant
        double gasPressure = 251325;                               // Pa, absolute
        double gasAmount = -1;                                     // mol; below 0 while unknown
        double gasTemperature = tyre_physics::airTemperature;      // K
        double carcassTemperature = tyre_physics::airTemperature;  // K
        double spin = 0;                                           // rad/s
        Vec3d groundNormal{0, 1, 0};
        double groundOffset = -2;              // m along the normal
        Vec3d externalForce, externalTorque;   // on the tread
        bool loadAtReferenceGeometry = false;  // the lever arms of the load are those of the tyre at rest
    } conditions;

    struct Solver {
        bool oneSection = false;  // the first section stands for all
        int32_t stepCounter = 0;
        double timeStep = 7e-7, timeStepMultiplier = 1;  // s, factor
        bool adaptiveDamping = true;
        double damping = 0.99;         // the share of a velocity that is left after a step
        double overRelaxation = 1.75;  // factor on how far a Newton sweep moves a point
    } solver;

    bool analyse;  // false: Setup makes no mesh
    std::vector<TireMeshPoint> points;
    RigidRingLookup results;

    // --- making it --------------------------------------------------------------------------------
    explicit QuasiStaticTireModel(bool analysis) : analyse(analysis) { BuildDefault(); }
    QuasiStaticTireModel(const QuasiStaticTireModel&) = delete;  // the mesh points into itself
    QuasiStaticTireModel& operator=(const QuasiStaticTireModel&) = delete;

    void Reset();
    void BuildDefault();  // a radial tyre with a steel belt
    void MirrorNodes(bool complementPlyAngles);
    void Setup(bool allocateLookup);
    void BuildMesh();  // at rest and without load
    void ComputeInnerPoints();

    struct Angles {
        // rad: the directions from the previous node and from the next one, and half of the angle between
        // them.
        double incoming, outgoing, half;
    };
    Angles NodeAngles(size_t node) const;
    struct Bisector {
        double cosine, sine, half;  // direction out of the tyre; half of the angle that it bisects, rad
    };
    Bisector NodeBisector(size_t node) const;

    // --- tyre files (.tgm) ------------------------------------------------------------------------
    // False when there is no such file. Damaged lookup data is reported and dropped, and the analysis is
    // switched on to make it anew.
    [[nodiscard]] bool ReadFile(std::string_view path, RigidRingRealtimeParameters* realtime = nullptr);
    // Reads the file as `ReadFile` does, but without the Setup, for a caller who only wants what the file
    // holds.
    [[nodiscard]] bool ReadContents(std::string_view path, RigidRingRealtimeParameters* realtime);
    // With `lookupOnly` all else in an existing file stays as it is, and a backup of the file is kept. A
    // failure leaves the old file.
    bool WriteFile(std::string_view path, bool lookupOnly) const;

    // --- settings that do more than their fields --------------------------------------------------
    void SetOneSectionMode(bool on, bool refreshRotations);
    void SetAmbientPressure(double pressure) { conditions.ambientPressure = pressure; }
    void SetConstantPressure(bool on);
    void SetGasPressure(double pressure);
    void SetCarcassTemperature(double temperature);  // builds the mesh anew

    // --- coming to rest ---------------------------------------------------------------------------
    void RelaxStep(bool oneSection, bool newton);
    void RefreshRotations(bool oneSection);
    struct Residual {
        double sum = 0, largest = 0;  // N
    };
    Residual ForceResidual(bool oneSection, bool recompute);

    // --- measurements -----------------------------------------------------------------------------
    TireMeshPoint& Point(size_t section, size_t layer, size_t node) {
        return points[node + (layer + section * NumLayers) * nodes.size()];
    }
    const TireMeshPoint& Point(size_t section, size_t layer, size_t node) const {
        return points[node + (layer + section * NumLayers) * nodes.size()];
    }
    double CavityVolume(bool oneSection) const;
    double CavityPressure(bool oneSection) const;
    double ComputeTotalMass() const { return SumMass(whole); }
    double ComputeRingMass() const { return SumMass(ring); }
    Vec3d CentreOfMass() const { return FindCentre(whole); }
    Vec3d RingCentre() const { return FindCentre(ring); }
    Vec3d ComputeTotalInertia() const { return SumInertia(whole); }
    Vec3d ComputeRingInertia() const { return SumInertia(ring); }
    Vec3d MeanRotation() const { return FindRotation(whole); }
    Vec3d RingMeanRotation() const { return FindRotation(ring); }
    double TotalGroundForce() const;
    Vec3d GroundForceVector() const { return conditions.groundNormal * TotalGroundForce(); }
    Vec3d GroundForceMoment() const;               // about the origin
    double LookupHeaderValue(size_t index) const;  // under the present conditions

    // --- the lookup's generation ------------------------------------------------------------------
    struct Generation {
        std::optional<uint32_t> job;  // the job that is set up
        // [i][j]: the ring's response j (shifts, turns) to a unit of load i (forces, torques).
        double ringMatrix[6][6] = {{1}, {0, 1}, {0, 0, 1}, {0, 0, 0, 1}, {0, 0, 0, 0, 1}, {0, 0, 0, 0, 0, 1}};
        double groundForce = 0, cavityVolume = 0;  // of the last job on the ground
    } generation;

    uint32_t LookupJobCount() const;
    // Does a little of the job's work; true once the job is done. Jobs have to be done in rising order. A job
    // whose tyre does not come to rest is never done. Each grid point leaves a tyre file and a report in the
    // working folder.
    bool GenerateLookupJob(uint32_t job);
    double ConvergencePercent();  // NaN when the mesh has blown up

  private:
    enum Share { whole, ring };
    struct TreadLoad;

    std::vector<TireMeshCell> cells;
    // The cells in groups, by whether their section, layer and node are odd or even: so the cells of a group
    // have no point in common.
    std::array<std::vector<TireMeshCell*>, 8> cellGroups;
    struct Turn {
        double cosine, sine;
        Vec3d operator*(const Vec3d& v) const {
            return {v.x, v.y * cosine - v.z * sine, v.z * cosine + v.y * sine};
        }
    };
    std::vector<Turn> sectionTurns;

    // Functions of mesh.cpp and cords.cpp.
    bool HasBody() const { return !cells.empty(); }
    double LayerFraction(size_t layer) const { return NumLayers > 1 ? double(layer) / (NumLayers - 1) : 0; }
    Vec3d RestPosition(size_t section, const ProfilePosition& p) const {
        return sectionTurns[section] * Vec3d(p.x, p.y, 0);
    }
    double LowestNode() const;
    std::span<TireMeshPoint> SolvedPoints(bool oneSection);
    std::span<TireMeshPoint> SectionPoints(size_t section);
    std::span<TireMeshCell> SectionCells(size_t section);
    void BuildCords();
    void AddPlyToSpring(size_t node, const TirePly& ply, size_t direction, double width);
    void BuildPoints();
    void FindContactStiffness();
    void BuildCells();
    void PairCords();
    void Recentre();

    // Functions of measurements.cpp.
    static double Weight(const TireMeshPoint& point, Share share) {
        return share == ring ? point.mass * point.node->ringShare : point.mass;
    }
    double SumMass(Share share) const;
    Vec3d FindCentre(Share share) const;
    Vec3d SumInertia(Share share) const;
    Vec3d FindRotation(Share share) const;
    void FillCavity(double pressure, bool oneSection);

    // Functions of meshforces.cpp.
    void ComputeForces(double cavityPressure);
    void ComputeForcesOneSection(double cavityPressure);
    void SetOwnForces(bool oneSection);
    void AddPressure(size_t section, double cavityPressure);
    TreadLoad ShareTreadLoad(bool oneSection) const;
    Vec3d LeverArm(size_t section, const TireMeshPoint& point) const;
    Vec3d OwnForce(size_t section, size_t layer, TireMeshPoint& point, const TreadLoad& load) const;
    Vec3d PointForce(size_t section, size_t layer, TireMeshPoint& point, double cavityPressure,
                     const TreadLoad& load) const;

    // Functions of relaxation.cpp.
    void StepExplicitly(bool oneSection, double cavityPressure);
    void NewtonSweep(bool oneSection, double cavityPressure);
    void SolvePoint(size_t index, bool oneSection, double cavityPressure, const TreadLoad& load);
    void CopyFirstSection(size_t to);
    void CopyToNeighbourSections();
    void CopyToAllSections();
    void SearchTimeStep();

    // Functions of lookupgeneration.cpp.
    void SetUpJob(uint32_t job);
    void RecordFreeShape(std::span<double> block);
    void RecordResponse(uint32_t job, std::span<double> block);
    void RecordContact(uint32_t job, std::span<const double> block);
};

// An outer load, spread over the lowest nodes' outer points so that it gives them one acceleration.
struct QuasiStaticTireModel::TreadLoad {
    double below = -HUGE_VAL;  // m: nodes under this y carry it
    Vec3d acceleration, angularAcceleration;
};
