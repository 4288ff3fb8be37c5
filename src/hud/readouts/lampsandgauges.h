// The state of a car as lamps, gauges and colours show it. Unless a comment says otherwise the car is the
// viewed one, and there must be one. Each readout is taken between two steps, so drawing it needs no lock.
#pragma once

#include <cstdint>

#include "hud/drawing/hudstring.h"

class AdvancedVehicleModelBase;
class Polygon;
class Vehicle;
class VehicleSlot;

// --- small readouts -------------------------------------------------------------------------------
// Its state is to be read under the step lock.
[[nodiscard]] const VehicleSlot& Viewed();
[[nodiscard]] float GetShownEngineSpeed(const Vehicle& car);  // rad/s; to be read under the step lock
[[nodiscard]] float GetEngineRPM();
[[nodiscard]] int32_t GetGear();
[[nodiscard]] char GetGearChar();
[[nodiscard]] char GetGearChar(int32_t gear);
[[nodiscard]] float GetSpeedKPH();
[[nodiscard]] float GetSpeedMPH();
[[nodiscard]] float GetUserSpeed();  // in the unit that the player has chosen
[[nodiscard]] int GetDriverCount();
[[nodiscard]] int GetTurnsUntilOwnDriver();  // -1: the player has no turn in this vehicle
[[nodiscard]] bool IsVehicleStatusActive();  // the car wants to pit, is on its way or in its stall
// The vehicle that the viewed one must stay behind in a formation or under a caution, if any.
[[nodiscard]] const VehicleSlot* GetVehicleToFollow();

// To be read under the step lock. Without a player it is an empty model, whose values say nothing.
[[nodiscard]] const AdvancedVehicleModelBase& GetPlayerModel();
[[nodiscard]] bool HasInstrumentModel(const VehicleSlot& slot);  // its physics model has temperatures etc.
[[nodiscard]] float ToUserDegrees(double celsius);
[[nodiscard]] HudString FormatTemperature(double celsius);
[[nodiscard]] bool IsBlinkOn();  // in the second half of each second

// --- lamps and gauges -----------------------------------------------------------------------------
[[nodiscard]] int GetLampState(int32_t kind);  // 1 on, 0 off, -1 when it is no `LampKind`
[[nodiscard]] inline bool IsLampOn(int32_t kind) { return GetLampState(kind) == 1; }
[[nodiscard]] uint32_t GetShiftLightMask();

// The range of a `CockpitInfo::Gauge`, in the units of the cockpit file: km/h, RPM, degrees Fahrenheit, psi,
// or shares of a full tank.
struct GaugeRange {
    float minimum = 0, maximum = 0;
};
[[nodiscard]] GaugeRange GetGaugeRange(int32_t kind);
[[nodiscard]] float GetGaugeValue(int32_t kind);
[[nodiscard]] float GetGaugeFraction(int32_t kind);

// --- damage, tyres and aids -----------------------------------------------------------------------
struct DamagePart {
    // The numbers that are not named are the sectors around the car, from its nose over its left side.
    enum : int { middle = 5, frontWing = 9, rearWing, engine, outline, count };
};
[[nodiscard]] int GetDamagePartState(int part);  // 0 whole, 1 light, 2 heavy, 3 dark
[[nodiscard]] uint32_t TemperatureColour(float celsius);
struct TyreWear {
    uint32_t colour = 0;
    float tread = 0;  // 1: new
};
[[nodiscard]] TyreWear TyreWearColour(int wheel);  // the player's

inline constexpr int aidIconCount = 12;  // in rows of two
[[nodiscard]] uint32_t GetAidColour(int levels, int level, uint32_t otherwise);
void UpdateAidColours(Polygon& icons);  // a quad for each of the player's aids
