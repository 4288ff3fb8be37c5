// The lines of a controller file, in their order: general settings, axis zones, the assignment of each
// control, and force feedback.
#pragma once

#include <array>
#include <cfloat>

#include "game/settings/settings.h"
#include "input/assignment.h"
#include "input/controls.h"

class PFController : public BasePF {
  public:
    ControlAssignment current, saved;

    void Write(SmartFile& file) const override;
    bool Parse(std::string_view valueText) override;
    void Revert() override { current = saved; }
    void Commit() override { saved = current; }
    bool IsUnchanged() const override { return current == saved; }
    void TakeCurrent(const BasePF& other) override;
};

class PFAxisZone : public BasePF {
  public:
    AxisZone current, saved;

    void Write(SmartFile& file) const override;
    bool Parse(std::string_view valueText) override;
    void Revert() override { current = saved; }
    void Commit() override { saved = current; }
    bool IsUnchanged() const override;
    void TakeCurrent(const BasePF& other) override;
};

// The name of the device for which a game controller's assignments were made. An empty name writes no line.
class PFDevice : public PFString {
  public:
    bool isWritten = true;

    void Write(SmartFile& file) const override;
};

// Indexed by game controller, from 0.
struct DeviceEntries : std::array<PFDevice, joystickCount> {
    DeviceEntries();
};

// Indexed by game controller, from 0, and by axis.
struct AxisZoneEntries : std::array<std::array<PFAxisZone, axisCount>, joystickCount> {
    AxisZoneEntries();
};

// Indexed by control.
struct AssignmentEntries : std::array<PFController, controlCount> {
    AssignmentEntries();
};

enum FFBDeviceType : int32_t { ffbOff, ffbWheel, ffbJoystick, ffbGamepad, ffbCustom };
enum FFBWaveType : int32_t { ffbSine, ffbSquare, ffbTriangle, ffbSawtoothUp, ffbSawtoothDown };

struct ControllerSettings {
    SettingsList settings{SettingsList::openStart};

    PFDataSeparator basicHeading{"Basic Controls"};
    PFLong basicControls{"Basic Controls", 0, 0, 3};  // the default set that was last chosen

