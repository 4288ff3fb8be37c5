// The analysis of a tyre: its construction is turned about the axle into a mesh of rubber and cords, which
// comes to rest under pressure, rotation and loads. What it shows then fills the lookup of the realtime tyre.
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
        bool loadAtReferenceGeometry = false;  // its lever arms are those of the tyre at rest
    } conditions;

    struct Solver {
        bool oneSection = false;  // the first section stands for all
        int32_t stepCounter = 0;
        double timeStep = 7e-7, timeStepMultiplier = 1;  // s
        bool adaptiveDamping = true;
        double damping = 0.99;         // what a step leaves of a velocity
        double overRelaxation = 1.75;  // of a Newton sweep
    } solver;

    bool analyse;  // without it Setup makes no mesh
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
        double incoming, outgoing, half;  // rad: from the previous node, from the next, half of their gap
    };
    Angles NodeAngles(size_t node) const;
    struct Bisector {
        double cosine, sine, half;  // it points out of the tyre
    };
    Bisector NodeBisector(size_t node) const;

    // --- tyre files (.tgm) ------------------------------------------------------------------------
    // False when there is no such file. Damaged lookup data is reported and dropped, and the analysis is
    // switched on to make it anew.
    [[nodiscard]] bool ReadFile(std::string_view path, RigidRingRealtimeParameters* realtime = nullptr);
    // The same without the Setup, for who only wants what the file holds.
    [[nodiscard]] bool ReadContents(std::string_view path, RigidRingRealtimeParameters* realtime);
    // `lookupOnly` keeps all else of an existing file, and a backup of it. A failure leaves the old file.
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
        std::optional<uint32_t> job;  // the one that is set up
        // [i][j]: the ring's response j (shifts, turns) to a unit of load i (forces, torques).
        double ringMatrix[6][6] = {{1}, {0, 1}, {0, 0, 1}, {0, 0, 0, 1}, {0, 0, 0, 0, 1}, {0, 0, 0, 0, 0, 1}};
        double groundForce = 0, cavityVolume = 0;  // of the last job on the ground
    } generation;

    uint32_t LookupJobCount() const;
    // A little of the job's work; true once it is done. Jobs go in rising order. One that finds no rest is
    // never done. Each grid point leaves a tyre file and a report in the working folder.
    bool GenerateLookupJob(uint32_t job);
    double ConvergencePercent();  // NaN when the mesh has blown up

  private:
    enum Share { whole, ring };
    struct TreadLoad;

    std::vector<TireMeshCell> cells;
    // By the parities of section, layer and node: the cells of a group have no point in common.
    std::array<std::vector<TireMeshCell*>, 8> cellGroups;
    struct Turn {
        double cosine, sine;
        Vec3d operator*(const Vec3d& v) const {
            return {v.x, v.y * cosine - v.z * sine, v.z * cosine + v.y * sine};
        }
    };
    std::vector<Turn> sectionTurns;

    // mesh.cpp, cords.cpp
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

    // measurements.cpp
    static double Weight(const TireMeshPoint& point, Share share) {
        return share == ring ? point.mass * point.node->ringShare : point.mass;
    }
    double SumMass(Share share) const;
    Vec3d FindCentre(Share share) const;
    Vec3d SumInertia(Share share) const;
    Vec3d FindRotation(Share share) const;
    void FillCavity(double pressure, bool oneSection);

    // meshforces.cpp
    void ComputeForces(double cavityPressure);
    void ComputeForcesOneSection(double cavityPressure);
    void SetOwnForces(bool oneSection);
    void AddPressure(size_t section, double cavityPressure);
    TreadLoad ShareTreadLoad(bool oneSection) const;
    Vec3d LeverArm(size_t section, const TireMeshPoint& point) const;
    Vec3d OwnForce(size_t section, size_t layer, TireMeshPoint& point, const TreadLoad& load) const;
    Vec3d PointForce(size_t section, size_t layer, TireMeshPoint& point, double cavityPressure,
                     const TreadLoad& load) const;

    // relaxation.cpp
    void StepExplicitly(bool oneSection, double cavityPressure);
    void NewtonSweep(bool oneSection, double cavityPressure);
    void SolvePoint(size_t index, bool oneSection, double cavityPressure, const TreadLoad& load);
    void CopyFirstSection(size_t to);
    void CopyToNeighbourSections();
    void CopyToAllSections();
    void SearchTimeStep();

    // lookupgeneration.cpp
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
