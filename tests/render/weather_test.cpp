// Rain, clouds before the sun, and tyres on the ground: shaders that get constants from their effect.
#include <gtest/gtest.h>

#include <random>

#include "render/drawingdevice.h"
#include "render/paintedtexture.h"
#include "render/polygon.h"
#include "render/shape.h"
#include "support/picture.h"

namespace {

// The device is declared first, so it is built before the library and destroyed after it.
class WeatherShaders : public testing::Test {
  protected:
    void SetUp() override {
        PaintTexture("WHITE", 4, [](int, int) { return 0xFFFFFFFFu; });
        scene = CreateEmptyScene();
        view = scene->CreateView("Main");
        view->SetEnabled(true);
        // On a black background, whatever is brighter in the picture was drawn by the shader under
        // test.
        view->SetClearColor(0);
        view->SetViewport(0, 0, 320, 180);
        view->SetClipPlanes(0.1f, 200);
    }
    Material& MakeMaterial(const char* shader) {
        return *library.CreateMaterial("THING", 0, 0, "WHITE", shader);
    }
    platform::ImageRef Draw() {
        scene->Render(false);
        EXPECT_EQ(renderDevice->Present(), 0);
        return device.Hardware().GetFrontBuffer();
    }
    // Sends one register of four floats. The array is a copy, so a braced list can be passed and
    // lives until the call returns.
    static void Set(int first, std::array<float, 4> values) {
        SetVertexShaderConstants(first, values.data(), 1);
    }

