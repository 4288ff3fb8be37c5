/*
 * Names the processor, ranks it from 0 to 5 and notes the memory and the display driver. Detect
 * measures the speed by counting cycles against the clock and hands it, with what the platform
 * tells, to Classify. Classify looks the processor up in a fixed table, then lets speed raise the
 * rank and the processor's own brand text replace the name. The driver fields are filled only if
 * the render device already exists.
 */
#include "render/systeminfo.h"

#include "foundation/text.h"
#include "platform/system.h"
#include "render/renderdevice.h"

namespace {

// A model is four bits, 0 to 15, so -1 cannot be mistaken for one.
constexpr int anyModel = -1;

// Processors that do not tell their names.
struct KnownProcessor {
    std::string_view vendor;
    uint32_t family;
    // Must not be empty, since Classify reads the first entry to test for `anyModel`.
    std::initializer_list<int> models;
    const char* name;
    // Bits of SystemInfo::Features: 0x3 is SSE and MMX, 0xB adds 3DNow.
    uint32_t features;
    int processorClass;
    int64_t slowSpeed = 0;  // MHz up to which it counts one class lower
};
constexpr std::string_view intel = "GenuineIntel", amd = "AuthenticAMD", cyrix = "CyrixInstead";
// The first matching row wins, so a row with `anyModel` must stand behind the rows for single
// models of its family, as with Cyrix family 5.
const KnownProcessor knownProcessors[] = {
    {intel, 5, {1, 2}, "Intel Pentium", 0, 0},
    {intel, 5, {4}, "Intel Pentium MMX", 0x2, 0},
    {intel, 6, {1}, "Intel Pentium Pro", 0, 0},
    {intel, 6, {3, 5}, "Intel Pentium II", 0x2, 1},
    {intel, 6, {6}, "Intel Celeron", 0x2, 1},
    {intel, 6, {7, 8}, "Intel Pentium III", 0x3, 2, 400},
    {intel, 6, {9}, "Intel Pentium M", 0x3, 3},
    {intel, 15, {anyModel}, "Intel Pentium 4", 0x3, 3},
    {amd, 5, {6, 7}, "AMD K6 MMX", 0x2, 0},
    {amd, 5, {8}, "AMD K6 3D Processor", 0x2, 0},
    {amd, 5, {9}, "AMD K6 3D+ Processor", 0x2, 1},
    {amd, 5, {0, 1, 2, 3}, "AMD K5 (tm) Processor", 0, 0},
    {amd, 6, {3, 7}, "AMD Duron (tm) Processor", 0xB, 2},
    {amd, 6, {6}, "AMD Athlon (tm) Processor", 0xB, 3, 1200},
    {amd, 6, {8, 10}, "AMD Athlon (tm) Processor", 0xB, 4, 1800},
    {amd, 6, {1, 2, 4}, "AMD Athlon (tm) Processor", 0xB, 2},
    {amd, 15, {anyModel}, "AMD Athlon64 (tm) Processor", 0xB, 5},
    {cyrix, 4, {4}, "Cyrix MediaGX", 0, 0},
    {cyrix, 5, {2}, "Cyrix 6x86", 0, 0},
    {cyrix, 5, {anyModel}, "Cyrix MediaGX MMX", 0x2, 0},
    {cyrix, 6, {anyModel}, "Cyrix 6x86MX", 0, 0},
};

// Drops leading blanks and shortens runs to one; a single blank at the end stays. "  Intel   CPU"
// becomes "Intel CPU".
std::string CollapseBlanks(std::string_view text) {
    std::string result;
    for (const char c : text)
        if (c != ' ' || (!result.empty() && result.back() != ' ')) result += c;
    return result;
}

// MHz: the processor's cycles, counted over a moment of the clock.
int64_t MeasureSpeed() {
    constexpr double moment = 0.001;  // s
    const double start = platform::PerformanceTime();
    const uint64_t cycles = platform::ReadCycleCounter();
    double now = start;
    while (now - start < moment) now = platform::PerformanceTime();
    // Divides by the time that really passed, since the loop overshoots the moment a little; it is
    // at least 0.001 s, so never zero. 2,400,000 cycles in 0.001 s give 2400 MHz.
    return int64_t(double(platform::ReadCycleCounter() - cycles) / 1e6 / (now - start));
}

}  // namespace

// Works from its arguments alone, so it can be called without measuring. A processor that no row
// fits starts with class 0, no features and no name, and can still gain a class by speed and a
// name by brand.
void SystemInfo::Classify(std::string_view vendor, std::string_view brand, uint32_t processorSignature,
                          int64_t megahertz) {
    signature = processorSignature;
    speed = megahertz;
    processorClass = 0;
    features = 0;
    std::string name;
    // Signature 0x6A0 gives type 0, family 6 and model 10. Bits above 13 are not read.
    const uint32_t type = signature >> 12 & 3, family = signature >> 8 & 15;
    const int model = int(signature >> 4 & 15);
    for (const KnownProcessor& known : knownProcessors) {
        const bool sameModel =
            std::find(known.models.begin(), known.models.end(), model) != known.models.end() ||
            *known.models.begin() == anyModel;
        // Type 1 fits no row, whatever its family and model.
        if (type == 1 || known.vendor != vendor || known.family != family || !sameModel) continue;
        name = std::string(type == 2 ? "Dual " : "") + known.name;
        features = known.features;
        // A Pentium III counts as class 1 at 400 MHz and as class 2 at 450.
        processorClass = known.processorClass - (speed <= known.slowSpeed ? 1 : 0);
        break;
    }
    constexpr int64_t fast = 1499, fastest = 2999;
    // Speed only raises the class: a Pentium 4 of class 3 becomes 4 at 2400 MHz and 5 at 3000.
    if (processorClass < 5 && speed > fastest)
        processorClass = 5;
    else if (processorClass < 4 && speed > fast)
        processorClass = 4;
    if (!TrimBlanks(brand).empty()) name = TrimBlanks(brand);
    // Gigahertz are rounded to tenths: 2394 gives (2394 + 50) / 100 = 24, shown as 2.40.
    // Collapsing also removes the leading blank that an empty name leaves.
    processor = CollapseBlanks(
        speed > 999 ? FormatText("%s @ %.2f GHz", name.c_str(), double((speed + 50) / 100) * 0.1)
                    : FormatText("%s @ %d MHz", name.c_str(), int(speed)));
}

void SystemInfo::Detect() {
    const platform::MachineInfo& machine = platform::GetMachineInfo();
    int64_t measured = MeasureSpeed();
    for (int i = 1; i < 10; ++i) {  // an interrupted measurement lies far off, and is left out
        const int64_t sample = MeasureSpeed();
        // Within 5 percent counts as good: at 2000 MHz a sample of 2100 is averaged in to give
        // 2050, and 2101 is left out.
        if (std::abs(sample - measured) * 20 <= measured) measured = (measured + sample) / 2;
    }
    Classify(machine.processorVendor, machine.processorBrand, machine.processorSignature, measured);
    totalMemory = availableMemory = machine.memoryBytes;
    // Takes the first driver, not the current one. Without a device or a driver the fields keep
    // their values.
    if (const VideoDriverInfo* driver = renderDevice ? renderDevice->GetVideoDriver(0) : nullptr) {
        driverName = driver->description;
        driverVersion = driver->driverVersion;
        // Copies the first eight bytes of the identifier, in the byte order of the machine.
        std::memcpy(&driverIdentifier, driver->identifier.data(), sizeof driverIdentifier);
    }
}