    PFDataSeparator generalHeading{"General Controls"};
    PFLong analogControlFilter{
        "Analog Control Filter", 0, 0, 127,
        "0 = off, 127 = on, or add which inputs you want filtered 1=throttle, 2=brake, 4=front "
        "handbrake 8=rear handbrake, 16=steering, 32=clutch, 64=power demand"};
    PFLong filterSamples{"Filter Samples", 3, 3, 10,
                         "how many samples to use (3-10, lowest and highest are thrown out)"};
    PFFloat resetFFBTime{"Reset FFB Time", 0, 0, 100, "reset force feedback every X seconds (0 to disable)"};
    PFBool realtimeControllerDetection{
        "Realtime Controller Detection", true,
        "whether to check for new controllers while in realtime (0 to disable if it causes any "
        "problems)"};
    PFLong autoReverse{
        "Auto Reverse", 0, 0, 1,
        "If auto-shifting and holding brakes, will shift into reverse and reverse throttle/brake "
        "temporarily"};
    PFFloat steerRatioSpeed{
        "Steer Ratio Speed", 20, 0, 9999,
        "Speed at which low speed steering lock override ends (for pit navigation, units are "
        "meters/sec, 0.0 to disable)"};
    PFFloat speedSensitiveSteering{"Speed Sensitive Steering", 0, 0, 1};
    PFData<uint16_t> keyboardLayoutOverride{
        "Keyboard Layout Override", 1, 0, 65535,
        "0 = default, 1 = try Windows conversion, 2+ = attempt to use one of the existing supported "
        "keyboard layouts"};
    PFFloat keyboardReleaseFunc{
        "Keyboard Release Func", 1, 0, 1,
        "How digital inputs are pulled towards zero: 0.0=classic linear method 1.0=non-linear method"};
    PFFloat keyboardReleaseRate{
        "Keyboard Release Rate", 1, 0.1f, 10,
        "Multiplier for how fast digital inputs are pulled towards zero: 0.1=slow 10.0=fast"};
    PFLong keyboardFlags{"Keyboard Flags", 5, 0, 7,
                         "Try 1 if multimedia keys like the Windows key cause problems. Add to include flag: "
                         "1=foreground, 2=exclusive, 4=allow windows key"};
    PFFloat keyboardSteering{"Keyboard Steering", 0.2f, 0.01f, 5, "rate for keyboard/digital steering input"};
    PFFloat keyboardThrottle{"Keyboard Throttle", 0.5f, 0.01f, 5, "rate for keyboard/digital throttle input"};
    PFFloat keyboardBrake{"Keyboard Brake", 0.5f, 0.01f, 5,
                          "rate for keyboard/digital brake (including front and rear handbrake) input"};
    PFFloat keyboardClutch{"Keyboard Clutch", 0.2f, 0.01f, 5, "rate for keyboard/digital clutch input"};
    PFFloat keyboardPowerDemand{"Keyboard Power Demand", 2, 0.01f, 5,
                                "rate for keyboard/digital power demand input"};
    PFBool useKeyboardRatesForAnalog{
        "Use Keyboard Rates For Analog", false,
        "use keyboard/digital driving input rates to intentionally delay analog inputs (may be useful "
        "for gamepads)"};
    PFFloat steeringSensitivity{
        "Steering Sensitivity", 1, 0, 2,
        "0.0=low 1.0=linear 2.0=high.  These are applied after other controller effects like "
        "deadzones, digital"};
    PFFloat throttleSensitivity{
        "Throttle Sensitivity", 1, 0, 2,
        "ramping, etc.  In other words, the sensitivity is applied just before the input is applied "
        "to the"};
    PFFloat brakeSensitivity{
        "Brake Sensitivity", 1, 0, 2,
        "vehicle.  The vehicle itself may have non-linear effects (examples include Ackerman "
        "steering, variable"};
    PFFloat clutchSensitivity{
        "Clutch Sensitivity", 1, 0, 2,
        "ratio rack and pinion, engine throttle maps, not to mention hysterisis), which are, of "
        "course, applied"};
    PFFloat powerDemandSensitivity{"Power Demand Sensitivity", 1, 0, 2,
                                   "*after* all the controller effects including these sensitivities."};
    PFBool gearSelectButtonHold{
        "Gear Select Button Hold", true,
        "Enable this option if using a gear select device that holds down a joystick button while in "
        "a gear and releases all buttons in neutral (such as the Act-Labs USB Shifter)"};
    PFBool alternateNeutralActivation{
        "Alternate Neutral Activation", false,
        "whether to select neutral if shift up & shift down are pressed simultaneously"};
    PFLong stopSequentialIfNeutral{
        "Stop Sequential if Neutral Configured", 1, 0, 3,
        "whether configuring neutral prevents sequential shifts into neutral from 1=1st, 2=reverse, "
        "3=both, or 0=neither"};
    PFBool holdFlapButton{"Hold Flap Button", false,
                          "whether you need to hold the flap button (as opposed to it acting as a toggle)"};
    PFBool alternateRearlookActivation{
        "Alternate Rearlook Activation", true,
        "if left look and right look are both pressed, rearlook becomes activated"};
    PFBool startHardwareEventMonitor{
        "Start Hardware Event Monitor", true,
        "Whether to try starting up and using 3rd-party hardware API(s) for the ability to set/get "
        "properties like steering wheel range that aren't part of the standard DirectInput interface"};
    PFBool useAdditionalHardwareFeatures{
        "Use Additional Hardware Features", true,
        "Whether to use additional hardware features like steering wheel LEDs"};
    PFBool rangeFromVehicle{
        "Range From Vehicle", true,
        "Whether the Steering Wheel Range is automatically set based on the vehicle's TurnsLockToLock "
        "parameter"};
    PFLong steeringWheelRange{"Steering Wheel Range", 270, 40, 1440,
                              "Degrees of steering wheel rotation, both visual and physical (if available)"};
    PFFloat hmdLeftRightRange{
        "HMD Left/Right Range", 0.15f, -0.35f, 0.35f,
        "Range to apply to left/right tracking or camera controls (0.35 = max, -0.35 = reversed max)"};
    PFFloat hmdUpDownRange{
        "HMD Up/Down Range", 0.15f, -0.35f, 0.35f,
        "Range to apply to up/down tracking or camera controls (0.35 = max, -0.35 = reversed max)"};
    PFFloat hmdForeAftRange{
        "HMD Fore/Aft Range", 0.15f, -0.35f, 0.35f,
        "Range to apply to fore/aft tracking or camera controls (0.35 = max, -0.35 = reversed max)"};
    PFFloat freelookMousePitchSpeed{"Freelook Mouse Pitch Speed", 0.004f, -FLT_MAX, FLT_MAX,
                                    "Freelook pitch speed when using mouse."};
    PFFloat freelookMouseYawSpeed{"Freelook Mouse Yaw Speed", 0.004f, -FLT_MAX, FLT_MAX,
                                  "Freelook yaw speed when using mouse."};
    PFFloat freelookKeyboardPitchSpeed{"Freelook Keyboard Pitch Speed", 1.5f, -FLT_MAX, FLT_MAX,
                                       "Freelook pitch speed when using keyboard."};
    PFFloat freelookKeyboardPitchAccel{"Freelook Keyboard Pitch Accel", 4, -FLT_MAX, FLT_MAX,
                                       "Freelook pitch acceleration when using keyboard."};
    PFFloat freelookKeyboardPitchDecel{"Freelook Keyboard Pitch Decel", 4, -FLT_MAX, FLT_MAX,
                                       "Freelook pitch deceleration when using keyboard."};
    PFFloat freelookKeyboardYawSpeed{"Freelook Keyboard Yaw Speed", 1.5f, -FLT_MAX, FLT_MAX,
                                     "Freelook yaw speed when using keyboard."};
    PFFloat freelookKeyboardYawAccel{"Freelook Keyboard Yaw Accel", 4, -FLT_MAX, FLT_MAX,
                                     "Freelook Yaw acceleration when using keyboard."};
    PFFloat freelookKeyboardYawDecel{"Freelook Keyboard Yaw Decel", 4, -FLT_MAX, FLT_MAX,
                                     "Freelook Yaw deceleration when using keyboard."};
    PFFloat freemoveForwardSpeed{"Freemove Forward Speed", 2, 0, FLT_MAX, "Freemove Forward speed."};
    PFFloat freemoveDownSpeed{"Freemove Down Speed", 2, 0, FLT_MAX, "Freemove Down speed."};
    PFFloat freemoveRightSpeed{"Freemove Right Speed", 2, 0, FLT_MAX, "Freemove Right speed."};

