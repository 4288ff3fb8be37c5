// Textures in video memory and on disk, targets, queries and screenshots.
#include <gtest/gtest.h>

#include "drawingdevice.h"
#include "foundation/smartfile.h"
#include "render/device/devicequery.h"
#include "render/textures/textureresources.h"
#include "support/picture.h"

namespace {

// Checks the bookkeeping of the render device against known sizes, texts and pixels. The tests
// load textures into video memory and evict them, copy between surfaces, switch render targets,
// run a query and save screenshots. All but the size estimate start an engine of their own, so
// textures and buffers do not carry over. Results are read back from images, locked pixels or
// files in the working folder, and failures through the last engine error.
TEST(VideoMemory, HoldsLessDetailWhenItIsShort) {
    DrawingDevice device;
    // The shift halves each side that many times: 128 becomes 32 with a shift of 2, and the levels
    // drop from 8 to 6. A side of 64 stays whole with the same shift, and a shift of 12 stops at 1
    // x 1 with one level.
    const struct {
        int width, height, levels, shift, expectedWidth, expectedHeight, expectedLevels;
    } cases[] = {{64, 64, 7, 2, 64, 64, 7}, {128, 128, 8, 2, 32, 32, 6}, {1024, 512, 11, 12, 1, 1, 1}};
    for (const auto& one : cases) {
        Texture texture;
        // The number of levels is set before `Setup`, which creates the images.
        texture.levels = one.levels;
        ASSERT_EQ(texture.Setup(one.width, one.height, rgb8888, Texture::systemTexture), 0);
        // The shift belongs to the device, not to the texture, and has to be set before the
        // texture is loaded.
        renderDevice->SetTextureDetailShift(one.shift);
        ASSERT_TRUE(renderDevice->LoadTextureToVideo(&texture)) << one.width;
        const platform::ImageDescription& video = GetImage(texture, Texture::videoTexture)->GetDescription();
        EXPECT_EQ(video.width, one.expectedWidth);
        EXPECT_EQ(video.height, one.expectedHeight);
        EXPECT_EQ(video.levels, one.expectedLevels);
        // This texture is a local object that was not made by `CreateTexture`, so the test
        // releases its images itself while the engine runs.
        texture.Release();
    }
}

TEST(VideoMemory, EstimatesTextures) {
    // The estimate needs neither an engine nor a video mode.
    D3D9Device device;
    const struct {
        // Compressed formats count whole blocks of 4 x 4 pixels, 8 bytes for dxt1 and 16 for dxt5,
        // so 2 x 2 pixels still cost 16. The nine levels from 256 x 256 down to 1 x 1 have 87381
        // pixels of 4 bytes, which makes 349524. The estimate is 0 for float16.
        int size, levels, format, bytes;
    } cases[] = {{4, 1, dxt1, 8}, {2, 1, dxt5, 16}, {256, 9, rgb8888, 349524}, {64, 1, float16, 0}};
    for (const auto& one : cases) {
        Texture texture;
        texture.width = texture.height = one.size, texture.levels = one.levels,
        texture.pixelFormat = one.format;
        EXPECT_EQ(device.GetTextureMemorySize(&texture), one.bytes);
    }
}

TEST(VideoMemory, LetsGoOfTexturesAndTakesThemBack) {
    DrawingDevice device;
    Texture* texture = CreateTexture("Seen", 16, 16, rgb8888, Texture::systemTexture);
    Texture* kept = CreateTexture("Kept", 16, 16, rgb8888, Texture::systemTexture | Texture::neverEvicted);
    for (Texture* one : {texture, kept}) ASSERT_TRUE(renderDevice->LoadTextureToVideo(one));
    // Drops the copy in video memory but not the one in system memory, from which the texture is
    // loaded again below. The flag `neverEvicted` exempts the other texture.
    renderDevice->EvictTextures(false);
    EXPECT_FALSE(GetImage(*texture, Texture::videoTexture));
    EXPECT_TRUE(GetImage(*kept, Texture::videoTexture));
    EXPECT_TRUE(renderDevice->LoadTextureToVideo(texture));
    EXPECT_TRUE(GetImage(*texture, Texture::videoTexture));
    // The texture has its video copy again, and a second one is refused.
    EXPECT_EQ(renderDevice->CreateVideoTexture(*texture), -2);
}

TEST(VideoMemory, ReportsItsBuffers) {
    DrawingDevice device;
    // Empties the pools first, so that the report lists the one buffer allocated below.
    renderDevice->ReleasePoolBuffers();
    // Using 1024 of 4096 vertices gives the 25.0 percent and the 3072 unused ones in the report.
    const VertexRange range = renderDevice->AllocDynamicVertices(nullptr, 4096, 1024, worldVertices);
    // The allocation leaves the buffer locked for writing. Nothing is written, as the report needs
    // only the numbers.
    renderDevice->UnlockVertexBuffer(*range.buffer);
    WriteVidmemReport(*renderDevice);
    const std::string ruler(68, '-');
    EXPECT_EQ(device.folder.Read("VidmemReport.txt"),
              "Static Vertex: 0\n\n\nDynamic Vertex: 1\n"
              "Type     Owner            Refs     Size     Used     %Used     \n" +
                  ruler + "\nWrld Dyn None             0        4096     1024     25.0\n" + ruler +
                  "\nTotals:                   0        4096     1024     25.0 (Unused: 3072)\n\n\n"
                  "Static Index: 0\n\n\nDynamic Index: 0\n\n\n");
}

TEST(Surfaces, AreLockedFilledAndCopied) {
    DrawingDevice device;
    Texture* source = CreateTexture("Source", 32, 32, rgb8888, Texture::systemTexture);
    Texture* target = CreateTexture("Target", 32, 32, rgb8888, Texture::systemTexture);
    EXPECT_EQ(renderDevice->FillRect(*source, 4, 4, 8, 8, 0xFF112233), 0);
    // Copies 16 x 16 pixels to (10, 10), so the filled square that starts at 4 in the source
    // starts at 14 in the target. Pixel 13 comes from column 3, which was never filled.
    EXPECT_EQ(renderDevice->CopyRect(*source, 0, 0, *target, 10, 10, 16, 16, 0), 0);
    const auto pixelOf = [](Texture& texture, int x, int y) {
        const uint8_t* pixels = texture.Lock();
        // The pitch counts bytes, so the row is added to the byte pointer before the cast, and the
        // column after it.
        const uint32_t value = reinterpret_cast<const uint32_t*>(pixels + y * texture.pitch)[x];
        texture.Unlock();
        return value;
    };
    EXPECT_EQ(pixelOf(*target, 14, 14), 0xFF112233u);
    EXPECT_EQ(pixelOf(*target, 13, 14), 0u);

    Texture* video = CreateTexture("Video", 32, 32, rgb8888, Texture::videoTexture);
    EXPECT_FALSE(video->Lock());
    EXPECT_EQ(GetEngineError().text, "Cannot lock video memory texture unless created as lockable.");

    // A render target that has been filled keeps that content when it is loaded to video memory.
    Texture* mirror = CreateTexture("Mirror", 32, 32, rgb8888,
                                    Texture::systemTexture | Texture::videoTexture | Texture::renderTarget |
                                        Texture::ownFormat | Texture::noZBuffer);
    ASSERT_TRUE(mirror) << GetEngineError().text;
    EXPECT_EQ(mirror->FillRect({}, 0xFF686B75), 0);
    EXPECT_TRUE(renderDevice->LoadTextureToVideo(mirror));
    EXPECT_EQ(mirror->Refresh(Texture::videoTexture, Texture::systemTexture), 0);
    EXPECT_EQ(pixelOf(*mirror, 1, 1), 0xFF686B75u);

    // A cube file for a plain texture shows as magenta.
    std::vector<uint8_t> cube =
        platform::WriteImageFile({GetImage(*source, Texture::systemTexture)}, platform::ImageFileKind::dds);
    // The changed byte of the header makes the file claim to be a cube, while its data is still
    // that of one plain picture.
    cube[113] = 0xFE;
    // Loading succeeds all the same, and the wrong kind of file shows in the colour alone.
    EXPECT_EQ(renderDevice->LoadTextureFromMemory(cube, *target, 0, 0), 0);
    EXPECT_EQ(pixelOf(*target, 1, 1), 0xFFFF00FFu);
    EXPECT_FALSE(renderDevice->GetImageFileInfo(cube)) << "one face only";
    EXPECT_EQ(GetEngineError().text, "DDS file size error.\n\r");
}

TEST(Targets, SwitchWhereTheSceneIsDrawn) {
    DrawingDevice device(VideoModeRequest::hdrTargets | VideoModeRequest::alternateTarget);
    ASSERT_TRUE(renderDevice->hdBackBuffer) << GetEngineError().text;
    // Each switch below is undone before the next one, and drawing starts from the back buffer and
    // ends there.
    EXPECT_EQ(renderDevice->GetActiveColorTarget(), renderDevice->backBuffer);
    renderDevice->UseOffscreenTarget(true);
    EXPECT_EQ(renderDevice->GetRenderTarget(), renderDevice->hdBackBuffer);
    renderDevice->UseOffscreenTarget(false);
    // The alternate target is an ordinary named texture that can be looked up.
    EXPECT_EQ(renderDevice->alternateTarget, FindTexture("RenderTarget00"));
    renderDevice->UseAlternateTarget(true);
    EXPECT_EQ(renderDevice->GetActiveColorTarget(), FindTexture("RenderTarget00"));
    renderDevice->UseAlternateTarget(false);
    EXPECT_EQ(renderDevice->GetRenderTarget(), renderDevice->backBuffer);
}

TEST(Queries, AreIssuedOnceAndAnswered) {
    DrawingDevice device;
    DeviceQuery* query = renderDevice->CreateQuery("", platform::QueryKind::event);
    ASSERT_TRUE(query);
    // The lookup ignores case, as the error text below spells the name with capitals.
    EXPECT_EQ(renderDevice->FindQuery("unnamedquery"), query);
    // A query has to begin before it can end, and a second `Begin` is refused while the first is
    // still open.
    EXPECT_EQ(query->End(), -1);
    EXPECT_EQ(GetEngineError().text, "No pending query for UnnamedQuery");
    EXPECT_EQ(query->Begin(), 0);
    EXPECT_EQ(query->Begin(), -1);
    EXPECT_EQ(query->End(), 0);
    // The graphics device answers in its own time, so the test asks until the result is there.
    while (!query->GetResult(true)) {
    }
    // Taking the result clears the flag. The pointer must not be used after the query is destroyed
    // below.
    EXPECT_FALSE(query->issued);
    renderDevice->DestroyQueryByName("UnnamedQuery");
    EXPECT_FALSE(renderDevice->FindQuery("UnnamedQuery"));
}

TEST(Screenshots, TakeTheNextFreeNumber) {
    DrawingDevice device;
    // The content does not matter. That the file exists makes number 000 taken, so the first
    // screenshot gets 001.
    device.folder.Write("Shots\\GRAB_000.PNG", "taken");
    SetScreenshotFolder("Shots\\");
    renderDevice->SetRenderTarget(nullptr);
    renderDevice->Clear(0xFF804020);
    renderDevice->Present();
    Texture* screen = FindTexture("RenderTarget01");
    ASSERT_EQ(renderDevice->SaveScreenshot(*screen, "", int(platform::ImageFileKind::png)), 0)
        << GetEngineError().text;
    const std::string file = device.folder.Read("Shots\\GRAB_001.PNG");
    const auto picture =
        platform::ReadImageFile({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    ASSERT_TRUE(picture);
    EXPECT_EQ(GetPixel(picture, 100, 100), 0xFF804020u);
    EXPECT_EQ(renderDevice->SaveScreenshot(*screen, "", 0), 0);
    // The number counts on across file types: 001 is a PNG file, and the JPEG file still gets 002.
    // JPEG files begin with these two bytes.
    EXPECT_EQ(device.folder.Read("Shots\\GRAB_002.JPG").substr(0, 2), "\xFF\xD8") << "of any other kind";
    EXPECT_EQ(renderDevice->SaveScreenshot(*screen, "No\\Folder\\a.png", 0), -1);

    // Alpha is 0 here, yet the saved picture must come out opaque.
    renderDevice->Clear(0x00804020);
    ASSERT_EQ(renderDevice->SaveScreenshot(*renderDevice->backBuffer, "Shots\\Seen.png", 0), 0);
    const std::string seen = device.folder.Read("Shots\\Seen.png");
    const auto opaque = platform::ReadImageFile({reinterpret_cast<const uint8_t*>(seen.data()), seen.size()});
    ASSERT_TRUE(opaque);
    EXPECT_EQ(GetPixel(opaque, 100, 100), 0xFF804020u) << "nothing shines through the screen";
    SetScreenshotFolder("");
}

}  // namespace
