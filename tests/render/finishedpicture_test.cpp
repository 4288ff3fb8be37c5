// The shaders that turn the drawn scene into the finished picture, with the constants that they expect.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <set>

#include "render/drawingdevice.h"
#include "render/paintedtexture.h"
#include "render/polygon.h"
#include "support/picture.h"

namespace {

// Runs screen-filling shader passes on a small drawing device and checks pixels of the presented
// picture. A caller sets the pixel shader constants first, then `Run` draws one quad with its
// source textures into a target, or onto the screen when the target is null. `Expose` chains such
// passes through targets that it finds by name, so a test has to make them beforehand. Constants
// stay set from one pass to the next, which makes the order of the calls matter.
class FinishedPicture : public testing::Test {
  protected:
    static constexpr int width = 64, height = 32;

    Texture* MakeTarget(const char* name, int w, int h, int format) {
        // These targets are drawn to and sampled without depth. A failure is reported but does not
        // end the test here, and the null pointer still goes back to the caller.
        constexpr uint32_t kind =
            Texture::videoTexture | Texture::renderTarget | Texture::noZBuffer | Texture::ownFormat;
        Texture* const target = CreateTexture(name, w, h, format, kind);
        EXPECT_TRUE(target) << GetEngineError().text;
        return target;
    }
    // Draws a quad over the whole target, or the screen.
    void Run(const char* shader, Texture* target, std::initializer_list<Texture*> sources) {
        Polygon* const quad = CreatePolygon(Polygon::screen, nullptr);
        const float w = float(target ? target->width : device.request.width);
        const float h = float(target ? target->height : device.request.height);
        const float corners[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
        // Direct3D 9 puts pixel centres at whole coordinates. The shift by half a pixel makes
        // texels meet pixels: on a target 64 wide the quad runs from -0.5 to 63.5.
        for (int i = 0; i < 4; ++i)
            quad->SetScreenVertex(i, w * corners[i][0] - 0.5f, h * corners[i][1] - 0.5f, 0, corners[i][0],
                                  corners[i][1], 0xFFFFFFFF);
        // The order of the list decides the slot: the first texture is in slot 0, the second in
        // slot 1.
        int slot = 0;
        for (Texture* const source : sources) quad->SetLayerFrameTexture(source, slot++, 0);
        Shader* const found = renderDevice->FindShader(shader, true);
        ASSERT_TRUE(found) << shader;
        quad->SetLayerShaderByName(found, "");
        EXPECT_EQ(quad->Draw(target, nullptr), 0);
        DestroyPolygon(quad);
    }
    static void Set(int first, std::array<float, 4> values) {
        SetPixelShaderConstants(first, values.data(), 1);
    }
    static void SetLoops(int x, int y) {
        // An integer register for a loop holds the number of rounds, the first index and the step.
        // The two loops here start at 0 and step by 1.
        const int loops[] = {x, 0, 1, 0, y, 0, 1, 0};
        SetPixelShaderConstantsI(0, loops, 2);
    }
    static void SetSize(const Texture& source, float z, float w) {
        // The first two values are the size of one texel of the source, 1/64 for a side of 64. The
        // pass chooses the other two.
        Set(9, {1 / float(source.width), 1 / float(source.height), z, w});
    }

    // A scene with half that light on its left, double that light on its right and a lamp, as the eye sees it
    // once it has adapted.
    platform::ImageRef Expose(float light, bool glows) {
        // The light is part of the name, so scenes of different light do not share one.
        const std::string name = "SCENE" + std::to_string(light);
        Texture& painted = PaintTexture(name.c_str(), width, [=](int x, int y) {
            const bool lamp = std::abs(x - 16) < 2 && std::abs(y - 32) < 4;
            // Light becomes a display value by the power 1/2.2. For a light of 0.3 the left half
            // has 0.15 and is painted as 107, the right half has 0.6 and is painted as 202.
            const uint32_t value =
                lamp ? 255 : uint32_t(255 * std::pow(x < 32 ? light / 2 : light * 2, 1 / 2.2f));
            // The multiplication copies the value into red, green and blue: 0x6B becomes 0x6B6B6B.
            return 0xFF000000 | value * 0x10101;
        });
        const auto find = [](const char* target) { return FindTexture(target); };
        Texture *const t0 = find("T0"), *const t1 = find("T1"), *const t2 = find("T2"),
                       *const t3 = find("T3"), *const t5 = find("T5"), *const t6 = find("T6"),
                       *const t8 = find("T8");
        return device.DrawFrame(0, [&] {
            const bool off = false, on = true;
            // An earlier call leaves constant 2 on and constant 4 as its `glows` said, so each
            // exposure starts by switching them off.
            for (const int n : {2, 4, 8}) SetPixelShaderBoolConstants(n, &off, 1);
            Run("L2Luminance", t0, {&painted});
            Set(1, {0, 4, 0.5f, 0});
            SetSize(*t0, 4, 0.0625f), SetLoops(1, 1);
            Run("L2BrightPassDownSample", t1, {t0});
            SetSize(*t1, 4, 0.0625f);
            Run("L2DownSample4x4", t2, {t1});
            SetSize(*t2, 4, 0.0625f);
            Run("L2DownSample4x4", t3, {t2});
            SetPixelShaderBoolConstants(2, &on, 1);
            SetSize(*t3, 0.1f, 0);
            Run("L2DownSample4x4", t6, {t3});
            Set(0, {0, 0, 0, 0}), Set(10, {0, 1 / float(t6->width), 2, 1}), SetLoops(1, 1);
            Run("L2LumHistogram", t5, {t6});
            // One setting serves both blurs, because T1 and T8 have the same size.
            Set(10, {1 / float(t1->width), 1 / float(t1->height), 0, 0});
            Run("L2HorzBlur", t8, {t1});
            // The blur goes through T8 and back, since a pass must not read the target that it
            // writes. It replaces the content of T1, so it has to follow the passes that shrink T1
            // into T2.
            Run("L2VertBlur", t1, {t8});
            Set(0, {0, 1 / 36.0f, 0, 1 / 1.8f});
            // Exposures with and without glow are the same up to here and differ in this constant
            // alone.
            SetPixelShaderBoolConstants(4, &glows, 1);
            Run("L2LuminanceAdjust", nullptr, {&painted, t5, t1});
        });
    }

    DrawingDevice device;
};

// The lowest byte is enough, as red, green and blue are equal in these pictures.
int Gray(const platform::ImageRef& picture, int x, int y) { return int(GetPixel(picture, x, y) & 255); }

TEST_F(FinishedPicture, AdaptsToTheLightAndGlows) {
    MakeTarget("T0", width, height, float16);
    MakeTarget("T1", 64, 64, float1616);
    MakeTarget("T2", 16, 16, float16);
    MakeTarget("T3", 4, 4, float16);
    MakeTarget("T5", 1, 1, float32);
    MakeTarget("T6", 8, 1, float3232);
    MakeTarget("T8", 64, 64, float16);
    const platform::ImageRef bright = Expose(0.3f, false), dark = Expose(0.03f, false),
                             glowing = Expose(0.3f, true);
    // The painted scene is 64 wide and the screen 320, so one texel covers 5 pixels. The lamp ends
    // at texel 18, which is pixel 90, and 96 lies just outside it.
    const int left = 20, right = 300, middle = 90, besideLamp = 96;
    EXPECT_NEAR(Gray(bright, right, middle), Gray(dark, right, middle), 12);
    EXPECT_GT(Gray(bright, right, middle), Gray(bright, left, middle) + 30);
    // The left half of the dark scene is painted as 37, so it passes only if the exposure has made
    // it brighter.
    EXPECT_GT(Gray(dark, left, middle), 40);
    EXPECT_GT(Gray(glowing, besideLamp, middle), Gray(bright, besideLamp, middle) + 5);
}

TEST_F(FinishedPicture, SmoothsEdges) {
    Texture* const luminance = MakeTarget("F1", 320, 180, rgb8888);
    // The edge is steep: it moves by one column in four rows of the texture. Screen row 90 shows
    // about row 160 of the texture, which puts the edge near column 40.
    Texture& steps =
        PaintTexture("STEPS", 320, [](int x, int y) { return x * 4 < y ? 0xFF202020u : 0xFFE0E0E0u; });
    const platform::ImageRef picture = device.DrawFrame(0, [&] {
        // The second pass reads what this one has written to F1, so they cannot change places.
        Run("L2AlphaToLum", luminance, {&steps});
        Set(10, {1 / 320.0f, 1 / 180.0f, 0, 0});
        Run("L2FXAA", nullptr, {luminance});
    });
    std::set<int> shades;
    // A hard edge would give the two painted shades alone. A third one shows that the sides were
    // blended.
    for (int x = 0; x < 60; ++x) shades.insert(Gray(picture, x, 90));
    EXPECT_GE(shades.size(), 3u) << "between the two sides of the edge";
    EXPECT_EQ(Gray(picture, 5, 90), 0x20);
    EXPECT_EQ(Gray(picture, 55, 90), 0xE0);
}

}  // namespace
