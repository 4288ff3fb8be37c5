// A car as its vehicle file (.hdv) and the files named there describe it. Names are the keys of the file;
// angles in radians, speeds of shafts in rad/s, everything else in SI units. What the driver may adjust is
// not here but in the GarageSetup that is read together with it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "vehicledata/definition/aerodefinition.h"
#include "vehicledata/definition/damagedefinition.h"
#include "vehicledata/definition/enginedefinition.h"
#include "vehicledata/setup/garagesetup.h"

// A suspension spring's stops and its stiffness table; also the third springs between two wheels.
struct SpringDefinition {
    double BumpTravel = 0, ReboundTravel = 0;             // m
    double BumpStopSpring = 0, BumpStopRisingSpring = 0;  // N/m, N/m^2
    double BumpStopDamper = 0, BumpStopRisingDamper = 0;  // N s/m, N s/m^2
    double BumpStage2 = 0, ReboundStage2 = 0;             // m/s where the fast damping begins
    std::array<double, 2> StiffnessTableParams{};         // m: travel at the first entry, step to the next
    std::vector<double> stiffnessTable;                   // forces in N, one for each step of travel

    // The keys of a third spring begin with its prefix.
    void Read(KeywordFile& file, const std::string& prefix, std::vector<double>& tableEntries);
};

struct WheelDefinition : SpringDefinition {
    double SpringMult = 1, DamperMult = 1, CGOffsetX = 0;
    Vec3d PushrodSpindle{0, -0.1, 0}, PushrodBody{0, 0.2, 0};          // from the wheel's centre
    double SpinInertia = 1, SpinInertiaAI = 0;                         // kg m^2
    double FrictionTorque = 1, BrakeTorque = 1000, BrakeTorqueAI = 0;  // N m
    // Brake temperatures in degrees Celsius. Brakes work best from `brakeOptimumLow` to `brakeOptimumHigh`,
    // and have half their torque at `brakeCold` and `brakeHot`. Where those are not given, they lie
    // `BrakeFadeRange` further out.
    static constexpr double notGiven = -1.999999968613499e18;
    double brakeOptimumLow = 500, brakeOptimumHigh = 500, BrakeFadeRange = 1250;
    double brakeCold = notGiven, brakeHot = notGiven;
    std::array<double, 2> BrakeGlow{750, 1000};
    double BrakeHeating = 0.00122;
    std::array<double, 2> BrakeCooling{0.011, 0.00016};
    // `BrakeWearRate` is in m of disc for each J.
    double BrakeDuctCooling = 0.00015, BrakeDiscInertia = 0.7, BrakeWearRate = 2.6e-11;
    std::array<double, 2> BrakeFailure{0.0065, 0.0005};
    // `motionRatio` and `staticDeflection` are worked out when the chassis is laid out.
    double motionRatio = 1, staticDeflection = 0.1;
};

struct AntiSwayDefinition {
    bool springBased = false, allowNone = true, onboard = false;
    double base = 0;
    std::array<double, 2> rate{};  // the rate is the first times the setting to the power of the second
};

// The mass that each level of a driving aid adds to the car, as a share of the car's own. The aids are in the
// order of their settings.
struct AidPenalties {
    enum Aid {
        TC,
        ABS,
        Stability,
        Autoshift,
        Clutch,
        Invulnerable,
        Opposite,
        Steering,
        Braking,
        SpinRecovery,
        AutoPit,
        AutoLift,
        AutoBlip,
        aidCount
    };
    std::array<std::array<double, 4>, aidCount> levels{};

    AidPenalties() { levels[Steering][3] = 0.02; }
};

class VehicleDefinition {
  public:
    enum Mode {
        vehicleFile = 0,  // resets the setup first and reads every file that is named
        setupFile = 1,    // only choices; refused as a whole when a line is anything else
        references = 2,   // the names of the engine, gear and damage files, but not what they hold
    };
    VehicleDefinition();
    // False when the file cannot be opened or is refused, or a number in it or its engine's file is not
    // finite. Files that it names are looked for from the folder of the search base (the file itself by
    // default) upwards; the qualifier selects among tyre brands of one name.
    [[nodiscard]] bool Read(std::string_view fileName, GarageSetup& setup, Mode mode = vehicleFile,
                            std::string_view searchBase = {}, std::string_view qualifier = {});

    std::string fileName;  // the vehicle file's, for messages

    // --- files: "" when not named or not found ----------------------------------------------------
    std::string tireFile;
    int32_t tireFileIdentity = -1;
    std::string qualifier;
    std::string engineFile, restrictorEngineFile, gearFile, damageFile, physicsModelFile;
    std::array<std::string, 10> plugins;

