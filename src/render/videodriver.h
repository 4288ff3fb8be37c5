// Video drivers, one for each display adapter, with their display modes, and the call that sets a mode.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/pooledlist.h"

namespace platform {
class Window;
}

// The device's record of a display adapter.
struct VideoDriverInfo {
    uint32_t formatFlags = 0;  // `VideoDriver::Flags` of the formats
    int adapter = 0;
    std::array<uint8_t, 16> identifier = {};  // of the device
    uint64_t driverVersion = 0;               // four 16-bit parts, highest first
    std::string description;                  // differs from that of every other adapter
    int maxTextureWidth = 0, maxTextureHeight = 0;
};

struct VideoMode {
    uint32_t flags = 0;  // bit 0: its format also serves windows on the desktop
    int number = 0;      // in its driver's list
    int width = 0, height = 0;
    int bits = 0;
    int pixelFormat = 0;
    int refresh = 0;  // Hz, 0 any
};

struct DesktopMode {
    int width = 0, height = 0;
    int pixelFormat = 255;
};

struct VideoModeRequest {
    enum Flags : uint32_t {
        windowed = 0x1,
        fullScreen = 0x2,
        waitForBlank = 0x40,
        withoutShaders = 0x100,  // neither shader defines nor vertex declarations
        hdrTargets = 0x400,
        alternateTarget = 0x800,
        zTarget = 0x1000,
        screenAfterShadowMaps = 0x4000,
        alphaToCoverage = 0x40000,
        srgb = 0x100000,
    };
    int width = 0, height = 0;
    int pixelFormat = 0;
    int refresh = 0;  // Hz, 0 any
    uint32_t flags = 0;
    uint32_t multisampling = 0;          // wanted modes, bits of the driver's `multisampling`
    uint32_t deviceFlags = 0;            // added to the device's, `DeviceFlag`
    platform::Window* window = nullptr;  // the window that shows the frames
};

class VideoDriver {
  public:
    enum Flags : uint32_t {
        rasterization = 0x2,
        waitsForBlank = 0x8,
        readsScanLine = 0x10,
        depthTextures = 0x20,
        shadowCompare = 0x40,  // depth textures can compare as they are read
        depth24Fetch = 0x80,
        alphaToCoverage = 0x100,
        supersampledAlpha = 0x200,
        nullTargets = 0x400,
        transformAndLight = 0x200000,
        pureDevice = 0x400000,
        rgb888Screen = 0x8000000,
        rgb8888Screen = 0x10000000,
        rgbX888Screen = 0x20000000,
        formatFlags = rgb888Screen | rgb8888Screen | rgbX888Screen,
    };
    // For GetModeCount: modes that differ in their refresh rate alone count once.
    static constexpr int distinctModes = 32;

    uint32_t flags = 0;
    std::string name;
    // A bit for each number of samples that the adapter can do: 0x1 for 2, 0x4 for 3, 0x2 for 4, 0x8 for 5
    // and so on. A request may also have bits from 0x10000 on, for quality levels, which no adapter offers.
    uint32_t multisampling = 0;
    int adapter = 0;
    uint64_t sharedMemory = 0, textureMemory = 0;  // bytes

    void Reset();
    std::string GetVersionString() const;  // "9.18.0013.4052"
    int GetModeCount(int kind = 0) const;
    int GetLastModeIndex() const { return int(modes.size()) - 1; }
    const VideoMode* GetMode(int n) const {
        return n >= 0 && n < int(modes.size()) ? &modes[size_t(n)] : nullptr;
    }
    VideoMode* GetMode(int n) { return n >= 0 && n < int(modes.size()) ? &modes[size_t(n)] : nullptr; }
    // The number of the first mode that matches, 0 when none does; a refresh rate of 0 matches any.
    int FindMode(int width, int height, int pixelFormat, int refresh) const;
    // The number that a mode of an earlier start has now, when another monitor may be connected: that of the
    // same size with the nearest refresh rate. A monitor without the size gives the desktop's, or -1.
    int FindModeAgain(const VideoMode& earlier, const DesktopMode& desktop) const;
    std::vector<int> GetRefreshRates(int width, int height, int pixelFormat) const;  // empty: engine error
    int AddMode(int width, int height, int pixelFormat, int refresh);                // -3 when there is one
    [[nodiscard]] int SetMode(const VideoModeRequest& request, bool recreate);       // 0 or -1

  private:
    std::vector<VideoMode> modes;
};

// The video drivers, in the order of the adapters.
class VideoDriverList {
  public:
    void Enumerate();
    // Set a mode of driver n, which becomes the current driver. They give 0, or -1 with the engine error set.
    // `SetVideoModeWindowed` creates an existing device anew.
    [[nodiscard]] int SetVideoMode(int n, const VideoModeRequest& request);
    [[nodiscard]] int SetVideoModeWindowed(int n, const VideoModeRequest& request);
    void Clear();
    int Count() const { return int(drivers.size()); }
    VideoDriver* GetDriver(int n) const { return n >= 0 && n < Count() ? drivers[size_t(n)].get() : nullptr; }
    void SetCurrent(const VideoDriver* driver);

  private:
    int SetMode(int n, const VideoModeRequest& request, bool recreate);
    std::vector<std::unique_ptr<VideoDriver>> drivers;
    int current = -1;
};
inline VideoDriverList videoDrivers;

// The desktop's mode on the first adapter; none with the engine error set.
std::optional<DesktopMode> GetDesktopMode();
