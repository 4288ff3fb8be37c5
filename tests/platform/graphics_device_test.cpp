// The drawing device on the software renderer: one picture that uses most of it, and what a loss leaves.
#include <gtest/gtest.h>

#include <bit>
#include <cstring>

#include "platform/graphics.h"
#include "platform/shaders.h"
#include "support/picture.h"

using namespace platform;

namespace {

// A vertex already in screen pixels, with rhw as the reciprocal of w. The offsets 0, 16 and 20 in
// pixelElements must follow this layout.
struct PixelVertex {
    float x, y, z, rhw;
    uint32_t color;
    float u, v;
};
// A vertex for the shaders, 16 bytes long with the color at byte 12, as worldElements says.
struct WorldVertex {
    float x, y, z;
    uint32_t color;
};
constexpr VertexElement pixelElements[] = {{0, 0, VertexType::float4, VertexUsage::positionT, 0},
                                           {0, 16, VertexType::color, VertexUsage::color, 0},
                                           {0, 20, VertexType::float2, VertexUsage::texcoord, 0}};
constexpr VertexElement worldElements[] = {{0, 0, VertexType::float3, VertexUsage::position, 0},
                                           {0, 12, VertexType::color, VertexUsage::color, 0}};

// Vertex and pixel shaders have separate constant registers, so transform in c0 to c3 does not
// clash with tint in c2. Register c223 is the last float constant of ps_3_0.
constexpr char shaderText[] = R"(
float4x4 transform : register(c0);
float4 tint : register(c2);
float4 last : register(c223);
float4 beyond;
void DrawVertex(float3 position : POSITION, float4 color : COLOR0, out float4 place : POSITION,
                out float4 outColor : COLOR0) {
    place = mul(float4(position, 1), transform);
    outColor = color;
}
float4 DrawPixel(float4 color : COLOR0) : COLOR0 { return color * tint; }
float4 DrawAmounts() : COLOR0 { return float4(pow(tint.x, 3), sqrt(tint.y), -log2(tint.z), 1); }
float4 DrawTooMany() : COLOR0 { return tint + last + beyond; }
)";

// Each call makes a new shader object, even for the same entry. A failure is reported with the
// compiler's messages and gives a null reference.
ShaderCodeRef Compile(std::string_view entry, std::string_view profile) {
    std::string messages;
    ShaderSource source;
    source.text = shaderText, source.fileName = "test", source.entry = entry, source.profile = profile;
    auto code = CompileShader(source, messages);
    EXPECT_TRUE(code) << messages;
    return code ? std::make_shared<ShaderCode>(*code) : nullptr;
}

Color Checks(const float place[3], const float*, const void*) {
    // For places from 0 to 1 this gives a board of four by four squares. Dark squares are
    // transparent in the left half and opaque in the right, which gives the alpha test something
    // to cut: (0.3, 0.1) yields 1 + 0, odd, so dark with alpha 0.
    const bool light = (int(place[0] * 4) + int(place[1] * 4)) % 2 == 0;
    return light ? Color{1, 1, 0.5f, 1} : Color{0.2f, 0.3f, 0.8f, place[0] < 0.5f ? 0.0f : 1.0f};
}

