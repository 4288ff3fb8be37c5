// A vehicle's cockpit info file: where the driver's eye, the mirror and the steering wheel are, how wipers
// and rain move, and how the instruments are laid out. Places are in m from the origin of the vehicle's
// model.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/vector.h"

class UpgradeList;
class VehicleUpgrades;

struct GaugeInfo {
    float minimum = 0, maximum = 1;
    float startAngle = 210, endAngle = 330;       // degrees
    std::array<float, 2> needleSize{0.5f, 0.5f};  // times the size of its texture
    std::string background;
    std::array<float, 2> centre{0.5f, 0.5f};  // where the needle turns, in fractions of the background
    std::string needleMap = "NEEDLE_01.TGA", needlePeakMap = "";
    bool clockwise = true;
};

struct ReadoutInfo {
    std::string font = "FONTREAD", background = "READOUT.BMP";
    std::array<float, 2> scale{1, 1};
    uint32_t color = 0xFFFFFFFF;  // ARGB
};

// A stretch of the windscreen's animation.
struct RainFrames {
    int first = 0, last = 0, mode = 0;  // frames; `mode` is a `TextureStage::AnimationMode`
};

struct CockpitInfo {
    Vec3 eyePoint, cameraTarget, tvOffset;
    Vec3 mirrorPosition, mirrorNormal;
    Vec3 steeringWheelAxis{0, 0, 1};
    float steeringDegreesPerFrame = 2;
    Vec3 flowCentre;
    bool frontWheelsInCockpit = true, bodySparks = false, relativeTachometer = false;
    std::array<float, 4> wheelOffsets{};  // m along x, of the points that the wheels turn about
    float vibrationMagnitude = 0.0000006f;
    // The tyres' textures have a frame for each step of blur, and these frames again for each compound.
    int wheelSpeedAnims = 3;
    std::array<float, 5> wheelSpeedRPM{152.78874f, 611.15497f, 1222.3099f, 2444.6199f, 4889.2397f};
    int graphicalTireCompounds = 1;
    struct FlapChange {
        Vec3 position, angles;  // m, rad
    };
    std::array<FlapChange, 2> flaps;  // front, rear
    // Two values for each of the four wipers: at normal speed and fast.
    using WiperValues = std::array<std::array<float, 2>, 4>;
    WiperValues wiperMeshRates{{{0.5f, 1}, {0.5f, 1}, {0.5f, 1}, {0.5f, 1}}};
    WiperValues wiperMeshAngles{};
    WiperValues wiperTexRates{{{1, 3}, {1, 3}, {1, 3}, {1, 3}}};
    // The frames with which light rain begins, those with which it goes on, and the same for heavy rain.
    std::array<RainFrames, 4> rainFrames{{{0, 9, 2}, {10, 27, 1}, {28, 37, 2}, {38, 55, 1}}};
    Vec3 headMaxPosition{0.06f, 0.02f, 0.02f}, headMaxAngles{0.1f, 0.1f, 0.3f};

    enum Gauge {
        speedometer,
        tachometer,
        waterTemp,
        oilTemp,
        oilPressure,
        fuelPressure,
        fuelLevel,
        gaugeCount
    };
    std::array<GaugeInfo, gaugeCount> gauges{{
        {0, 400, 302, 85, {1, 1}, "SPEEDO_COCKPIT.TGA"},
        {0, 10000, 302, 85, {1, 1}, "TAC_01.TGA"},
        {.minimum = 120, .maximum = 280, .background = "WATERTEMP_COCKPIT.TGA"},
        {.minimum = 120, .maximum = 280, .background = "OILTEMP_COCKPIT.TGA"},
        {.minimum = -3, .maximum = 100, .background = "OILPRESS_COCKPIT.TGA"},
        {.maximum = 12, .background = "FUEL_PRESS_COCKPIT.TGA"},
        {.background = "FUEL_LEVEL_COCKPIT.TGA"},
    }};
    enum Readout { gears, speed, rpm, oilTempDigit, waterTempDigit, place, laps, lcd, aids, readoutCount };
    std::array<ReadoutInfo, readoutCount> readouts{
        {{}, {}, {}, {}, {}, {}, {}, {"FTIM24HUD", "LCD00.BMP"}, {"FONTAIDS"}}};
    std::string rpmLights;  // what the names of their materials begin with

    void SetDefaults() { *this = {}; }
    // Sets the defaults, then reads the file; without it the defaults stay. The file may have other keys,
    // too, since it can be the vehicle file.
    void Read(std::string_view fileName);
    // Also reads the cockpit lines of the installed upgrades.
    void ReadWithUpgrades(std::string_view fileName, const VehicleUpgrades* upgrades,
                          const UpgradeList& installed);
};
