// Gearbox and drivetrain of the full model, as they are between two steps. Speeds in rad/s, torques in N m.
#pragma once

#include <array>

class CarEngine;
class GarageSetup;
class VehicleDefinition;

// Why a gear is asked for, and how the last change of gear is remembered.
struct GearReason {
    enum : int { sequential = 0, direct = 1, automatic = 4 };
};
struct ShiftCode {
    enum : int { manualDown = 2, manualUp = 3, automaticDown = 5, automaticUp = 6 };
};

struct CarGearbox {
    static constexpr int reverse = -1, neutral = 0;

    int gear = neutral, target = neutral;
    int forwardGears = 0;
    std::array<double, 10> ratios{};  // with the final drive: reverse, which is negative, then the others
    double finalDrive = 0, inverseFinalDrive = 0;
    bool reverseAllowed = false, neutralAllowed = false;

    // --- a change of gear -------------------------------------------------------------------------
    int shiftDirection = 0;  // 1 up, -1 down, 0 none
    double shiftTimer = 0;   // s until the new gear is in; below 0 the clutch closes
    double upshiftDelay = 0, downshiftDelay = 0;
    double upshiftClutchTime = 0, downshiftClutchTime = 0;  // the `shiftTimer` at which the clutch is closed
    double liftThrottle = 0, blipThrottle = 0;
    bool semiAutomatic = false, manualOverride = false;
    struct Request {
        int gear = 0, code = 0;  // `ShiftCode`
        double time = 0;
    } lastRequest;
    // Engine speeds at which the automatic shifting changes up, and down from each gear.
    double upshiftSpeed = 0;
    std::array<double, 10> downshiftSpeeds{};

    void Setup(const VehicleDefinition& definition, const GarageSetup& setup, const CarEngine& engine);
    double GetRatio(int ofGear) const { return ratios[size_t(std::max(ofGear, 0))]; }
    // The gear that the box selects when another is wanted. In a box without neutral the driver's lever goes
    // from first straight into reverse. Whatever else asks for neutral wants the car to stand ready, and gets
    // first.
    int FindAllowed(int wanted, int reason) const;

  private:
    void SetDownshiftSpeeds(const std::array<double, 3>& algorithm, double idle);
};

struct CarDrivetrain {
    int layout = 0;  // VehicleDefinition::Drive
    double speed = 0, inverseInertia = 0;
    double clutchTorque = 0, clutchFriction = 0, clutchEngageRate = 0;  // the rate is for one step
    std::array<double, 2> clutchEngineSpeeds{};                         // between which the clutch closes
    double baulkTorque = 0;  // torque between gears that do not turn alike yet
    double wheelTorque = 0, meshTorque = 0;
    struct Differential {
        double pump = 0, power = 0, coast = 0, preload = 0, rearSplit = 0;
        // With four-wheel drive: factors for the centre, the front and the rear differential.
        std::array<double, 3> pumpEffect{}, powerEffect{}, coastEffect{}, preloadEffect{};
    } differential;

    void Setup(const VehicleDefinition& definition, const GarageSetup& setup, double step);
    bool IsDriven(size_t wheel) const;
};