class GraphicsDeviceTest : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(device.Open());
        ASSERT_TRUE(device.Create({.width = 320, .height = 180}));
        // The managed image, the layouts and the shaders survive a loss of the device, so they are
        // made once. What must be made again afterwards is in MakeVideoResources.
        checks = device.CreateImage({.memory = ImageMemory::managed, .width = 16, .height = 16});
        FillPixels(checks, Checks, nullptr);
        pixelLayout = device.CreateVertexLayout(pixelElements);
        worldLayout = device.CreateVertexLayout(worldElements);
        vertexShader = Compile("DrawVertex", "vs_2_0"), pixelShader = Compile("DrawPixel", "ps_2_0");
        MakeVideoResources();
    }
    // Called again after a Reset. Assigning the members also drops the fixture's references to the
    // old resources.
    void MakeVideoResources() {
        vertices = device.CreateBuffer(BufferKind::vertices, 4096, BufferUse::dynamic);
        indices = device.CreateBuffer(BufferKind::indices16, 64, BufferUse::plain);
        target =
            device.CreateImage({.memory = ImageMemory::video, .width = 64, .height = 64, .target = true});
        // As large as the back buffer, with which it is used.
        zBuffer = device.CreateImage({.format = SurfaceFormat::d24x8,
                                      .memory = ImageMemory::video,
                                      .width = 320,
                                      .height = 180,
                                      .target = true});
    }
    template <class Vertex>
    void Send(std::initializer_list<Vertex> list) {
        // Each call writes from the start of the same buffer, so vertices must be drawn before the
        // next Send.
        void* data = device.LockBuffer(*vertices, 0, 0, BufferLock::discard);
        ASSERT_TRUE(data);
        std::memcpy(data, list.begin(), list.size() * sizeof(Vertex));
        device.UnlockBuffer(*vertices);
        // The stride comes from the vertex type, so the layout set by the caller must describe
        // that same type.
        device.SetStream(0, vertices, 0, sizeof(Vertex));
    }
    void DrawQuad(float x, float y, float width, float height, uint32_t color, float repeat = 1) {
        device.SetVertexLayout(pixelLayout);
        // The corners run clockwise on the screen, where y points down, and the fan makes two
        // triangles of them. A repeat of 2 shows the texture twice in each direction.
        Send<PixelVertex>({{x, y, 0, 1, color, 0, 0},
                           {x + width, y, 0, 1, color, repeat, 0},
                           {x + width, y + height, 0, 1, color, repeat, repeat},
                           {x, y + height, 0, 1, color, 0, repeat}});
        EXPECT_TRUE(device.Draw(Primitive::triangleFan, 0, 2));
    }
    void Set(RenderState state, uint32_t value) { device.SetState(state, value); }

    // Draws quads: with textures, translucent, cut by alpha and by the scissor rectangle. Also two triangles
    // with shaders that cut each other, lines, and a copy of another target in a corner.
    void DrawPicture() {
        ASSERT_TRUE(device.BeginScene());
        // The picture is drawn more than once on one device, and the end of a run leaves other
        // culling behind, so the states are set here again.
        Set(RenderState::depthTest, 0);
        Set(RenderState::cullMode, cullNone);
        device.SetRenderTarget(0, {target});
        device.SetDepthStencil({});
        device.Clear(nullptr, true, 0xFF008040, false);
        // Covers x from 16 to 48 and y from 16 to 32 of the small target; the copy at the end
        // shows part of it.
        DrawQuad(16, 16, 32, 16, 0xFFFFFFFF);

        // An empty surface selects the back buffer again.
        device.SetRenderTarget(0, {});
        device.SetDepthStencil({zBuffer});
        device.Clear(nullptr, true, 0xFF303040, true);
        device.SetTexture(0, checks);
        device.SetStageState(0, StageState::colorOperation, stageModulate);
        // White vertices leave the texture colors unchanged when the two are multiplied.
        DrawQuad(10, 10, 80, 80, 0xFFFFFFFF, 2);
        // Pixels with alpha below 128 are dropped, which cuts the dark squares out of the left
        // half.
        Set(RenderState::alphaTest, 1), Set(RenderState::alphaReference, 128);
        Set(RenderState::alphaCompare, compareGreaterEqual);
        DrawQuad(10, 100, 70, 70, 0xFFFFFFFF);
        Set(RenderState::alphaTest, 0);
        device.SetTexture(0, nullptr);
        Set(RenderState::alphaBlend, 1);
        Set(RenderState::sourceBlend, blendSourceAlpha),
            Set(RenderState::destinationBlend, blendInverseSourceAlpha);
        // An alpha of 0x80 mixes about half red with what is there, partly the first quad and
        // partly the background.
        DrawQuad(50, 50, 60, 60, 0x80FF0000);
        Set(RenderState::alphaBlend, 0);
        Set(RenderState::scissorTest, 1);
        // The rectangle is left, top, right, bottom. Of the quad from x = 90 to 190, only the
        // strip from 100 to 120 remains.
        device.SetScissorRect({100, 10, 120, 170});
        DrawQuad(90, 120, 100, 30, 0xFFFF8000);
        Set(RenderState::scissorTest, 0);

        Set(RenderState::depthTest, 1);
        device.SetVertexLayout(worldLayout);
        device.SetVertexShader(vertexShader), device.SetPixelShader(pixelShader);
        // With the identity as transform, the positions below are clip coordinates. The tint
        // halves blue.
        constexpr float identity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1},
                        tint[4] = {1, 1, 0.5f, 1};
        device.SetVertexFloats(0, identity, 4), device.SetPixelFloats(2, tint, 1);
        // The depth of the first triangle is 0.3 + x and that of the second 0.7 - x. They meet at
        // x = 0.2, pixel column 192, where the depth test has to change from one to the other.
        Send<WorldVertex>({{-0.1f, -0.8f, 0.2f, 0xFFFF0000},
                           {0.2f, 0.8f, 0.5f, 0xFFFFFFFF},
                           {0.5f, -0.8f, 0.8f, 0xFF0000FF},
                           {-0.1f, 0.5f, 0.8f, 0xFF00FF00},
                           {0.5f, 0.5f, 0.2f, 0xFF00FF00},
                           {0.2f, -0.5f, 0.5f, 0xFF008000}});
        // Written on each run, since a loss leaves a new and empty index buffer.
        void* list = device.LockBuffer(*indices, 0, 0, BufferLock::plain);
        ASSERT_TRUE(list);
        constexpr uint16_t order[] = {0, 1, 2, 3, 4, 5};
        std::memcpy(list, order, sizeof order);
        device.UnlockBuffer(*indices);
        device.SetIndices(indices);
        // Both triangles run clockwise on the screen, so this culling must keep them.
        Set(RenderState::cullMode, cullCounterClockwise);
        EXPECT_TRUE(device.DrawIndexed(Primitive::triangles, 0, 6, 0, 2));
        // The lines use screen vertices, so drawing goes back to the fixed functions.
        device.SetVertexShader(nullptr), device.SetPixelShader(nullptr);

        Set(RenderState::depthTest, 0);
        device.SetVertexLayout(pixelLayout);
        Send<PixelVertex>({{250, 10, 0, 1, 0xFFFFFF00, 0, 0},
                           {310, 60, 0, 1, 0xFFFF00FF, 0, 0},
                           {250, 60, 0, 1, 0xFFFFFFFF, 0, 0},
                           {310, 10, 0, 1, 0xFFFFFFFF, 0, 0}});
        EXPECT_TRUE(device.Draw(Primitive::lines, 0, 2));
        // The 32 by 32 part is doubled to 64 by 64. The white quad begins at 16, 16 in it, so it
        // fills the lower right quarter of the corner, from 282, 132.
        const Rect corner{250, 100, 314, 164}, half{0, 0, 32, 32};
        EXPECT_TRUE(device.Stretch(device.GetBackBuffer(), &corner, {target}, &half, Filter::none));
        ASSERT_TRUE(device.EndScene());
    }

    GraphicsDevice device;
    ImageRef checks, target, zBuffer;
    BufferRef vertices, indices;
    VertexLayoutRef pixelLayout, worldLayout;
    ShaderCodeRef vertexShader, pixelShader;
};

