#include "input/devices/wheelvendorlink.h"

namespace {

constexpr size_t rangeProperty = platform::WheelDriver::rangeProperty;
constexpr int32_t probeRange = 250;  // degrees

// The product ids of wheels whose range cannot be changed, with their range in degrees.
constexpr std::pair<uint16_t, int32_t> fixedRanges[] = {
    {0xC291, 200}, {0xC293, 200}, {0xC294, 200}, {0xC29A, 200}, {0xCA04, 200}, {0xC295, 270}, {0xCA03, 270}};

}  // namespace

void WheelVendorLink::SetProductIds(std::vector<uint16_t> attached, bool request) {
    productIds = std::move(attached);
    if (request)
        for (const uint16_t productId : productIds) RequestProperties(productId);
}

void WheelVendorLink::SetRange(int32_t degrees) {
    wheelRange = degrees;
    Refresh();
}

void WheelVendorLink::Refresh() {
    for (const uint16_t productId : productIds) {
        DeviceProperties& device = devices[productId];
        if (device.state == DeviceProperties::fixedRange) continue;
        device.pending = true;
        RequestProperties(productId);
    }
}

void WheelVendorLink::RequestProperties(uint16_t productId) {
    if (Properties values = defaults; driver.RequestProperties({vendorId, productId}, values))
        OnProperties(productId, values);
}

void WheelVendorLink::SendRange(uint16_t productId, Properties values, int32_t degrees) {
    values[rangeProperty] = degrees;
    driver.SendProperties({vendorId, productId}, values);
    RequestProperties(productId);
}

void WheelVendorLink::OnProperties(uint16_t productId, const Properties& values) {
    using enum DeviceProperties::State;
    DeviceProperties& device = devices[productId];
    device.values = values;
    if (device.state == unheard) {
        device.state = probed;
        return SendRange(productId, values, probeRange);
    }
    if (device.state == probed) device.state = values[rangeProperty] == probeRange ? takesRange : fixedRange;
    if (device.state == takesRange && device.pending && wheelRange) {
        device.pending = false;
        SendRange(productId, values, *wheelRange);
    }
}

std::optional<WheelVendorLink::Properties> WheelVendorLink::GetDeviceProperties(uint16_t productId) const {
    const auto found = devices.find(productId);
    if (found == devices.end()) return {};
    Properties values = found->second.values;
    if (found->second.state == DeviceProperties::takesRange) return values;
    for (const auto& [product, degrees] : fixedRanges)
        if (product == productId) {
            values[rangeProperty] = degrees;
            return values;
        }
    return {};
}