    DrawingDevice device;
    MaterialLibrary library;
    Scene* scene = nullptr;
    View* view = nullptr;
};

TEST_F(WeatherShaders, RainFallsBesideDryZones) {
    Shape drops("DROPS");
    // The fixed seed puts the drops at the same places in each run, which keeps the counts below
    // repeatable.
    std::minstd_rand random(1);
    std::uniform_real_distribution<float> place(0, 1);
    constexpr int count = 500;
    for (int i = 0; i < count; ++i) {
        const Vec3 point{place(random), place(random), place(random)};
        // The four corners share one point and differ just in u and v. The quad has no area until
        // the vertex shader spreads it.
        for (const auto& [u, v] : {std::pair(0.f, 0.f), {0, 1}, {1, 1}, {1, 0}})
            drops.Add(point, {}, {}, u, v);
        drops.Quad(4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3);
    }
    scene->SetFogColor(255, 255, 255);  // the drops take the fog's colour, the light of the horizon
    Material& material = MakeMaterial("L2RAINDROPS");
    material.flags |= Material::twoSided;
    material.SetBlend(platform::blendSourceAlpha, platform::blendInverseSourceAlpha);
    PlaceShape(*scene, drops.Finish(), material);

    int dryZones = 0;
    Shader* const rain = renderDevice->FindShader("L2RAINDROPS", false);
    ASSERT_TRUE(rain);
    // The lambda refers to locals of this test, so a change of dryZones reaches the next Draw
    // without a new callback, and nothing may be drawn with this shader once the test has
    // returned. With userDefinedConstants alone, it must send the view's matrix itself.
    rain->passes[0].vertex->SetCallback(userDefinedConstants, [&](VertexShader&, View* seen, MeshPart*) {
        constexpr float side = 10;
        SetVertexShaderConstants(0, seen->viewProjection.Data(), 4);
        Set(8, {-3 * side, -3 * side, -3 * side, side}), Set(10, {1, 1, 1, 1}), Set(11, {0, 0, 0, 1});
        Set(12, {1, 4, 1, 1}), Set(14, {0, 0, side / 2, 0}), Set(15, {0.05f, -0.4f, 0, 0});
        Set(84, {1, 0, 0, 0});  // the dry zone: all that lies to the left
        // These five planes give -1 for every point, the same sign that plane 84 gives where x is
        // below 0. They therefore do not narrow the zone.
        for (int i = 85; i < 90; ++i) Set(i, {0, 0, 0, -1});
        // A loop register holds count, start and step: the shader goes through the zones 0 times
        // or once.
        const int zones[] = {dryZones, 0, 1, 0};
        SetVertexShaderConstantsI(3, zones, 1);
    });
    const auto countDrops = [](const platform::ImageRef& picture, int from, int to) {
        // The picture is copied into a system image, which can then be locked and read by the
        // processor.
        const auto copy = platform::CreateSystemImage({.width = 320, .height = 180});
        platform::CopyPixels({copy}, nullptr, {picture}, nullptr, platform::Filter::none);
        platform::GraphicsDevice none;
        const platform::LockedPixels pixels = none.Lock({copy}, nullptr, true);
        int wet = 0;
        // Rows are pitch bytes apart, which may be more than 320 * 4. One channel is enough to
        // judge by, since the drops are white.
        for (int y = 0; y < 180; ++y)
            for (int x = from; x < to; ++x)
                wet += static_cast<const uint8_t*>(pixels.pixels)[y * pixels.pitch + 4 * x] > 64;
        return wet;
    };
    const platform::ImageRef everywhere = Draw();
    // The columns from 150 to 170 are left out, because drops near the edge of the zone may reach
    // across it.
    EXPECT_GT(countDrops(everywhere, 0, 150), 50);
    EXPECT_GT(countDrops(everywhere, 170, 320), 50);
    dryZones = 1;
    const platform::ImageRef right = Draw();
    EXPECT_EQ(countDrops(right, 0, 150), 0);
    EXPECT_GT(countDrops(right, 170, 320), 50);
}

TEST_F(WeatherShaders, TyresLieFlatOnTheGround) {
    PlaceShape(*scene, MakeBall("TYRE"), MakeMaterial("L2BumpSpecMapT0LerpAllVertexAlpha"))
        ->SetPosition({0, 0, 2});
    Shader* const tyre = renderDevice->FindShader("L2BumpSpecMapT0LerpAllVertexAlpha", false);
    ASSERT_TRUE(tyre);
    // The height of the ground, captured by reference. At -1 it lies too low to touch the ball's
    // lowest visible row; at -0.3 it lifts that part out of row 116.
    float ground = -1;
    // The first two groups leave the matrix and the lights to the engine, so the callback adds
    // just its own two registers.
    tyre->passes[0].vertex->SetCallback(viewProjConstants | materialLightConstants | userDefinedConstants,
                                        [&](VertexShader&, View*, MeshPart*) {
                                            Set(88, {0, 1, 0, ground});
                                            Set(89, {0, 0.3f, 0.5f, 0.5f});
                                        });
    // Draws a new frame at each call, so that the present ground counts. The mask drops alpha,
    // which says nothing about whether the ball is there.
    const auto isThere = [&](int y) { return (GetPixel(Draw(), 160, y) & 0xFFFFFF) != 0; };
    const int lowest = 116, middle = 90;
    EXPECT_TRUE(isThere(lowest));
    ground = -0.3f;
    EXPECT_FALSE(isThere(lowest));
    EXPECT_TRUE(isThere(middle));
}

TEST_F(WeatherShaders, CloudsHidePartOfTheSun) {
    Texture& cover = PaintTexture("COVER", 64, [](int x, int) { return x < 32 ? 0xFF000000u : 0xFFFFFFFFu; });
    Polygon* const quad = CreatePolygon(Polygon::screen, &cover);
    const float corners[4][2] = {{0, 0}, {0, 180}, {320, 180}, {320, 0}};
    for (int i = 0; i < 4; ++i)
        quad->SetScreenVertex(i, corners[i][0], corners[i][1], 0, corners[i][0] / 320, corners[i][1] / 180,
                              0xFFFFFFFF);
    quad->SetLayerShaderByName(renderDevice->FindShader("L2OccludedIntensity", true), "");
    const float size[] = {1 / 64.0f, 1 / 64.0f, 32, 32}, strength[] = {1, 0, 0.5f, 0};
    // Two loops of 64 steps, from 0 by 1, take 64 * 64 samples, as many as the cover has texels.
    const int loops[] = {64, 0, 1, 0, 64, 0, 1, 0};
    const platform::ImageRef picture = device.DrawFrame(0, [&] {
        SetPixelShaderConstants(9, size, 1), SetPixelShaderConstants(10, strength, 1);
        SetPixelShaderConstantsI(0, loops, 2);
        EXPECT_EQ(quad->Draw(nullptr, nullptr), 0);
    });
    // Half of the cover is white, so its mean is 255 / 2, near 128, and green has half of that,
    // 64.
    EXPECT_NEAR(int(GetPixel(picture, 160, 90) >> 16 & 255), 128, 4) << "half of the sun";
    EXPECT_NEAR(int(GetPixel(picture, 160, 90) >> 8 & 255), 64, 4) << "half as soft as without it";
}

}  // namespace
