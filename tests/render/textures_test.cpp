// The list of textures, what a texture is made of, and how a running one steps through its pictures.
#include <gmock/gmock.h>

#include "render/drawingdevice.h"
#include "render/paintedtexture.h"
#include "render/textures/texturestage.h"

using testing::ElementsAre;

namespace {

// LoadTexture counts its users: a second load returns the same pointer, and the texture stays in
// the list until there have been as many releases as loads.
TEST(TextureList, SharesTexturesAndRunningOnes) {
    DrawingDevice device;
    const auto red = [](int, int) { return 0xFFFF0000u; };
    PaintFile("WALL.BMP", 32, 16, red);
    Texture* const wall = LoadTexture("WALL.BMP", {.levels = -1, .flags = Texture::systemTexture});
    ASSERT_TRUE(wall) << GetEngineError().text;
    // Levels of -1 ask for the full chain, down to a single pixel: 32, 16, 8, 4, 2 and 1 wide make
    // six.
    EXPECT_EQ(wall->levels, 6);
    // Loading ignores case and needs no extension, but FindTexture below does not find the name
    // with an extension.
    EXPECT_EQ(LoadTexture("wall", {}), wall);
    EXPECT_EQ(FindTexture("WALL.TGA"), nullptr);
    ReleaseTexture(wall);
    EXPECT_EQ(FindTexture("WALL"), wall);
    ReleaseTexture(wall);
    EXPECT_EQ(FindTexture("WALL"), nullptr);

    // Whoever uses one picture of a running texture keeps the whole series loaded.
    TextureStage fire;
    for (const char* name : {"FIRE00.BMP", "FIRE01.BMP"}) PaintFile(name, 8, 8, red);
    // The stage puts a two-digit number before the extension, so FIRE.BMP with two frames reads
    // FIRE00.BMP and FIRE01.BMP.
    fire.textureName = "FIRE.BMP", fire.frameCount = 2;
    ASSERT_EQ(fire.Load(nullptr, "", 0, false), 0) << GetEngineError().text;
    Texture* const second = LoadTexture("FIRE01", {});
    EXPECT_EQ(second, fire.GetTexture(1));
    fire.Unload();
    EXPECT_EQ(FindTexture("FIRE01"), second);
    ReleaseTexture(second);
    EXPECT_EQ(FindTexture("FIRE01"), nullptr);

    EXPECT_EQ(LoadTexture("GONE.BMP", {}), nullptr);
    EXPECT_EQ(GetEngineError().text, "Error initializing texture GONE.BMP");
}

TEST(TextureList, ReducesFilesOfFewLevels) {
    DrawingDevice device;
    constexpr int side = 64;
    // The written file has one level. Raising the count in its header and appending 32 * 32 * 4 =
    // 4096 bytes, the same as side * side, makes it a file of two.
    std::vector<uint8_t> file = platform::WriteImageFile(
        {platform::CreateSystemImage({.width = side, .height = side})}, platform::ImageFileKind::dds);
    constexpr size_t levelCount = 28;  // the byte of the header that holds it
    file.at(levelCount) = 2;
    // The second level is half as wide and high, with four bytes a pixel.
    file.resize(file.size() + side * side);
    ASSERT_TRUE(WriteBinaryFile("SIGN.DDS", {reinterpret_cast<const char*>(file.data()), file.size()}));
    // Three halvings of 64 would leave 8. With two levels in the file the width stops at 16, and
    // one level is kept although seven were asked for.
    textureSettings.reduction = 3;
    const Texture* const sign = LoadTexture("SIGN.DDS", {.levels = 7, .flags = Texture::systemTexture});
    ASSERT_TRUE(sign) << GetEngineError().text;
    EXPECT_EQ(sign->width, 16);
    EXPECT_EQ(sign->levels, 1);
}

TEST(TextureStage, NamesADdsFileThatItCannotRead) {
    DrawingDevice device;
    device.folder.Write("CARBON.DDS", "in a form of tomorrow");
    TextureStage stage;
    // A DDS file of the same name is tried in place of the TGA, so the error has to name the file
    // that was really read.
    stage.textureName = "CARBON.TGA";
    EXPECT_EQ(stage.Load(nullptr, "", 0, false), -1);
    EXPECT_THAT(GetEngineError().text, testing::HasSubstr("CARBON.DDS"));
    PaintFile("CARBON.BMP", 8, 8, [](int, int) { return 0xFFFF0000u; });
    stage.textureName = "CARBON.BMP";
    EXPECT_EQ(stage.Load(nullptr, "", 0, false), 0) << "an older one beside it";
    stage.Unload();
}

TEST(TextureStage, RunsThroughItsPictures) {
    MeshPart part;
    TextureStage stage;
    stage.AddPartState(&part);
    stage.SetPartLoopStart(&part, 2);
    stage.flags = TextureStage::clockWrapped;
    // Shows eight steps from frame 0, feeding each result into the next call, because StepFrame is
    // handed the present frame by its caller.
    const auto run = [&](uint8_t mode, uint8_t end) {
        stage.SetPartMode(&part, mode);
        stage.SetPartLoopEnd(&part, end);
        std::vector<int> shown;
        TextureStage::Step step{0};
        for (int i = 0; i < 8; ++i) shown.push_back((step = stage.StepFrame(&part, step.frame)).frame);
        return shown;
    };
    // The end is exclusive: after 4 comes the loop start, 2. Frames 0 and 1 belong to the first
    // pass alone.
    EXPECT_THAT(run(TextureStage::loop, 5), ElementsAre(1, 2, 3, 4, 2, 3, 4, 2));
    EXPECT_THAT(run(TextureStage::clamp, 5), ElementsAre(1, 2, 3, 4, 4, 4, 4, 4));
    // The way back runs down to 0 and does not stop at the loop start.
    EXPECT_THAT(run(TextureStage::pingPong, 4), ElementsAre(1, 2, 3, -2, -1, 0, 1, 2))
        << "negative: backwards";
    EXPECT_THAT(run(TextureStage::once, 3), ElementsAre(1, 2, -1, 0, 1, 2, -1, 0)) << "-1: it ends";

    // A cycle takes 0.05 s. When the clock begins anew, its flag is set for one frame.
    stage.animationPeriod = 0.1f, stage.animationSpeed = 2;
    std::vector<bool> wrapped;
    for (int i = 0; i < 6; ++i) {
        // The first call clears the flag that was set by hand above. Three calls bring the clock
        // to 0.06, past the 0.05 of a cycle, and the flag is seen after the fourth; the fifth
        // clears it again.
        stage.AdvanceClock(0.02f);
        wrapped.push_back(stage.flags & TextureStage::clockWrapped);
    }
    EXPECT_THAT(wrapped, ElementsAre(false, false, false, true, false, false));
}

}  // namespace
