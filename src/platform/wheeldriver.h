// What the host's drivers of steering wheels offer beside the axes: the range of rotation and the
// engine-speed lights. Both are attribute files of the device, which the user must be allowed to write.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct UsbId {
    uint16_t vendor = 0, product = 0;
};

class WheelLights {
  public:
    WheelLights() = default;
    explicit WheelLights(std::vector<std::string> brightnessFiles) : files(std::move(brightnessFiles)) {}
    // The first light comes on at the engine speed `first`, the last one two thirds of the way from there to
    // `redLine`. False without lights, or when the driver refuses.
    bool Show(float engineSpeed, float first, float redLine);

  private:
    std::vector<std::string> files;
    std::optional<size_t> lit;
};

class WheelDriver {
  public:
    // A device's settings as the vendor's software lists them; the host's driver has only the range.
    using Properties = std::array<int32_t, 10>;
    static constexpr size_t rangeProperty = 7;  // degrees

    // A path on disk. Each device has an entry "bus:vendor:product.number" there.
    std::string folder = "/sys/bus/hid/devices";

    [[nodiscard]] bool IsAvailable() const;
    [[nodiscard]] std::optional<int32_t> GetRange(UsbId device) const;  // degrees
    bool SetRange(UsbId device, int32_t degrees) const;
    // Fills in the properties that the driver has; false when there is no such device.
    [[nodiscard]] bool RequestProperties(UsbId device, Properties& values) const;
    void SendProperties(UsbId device, const Properties& values) const;
    [[nodiscard]] WheelLights FindLights(UsbId device) const;

  private:
    std::vector<std::string> FindEntries(UsbId device) const;
};

}  // namespace platform