    PFDataSeparator controllersHeading{"Controllers"};
    AxisZoneEntries axisZones;
    DeviceEntries devices;

    PFDataSeparator inputHeading{"Input"};
    AssignmentEntries assignments;

    PFDataSeparator forceFeedbackHeading{"Force Feedback"};
    PFLong ffbType{"Type", ffbWheel, ffbOff, ffbCustom,
                   "Type of force feedback: 0=off 1=wheel 2=joystick 3=rumble/gamepad 4=custom"};
    PFLong ignoreControllers{
        "Ignore controllers", 0, 0, 15,
        "Do not use FFB on: 1=controller1, 2=controller2, 4=controller3, 8=controller4 (or add values "
        "to ignore multiple controllers, for example 15 ignores all)"};
    PFLong skipUpdates{
        "Skip updates", 0, 0, 9,
        "Apparently some drivers can't handle a quick FFB update rate, so use this hack to skip the "
        "given number of updates (0=full update rate, 1=half, 2=one-third, 3=one-quarter, etc.)"};
    PFFloat steeringEffectsStrength{
        "Steering effects strength", 10000, -10000, 10000,
        "-10000 to +10000, applies to all steering effects (torque, resistance, static spring, jolt, "
        "etc.)"};
    PFFloat offRoadMultiplier{
        "Off-road multiplier", 0.15f, 0, 2,
        "Temporary test variable to reduce force feedback strength off-road (0.0 = zero FFB, 1.0 = "
        "full FFB)"};
    PFLong steeringTorqueFilter{
        "Steering torque filter", 0, 0, 32,
        "Number of old samples to use to filter torque from vehicle's steering column (0-32, note "
        "that higher values increase effective latency)"};
    PFFloat steeringTorquePerVehicleMult{
        "Steering torque per-vehicle mult", 1, 0, 10000,
        "Per-vehicle steering column torque multiplier (this is a copy of the .CCH value)"};
    PFFloat steeringTorqueZeroSpeedMult{
        "Steering torque zero-speed mult", 0.3f, -FLT_MAX, FLT_MAX,
        "Multiplier at zero speed to reduce unwanted oscillation from strong static aligning torque"};
    PFFloat steeringTorqueSensitivity{
        "Steering torque sensitivity", 1, 0, 2,
        "Sensitivity curve applied to representable torques: 0.0=low 1.0=linear 2.0=high"};
    PFFloat steeringTorqueExtrapTime{
        "Steering torque extrap time", 0.015f, 0.001f, 0.05f,
        "Time in seconds to extrapolate steering torque based on current change (Range: 0.001 to "
        "0.050.  To disable, set 'blend' to 0.0)"};
    PFFloat steeringTorqueExtrapBlend{
        "Steering torque extrap blend", 0, 0, 1,
        "Higher blends of extrapolated value allows driver to feel torque changes even when actual "
        "torque exceeds 'input max' (0.0=disables, 1.0=max)"};
    PFLong steeringResistanceType{"Steering resistance type", 0, 0, 1, "0=use damping, 1=use friction"};
    PFFloat steeringResistanceCoefficient{"Steering resistance coefficient", 0.1f, -1, 1,
                                          "Coefficient to use for steering resistance.  Range: -1.0 to 1.0"};
    PFFloat steeringResistanceSaturation{"Steering resistance saturation", 0.1f, 0, 1,
                                         "Saturation value to use for steering resistance.  Range: 0 - 1.0"};
    PFFloat steeringSpringCoefficient{"Steering spring coefficient", 0, -1, 1,
                                      "Static spring effect rate (-1.0 to 1.0)"};
    PFFloat steeringSpringSaturation{"Steering spring saturation", 0.1f, 0, 1,
                                     "Static spring effect peak force (0.0 to 1.0)"};
    PFFloat rumbleStripMagnitude{
        "Rumble strip magnitude", 0, 0, 1,
        "How strong the canned rumble strip rumble is.  Range 0.0 to 1.0, 0.0 disables effect."};
    PFLong rumbleStripWaveType{
        "Rumble strip wave type", ffbSine, ffbSine, ffbSawtoothDown,
        "Type of wave to use for vibe: 0=Sine, 1=Square, 2=Triangle, 3=Sawtooth up, 4=Sawtooth down."};
    PFFloat rumbleStripPullFactor{
        "Rumble strip pull factor", 1.5f, -999999, 999999,
        "How strongly wheel pulls right/left when running over a rumble strip. Suggested range: -1.5 "
        "to 1.5."};
    PFFloat rumbleStripUpdateThresh{"Rumble strip update thresh", 0.05f, 0, 1,
                                    "Amount of change required to update rumble strip effect (0.0 - 1.0)"};
    PFFloat joltMagnitude{"Jolt magnitude", 1.5f, -999999, 999999,
                          "How strong jolts from other cars (or walls) are.  Suggested Range: -2.0 to 2.0."};
    PFFloat throttleEffectsStrength{
        "Throttle effects strength", 10000, -10000, 10000,
        "-10000 to +10000, applies to all throttle effects (force, vibration, static spring, etc?)"};
    PFLong throttleEffectsOnSteerAxis{
        "Throttle effects on steer axis", 0, 0, 1,
        "0 = Throttle effects on throttle axis, 1 = throttle effects on steering axis."};
    PFFloat throttleSpringCoefficient{"Throttle spring coefficient", 0.1f, -1, 1,
                                      "Static spring effect rate (-1.0 to 1.0)"};
    PFFloat throttleSpringSaturation{"Throttle spring saturation", 1, 0, 1,
                                     "Static spring effect peak force (0.0 to 1.0)"};
    PFFloat brakeEffectsStrength{
        "Brake effects strength", 10000, -10000, 10000,
        "-10000 to +10000, applies to all brake effects (force, vibration, static spring, etc?)"};
    PFLong brakeEffectsOnSteerAxis{"Brake effects on steer axis", 0, 0, 1,
                                   "0 = Brake effects on brake axis, 1 = brake effects on steering axis."};
    PFFloat brakeSpringCoefficient{"Brake spring coefficient", 0.3f, -1, 1,
                                   "Static spring effect rate (-1.0 to 1.0)"};
    PFFloat brakeSpringSaturation{"Brake spring saturation", 1, 0, 1,
                                  "Static spring effect peak force (0.0 to 1.0)"};
    PFFloat clutchEffectsStrength{
        "Clutch effects strength", 10000, -10000, 10000,
        "-10000 to +10000, applies to all clutch effects (force, vibration, static spring, etc?)"};
    PFLong clutchEffectsOnSteerAxis{"Clutch effects on steer axis", 0, 0, 1,
                                    "0 = Clutch effects on clutch axis, 1 = brake effects on steering axis."};
    PFFloat clutchSpringCoefficient{"Clutch spring coefficient", 0.2f, -1, 1,
                                    "Static spring effect rate (-1.0 to 1.0)"};
    PFFloat clutchSpringSaturation{"Clutch spring saturation", 1, 0, 1,
                                   "Static spring effect peak force (0.0 to 1.0)"};
    PFFloat gearboxEffectsStrength{
        "Gearbox effects strength", 10000, -10000, 10000,
        "-10000 to +10000, applies to all gearbox effects (force, vibration, static spring, etc?)"};
    PFLong gearboxEffectsOnSteerAxis{
        "Gearbox effects on steer axis", 0, 0, 1,
        "0 = Gearbox effects on gearbox 'axis', 1 = brake effects on steering axis."};
    PFFloat gearboxSpringCoefficient{"Gearbox spring coefficient", 0, -1, 1,
                                     "Static spring effect rate (-1.0 to 1.0)"};
    PFFloat gearboxSpringSaturation{"Gearbox spring saturation", 1, 0, 1,
                                    "Static spring effect peak force (0.0 to 1.0)"};
    PFFloat otherSpringCoefficient{
        "Other spring coefficient", 0.2f, -1, 1,
        "Static spring effect rate (-1.0 to 1.0) for any other FFB-capable controllers"};
    PFFloat otherSpringSaturation{
        "Other spring saturation", 1, 0, 1,
        "Static spring effect peak force (0.0 to 1.0) for any other FFB-capable controllers"};

    ControllerSettings() { SettingsList::SetRegistering(nullptr); }
};
