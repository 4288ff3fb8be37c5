// The realtime tyre of one wheel, from a tyre file (.tgm): a rigid ring that the sidewalls hold on the rim,
// with a tread of elements that touch the ground.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "collision/mesh/segmenttree.h"
#include "physics/rigidbody.h"
#include "tyre/rigidring/pressuresensitivity.h"
#include "tyre/rigidring/tireheat.h"
#include "tyre/rigidring/tread.h"

class RigidRingTire {
  public:
    static constexpr int nodeCount = ringAngles * treadStrips;  // node 7 a + k: angle a, strip k

    pTavik::pmRigidBody ring;
    bool thermodynamics = true;  // when off, temperatures and pressure stay as they are
    bool ringDynamics = true;    // when off, the ring only sums up its forces, and the caller moves it
    double wearFactor = 1;       // factor on the abrasion that the tyre's file gives
    struct Powers {              // W in the last step
        double normalDamping = 0, tangentialDamping = 0, sliding = 0, ringDamping = 0;
    } powers;

    // The ring takes the rim's place and motion when there is one. Friction coefficients serve when the file
    // has none; gauge pressure in Pa, temperature in K. The tyre stays unloaded, with a trace line, when the
    // file can't be read or lacks what the analysis finds.
    void LoadFromFile(const pTavik::pmRigidBody* rim, std::string_view path, double radius,
                      double defaultStatic, double defaultSliding, double gaugePressure, double temperature);
    void Clear() { *this = RigidRingTire(); }
    bool IsLoaded() const { return !elements.empty(); }
    double GetRadius() const { return unloadedRadius; }  // m

    struct ProfilePoint {
        double lateral = 0, radial = 0;  // m; the radius counts negative
    };
    // The outer surface of the tread, from one shoulder (0) to the other (6).
    ProfilePoint GetProfilePoint(int strip) const;

    void ResetState(const Vec3d& position, const Vec3d& angles, const Vec3d& velocity,
                    const Vec3d& angularVelocity);
    // Changes the amount of gas, to that which has this gauge pressure (Pa) at this temperature (K).
    void Inflate(double gaugePressure, double temperature);
    void SetWear(double left);  // 1 new, 0 worn through; uneven wear stays uneven
    // Puts the tyre right after its numbers have run away: it is then evenly warm and worn, and filled as by
    // `Inflate`.
    void Restore(double gaugePressure, double temperature, double wearLeft);
    // The temperatures of the tread, from the left, and `inside` that of the carcass and the gas, in K.
    void SetTemperatures(const std::array<double, 3>& tread, double inside);
    // Makes the tyre behave like a flat one. Each value is a factor. Only loading the tyre anew undoes this.
    void Weaken(double stiffness, double damping, double grip);
    // One step against the ground; without a mesh the ground is level at height 0. The rim's accumulators get
    // the tyre's force and torque. With `report` the readings are brought up to date. Contacts are searched
    // for the coming `contactInterval`; with 0 those of the last search serve.
    void Step(pTavik::pmRigidBody* rim, const CollisionMesh* ground, bool report, double step,
              double contactInterval);

    struct Readings {
        const TerrainMaterial* surface = nullptr;
        Vec3d normal;                                        // of the ground
        double gripLimit = 0, slideSpeed = 0, gripUsed = 0;  // N, m/s, share of the load that sticks
        double lateralSlide = 0, longitudinalSlide = 0;      // m/s, the tread's mean, to the left and back
        std::array<double, 3> treadTemperatures{};           // K, from the left
        double wear = 1;                                     // 1 new, 0 worn through
        double carcassTemperature = 0, gasTemperature = 0;   // K
        double gasPressure = 0;                              // Pa, absolute
        double smoke = 0;                                    // of the burning tread, 1 much
        double load = 0;                                     // N on the tread
    };
    Readings GetReadings() const;

