// The link to the host's driver of one vendor's steering wheels. Some wheels do not take a range. So each is
// first sent a range that nobody uses, and gets real ranges only if it reports that one back.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "platform/wheeldriver.h"

class WheelVendorLink {
  public:
    using Properties = platform::WheelDriver::Properties;
    static constexpr uint16_t vendorId = 0x046D;

    explicit WheelVendorLink(const platform::WheelDriver& wheelDriver) : driver(wheelDriver) {}
    bool IsAvailable() const { return driver.IsAvailable(); }

    void SetProductIds(std::vector<uint16_t> attached, bool request);
    void SetRange(int32_t degrees);
    void Refresh();  // sends every wheel its range again
    // None while the range of that wheel is unknown.
    [[nodiscard]] std::optional<Properties> GetDeviceProperties(uint16_t productId) const;

  private:
    static constexpr Properties defaults = {1, 100, 100, 100, 0, 100, 0, -1, 1, 1};
    struct DeviceProperties {
        enum State { unheard, probed, fixedRange, takesRange };
        bool pending = true;  // the range is still to be sent
        State state = unheard;
        Properties values = defaults;
    };

    void RequestProperties(uint16_t productId);
    void OnProperties(uint16_t productId, const Properties& values);
    void SendRange(uint16_t productId, Properties values, int32_t degrees);

    const platform::WheelDriver& driver;
    std::vector<uint16_t> productIds;
    std::optional<int32_t> wheelRange;  // degrees
    std::map<uint16_t, DeviceProperties> devices;
};
