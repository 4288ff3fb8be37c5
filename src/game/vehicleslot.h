// One place for a vehicle in the session: who drives what there, and the records that other rooms keep for
// it.
//
// Its functions lie in vehicleslot.cpp and the files vehicleslot_*.cpp beside it. Elsewhere:
//   racecontrol/startlocations.cpp, racecontrol/pits/garageassignment.cpp: its places on the track
//   vehicle/remoteandreplayed.cpp: its vehicle moves as a message or a recording says
//   ai/driver/takeover.cpp: its vehicle passes between a person and the AI
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/vector.h"
#include "game/events/gameevent.h"

class AIDriver;
class GarageSetup;
class UpgradeList;
class Vehicle;
class VehiclePitState;
class VehicleScoring;

// What moves a slot's vehicle.
enum ControlMode : int32_t {
    unloadedVehicle = -1,
    localPhysics = 0,
    aiKinematic = 1,
    remoteVehicle = 2,
    replayPlayback = 3,
};

enum class DriverKind : uint8_t { local = 0, ai = 1, remote = 2 };

struct SlotDriver {
    std::string name;  // at most 63 characters
    uint16_t id = 0;
};

using UpgradeCode = std::array<uint8_t, 8>;

class VehicleSlot {
  public:
    static constexpr int fieldCount = 104;        // slots 0 to 103 hold the field
    static constexpr int safetyCar = fieldCount;  // the safety car's slot
    static constexpr int count = fieldCount + 1;
    static constexpr int temporary = 255;  // the `index` of a slot outside the session
    static constexpr int driverCount = 4;
    static constexpr int partCount = 18;  // 4 wheels, 2 wings, 12 others

    VehicleSlot();
    ~VehicleSlot();

    // --- records of other rooms, there for the slot's whole life ---
    std::unique_ptr<Vehicle> vehicle;
    std::unique_ptr<VehicleScoring> scoring;
    std::unique_ptr<VehiclePitState> pitState;
    std::unique_ptr<AIDriver> aiDriver;
    std::unique_ptr<UpgradeList> upgrades;  // installed levels

    // --- the vehicle ---
    int index = temporary;
    int vehicleIndex = -1;  // in the vehicle catalogue
    std::string vehicleFile, vehicleDescription, vehicleFolder, vehicleClasses;
    std::string teamName;  // of its pit group; that need not be the team
    std::string bodySkin, helmet;
    std::string numberText;  // at most 7 characters
    int number = 0;
    int nationality = 0;
    std::string upgradedPhysicsFile;  // empty: none
    std::string setupFile;
    float penaltyMass = 0;    // kg
    int32_t physicsType = 0;  // 1: the multibody prototype
    bool stretchGraphics = false;

    // --- the drivers ---
    std::array<SlotDriver, driverCount> drivers;
    int driversUsed = 0, currentDriver = 0;
    DriverKind driverKind = DriverKind::ai;

    // --- the place in the session ---
    int pit = -1;                // pit group, -1 none
    int garageSpot = -1;         // number within the pit group
    int gridNumber = 0;          // from 1
    bool inSession = false;      // takes part in the session
    bool lacksVehicle = false;   // would take part, but its vehicle could not be loaded again
    bool playerControl = false;  // a person drives

    // --- graphics ---
    bool shown = false, replayPosed = false, effects = false;
    int wiperState = 0;  // 0 to 2
    struct {
        float aftMinimum = 0, aftMaximum = 0, upMinimum = 0, upMaximum = 0;  // m
    } seatLimits;

    // --- the last received state ---
    double receivedTime = -1;  // s, simulation time of the newest state that has arrived
    double partsTime = -1e9;   // s, time of the state by which lost parts were last checked
    bool locationFlag = false;

    // The lowest two status bits tell who has driven in this lap, the others with which aids.
    enum Status : uint32_t { drivenByAI = 1, drivenByPlayer = 2 };
    uint32_t statusBits = 0;  // 24 bits

    // Makes the records point back to this slot. Call it again after two slots have exchanged records.
    void LinkParts();
    bool IsInUse() const { return GetControlMode() != unloadedVehicle; }
    bool IsSafetyCar() const { return index == safetyCar; }
    bool IsPlayer() const;           // a player exists and this is the player's slot
    bool IsFollowing() const;        // it keeps station: behind the safety car, or before a rolling start
    bool ShowsWarningLight() const;  // true for the safety car while it is out
    bool SharesTrack() const;        // false for an AI car in a private session, where it is hidden
    ControlMode GetControlMode() const;

    void SetVehicle(int catalogueIndex);
    void SetVehicleFile(std::string_view file);
    // With `takeNationality`, the slot takes the driver's nationality from the talent files.
    void SetDriverName(std::string_view name, int driver = 0, bool takeNationality = false);
    const std::string& GetDriverName() const { return drivers[size_t(currentDriver)].name; }
    void ChangeDriver(int driver);
    void ToggleAIControl();
    void SetNumberText(std::string_view text);

    void InstallTrackUpgrades();
    // The installed upgrades in 8 bytes.
    void SetUpgradeCode(const UpgradeCode& code);
    UpgradeCode GetUpgradeCode() const;

    void SetPenaltyMass(float mass);  // kg; also changes a vehicle that is loaded already
    void SetShown(bool on);
    void AssignPit();

    // --- life of the vehicle ---
    [[nodiscard]] bool Init();  // false with the engine error set, and nothing loaded
    void Restart(bool fullReset, bool reload);
    void ResetToStart(bool force = false);  // `force`: even if another instance simulates the vehicle
    void Unload();

    struct Place {
        Vec3 position, angles;
    };
    static Place FindGridPlace(int32_t place);  // counted from 0; may exceed the places that the track has
    Place GetGridLocation() const;
    Place GetPitLocation();
    Place GetGarageLocation();
    Place GetStartLocation();

    // --- state for other players and the replay ---
    GameEvent PackState(double time) const;  // a Location event
    void ApplyState(const GameEvent& state, double time);
};

// Whether the vehicle has lost its front wing (A), or its rear wing (B).
[[nodiscard]] bool VehicleSlotFaultA(const VehicleSlot& slot);
[[nodiscard]] bool VehicleSlotFaultB(const VehicleSlot& slot);
