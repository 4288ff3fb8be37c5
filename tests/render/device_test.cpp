// What the device knows of its adapters, formats and shaders, and how it chooses.
#include <gtest/gtest.h>

#include "drawingdevice.h"
#include "render/systeminfo.h"

namespace {

using platform::SurfaceFormat;

TEST(RenderDevice, TranslatesPixelFormats) {
    D3D9Device device;
    // Each row is checked from format to code and from code to name. The block format counts as 1
    // bit, and both nullTarget and none have 0 bits, so only the code tells those two apart.
    const struct {
        SurfaceFormat format;
        int bits, code;
        const char* name;
    } cases[] = {{SurfaceFormat::a8r8g8b8, 32, rgb8888, "RGB_8888"},
                 {SurfaceFormat::x1r5g5b5, 16, rgb555, "RGB_555"},
                 {SurfaceFormat::d32, 32, depth32, "DEPTH_32"},
                 {SurfaceFormat::dxt3, 1, dxt3, "DXT3"},
                 {SurfaceFormat::nullTarget, 0, nullTarget, "NULLRT"},
                 {SurfaceFormat::none, 0, unknownFormat, "Unknown"}};
    for (const auto& one : cases) {
        const RenderDevice::FormatCode code = device.FromD3DFormat(one.format);
        EXPECT_EQ(code.bits, one.bits) << one.name;
        EXPECT_EQ(code.pixelFormat, one.code) << one.name;
        EXPECT_EQ(device.GetFormatName(one.code), one.name);
    }
    EXPECT_EQ(device.ToD3DFormat(dxt1, 16), SurfaceFormat::dxt1) << "blocks have no depth";
    // A depth that contradicts the format gives no result instead of a near match; without a
    // depth, the same code translates.
    EXPECT_EQ(device.ToD3DFormat(rgb2101010, 16), std::nullopt);
    EXPECT_EQ(device.ToD3DFormat(rgb2101010), SurfaceFormat::a2r10g10b10);
}

TEST(RenderDevice, ChoosesTheShaderProfile) {
    // Both versions count together: 0x200 without a pixel version falls to 257, the same as no
    // shaders, while the pair 0x300 and 0x200 is refused. A limit lowers the outcome, so 0x300
    // twice under shaderModel2Limit gives the 1032 of a 0x200 pair.
    const struct {
        int vertex, pixel;
        uint32_t limit;
        int profile;  // 0: refused
    } cases[] = {{0x300, 0x300, 0, 2064},
                 {0x200, 0x200, 0, 1032},
                 {0x101, 0x104, 0, 514},
                 {0, 0, 0, 257},
                 {0x200, 0, 0, 257},
                 {0x300, 0x200, 0, 0},
                 {0x300, 0x300, shaderModel2Limit, 1032},
                 {0x300, 0x300, shaderModel3Limit, 2064}};
    for (const auto& one : cases) {
        // A new device for each row keeps the limit and profile of one case out of the next. The
        // limit has to be set first, because SetShaderVersions chooses the profile under it.
        D3D9Device device;
        device.SetShaderModelLimit(one.limit);
        EXPECT_EQ(device.SetShaderVersions(one.vertex, one.pixel), one.profile ? 0 : -1);
        if (one.profile)
            EXPECT_EQ(device.GetShaderCaps().profile, one.profile) << one.vertex << " " << one.pixel;
        else
            EXPECT_EQ(GetEngineError().text,
                      "Programmable shader support at some whack level I can't handle.");
    }
}

TEST(VideoDriver, ListsFindsAndSetsModes) {
    VideoDriver driver;
    // The height follows from the width at 4:3, so 800 gives 600 and 1024 gives 768.
    for (const auto& [width, refresh] : {std::pair(800, 60), {800, 75}, {1024, 60}})
        EXPECT_EQ(driver.AddMode(width, width * 3 / 4, rgb8888, refresh), 0);
    // A mode that is already listed is refused with -3 and not added, so the count below stays 3.
    EXPECT_EQ(driver.AddMode(800, 600, rgb8888, 75), -3);
    EXPECT_EQ(driver.GetModeCount(), 3);
    // Modes that differ only in refresh rate count once here: 800 x 600 at 60 and 75 is one, 1024
    // x 768 the other.
    EXPECT_EQ(driver.GetModeCount(VideoDriver::distinctModes), 2);
    EXPECT_EQ(driver.FindMode(800, 600, rgb8888, 75), 1);
    EXPECT_EQ(driver.GetRefreshRates(800, 600, rgb8888), (std::vector{60, 75}));

    DrawingDevice device;
    EXPECT_EQ(videoDrivers.GetDriver(0)->GetMode(0)->pixelFormat, rgb8888);
    // Changing a copy of the device's own request leaves its other values valid; the height of 180
    // turns up again in the error text below.
    VideoModeRequest request = device.request;
    request.width = 300;
    EXPECT_EQ(videoDrivers.SetVideoModeWindowed(0, request), 0) << "a window may have any size";
    EXPECT_EQ(device.Hardware().GetPresentParameters().width, 300);
    // Full screen needs a mode from the driver's list, unlike a window, so the odd width of 301
    // fails.
    request.width = 301, request.flags = VideoModeRequest::fullScreen;
    EXPECT_EQ(videoDrivers.SetVideoMode(0, request), -1);
    EXPECT_EQ(GetEngineError().text, "Error setting video mode 301 x 180 x 8");
}

TEST(VideoDriver, FindsAModeAgainOnAnotherMonitor) {
    VideoDriver driver;
    for (const auto& [width, height, format, refresh] : {std::tuple(800, 600, rgb8888, 60),
                                                         {1920, 1080, rgb8888, 24},
                                                         {1920, 1080, rgb8888, 60},
                                                         {1920, 1080, rgb565, 60}})
        ASSERT_EQ(driver.AddMode(width, height, format, refresh), 0);
    const DesktopMode fullHD{1920, 1080, rgb8888};
    // The earlier number wins if its mode still fits: modes 2 and 3 share size and rate, yet
    // number 3 is found again. Otherwise the size is looked up and the nearest rate taken, so 59
    // leads to 60, not 24. An unknown size falls back to the desktop's: 144 is 84 away from 60 but
    // 120 from 24, which gives mode 2. With an empty desktop nothing is left, hence -1. The rate
    // INT32_MIN checks an extreme, as its distance from 60 does not fit in 32 bits.
    const struct {
        std::string_view what;
        VideoMode earlier;
        DesktopMode desktop;
        int number;
    } cases[] = {
        {"the same", {.number = 1, .width = 1920, .height = 1080, .refresh = 24}, fullHD, 1},
        {"the same with fewer colours", {.number = 3, .width = 1920, .height = 1080, .refresh = 60}, {}, 3},
        {"another number", {.number = 2, .width = 800, .height = 600, .refresh = 60}, fullHD, 0},
        {"another rate", {.number = 0, .width = 1920, .height = 1080, .refresh = 59}, fullHD, 2},
        {"a damaged rate", {.number = 0, .width = 800, .height = 600, .refresh = INT32_MIN}, fullHD, 0},
        {"no such size", {.number = 0, .width = 2560, .height = 1440, .refresh = 144}, fullHD, 2},
        {"nor the desktop's", {.number = 0, .width = 2560, .height = 1440, .refresh = 60}, {}, -1},
    };
    for (const auto& c : cases) EXPECT_EQ(driver.FindModeAgain(c.earlier, c.desktop), c.number) << c.what;
}

TEST(RenderDevice, TellsAdaptersOfOneNameApart) {
    DrawingDevice device;
    VideoDriverInfo info = *renderDevice->GetVideoDriver(0);
    const std::string name = info.description;
    // Only the adapter number differs from the first entry; the description stays equal, which is
    // what brings on the suffix.
    info.adapter = 1;
    renderDevice->AddVideoDriver(info);
    EXPECT_EQ(renderDevice->GetVideoDriver(1)->description, name + " Secondary");
    EXPECT_TRUE(renderDevice->RemoveVideoDriver(renderDevice->GetVideoDriver(1)));
    // The first three groups are read as little-endian numbers, so bytes 1, 2, 3, 4 print as
    // 04030201, while the last eight bytes keep their order.
    EXPECT_EQ(renderDevice->FormatGUID({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}),
              "04030201-0605-0807-090A-0B0C0D0E0F10");
}

TEST(NullDevice, AnswersWithoutDrawing) {
    NullDevice device;
    // CreateTexture and its companions take no device argument, so the global pointer has to name
    // this one while they run.
    renderDevice = &device;
    EXPECT_EQ(device.Present(), 0);
    EXPECT_EQ(device.GetTextureFormat(32, true), unknownFormat);
    EXPECT_EQ(device.GetColorWriteMask(), 15u);
    EXPECT_EQ(device.GetScanLine(), -1);
    EXPECT_FALSE(device.CreateQuery("Any", platform::QueryKind::event));
    EXPECT_TRUE(device.LoadTextureToVideo(nullptr));
    // The null device keeps no states: 1 is written and 0 is read back.
    device.SetRenderState(platform::RenderState::fillMode, 1u);
    EXPECT_EQ(device.GetRenderState(platform::RenderState::fillMode), 0u);
    EXPECT_EQ(device.GetDesktopMode(0)->width, 0);
    Texture* texture = CreateTexture("Known", 64, 32, rgb8888, Texture::systemTexture);
    // An assertion that ends the test is needed here, since the lines below use the pointer.
    ASSERT_TRUE(texture) << GetEngineError().text;
    // The lookup ignores case, and the texture is registered although it has no memory to lock.
    EXPECT_EQ(FindTexture("known"), texture);
    EXPECT_FALSE(texture->Lock());
    ReleaseTexture(texture);
    // The device is a local object, so the global pointer must not outlive it; it is cleared only
    // after the texture has been released.
    renderDevice = nullptr;
}

TEST(SystemInfo, NamesAndRatesProcessors) {
    // With an empty brand the name comes from vendor and signature; a given brand is used instead,
    // with its spaces trimmed and runs reduced to one. Speeds are in MHz and print as GHz with two
    // decimals from the thousands on: 1700 becomes 1.70 GHz, 950 stays MHz. The class does not
    // follow speed alone, as the 400 MHz Pentium III gets 1 and the 950 MHz Pentium MMX gets 0.
    const struct {
        const char *vendor, *brand;
        uint32_t signature;
        int64_t speed;
        const char* text;
        int processorClass;
    } cases[] = {
        {"GenuineIntel", "", 0xF24, 2400, "Intel Pentium 4 @ 2.40 GHz", 4},
        {"GenuineIntel", "", 0x673, 400, "Intel Pentium III @ 400 MHz", 1},
        {"AuthenticAMD", "", 0x681, 1700, "AMD Athlon (tm) Processor @ 1.70 GHz", 4},
        {"AuthenticAMD", "  AMD   Ryzen 7  ", 0x820F12, 3600, "AMD Ryzen 7 @ 3.60 GHz", 5},
        {"GenuineIntel", "", 0x543, 950, "Intel Pentium MMX @ 950 MHz", 0},
    };
    for (const auto& one : cases) {
        SystemInfo info;
        info.Classify(one.vendor, one.brand, one.signature, one.speed);
        EXPECT_EQ(info.processor, one.text);
        EXPECT_EQ(info.processorClass, one.processorClass) << one.text;
    }
}

}  // namespace