TEST_F(GraphicsDeviceTest, DrawsTheSamePictureAfterALoss) {
    DrawPicture();
    EXPECT_EQ(device.Present(), PresentResult::shown);
    ExpectPicture(device.GetFrontBuffer(), "platform/graphics");

    // Until AllowReset is called, the lost device must refuse to reset, to make video images and
    // to draw.
    device.Lose(false);
    EXPECT_EQ(device.Present(), PresentResult::lost);
    EXPECT_FALSE(device.Reset(device.GetPresentParameters()));
    EXPECT_FALSE(device.CreateImage({.memory = ImageMemory::video}));
    EXPECT_FALSE(device.Draw(Primitive::lines, 0, 1));
    device.AllowReset();
    // The reset has to work although the fixture still holds the old video resources.
    ASSERT_TRUE(device.Reset(device.GetPresentParameters()));
    EXPECT_FALSE(device.LockBuffer(*vertices, 0, 0, BufferLock::discard)) << "the old one has no content";
    MakeVideoResources();
    DrawPicture();
    EXPECT_EQ(device.Present(), PresentResult::shown);
    // The same reference picture as before the loss, so nothing may differ after the resources are
    // made again.
    ExpectPicture(device.GetFrontBuffer(), "platform/graphics");
}

TEST_F(GraphicsDeviceTest, KeepsNothingOfShadersThatAreGone) {
    DrawPicture();
    // Weak references do not keep the shaders alive. Once the members are replaced, a shader could
    // live on only through the device.
    const std::weak_ptr oldVertex = vertexShader, oldPixel = pixelShader;
    vertexShader = Compile("DrawVertex", "vs_2_0"), pixelShader = Compile("DrawPixel", "ps_2_0");
    MakeVideoResources();
    DrawPicture();
    // Tested after a second picture, so the device may hold the old shaders until it has drawn
    // with the new ones.
    EXPECT_TRUE(oldVertex.expired() && oldPixel.expired());
    EXPECT_EQ(device.Present(), PresentResult::shown);
    ExpectPicture(device.GetFrontBuffer(), "platform/graphics");
}

TEST_F(GraphicsDeviceTest, TakesPowersRootsAndLogarithmsOfTheAmount) {
    device.SetPixelShader(Compile("DrawAmounts", "ps_2_0"));
    // Taken by amount, these give pow(1, 3) = 1, sqrt(1) = 1 and -log2(0.5) = 1, which is white.
    // With the signs kept, the root and the logarithm would have no real value.
    constexpr float belowZero[4] = {-1, -1, -0.5f, 0};
    device.SetPixelFloats(2, belowZero, 1);
    DrawQuad(0, 0, 320, 180, 0xFFFFFFFF);
    EXPECT_EQ(device.Present(), PresentResult::shown);
    EXPECT_EQ(GetPixel(device.GetFrontBuffer(), 160, 90), 0xFFFFFFFFu);
}

