// What the machine is: its processor, memory and display adapter, for the log and the first settings.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct SystemInfo {
    enum Features : uint32_t { sse = 0x1, mmx = 0x2, threeDNow = 0x8 };

    int processorClass = 0;  // 0 to 5, the faster the higher
    std::string processor;   // "AMD Athlon @ 2.40 GHz"
    uint32_t signature = 0;
    int64_t speed = 0;  // MHz
    uint32_t features = 0;
    std::string driverName;
    uint64_t driverVersion = 0, driverIdentifier = 0;
    uint64_t totalMemory = 0, availableMemory = 0;  // bytes

    void Detect();
    // Sets the fields about the processor from what it tells of itself and from its measured speed.
    void Classify(std::string_view vendor, std::string_view brand, uint32_t processorSignature,
                  int64_t megahertz);
};
inline SystemInfo systemInfo;
