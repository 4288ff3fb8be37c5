// What the development displays of the player's car show, as lines.
#pragma once

#include <array>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "input/vehiclecontrols.h"
#include "render/renderdevice.h"
#include "vehicle/highdetail/highdetailwheel.h"

// What the driver did and felt in the last four seconds. Steps fill it while frames draw it.
class InputHistory {
  public:
    struct Record {
        VehicleControls controls;
        float steeringTorque = 0;  // N m
        float forceFeedback = 0;   // as the input devices give it
    };
    static constexpr size_t length = 1600;

    void Add(const Record& record);
    std::vector<Record> Read() const;  // the newest first

  private:
    mutable std::mutex lock;
    std::array<Record, length> records{};
    size_t next = 0;
};

// Makes the lines of one of the seven traces of the graph, from the right edge back in time. The newest value
// comes first.
std::vector<ScreenLine> MakeTraceLines(std::span<const float> values, int trace, int right, size_t limit);
std::string FormatRawSteering(float torque);

// Adds lines that show where a tyre touches the ground, seen from above. Sorts the display's entries, so the
// caller has to hold its lock.
void AddContactLines(HighDetailWheel::ContactDisplay& display, int wheel, std::vector<ScreenLine>& lines);
