// A device that was lost and reset shows what it showed before.
#include <gtest/gtest.h>

#include "drawingdevice.h"
#include "foundation/folderregistry.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "scene/instance.h"
#include "support/dataroot.h"
#include "support/picture.h"
#include "support/session.h"
#include "world/render.h"
#include "world/vidman.h"

namespace {

// Loses the device on purpose and checks that the next pictures equal those from before. The tests
// draw and keep a frame, call `Lose`, let the engine meet the loss while it presents or updates,
// then draw again and compare. `EveryKind` covers textures and vertices in the different kinds of
// memory, the second test a scene of the game, and the last one the colour of a mirror that is
// switched off.
constexpr double same = 0;  // the share of pixels that may differ

// Quads side by side. Each has its texture and its vertices in another kind of memory.
class EveryKind {
  public:
    EveryKind() {
        // The index of a kind is also the index of its quad, from left to right.
        const uint32_t kinds[] = {Texture::systemTexture, Texture::managedTexture,
                                  Texture::videoTexture | Texture::renderTarget | Texture::ownFormat};
        for (size_t i = 0; i < std::size(kinds); ++i) {
            textures[i] = CreateTexture("Kind" + std::to_string(i), 16, 16, rgb8888, kinds[i]);
            // The third texture lives in video memory alone, where a reset discards the content.
            // `Draw` therefore fills it in each frame.
            if (i < 2) renderDevice->FillRect(*textures[i], 0, 0, 16, 16, i ? 0xFF20C040 : 0xFFC02040);
        }
        managed = renderDevice->AllocStaticVertices(nullptr, 0, 6, screenVertices, nullptr,
                                                    RenderDevice::poolManaged);
        // The range arrives locked, and `Fill` unlocks it once the vertices are written.
        Fill(managed, 0);
        MakePlain();
    }
    ~EveryKind() {
        renderDevice->ReleaseVertexBuffer(plain.buffer);
        // The managed range lies in a counted buffer that others may share, so it is released when
        // the last reference goes. The plain buffer belongs to this object alone.
        if (--managed.buffer->references == 0) renderDevice->ReleaseVertexBuffer(managed.buffer);
    }

    // Makes the buffer in video memory. The device does not restore it after a loss, so its owner makes it
    // again.
    void MakePlain() {
        if (renderDevice->CreateVertexBuffer(plain.buffer, 6, screenVertices, writeOnlyBuffer) != 0)
            throw std::runtime_error(GetEngineError().text);
        renderDevice->LockVertexBuffer(*plain.buffer, 0, 6, 0);
        Fill(plain, 1);
    }
    void Draw() {
        // Filled anew in each frame, so the quad has its colour after a loss too. The square
        // covers texels 4 to 11, and the middle of the quad, which the test reads, falls inside
        // it.
        renderDevice->FillRect(*textures[2], 4, 4, 8, 8, 0xFF4060F0);
        DrawQuad(managed, 0);
        DrawQuad(plain, 1);
        // These vertices are allocated and written for each drawing, so nothing has to outlast a
        // loss.
        const VertexRange dynamic = renderDevice->AllocDynamicVertices(nullptr, 0, 6, screenVertices);
        Fill(dynamic, 2);
        DrawQuad(dynamic, 2);
    }

  private:
    static void Fill(const VertexRange& range, int place) {
        // Two triangles that share the diagonal from the first corner to the third.
        constexpr float corners[6][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 1}, {1, 0}, {0, 0}};
        // `data` points to the first locked vertex, not to the start of the buffer. With `first`
        // at 12 and `lockStart` at 12 the writing begins right at `data`.
        auto* out =
            reinterpret_cast<ScreenVertex*>(range.buffer->data) + range.first - range.buffer->lockStart;
        for (const auto& [u, v] : corners) {
            *out = {};
            // Places 0, 1 and 2 begin at x = 20, 120 and 220. Each quad is 80 wide, so gaps of 20
            // pixels show the background.
            out->x = 20 + 100 * float(place) + 80 * u, out->y = 20 + 80 * v;
            out->color = 0xFFFFFFFF;
            out->uvw[0][0] = u, out->uvw[0][1] = v;
            ++out;
        }
        renderDevice->UnlockVertexBuffer(*range.buffer);
    }
    void DrawQuad(const VertexRange& range, size_t texture) {
        renderDevice->DrawTexturedTriangles({.buffer = range.buffer,
                                             .firstVertex = range.first,
                                             .vertexCount = 6,
                                             .shader = renderDevice->FindShader("L0SCREENT0", true)},
                                            textures[texture], 0);
    }
    Texture* textures[3] = {};
    VertexRange managed, plain;
};