    struct Pose {
        Vec3d position;  // world
        Matrix33d orientation;
        double radius = 0;                        // m, as pressure and speed make it
        double sideLoad = 0, axleTorqueLoad = 0;  // on the tread, scaled for display
    };
    Pose GetPose() const;

    struct NodeSample {
        double temperature = 0;          // K
        double wornDepth = 0, worn = 0;  // m, and its share of the tread
    };
    NodeSample GetNodeSample(int index) const;
    struct ContactNode {
        Vec3d position;  // world
        double temperature = 0;
        int16_t row = 0;  // the angle
        uint16_t element = 0;
    };
    bool GetContactNode(int index, ContactNode& node) const;  // false for one in the air

  private:
    struct Strip {
        double x, y, normalX, normalY;
    };
    struct Report {
        const TerrainMaterial* surface = nullptr;
        double load = 0, heaviest = 0;  // N
        Vec3d normal{0, 1, 0};          // of the ground
        double grip = 0, slideSpeed = 0, sticking = 0;
        double lateralSlide = 0, longitudinalSlide = 0;
        double burning = 0;  // m2 K: burning area times its temperature above that of ignition
        double radius = 0, sideLoad = 0, axleTorqueLoad = 0;
    };
    struct Touch;
    class ContactSearch;

    RigidRingRealtimeParameters parameters;
    PressureSensitivityCurve pressureSensitivity;
    RigidRingLookup lookup;
    RigidRingLookup::RealtimeBlock block{};  // the lookup's for the present state
    Vec3d shiftDamping, turnDamping;         // N s/m, N m s between ring and rim
    double unloadedRadius = 0;
    std::array<ProfilePoint, treadStrips> profile;

    std::vector<TreadElement> elements;
    std::vector<uint16_t> contacts;  // the elements that touch the ground, or soon will
    SegmentTree probes;              // a line through each element, for walls to cut
    std::vector<const CollisionTriangle*> walls;
    std::vector<SegmentHit> hits;
    TireHeat heat;
    Report lastReport;
    double totalLoad = 0;  // N

    Strip GetStrip(size_t strip) const {
        const float* const values = &block[RigidRingLookup::NodeStart(strip)];
        return {values[0], values[1], values[2], values[3]};
    }
    double FindRadius() const;
    ThermalColumn& ColumnOf(const TreadElement& e) { return heat.columns[e.angle][e.strip + 1u]; }
    const ThermalColumn& ColumnOf(const TreadElement& e) const { return heat.columns[e.angle][e.strip + 1u]; }

    // Functions of rigidringtire_load.cpp.
    const char* TakeConstruction(const QuasiStaticTireModel& construction);
    void MakeTread();
    void MakeRing(const pTavik::pmRigidBody* rim, double radius);

    // A function of sidewalls.cpp.
    void ApplyRimCoupling(pTavik::pmRigidBody& rim, double step);

    // A function of contactsearch.cpp.
    void FindContacts(const CollisionMesh* ground, double lookAhead, double spin);

    // Functions of treadforces.cpp, treadfriction.cpp and treadwear.cpp.
    void ComputeTreadForces(bool report, double step);
    void PressOnGround(TreadElement& element, Touch& touch, double step);
    void FindFriction(const TreadElement& element, Touch& touch) const;
    double SlidingFriction(const TreadElement& element, const Touch& touch) const;
    void BendBristle(TreadElement& element, Touch& touch, double step) const;
    void HeatByDamping(const TreadElement& element, double energy);
    void Wear(const TreadElement& element, double energy);
    void AddToReport(const TreadElement& element, const Touch& touch);

    // Functions of tireheat.cpp.
    void StartHeat(double gaugePressure, double temperature);
    double GetGasSpecificHeat() const;
    void StepHeat(double step, double spin);
    void StepSectionThermal(size_t section, double step, double gasTemperature, double gasWarming,
                            double spin);
    void SumSection(size_t section);
    void UpdateGas(double spinSquared);
};