    // --- general ----------------------------------------------------------------------------------
    bool TyreThermalMode = false;
    double DifferentialInitialTorque = 0;
    int Rules = 0;
    uint32_t GarageDisplayFlags = 0;
    double Mass = 0;  // kg
    Vec3d Inertia;    // kg m^2
    double CGHeight = 0.2, WedgePushrod = 0;
    Vec3d GraphicalOffset;
    std::string TireBrand;
    Vec3d FuelTankPos;
    std::array<double, 2> FuelTankMotion{560, 0.7};
    std::array<Vec3d, 12> undertray;
    std::array<double, 3> UndertrayParams{385000, 17500, 2};  // spring, damper, friction
    bool cornerUndertray = true;                              // points 0 to 3 are measured from the axles
    int32_t CollisionBodyChecksum = 0;
    struct AITuning {
        std::array<float, 2> AISlipReaction{500, 60};
        int AIMinPassesPerTick = 2;
        double AIRotationThreshold = 0.03, AINegSuspForceMult = 0.01, AIEvenSuspension = 0.5;
        double AISpringRate = 0.4, AIDamperSlow = 1.2, AIDamperFast = 0.5;
        double AIDownforceZArm = 0.225, AIDownforceBias = 1;
        std::array<double, 3> AITorqueStab{1, 1, 1};
        double AIFuelMult = -1;
        std::array<double, 3> AIPerfUsage{-1, -1, -1};
        std::array<double, 2> AITableParams{-1, -1};
    } ai;

    // --- aerodynamics, engine, damage -------------------------------------------------------------
    WingDefinition frontWing, rearWing;
    FenderDefinition leftFender, rightFender;
    BodyAeroDefinition body;
    DraftingDefinition drafting;
    DiffuserDefinition diffuser;
    EngineDefinition engine;
    DamageDefinition damage;

    // --- suspension -------------------------------------------------------------------------------
    double FixInnerSuspHeight = -1, CorrectedInnerSuspHeight = -1;
    bool OldMotionRatio = false, AdjustSuspRates = true, AlignWheels = true, CenterWheelsOnBodyX = false;
    double FrontWheelTrack = 0, RearWheelTrack = 0, LeftWheelBase = 0,
           RightWheelBase = 0;  // m; 0: as in the car's model
    AntiSwayDefinition frontAntiSway, rearAntiSway;
    SpringDefinition front3rd, rear3rd;
    std::array<WheelDefinition, 4> wheels;  // front left, front right, rear left, rear right

    // --- controls ---------------------------------------------------------------------------------
    AidPenalties aidPenalties;
    double NominalMaxSteeringTorque = 24, TurnsLockToLock = 2;
    // The engine speed for automatic upshifts, as a share of the rev limit. A second value above 0 is used
    // instead: the speed itself in rad/s, for the lowest rev limit that can be chosen.
    std::array<double, 2> UpshiftAlgorithm{0.975, 0};
    std::array<double, 3> DownshiftAlgorithm{0.91, 0.8, 0.6};
    double AutoUpshiftGripThresh = 0.63, AutoDownshiftGripThresh = 0.63;
    std::array<double, 2> TractionControlGrip{1, 0.2}, TractionControlLevel{0.3, 0.9};
    bool ABS4Wheel = true;
    std::array<double, 2> ABSGrip{1, 0.2}, ABSLevel{0.3, 0.9};
    bool OnboardBrakeBias = true;
    double Handfrontbrake4WDRelease = 2, Handbrake4WDRelease = 2;
    double PitcrewPushForce = 750, MarshalPushForce = 0;  // N
    std::array<double, 2> SeatRangeLongitudinal{-0.1, 0.1}, SeatRangeVertical{-0.1, 0.1};

    // --- driveline --------------------------------------------------------------------------------
    enum Drive { rearDrive = 0, fourWheelDrive = 1, frontDrive = 2 };
    std::array<bool, 2> AllowReverseAndNeutral{true, true};
    std::array<double, 2> ClutchEngineRPM{-1, -1};
    double ClutchEngageRate = 0.5, AIClutchEngageRate = -1;
    double ClutchInertia = 0, ClutchTorque = 0, ClutchWear = 0, ClutchFriction = 0, BaulkTorque = 0;
    bool AllowManualOverride = true, SemiAutomatic = true;
    double UpshiftDelay = 0.1, UpshiftClutchTime = 0.2, UpshiftLiftThrottle = 0;
    double DownshiftDelay = 0.1, DownshiftClutchTime = 0.2, DownshiftBlipThrottle = 1;
    int WheelDrive = rearDrive;
    int ForwardGears = 0;
    double DiffPumpTorque = 200;
    std::array<double, 3> Pump4WDEffect{1, 1, 1}, Power4WDEffect{}, Coast4WDEffect{}, Preload4WDEffect{};

  private:
    class Reader;
};