TEST(Loss, KeepsEveryKindOfTextureAndBuffer) {
    // The constructor that takes a folder does not set a video mode, so the request can still be
    // changed before `Create`.
    DrawingDevice device(platform::ProgramPath(SourceFolder() + "/example/content/Installed/Shared") + "\\");
    device.request.flags |=
        VideoModeRequest::hdrTargets | VideoModeRequest::alternateTarget | VideoModeRequest::zTarget;
    device.request.multisampling = 0x2;  // 4 samples
    ASSERT_EQ(device.Create(), 0) << GetEngineError().text;
    ASSERT_TRUE(renderDevice->hdBackBuffer);
    // Declared after the device, so its buffers are released while the engine still runs.
    EveryKind things;
    // The scene is now drawn to `hdBackBuffer`, which brings that target and the post process into
    // the comparison.
    renderDevice->UseOffscreenTarget(true);
    const auto draw = [&] {
        return device.DrawFrame(0xFF203040, [&] {
            things.Draw();
            renderDevice->ApplyPostProcess(true, false, nullptr);
        });
    };
    const platform::ImageRef before = draw();
    // The middle of each quad, then a place beside them that shows the background.
    EXPECT_EQ(GetPixel(before, 60, 60), 0xFFC02040u);
    EXPECT_EQ(GetPixel(before, 160, 60), 0xFF20C040u);
    EXPECT_EQ(GetPixel(before, 260, 60), 0xFF4060F0u);
    EXPECT_EQ(GetPixel(before, 10, 10), 0xFF203040u);

    EXPECT_EQ(renderDevice->Present(false), 0);
    device.Hardware().Lose();
    // This call meets the loss and has to report it. The plain buffer is made again after it and
    // before the next drawing.
    ASSERT_EQ(renderDevice->Present(false), -2) << "whether the card still draws does not matter now";
    things.MakePlain();
    EXPECT_LE(CompareColors(before, draw()), same);
}

TEST(Loss, KeepsTheGame) {
    const DataRoot root;
    root.AddExampleContent();
    config->CustomVidRes = {320, 240};
    playerFile->sceneFile.Set(MakePath(Folder::locations, "Larkfield\\Larkfield.scn"));
    ASSERT_EQ(vidMan->Enter(), 0);
    ASSERT_EQ(vidMan->Init(), 0);
    render->Init();
    vidMan->Restart();
    render->Restart();
    View& view = *vidMan->trackScene->FindView("MAINVIEW");
    // A fixed view, so that two frames can be equal at all.
    view.SetEnabled(true);
    view.SetPosition({0, -2, 0});
    // The HUD, which this test lacks, would write its text again.
    vidMan->trackScene->FindInstance("SCOREBOARD")->Hide();
    const auto draw = [&] {
        render->DrawFrame();
        vidMan->Update();
        return renderDevice->GetD3DDevice()->GetFrontBuffer();
    };
    // The frame that is kept is the second one, just as after the loss, where the first frame
    // meets the lost device and the second is compared.
    draw();
    const platform::ImageRef before = draw();
    renderDevice->GetD3DDevice()->Lose();
    draw();
    EXPECT_FALSE(renderDevice->IsDeviceLost());
    EXPECT_LE(CompareColors(before, draw()), same);
    // The way back mirrors the start: first the renderer, then the video manager that was entered
    // before it.
    render->Post();
    vidMan->Post();
    vidMan->Exit();
}

TEST(Loss, LeavesMirrorsThatAreOffPlain) {
    Session session(1, {}, Session::inSmallWindow);
    playerFile->rearview.SetClamped(0);
    ASSERT_TRUE(session.Load());
    // The mirror has to exist before the loss. The longer run afterwards gives the game time to
    // recover and go on.
    session.Run(0.02);
    renderDevice->GetD3DDevice()->Lose();
    session.Run(0.06);
    Texture* const mirror = FindTexture("MIRROR.BMP");
    ASSERT_TRUE(mirror);
    // The mirror's texture is put on the screen, because the test reads its colour from the front
    // buffer.
    renderDevice->CopyTexture(*mirror, nullptr, *renderDevice->backBuffer, nullptr);
    renderDevice->Present();
    const uint32_t color = GetPixel(renderDevice->GetD3DDevice()->GetFrontBuffer(), 160, 120);
    // The second byte is green. Black would give 0 here.
    EXPECT_GT(color >> 8 & 0xFF, 60u) << "not black";
}

}  // namespace
