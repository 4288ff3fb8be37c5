// A garage setup: the choice that a driver has made for every adjustable quantity of a car. Changes go
// through SetValue and SetWheelValue, which keep the rules between the quantities.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "racecontrol/pits/pitparams.h"
#include "vehicledata/definition/geartable.h"
#include "vehicledata/setup/garageparameter.h"

class VehicleDefinition;
class VehicleSlot;

class GarageSetup {
  public:
    // Quantities of the whole car, in the order of stored and sent setups.
    enum General {
        Fuel,
        FrontTireCompound,
        RearTireCompound,
        FrontWheelTrack,
        RearWheelTrack,
        CGHeight,
        CGRight,
        CGRear,
        Wedge,
        FrontAntiSway,
        RearAntiSway,
        FrontToeIn,
        RearToeIn,
        LeftFenderFlare,
        RightFenderFlare,
        LeftCaster,
        RightCaster,
        LeftTrackBar,
        RightTrackBar,
        Front3rdPacker,
        Front3rdSpring,
        Front3rdSlowBump,
        Front3rdFastBump,
        Front3rdSlowRebound,
        Front3rdFastRebound,
        Rear3rdPacker,
        Rear3rdSpring,
        Rear3rdSlowBump,
        Rear3rdFastBump,
        Rear3rdSlowRebound,
        Rear3rdFastRebound,
        FW,
        RW,
        Radiator,
        BrakeDuct,
        RearBrake,
        BrakePressure,
        HandfrontbrakePress,
        HandbrakePress,
        SteerLock,
        DiffPump,
        DiffPower,
        DiffCoast,
        DiffPreload,
        RearSplit,
        RevLimit,
        EngineBoost,
        EngineBrakingMap,
        FinalDrive,
        Reverse,
        Gear1,
        Gear9 = Gear1 + 8,
        RatioSet,
        NumPitstops,
        Pitstop1,
        Pitstop2,
        Pitstop3,
        generalCount
    };
    // Quantities of each wheel.
    enum OfWheel {
        Camber,
        Pressure,
        RideHeight,
        Packer,
        Spring,
        SpringRubber,
        SlowBump,
        FastBump,
        SlowRebound,
        FastRebound,
        BrakeDisc,
        BrakePad,
        wheelCount
    };
    enum Slider { Downforce, Balance, Ride, Gearing, sliderCount };
    enum UnitText { pressureUnit, lengthUnit, angleUnit, springUnit, damperUnit, fuelUnit, unitTextCount };

    GarageSetup() { Reset(); }
    void Reset();

    std::array<std::array<GarageParameter, wheelCount>, 4>
        wheels;  // front left, front right, rear left, rear right
    std::array<GarageParameter, generalCount> general;
    // All 112 parameters also have a common numbering, in which those of the wheels come first.
    static constexpr int parameterCount = 4 * wheelCount + generalCount;
    GarageParameter& GetParameter(int number) {
        return number < 4 * wheelCount ? wheels[size_t(number / wheelCount)][size_t(number % wheelCount)]
                                       : general[size_t(number - 4 * wheelCount)];
    }
    const GarageParameter& GetParameter(int number) const {
        return const_cast<GarageSetup*>(this)->GetParameter(number);
    }
    double GetValue(General k) const { return general[k].GetValue(); }
    double GetValue(int wheel, OfWheel k) const { return wheels[size_t(wheel)][k].GetValue(); }

    // --- changing -----------------------------------------------------------------------------------------
    static constexpr int anyWheel = 4, allParameters = -1;
    void SetValue(int index, int k);
    void SetWheelValue(int index, int wheel, int k);
    // Restores the rules after a change of parameter k (of a wheel 0 to 3, or of the car with `anyWheel`), or
    // all of them.
    void ApplyRules(int wheel = allParameters, int k = allParameters);
    // Whether another choice of this parameter would be accepted.
    [[nodiscard]] bool CanChange(int wheel, int k);
    void MakeCurrentDefault();
    void RevertPlayerSetup();  // back to the car's own setup
    void SetTireBrand(std::string_view name, std::string_view qualifier);

