// A maker's picture has the same colours in the scene, whatever form its file has.
#include <gtest/gtest.h>

#include "render/drawingdevice.h"
#include "render/shape.h"
#include "render/textures/texturestage.h"
#include "support/picture.h"

namespace {

using platform::ImageFileKind;
using platform::SurfaceFormat;

// Writes one flat grey into picture files of different pixel formats and file kinds, and checks
// that a ball textured with each comes out in that grey. The index in the list of names ties a
// file to its material, its ball and its place, so the drawing loop and the checking loop must use
// the same order. A last step loads a 16-bit picture as a bump map and looks at the texture's
// format instead of the screen.
constexpr uint8_t grey = 0x80;

// A failed ASSERT leaves only this function, so the test goes on with the remaining files.
void WritePicture(const std::string& name, SurfaceFormat format, ImageFileKind kind) {
    const platform::ImageRef image =
        platform::CreateSystemImage({.format = format, .width = 16, .height = 16});
    const auto plain = [](const float*, const float*, const void*) {
        return platform::Color{grey / 255.f, grey / 255.f, grey / 255.f, 1};
    };
    ASSERT_TRUE(platform::FillPixels(image, plain, nullptr));
    const std::vector<uint8_t> file = platform::WriteImageFile({image}, kind);
    ASSERT_TRUE(WriteBinaryFile(name, {reinterpret_cast<const char*>(file.data()), file.size()}));
}

// A file without colours, as image tools write it for a grey picture: one byte a pixel, or two with alpha.
std::string MakeGreyTarga(bool withAlpha) {
    // The braced list of chars keeps the zero bytes, at which a string literal would end. The two
    // 4s are width and height, and must match the 16 pixels added below.
    std::string file{
        0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0, 4, 0, char(withAlpha ? 16 : 8), char(withAlpha ? 8 : 0)};
    for (int i = 0; i < 16; ++i)
        file += withAlpha ? std::string{char(grey), char(255)} : std::string{char(grey)};
    return file;
}

TEST(PictureForms, AllShowTheSameColor) {
    DrawingDevice device;
    std::vector<std::string> names;
    using enum SurfaceFormat;
    for (const SurfaceFormat format : {r8g8b8, a8r8g8b8, r5g6b5, x1r5g5b5, a4r4g4b4, a2r10g10b10,
                                       a16b16g16r16, l8, l16, a8l8, a4l4, dxt1, dxt5})
        WritePicture(names.emplace_back("DDS" + std::to_string(int(format)) + ".DDS"), format,
                     ImageFileKind::dds);
    WritePicture(names.emplace_back("COLOR.PNG"), a8r8g8b8, ImageFileKind::png);
    WritePicture(names.emplace_back("COLOR2.JPG"), x8r8g8b8, ImageFileKind::jpg);
    ASSERT_TRUE(WriteBinaryFile(names.emplace_back("GREY.TGA"), MakeGreyTarga(false)));
    ASSERT_TRUE(WriteBinaryFile(names.emplace_back("GREYALPHA.TGA"), MakeGreyTarga(true)));

    Scene* const scene = CreateEmptyScene();
    scene->SetFogMode(Scene::fogNone);
    View* const view = scene->CreateView("Main");
    view->SetEnabled(true);
    view->SetViewport(0, 0, 320, 180);
    view->SetClipPlanes(0.1f, 100);
    view->SetPosition({0, 0, 6});
    // Six balls make a row. Ball 7 is at x = 1.1 - 2.75 = -1.65 and y = 1.1 - 1 = 0.1; as balls
    // are 1 wide, steps of 1.1 keep them apart.
    const auto getPlace = [](size_t i) {
        return Vec3{1.1f * float(i % 6) - 2.75f, 1.1f * float(i / 6) - 1, 0};
    };
    MaterialLibrary library;
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string name = std::to_string(i);
        const Material& look = *library.CreateMaterial("LOOK" + name, 0, 0, names[i], "L2NOLIGHTINGT0");
        PlaceShape(*scene, MakeBall("BALL" + name), look)->SetPosition(getPlace(i));
    }
    scene->Render(false);
    ASSERT_EQ(renderDevice->Present(), 0);
    const platform::ImageRef screen = device.Hardware().GetFrontBuffer();
    for (size_t i = 0; i < names.size(); ++i) {
        const View::Pixel pixel = view->ProjectToScreen(getPlace(i));
        // Only the blue byte is compared. The tolerance leaves room for coarse formats: with four
        // bits, 0x80 becomes 8 of 15, which is read back as 136 instead of 128.
        EXPECT_NEAR(int(GetPixel(screen, pixel.x, pixel.y) & 255), grey, 9) << names[i];
    }

    // A picture whose pixels are numbers to the shader, such as heights, keeps its full precision.
    WritePicture("HEIGHTS.DDS", l16, ImageFileKind::dds);
    TextureStage heights;
    heights.kind = TextureStage::bumpMap, heights.textureName = "HEIGHTS.DDS";
    ASSERT_EQ(heights.Load(nullptr, "", 0, false), 0) << GetEngineError().text;
    EXPECT_EQ(heights.textures->pixelFormat, luminance16);
}

}  // namespace