TEST_F(GraphicsDeviceTest, KeepsItsConstantsWhenAShaderNamesMoreThanThereAre) {
    constexpr float white[4] = {1, 1, 1, 1};
    device.SetPixelFloats(2, white, 1);
    // The second quad covers the first, so the pixel read below is from DrawPixel alone. It is
    // white only if c2 still holds the tint after the shader with too many constants has run.
    for (const char* entry : {"DrawTooMany", "DrawPixel"}) {
        device.SetPixelShader(Compile(entry, "ps_3_0"));
        DrawQuad(0, 0, 320, 180, 0xFFFFFFFF);
    }
    EXPECT_EQ(device.Present(), PresentResult::shown);
    EXPECT_EQ(GetPixel(device.GetFrontBuffer(), 160, 90), 0xFFFFFFFFu);
}

TEST_F(GraphicsDeviceTest, CopiesImagesExactlyBetweenItsMemories) {
    const ImageRef source = CreateSystemImage({.width = 64, .height = 64});
    FillPixels(source, Checks, nullptr);
    ASSERT_TRUE(device.UpdateImage(target, source));
    const ImageRef copy = CreateSystemImage({.width = 64, .height = 64});
    ASSERT_TRUE(device.ReadTarget({copy}, {target}));
    EXPECT_EQ(CompareColors(copy, source), 0);
    // For places from 0 to 1 this pixel lies in a transparent dark square, so comparing the whole
    // word shows that alpha is copied as well.
    EXPECT_EQ(GetPixel(copy, 20, 5), GetPixel(source, 20, 5));

    const Rect part{8, 8, 16, 16};
    EXPECT_TRUE(device.FillSurface({target}, &part, 0x40102030));
    // The source pixels from 8 to 15 go to 0 to 7, just beside the filled square. Pixel (8, 8)
    // must keep the fill, and (7, 7) must come from (15, 15).
    EXPECT_TRUE(device.UpdateSurface({target}, 0, 0, {source}, &part));
    ASSERT_TRUE(device.ReadTarget({copy}, {target}));
    EXPECT_EQ(GetPixel(copy, 8, 8), 0x40102030u);
    EXPECT_EQ(GetPixel(copy, 7, 7), GetPixel(source, 15, 15));
    // A copy 8 pixels wide from x = 60 would end at 68 in an image of 64. It is refused, not cut
    // short.
    EXPECT_FALSE(device.UpdateSurface({target}, 60, 0, {source}, &part)) << "beyond the right edge";
    EXPECT_FALSE(device.Lock({target}).pixels) << "not made to be locked";
}

TEST_F(GraphicsDeviceTest, ScalesIntoABackBufferOfSeveralSamples) {
    PresentParameters smooth = device.GetPresentParameters();
    smooth.samples = 4;
    // New parameters take a Reset, after which the video resources are made afresh.
    ASSERT_TRUE(device.Reset(smooth));
    MakeVideoResources();
    constexpr uint32_t red = 0xFFFF0000;
    const Rect half{0, 0, 160, 180};
    ASSERT_TRUE(device.FillSurface({target}, nullptr, red));
    EXPECT_TRUE(device.Stretch(device.GetBackBuffer(), &half, {target}, nullptr, Filter::none));
    EXPECT_EQ(device.Present(), PresentResult::shown);
    const ImageRef screen = device.GetFrontBuffer();
    // One pixel on each side of the edge at x = 160 shows that the copy filled its half and
    // stopped there.
    EXPECT_EQ(GetPixel(screen, 150, 170), red);
    EXPECT_NE(GetPixel(screen, 170, 170), red);
}

TEST_F(GraphicsDeviceTest, AnswersQueries) {
    const auto pixels = device.CreateQuery(QueryKind::occlusion),
               passed = device.CreateQuery(QueryKind::event);
    ASSERT_TRUE(pixels && passed);
    Set(RenderState::cullMode, cullNone);
    ASSERT_TRUE(pixels->Begin());
    DrawQuad(10, 10, 20, 5, 0xFFFFFFFF);
    // The event query has no Begin; its End marks the place in the stream of commands.
    ASSERT_TRUE(pixels->End() && passed->End());
    std::optional<uint64_t> count;
    // Results may come late, so both queries are asked until they answer. The event is asked only
    // once the count is there.
    while (!(count = pixels->GetResult(true)) || !passed->GetResult(true)) {
    }
    // All 20 * 5 pixels of the quad count, as nothing hides them.
    EXPECT_EQ(*count, 100u);
}

}  // namespace