    // --- gears and sliders --------------------------------------------------------------------------------
    void LoadGearFile(std::string_view fileName);
    double GetFinalDriveRatio() const;
    // The overall ratio, with the final drive, of Gear1 to Gear9 or Reverse; that of Reverse is negative.
    double GetGearRatio(int k) const;
    int CountForwardGears() const;
    // m/s in forward gear 0 to 8 when the automatic gearbox changes up; 0 when it cannot be told.
    double GetGearTopSpeed(int gear, const VehicleDefinition& definition) const;
    void SetBasicSlider(Slider slider, float value);
    void ApplyBasicSettings();  // sets up the whole car from the four sliders

    // --- texts and estimates ------------------------------------------------------------------------------
    void SetUnitTexts();
    void FormatGeneralValue(int k);  // writes the parameter's value text
    void FormatWheelValue(int wheel, int k);
    void FormatAllValues();
    void UpdateEstimates();  // for the car that is in the garage
    std::string GetTemperatureUnitText() const;
    std::string FormatTreadTemperatures(int wheel, int part) const;  // part 0 to 2, or 3 for all
    std::string FormatTyrePressureReadout(int wheel) const;

    // --- keeping and sending ------------------------------------------------------------------------------
    // `WriteFile` and `ReadFile` write and read a setup file. It names the slot's car, by default the
    // player's. An old file is replaced only once the new one is complete. When one of them fails, nothing
    // has changed.
    [[nodiscard]] bool WriteFile(std::string_view path, const VehicleSlot* slot, bool refreshTexts);
    [[nodiscard]] bool ReadFile(std::string_view path);
    // `Pack` puts the setup into few bytes, for a player with the same car, and `Unpack` reads it. They give
    // the number of bytes used, or -1; then nothing has been unpacked. What does not fit the car is moved to
    // its nearest choice.
    [[nodiscard]] int Pack(std::span<uint8_t> bytes) const;
    [[nodiscard]] int Unpack(std::span<const uint8_t> bytes);
    // Chooses the setup that a slot's car is loaded with; the player's is loaded for the garage as well.
    static void SelectSetupFile(VehicleSlot& slot, bool keepDefinition = false, bool force = false);
    static std::string GetReceivedSetupsPath();  // where setups from other players go

    bool modified = false;  // has changed since it was saved or loaded
    bool imperialUnits = false;
    std::array<std::string, unitTextCount> unitTexts;
    std::string notes;
    std::string tireBrand, tireQualifier;
    GearTable gearTable;
    bool RevLimitAvailable = true;  // when false, the rev limit reads "N/A"
    bool ApplySlowToFastDampers = false, LimitFastDampers = true;
    std::array<bool, 2> SpringBasedAntiSway{}, AllowNoAntiSway{};  // front, rear
    uint32_t GarageDisplayFlags = 0;
    int Rules = 0;            // 1: stock-car rules
    double lapsPerFuel = 0;   // laps per litre, 0 unknown
    double WedgePushrod = 0;  // how much of the wedge the ride heights of one diagonal show
    PitParams pitParams;
    bool custom = true;     // set up by hand: the four sliders say nothing
    bool symmetric = true;  // a change on one side is made on the other as well
    std::array<std::string, 3> estimateLabels, estimates;
    std::array<float, sliderCount> sliders;

    // How the player's car was when it last left the track.
    struct Readouts {
        float oilTemperature = 293.15f, waterTemperature = 293.15f;  // K
        struct Wheel {
            float brakeTemperature = 293.15f, brakeThickness = 0;               // K, m
            std::array<float, 3> treadTemperatures{359.85f, 359.85f, 359.85f};  // K
            float pressure = 155;                                               // kPa
        };
        std::array<Wheel, 4> wheels;
    } readouts;

  private:
    bool CopyIfSameRange(const GarageParameter& from, GarageParameter& to);
    static bool LimitFastDamper(GarageParameter& slow, GarageParameter& fast, bool lowerFast);
    void OrderGears(int wheel, int k);
    void CoupleDampers(int wheel, int k);
    void LegalizeCompounds(int wheel, int k);
    void ApplySeriesRules(int wheel, int k);
    void HoldLockedParameters(int wheel, int k);
};

// The setup that the garage screens edit; the player's car loads and saves it.
extern GarageSetup PlayerGarageSetup;
