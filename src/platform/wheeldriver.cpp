#include "platform/wheeldriver.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>

namespace platform {

namespace {

// The paths in a folder whose names have the text in them, sorted.
std::vector<std::string> ListEntries(const std::string& folder, std::string_view part) {
    std::vector<std::string> paths;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        if (entry->path().filename().string().find(part) != std::string::npos) paths.push_back(entry->path());
    std::ranges::sort(paths);
    return paths;
}

// Writes a number into the driver's attribute file. False when the device has no such file: none is made.
bool WriteAttribute(const std::string& path, int32_t value) {
    const int file = open(path.c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
    if (file < 0) return false;
    char text[16];
    const int length = std::snprintf(text, sizeof text, "%d\n", value);
    const bool written = write(file, text, size_t(length)) == length;
    return close(file) == 0 && written;
}

}  // namespace

bool WheelLights::Show(float engineSpeed, float first, float redLine) {
    if (files.empty()) return false;
    constexpr float allLitAt = 2.0f / 3;
    size_t count = 0;
    if (engineSpeed >= first) {
        const float share = redLine > first ? (engineSpeed - first) / ((redLine - first) * allLitAt) : 1;
        count = 1 + size_t(std::min(share, 1.0f) * float(files.size() - 1));
    }
    if (count == lit) return true;
    lit.reset();
    for (size_t i = 0; i < files.size(); ++i)
        if (!WriteAttribute(files[i], i < count)) return false;
    lit = count;
    return true;
}

bool WheelDriver::IsAvailable() const { return access(folder.c_str(), R_OK) == 0; }

std::vector<std::string> WheelDriver::FindEntries(UsbId device) const {
    char ids[16];
    std::snprintf(ids, sizeof ids, ":%04X:%04X.", device.vendor, device.product);
    return ListEntries(folder, ids);
}

std::optional<int32_t> WheelDriver::GetRange(UsbId device) const {
    for (const std::string& entry : FindEntries(device))
        if (int32_t degrees = 0; std::ifstream(entry + "/range") >> degrees) return degrees;
    return {};
}

bool WheelDriver::SetRange(UsbId device, int32_t degrees) const {
    bool taken = false;
    for (const std::string& entry : FindEntries(device)) taken |= WriteAttribute(entry + "/range", degrees);
    return taken;
}

bool WheelDriver::RequestProperties(UsbId device, Properties& values) const {
    if (const auto degrees = GetRange(device)) values[rangeProperty] = *degrees;
    return !FindEntries(device).empty();
}

void WheelDriver::SendProperties(UsbId device, const Properties& values) const {
    SetRange(device, values[rangeProperty]);
}

WheelLights WheelDriver::FindLights(UsbId device) const {
    for (const std::string& entry : FindEntries(device)) {
        std::vector<std::string> files = ListEntries(entry + "/leds", "::RPM");
        for (std::string& file : files) file += "/brightness";
        if (!files.empty()) return WheelLights(std::move(files));
    }
    return {};
}

}  // namespace platform
