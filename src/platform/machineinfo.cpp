// What the machine is: its system, memory and processor.
#include <sys/utsname.h>
#include <unistd.h>

#include <fstream>
#if defined(__x86_64__)
#include <cpuid.h>
#endif

#include "platform/system.h"

namespace platform {

namespace {

MachineInfo ReadMachineInfo() {
    MachineInfo info;
    utsname name{};
    uname(&name);
    // A release such as "6.1.0-18" gives 6, 1 and 0. Reading stops at the first part that does not
    // fit, and the fields after it stay as they were.
    sscanf(name.release, "%d.%d.%d", &info.osMajor, &info.osMinor, &info.osBuild);
    info.osName = name.sysname;
    std::ifstream release("/etc/os-release");
    // The prefix has 13 characters, and the closing quote is one more to leave out.
    for (std::string line; std::getline(release, line);)
        if (line.starts_with("PRETTY_NAME=\"")) info.osName = line.substr(13, line.size() - 14);
    info.memoryBytes = uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE));
#if defined(__x86_64__)
    unsigned r[4];
    const auto append = [](std::string& text, unsigned value) {
        for (int shift = 0; shift < 32; shift += 8)
            if (const char c = char(value >> shift)) text += c;
    };
    // The vendor's name lies in EBX, EDX and ECX, in that order, four characters each with the
    // lowest byte first.
    if (__get_cpuid(0, &r[0], &r[1], &r[2], &r[3]))
        for (const int i : {1, 3, 2}) append(info.processorVendor, r[i]);
    if (__get_cpuid(1, &r[0], &r[1], &r[2], &r[3])) info.processorSignature = r[0];
    // Each of the three leaves holds 16 characters of the brand. `append` drops the zeros that
    // fill it up.
    for (unsigned leaf = 0x80000002; leaf <= 0x80000004; ++leaf)
        if (__get_cpuid(leaf, &r[0], &r[1], &r[2], &r[3]))
            for (const unsigned value : r) append(info.processorBrand, value);
#endif
    return info;
}

}  // namespace

const MachineInfo& GetMachineInfo() {
    static const MachineInfo info = ReadMachineInfo();
    return info;
}

}  // namespace platform
