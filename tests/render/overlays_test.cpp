// What is drawn over the scene or in its place: text, quads with layers, a movie, a running texture.
#include <gtest/gtest.h>

#include "foundation/smartfile.h"
#include "render/drawingdevice.h"
#include "render/font.h"
#include "render/paintedtexture.h"
#include "render/polygon.h"
#include "render/textures/texturestage.h"
#include "render/textures/videostream.h"
#include "render/truetypefont.h"
#include "support/moviefile.h"
#include "support/picture.h"

namespace {

using namespace std::string_view_literals;

// A picture of 16 characters in cells of 8 x 10 pixels. Character 0 is a space. Each other character n is a
// bar, n / 2 + 1 pixels high and half its cell wide.
void WriteGridFont(const std::string& name) {
    // The one extra pixel in each direction closes the grid at the right and bottom, so the
    // picture is 65 x 21.
    constexpr int cellWidth = 8, cellHeight = 10, columns = 8, rows = 2;
    constexpr int width = cellWidth * columns + 1, height = cellHeight * rows + 1;
    constexpr uint32_t grid = 0xFFFF0000, background = 0xFF000000, tick = 0xFF00FF00, ink = 0xFFFFFFFF;
    PaintFile(name, width, height, [=](int x, int y) {
        // Row 19 ends with a tick at x = 62, background at 63 and grid at 64. This is tested
        // first, because the rules for the cells would paint other colours there.
        if (y == height - 2 && x >= width - 3)
            return x == width - 1 ? grid : x == width - 2 ? background : tick;
        const int inX = x % cellWidth, inY = y % cellHeight;
        // Cells count along the rows: x = 20, y = 13 lies in column 2 of row 1, which is character
        // 10.
        const int character = y / cellHeight * columns + x / cellWidth;
        if (inX == 0 || inY == 0) return grid;
        // The tick stands in column 6 and the grid line in column 0, which leaves five columns
        // between them.
        if (inY == 1 && inX == 6) return tick;
        // The bar grows from the bottom row of the cell. Character 1 fills row 9 alone, and
        // character 15 rows 2 to 9, so it stays below the row of the tick.
        return character > 0 && inX < 5 && inY >= cellHeight - 1 - character / 2 ? ink : background;
    });
}

Polygon* MakeQuad(Texture* texture, float x, float y, float width, float height,
                  uint32_t color = 0xFFFFFFFF) {
    Polygon* const quad = CreatePolygon(Polygon::screen, texture);
    const float corners[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    // A quad at x = 10 that is 64 wide runs from 9.5 to 73.5 and so covers exactly the pixels 10
    // to 73, one texel each if the texture has the same size.
    for (int i = 0; i < 4; ++i)
        quad->SetScreenVertex(i, x + width * corners[i][0] - 0.5f, y + height * corners[i][1] - 0.5f, 0,
                              corners[i][0], corners[i][1], color);
    return quad;
}

TEST(Overlays, AFontThatContentBringsIsFoundByItsOwnName) {
    DrawingDevice device;
    // A typewriter's font gets a name that the machine does not know. The file holds each name in two
    // encodings.
    std::string font = ReadWholeFile("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf").value();
    // Old and new names have the same length, 6 bytes or 11 with the zeros, so all positions in
    // the font file stay valid. The views keep the zero bytes, at which a plain C string would
    // end.
    for (const auto& [known, fresh] :
         {std::pair{"DejaVu"sv, "Pitbox"sv}, {"D\0e\0j\0a\0V\0u"sv, "P\0i\0t\0b\0o\0x"sv}})
        for (size_t at; (at = font.find(known)) != std::string::npos;) font.replace(at, known.size(), fresh);
    ASSERT_TRUE(WriteBinaryFile(device.folder.Path() + "lettering.otf", font));
    // A file that is no font must not stop the other one from being found.
    ASSERT_TRUE(WriteBinaryFile(device.folder.Path() + "damaged.ttf", "no font"));

    const auto isTypewritten = [](const char* face) {
        const auto made = UtilityFont::Create({.height = 20, .face = face});
        return made->Measure("iii").width == made->Measure("WWW").width;
    };
    // The whole name is needed, but its case does not matter.
    EXPECT_TRUE(isTypewritten("PITBOX SANS MONO"));
    EXPECT_FALSE(isTypewritten("PITBOX")) << "the machine's font stands in";
    EXPECT_FALSE(isTypewritten("DAMAGED"));
}

TEST(Overlays, TextIsTheSameAfterAChangeOfTheVideoMode) {
    DrawingDevice device;
    const auto draw = [&] {
        // Loaded in each call, so the second picture uses the font as it is after the change of
        // mode.
        Font* const font = LoadFont("DejaVuSans", "Title", 40, 700, 0xFFFFFFFF, 0, 0);
        return device.DrawFrame(0xFF000000, [&] {
            ASSERT_TRUE(font) << GetEngineError().text;
            EXPECT_EQ(font->DrawText("Larkfield", 10, 10, renderDevice->GetActiveColorTarget()), 0);
        });
    };
    const platform::ImageRef before = draw();
    // The same request again, so size and format stay and the pictures can be compared pixel by
    // pixel.
    ASSERT_EQ(videoDrivers.SetVideoModeWindowed(0, device.request), 0) << GetEngineError().text;
    EXPECT_EQ(CompareColors(before, draw()), 0);
}

TEST(Overlays, ShowTextMoviesTargetsAndRunningTextures) {
    DrawingDevice device;
    // Font and movie are loaded from files in the working folder, so they are written first.
    WriteGridFont("BARS.BMP");
    WriteMovie("BAR.AVI", 12);
    Texture& checks = PaintTexture(
        "CHECKS", 16, [](int x, int y) { return (x / 4 + y / 4) % 2 ? 0xFFFFC040 : 0xFF2060A0; });

    // The font of the painted file is drawn twice: in a given colour, and in its own colours.
    Font* const bars = LoadFontFile("BARS.BMP", Font::deviceDrawn);
    ASSERT_TRUE(bars) << GetEngineError().text;
    bars->SetColor(0xFF80FF80);
    // Each of the three characters is 5 wide, the columns between its grid line and its tick.
    EXPECT_EQ(bars->GetTextExtent("!\"#").width, 15);
    EXPECT_EQ(bars->GetTextExtent("~").width, 0) << "a character that it lacks";
    // Loading the file again returns the same font and counts one more user, which is why it is
    // released twice at the end.
    EXPECT_EQ(LoadFontFile("BARS.BMP", 0), bars);
    // Another name for the same file gives a separate font, which the colour and scale set on
    // `bars` do not touch.
    Font* const plain = LoadFont("BARS.BMP", "Plain", 0, 0, 0, 0, 0);
    ASSERT_TRUE(plain) << GetEngineError().text;
    Font* const text = LoadFont("DejaVuSans", "Title", 18, 700, 0xFFFFFFFF, 0xFF802020, Font::outline);
    ASSERT_TRUE(text) << GetEngineError().text;
    const Font* const unsized = LoadFontFile("DejaVuSans.ttf", 0);
    ASSERT_TRUE(unsized);
    EXPECT_GT(unsized->GetTextExtent("12").height, 10) << "as large as the system's usual text";
    // An absurd size must still give a font and not fail.
    EXPECT_TRUE(LoadFont("DejaVuSans", "Huge", 100'000'000, 400, 0, 0, 0));

    // Two layers: the checks in grey into a target, and the target on the screen.
    constexpr uint32_t kind = Texture::videoTexture | Texture::renderTarget | Texture::noZBuffer;
    // As large as the quad that shows it, so one texel falls on one pixel.
    Texture* const target = CreateTexture("TARGET", 64, 32, rgb8888, kind);
    ASSERT_TRUE(target) << GetEngineError().text;
    Polygon* const chain = MakeQuad(&checks, 10, 60, 64, 32);
    PolygonLayer& first = *chain->GetLayer(0);
    chain->SetLayerShaderByName(renderDevice->FindShader("L2SCREENMONOCHROMET0", true), first.name);
    chain->SetLayerTarget(target, first.name);
    // The quad lies at (10, 60) on the screen, which would be below a target of 32 rows. With this
    // flag the layer fills the target wherever the quad is.
    first.flags |= PolygonLayer::coverTarget;
    Polygon* const shown = MakeQuad(target, 10, 60, 64, 32);

    VideoStream* const movie = CreateVideoStream("BAR.AVI");
    ASSERT_TRUE(movie) << GetEngineError().text;
    EXPECT_EQ(movie->frameCount, 12);
    // 12 frames in 1.2 seconds are 10 frames per second.
    EXPECT_FLOAT_EQ(movie->duration, 1.2f);
    Texture* const picture =
        CreateTexture("MOVIE", movie->GetWidth(), movie->GetHeight(), rgb8888, Texture::systemTexture);
    EXPECT_FALSE(movie->DecodeFrameAt(*picture));

    Polygon* const quads[] = {MakeQuad(picture, 90, 60, 64, 32),
                              MakeQuad(&checks, 170, 60, 64, 32, 0x80FFFFFF)};
    quads[1]->blendFlags = Polygon::alphaBlended;

    Polygon* const inWorld = CreatePolygon(Polygon::world, &checks);
    const float corners[4][2] = {{-1, 1}, {-1, -1}, {1, -1}, {1, 1}};
    // The corners serve as texture coordinates too. They run from -1 to 1, so the checks repeat
    // twice in each direction.
    for (int i = 0; i < 4; ++i)
        inWorld->SetWorldVertex(i, corners[i][0], corners[i][1], 0, corners[i][0], corners[i][1], 0xFFFFFFFF);
    inWorld->angles = {0, 0.8f, 0};
    inWorld->position = {1.5f, -1, 0};
    Scene* const scene = CreateEmptyScene();
    View* const view = scene->CreateView("Main");
    view->SetViewport(0, 0, 320, 180);
    view->SetClipPlanes(0.1f, 100);
    view->SetPosition({0, 0, 3});

    const platform::ImageRef frame = device.DrawFrame(0x203040, [&] {
        // The quad in the world needs the camera of this view, so the view is activated before it
        // is drawn. The quads on the screen are drawn without a view.
        view->Activate(View::activateView | View::activateProjection | View::activateConstants);
        EXPECT_EQ(inWorld->Draw(nullptr, view), 0);
        // Fills the target that the next quad shows, so it has to be drawn first.
        EXPECT_EQ(chain->Draw(nullptr, nullptr), 0);
        EXPECT_EQ(shown->Draw(nullptr, nullptr), 0);
        for (Polygon* const quad : quads) EXPECT_EQ(quad->Draw(nullptr, nullptr), 0);
        Texture* const screen = renderDevice->GetActiveColorTarget();
        EXPECT_EQ(text->DrawText("Larkfield 1:23.456", 10, 8, screen), 0);
        // These are the 15 characters after the space, so the bars 1 to 15 of the painted font
        // appear in order.
        EXPECT_EQ(bars->DrawText("!\"#$%&'()*+,-./", 10, 40, screen), 0);
        // The scale stays with the font, so the text drawn before keeps its size and the text
        // after it is twice as large.
        bars->scaleX = bars->scaleY = 2;
        EXPECT_EQ(bars->DrawText("+,-./", 120, 18, screen), 0);
        EXPECT_EQ(bars->DrawText("", 0, 0, screen), -2);
        EXPECT_EQ(plain->DrawText("'()*+,-./", 10, 110, screen), 0);
    });
    ExpectPicture(frame, "render/overlays");

    // One release for each of the two loads. The font disappears from the lookup with the last
    // one.
    ReleaseFont(bars), ReleaseFont(bars);
    EXPECT_EQ(FindFont("BARS"), nullptr);
    EXPECT_EQ(ReleaseVideoStream(movie), 0);
    TextureStage stage;  // as in a material that shows a movie
    // The name of a movie in place of a picture, with the flag that has the stage open it as a
    // stream.
    stage.textureName = "BAR.AVI", stage.animationSettings = TextureStage::videoStream;
    ASSERT_EQ(stage.Load(nullptr, "", 0, false), 0) << GetEngineError().text;
    ASSERT_TRUE(stage.GetTexture(0));
    EXPECT_EQ(stage.GetTexture(0)->width, 32);
    EXPECT_TRUE(stage.GetTexture(0)->srgb) << "it shows colours as other pictures do";
    stage.Unload();
    // A missing file gives null and does not throw.
    EXPECT_EQ(CreateVideoStream("GONE.AVI"), nullptr);
}

}  // namespace
