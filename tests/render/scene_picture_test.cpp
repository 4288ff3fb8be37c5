// A scene, lines, text and an overlay in one picture, and the same picture after the device was lost.
#include <gtest/gtest.h>

#include "drawingdevice.h"
#include "foundation/smartfile.h"
#include "render/font.h"
#include "render/polygon.h"
#include "support/picture.h"

namespace {

// Draws textured shapes, lines, text and a blended overlay into one frame, and compares the front
// buffer with a stored picture or with other frames. The fixture writes a checked texture, made by
// the function below, and builds the scene from it. Its drawing method renders the scene, puts the
// rest on top, presents, and hands back the front buffer. The tests change something between such
// frames: they lose the device, fade or hide the shapes, or empty the scene's lists from a
// callback.
platform::Color Checks(const float place[3], const float*, const void*) {
    const bool light = (int(place[0] * 4) + int(place[1] * 4)) % 2 == 0;
    return light ? platform::Color{1, 0.9f, 0.5f, 1} : platform::Color{0.2f, 0.3f, 0.8f, 1};
}

class ScenePicture : public testing::Test {
  protected:
    // The texture file has to exist before the shapes are created, because they name it. The
    // ASSERT checks work here because this method returns nothing.
    void SetUp() override {
        const auto image = platform::CreateSystemImage({.width = 64, .height = 64});
        platform::FillPixels(image, Checks, nullptr);
        const std::vector<uint8_t> file = platform::WriteImageFile({image}, platform::ImageFileKind::bmp);
        ASSERT_TRUE(WriteBinaryFile("CHECKS.BMP", {reinterpret_cast<const char*>(file.data()), file.size()}));

        scene = CreateEmptyScene();
        scene->GetSun()->SetDirection({0.3f, -0.8f, 0.5f});
        scene->SetAmbientColor(90, 90, 90);
        view = scene->CreateView("Main");
        view->SetEnabled(true);
        view->SetClearColor(0x405060);
        view->SetViewport(0, 0, 320, 180);
        view->SetClipPlanes(0.1f, 100);
        view->SetPosition({0, -0.2f, 2.5f});
        const struct {
            int shape;
            Vec3 place;
        } shapes[] = {
            {Scene::box, {-1.2f, 0, 0}}, {Scene::pyramid, {0.1f, 0, 0.2f}}, {Scene::diamond, {1.3f, 0, 0}}};
        for (const auto& [shape, place] : shapes) {
            Instance* instance = scene->CreatePrimitive("Shape" + std::to_string(shape), "CHECKS.BMP", shape);
            ASSERT_TRUE(instance) << GetEngineError().text;
            instance->SetPosition(place);
            instance->SetOrientation({0.4f, 0.6f, 0});
        }
        font = LoadFont("DejaVuSans", "", 14, 400, 0xFFFFFF00, 0xFF000000, Font::outline);
        ASSERT_TRUE(font) << GetEngineError().text;
        overlay = CreatePolygon(Polygon::screen, FindTexture("CHECKS.BMP"), Polygon::alphaBlended);
        ASSERT_TRUE(overlay);
        const float corners[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
        // The corners go round the edge, from (250, 10) to (310, 50) on the screen. The alpha of
        // 0x80 lets about half of the scene show through.
        for (int i = 0; i < 4; ++i)
            overlay->SetScreenVertex(i, 250 + 60 * corners[i][0], 10 + 40 * corners[i][1], 0, corners[i][0],
                                     corners[i][1], 0x80FFFFFF);
    }
    // The order decides what covers what: the overlay and the text come after the scene and the
    // lines. The checks are EXPECT, since ASSERT cannot be used in a function that returns a
    // value.
    platform::ImageRef Draw() {
        scene->Render(false);
        const ScreenLine colored[] = {{{-2, 0.8f, 0}, {2, 0.8f, 0}, 0xFFFF0000, 0xFF00FF00}};
        renderDevice->DrawWorldLines(view, nullptr, colored, ownLineColors);
        renderDevice->DrawScreenLine(nullptr, {10, 170, 0}, {310, 150, 0}, 0xFFFFFFFF);
        EXPECT_EQ(overlay->Draw(nullptr, nullptr), 0);
        EXPECT_EQ(font->DrawText("Lap 1:23.456", 10, 10, renderDevice->GetActiveColorTarget()), 0);
        EXPECT_EQ(renderDevice->Present(), 0);
        return device.Hardware().GetFrontBuffer();
    }

    // Constructed with the fixture, so it is there before SetUp creates the scene.
    DrawingDevice device;
    Scene* scene = nullptr;
    View* view = nullptr;
    Font* font = nullptr;
    Polygon* overlay = nullptr;
};

TEST_F(ScenePicture, IsTheSameAfterALoss) {
    ExpectPicture(Draw(), "render/scene");
    // The group is added after the first picture and is there during the loss. It must not change
    // the image, as both pictures are compared with the same stored one.
    scene->AddGroup(std::make_unique<Group>(*scene))->AddInstance(*scene->GetInstance(0));

    device.Hardware().Lose(false);
    EXPECT_TRUE(renderDevice->IsDeviceLost());
    // While a reset is not allowed, presenting returns 0 and the device stays lost. The first call
    // after AllowReset gives -2 and brings it back; the reset flag then holds until another frame
    // has been drawn.
    EXPECT_EQ(renderDevice->Present(), 0) << "it cannot be reset yet";
    device.Hardware().AllowReset();
    EXPECT_EQ(renderDevice->Present(), -2);
    EXPECT_TRUE(renderDevice->WasDeviceReset());
    EXPECT_FALSE(renderDevice->IsDeviceLost());
    ExpectPicture(Draw(), "render/scene");
    EXPECT_FALSE(renderDevice->WasDeviceReset());
}

TEST_F(ScenePicture, FadesThingsIntoWhatIsBehindThem) {
    // An opacity of 255 switches fading off instead of fading with full strength, so the solid
    // picture takes the ordinary way.
    const auto drawWith = [&](int opacity) {
        for (const auto& instance : scene->moveables)
            instance->meshes[0]->SetFadeMode(opacity < 255, opacity);
        return Draw();
    };
    // The three frames are drawn from left to right. They are compared afterwards, so a later
    // frame must not overwrite an earlier image.
    const platform::ImageRef solid = drawWith(255), half = drawWith(128), gone = drawWith(0);
    for (const auto& instance : scene->moveables) instance->Hide();
    const platform::ImageRef empty = Draw();
    constexpr double some = 0.01;
    EXPECT_GT(CompareColors(half, solid), some);
    EXPECT_GT(CompareColors(half, empty), some);
    EXPECT_LT(CompareColors(gone, empty), some);
}

int64_t CountListed(const Scene& scene) {
    return std::count_if(scene.passLists.begin(), scene.passLists.end(),
                         [](const auto& list) { return !list.Empty(); });
}

TEST_F(ScenePicture, EmptiesItsListsOnlyWhenAsked) {
    // Static, because the callback captures nothing and could not reach an ordinary local
    // variable.
    static std::vector<int64_t> counts;
    view->AddPreDrawCallback(
        [](View& drawn, void*) {
            constexpr uint32_t nothing = 1;
            // Assigning starts the list afresh at each call. It then holds the number of filled
            // lists before drawing, after a pass that keeps them, and after one that consumes
            // them.
            counts = {CountListed(*drawn.scene)};
            for (const bool consume : {false, true}) {
                renderDevice->RenderScene(*drawn.scene, drawn, nothing, consume);
                counts.push_back(CountListed(*drawn.scene));
            }
        },
        nullptr);
    scene->Render(false);
    EXPECT_EQ(renderDevice->Present(), 0);
    EXPECT_GT(counts[0], 0);
    EXPECT_EQ(counts[1], counts[0]);
    EXPECT_EQ(counts[2], 0);
    const platform::ImageRef picture = device.Hardware().GetFrontBuffer();
    // The callback has emptied the lists before the view draws, so a pixel near the middle has the
    // same colour as one in the corner.
    EXPECT_EQ(GetPixel(picture, 100, 90), GetPixel(picture, 5, 5)) << "nothing was drawn";
}

}  // namespace
