// What the frames show of a vehicle and play as its sound. The simulation thread fills it after each step,
// and the main thread reads it; both hold the lock of the vehicle.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "vehicle/advancedvehiclemodelbase.h"

struct SoundCue {
    // A `SoundSlot`: of a surface, the wind, scrubbing tyres, a scraping floor, the starter or fire.
    int32_t kind = 0;
    int32_t group = 0;  // 1 background, 2 foreground
    float volume = 0, frequency = 0;
    bool atWheels = false;  // heard at `position`; else at the vehicle
    Vec3 position;          // vehicle's axes
};

struct FrameWheelRecord {
    static constexpr size_t sampleCount = 504;

    WheelPose pose;
    TireRingPose ring;
    float pickup = 0;       // dirt on the tyre, 0 to 1
    float springSpeed = 0;  // m/s
    int compound = 0;
    // Samples of the tyre's surface along its tread, the newest last: a ring buffer that is made on first
    // use.
    std::vector<uint16_t> samples;
    int firstSample = 0, usedSamples = 0;
};

struct FrameState {
    static constexpr size_t maxCues = 32;

    double time = 0;  // s
    Vec3 position;
    Matrix33 orientation;
    Vec3 velocity;                            // m/s
    Vec3 angularVelocity, localAcceleration;  // vehicle's axes
    AdvancedVehicleModelBase::HeadPose headPose;
    int32_t gear = 0;
    float engineSpeed = 0;  // rad/s
    float throttleCut = 0;  // of traction control or an AI driver; its sound is loudest at 1
    float drivenWheelSpeed = 0, drivetrainTorque = 0;  // 0 in the simplified model
    float steering = 0, throttle = 0, brake = 0, clutch = 0;
    int8_t controlMode = -1;
    bool headlightsOn = false, brakeLightsOn = false, pitLimiterOn = false;
    bool driverShown = true, frontFlapOpen = false, rearFlapOpen = false;
    uint8_t rearFlapState = 0;  // whether the rules let it open
    // Warning light and fading. For a remote or replayed vehicle they are as they were sent.
    bool warningLight = false;
    float fadeDistance = 0, fadeAmount = 0;  // m, 0 to 1
    std::array<uint8_t, 18> partStates{};
    std::array<FrameWheelRecord, 4> wheels;
    VehicleEffects effects;
    float scrapeIntensity = 0;   // of the floor that scrapes on the ground
    Vec3 scrapePoint;            // vehicle's axes
    std::vector<SoundCue> cues;  // at most `maxCues`
};

inline void CopyPoseToRecord(const Vec3& position, const Matrix33& orientation, const Vec3& velocity,
                             double time, FrameState& record) {
    record.position = position, record.orientation = orientation;
    record.velocity = velocity, record.time = time;
}
