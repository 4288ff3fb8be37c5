// States are cached: what the device has already is not sent again.
#include <gtest/gtest.h>

#include "drawingdevice.h"

namespace {

using platform::RenderState;

// The defaulted comparison lets a single EXPECT_EQ check the four states together.
struct BlendStates {
    uint32_t on, source, destination, alphaTest;
    friend bool operator==(const BlendStates&, const BlendStates&) = default;
};
BlendStates GetBlend() {
    const RenderDevice& d = *renderDevice;
    return {d.GetRenderState(RenderState::alphaBlend), d.GetRenderState(RenderState::sourceBlend),
            d.GetRenderState(RenderState::destinationBlend), d.GetRenderState(RenderState::alphaTest)};
}

// The steps share one device and run in order, so a state left by one step must be sent again when
// the next wants another value: after the first step, flags 0 has to bring 5 and 6 back to 2 and
// 1.
TEST(RenderStates, FollowTheBlendMode) {
    DrawingDevice device;
    using R = RenderDevice;
    // The low half of word is the source factor and the high half the destination: 0x60005 gives 5
    // and 6, 0x20005 gives 5 and 2.
    const struct {
        uint32_t flags, word;
        BlendStates expected;
    } steps[] = {
        {R::alphaBlending, 0x60005, {1, 5, 6, 0}}, {0, 0, {0, 2, 1, 0}},
        {R::alphaTest, 0, {0, 2, 1, 1}},           {R::additiveBlending, 0, {1, 2, 2, 0}},
        {0, R::opaqueBlend, {0, 2, 1, 0}},         {R::alphaBlending | R::alphaTest, 0x20005, {1, 5, 2, 1}}};
    for (const auto& step : steps) {
        renderDevice->SetBlendMode(step.flags, step.word, 63);
        EXPECT_EQ(GetBlend(), step.expected) << step.flags;
    }
}

TEST(RenderStates, ChooseTheTextureFilter) {
    DrawingDevice device;
    const int best = renderDevice->GetMaxAnisotropy();  // 1 for the software renderer
    // The last case asks for twice what the device can do and gets its best: with the software
    // renderer 2 is asked for and 1 is kept.
    const struct {
        int level, filter, anisotropy;
    } cases[] = {{-1, SamplerCache::pointFilter, 0},
                 {0, SamplerCache::bilinear, 1},
                 {1, SamplerCache::trilinear, 1},
                 {best * 2, SamplerCache::anisotropic, best}};
    for (const auto& one : cases) {
        renderDevice->SetTextureFilter(one.level);
        EXPECT_EQ(renderDevice->GetSampler(3).GetFilter(), one.filter);
        EXPECT_EQ(renderDevice->GetSampler(3).GetMaxAnisotropy(), one.anisotropy);
    }
}

TEST(RenderStates, KnowWhereTexturesAreBound) {
    DrawingDevice device;
    Texture* texture = CreateTexture("Bound", 8, 8, rgb8888, Texture::systemTexture);
    ASSERT_TRUE(renderDevice->LoadTextureToVideo(texture));
    renderDevice->GetSampler(2).SetTexture(texture);
    renderDevice->GetSampler(5).SetTexture(texture);
    // Bit n stands for sampler n: 1 << 2 is 4 and 1 << 5 is 32, together 0x24.
    EXPECT_EQ(texture->samplerMask, 0x24u);
    renderDevice->GetSampler(2).ClearTexture();
    EXPECT_FALSE(texture->IsBoundToSampler(2));
    // Sampler 5 still holds the texture here, so the release must clear that binding too.
    ReleaseTexture(texture);
    EXPECT_FALSE(renderDevice->GetSampler(5).GetTexture()) << "what is gone is not bound";
}

TEST(RenderStates, KeepTheViewportInTheTarget) {
    DrawingDevice device;
    renderDevice->SetRenderTarget(nullptr);
    // The right edge, 639.9, is cut to 320, while the bottom edge, 99.9, just loses its fraction.
    renderDevice->SetViewport(10, 20, 639.9f, 99.9f);
    const RenderDevice::ScreenRect rect = renderDevice->GetScreenCopyRect();
    EXPECT_EQ(rect.width, 320);
    EXPECT_EQ(rect.height, 99);
}

}  // namespace
