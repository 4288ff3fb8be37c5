// The program does not start with too little memory or video memory.
#include "world/systemrequirements.h"

#include "game/osman.h"
#include "render/renderdevice.h"
#include "render/systeminfo.h"
#include "render/videodriver.h"
#include "world/vidman.h"

namespace {

constexpr uint64_t megabyte = 1 << 20;

}  // namespace

bool VidMan::CheckMemory() const {
    constexpr uint64_t leastSwap = 300, leastMemory = 512, granularity = 4;  // MB
    const char* missing = nullptr;
    if (systemInfo.availableMemory != 0 && systemInfo.availableMemory < leastSwap * megabyte)
        missing =
            "Insufficient disk swap space or virtual memory detected.  A minimum of 300 MB of swap space "
            "required.";
    else if ((systemInfo.totalMemory / megabyte + granularity) / granularity * granularity < leastMemory)
        missing = "Insufficient system memory detected.  A minimum of 512 MB required";
    if (missing) ShowMessage(missing, "Startup Error");
    return !missing;
}

const char* FindLackOfDisplay(const VideoDriver& driver) {
    constexpr uint64_t leastVideoMemory = 128;
    const uint64_t videoMemory = (driver.sharedMemory + driver.textureMemory + megabyte / 2) / megabyte;
    if (videoMemory < leastVideoMemory)
        return "Insufficient video memory detected.  A minimum of 128 MB of video memory required.";
    if (!renderDevice->CanCompressTextures())
        return "No support for texture compression found.  DXT texture compression required.";
    return nullptr;
}
