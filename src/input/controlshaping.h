// From the samples of the driving controls to what the car gets: the ring of the latest samples, and the
// ramps and curves of the controller settings.
#pragma once

#include <array>
#include <span>

#include "input/controlentry.h"
#include "input/controls.h"
#include "input/vehiclecontrols.h"

using ControlEntries = std::array<ControlEntry, controlCount>;

class ControlSampleRing {
  public:
    void Push(double time, const ControlEntries& controls);
    // Gives pedals and steering as they were between the two nearest samples, and buttons as in the nearest
    // one.
    [[nodiscard]] VehicleControls Read(double time) const;
    double GetNewestTime() const { return records[newest].time; }

  private:
    float GetPosition(size_t record, Control control) const;  // axes are filtered as the settings say

    static constexpr size_t size = 32, sampledControls = CC_PitRequest + 1;
    struct Record {
        double time = -1;  // s, on the simulation thread's clock
        std::array<float, sampledControls> values{};
    };
    std::array<Record, size> records;
    size_t newest = 0;
};

[[nodiscard]] VehicleControls ReadFrameControls(const ControlEntries& controls);

// How far each output has followed its control, before the sensitivity curves are applied.
struct ControlShapingState {
    float throttle = 0, brake = 0, frontHandbrake = 0, rearHandbrake = 0, steering = 0, clutch = 0,
          powerDemand = 0;

    [[nodiscard]] VehicleControls Shape(const VehicleControls& raw, const ControlEntries& controls,
                                        float step);
};

// Bends a value from 0 to 1. Sensitivity 1 is linear; with 0 the value rises slowly at first, with 2 quickly.
[[nodiscard]] constexpr float ApplySensitivity(float value, float sensitivity) {
    return value * ((1 - sensitivity) * value + sensitivity);
}
