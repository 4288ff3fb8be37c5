// The surfaces of the example content under one sun: what each shader is for must be seen.
#include <gtest/gtest.h>

#include "render/drawingdevice.h"
#include "render/paintedtexture.h"
#include "render/shape.h"
#include "render/textures/texturestage.h"
#include "support/picture.h"

namespace {

// Builds a small scene with two strips of ground and a row of seven balls, one material for each,
// and compares the rendered frame with a stored picture. `SetUp` paints the textures and prepares
// sun, fog and view. The test then makes materials in the library, adds their further texture
// stages and places the meshes with them, before it renders the scene once. Textures have to exist
// under the names that the materials use.
std::unique_ptr<Mesh> MakeGround(std::string_view name, float left, float right, uint32_t color) {
    Shape shape(name);
    constexpr float near = -4, far = 80;
    // The corners go around the strip, as `Quad` takes them below. Texture coordinates are half
    // the position, so a picture repeats after 2 units, and a picture of 2 x 2 tiles gives tiles
    // of 1 unit.
    for (const auto& [x, z] : {std::pair(left, near), {right, near}, {right, far}, {left, far}})
        shape.Add({x, 0, z}, {0, 1, 0}, {1, 0, 0}, x / 2, z / 2, color);
    shape.Quad(0, 1, 2, 3);
    return shape.Finish();
}

class Materials : public testing::Test {
  protected:
    // The test framework calls this after the constructor. As a function without a result it may
    // use `ASSERT_TRUE`, which returns at once.
    void SetUp() override {
        const auto paint = [](const char* name, int side, auto color) {
            PaintTexture(name, side, color).srgb = true;  // as for a picture that is loaded to show colours
        };
        paint("PLAIN", 4, [](int, int) { return 0xFFB04030u; });
        // The first row and column of each 16 x 16 tile are the joint, and the two other colours
        // alternate like a chessboard.
        paint("TILES", 32, [](int x, int y) {
            return x % 16 == 0 || y % 16 == 0 ? 0xFF505050u
                   : (x / 16 + y / 16) % 2    ? 0xFFA0A098u
                                              : 0xFF808078u;
        });
        // This texture and FLAT hold directions, not colours, so they are not marked as `srgb`.
        PaintTexture("BUMPS", 32, [](int x, int y) {  // rivets: round heads in a grid
            // The middle of a 16 x 16 cell lies between texels 7 and 8. The head has a radius of 6
            // around it.
            const float dx = float(x % 16) - 7.5f, dy = float(y % 16) - 7.5f;
            const bool inside = dx * dx + dy * dy < 36;
            // 128 means level. The largest distance inside a head is 5.5, which gives 29 to 227
            // and so always fits into a byte.
            const auto lean = [&](float d) { return uint32_t(inside ? 128 + d * 18 : 128); };
            return 0xFF0000FF | lean(dx) << 16 | lean(dy) << 8;
        });
        // The same value that BUMPS has between its rivets: a surface without any relief.
        PaintTexture("FLAT", 4, [](int, int) { return 0xFF8080FFu; });
        Texture* const cube = CreateTexture("ROOM", 8, 8, rgb8888, Texture::systemTexture | Texture::cube);
        constexpr uint32_t green = 0xFF40C060;
        ASSERT_TRUE(cube);
        renderDevice->FillTextureProcedural(*cube, Texture::systemTexture, &green,
                                            RenderDevice::generateFourFloats);

        scene = CreateEmptyScene();
        scene->GetSun()->SetDirection({0.5f, -0.7f, 0.5f});
        scene->SetAmbientColor(90, 90, 100);
        scene->SetFogMode(Scene::fogExp);
        scene->SetFogColor(170, 190, 210);
        scene->SetFogDensity(0.03f);
        view = scene->CreateView("Main");
        view->SetEnabled(true);
        // The same colour as the fog, 170, 190, 210, so the far end of the ground fades into the
        // background without an edge.
        view->SetClearColor(0xAABED2);
        view->SetViewport(0, 0, 320, 180);
        view->SetClipPlanes(0.1f, 200);
        view->SetPosition({0, -0.9f, 3.9f});
    }
    Material& MakeMaterial(const char* name, const char* shader, const char* texture) {
        // The test keeps these references while it makes more materials, so the library must leave
        // a material at its address.
        return *library.CreateMaterial(name, 0, 0, texture, shader);
    }
    static void AddStage(Material& material, int kind, const char* texture) {
        // Stage 0 holds the texture given to `CreateMaterial`, so added stages follow from 1. The
        // reference is taken after the growth, which may move the stages.
        ASSERT_EQ(material.SetStageCount(material.GetStageCount() + 1), 0);
        TextureStage& stage = material.stages.back();
        stage.kind = kind, stage.mode = 3;
        stage.textureName = texture;
    }
    void Place(std::unique_ptr<Mesh> mesh, const Material& material, const Vec3& place) {
        // The mesh is handed over, while the material is passed by reference and has to live until
        // the scene is drawn.
        PlaceShape(*scene, std::move(mesh), material)->SetPosition(place);
    }

    // Members are destroyed in reverse order, so the library goes before the device shuts the
    // engine down.
    DrawingDevice device;
    MaterialLibrary library;
    Scene* scene = nullptr;
    View* view = nullptr;
};

TEST_F(Materials, LookLikeWhatTheyAre) {
    constexpr int specularMap = 2, bumpMap = 5, cubeMap = 11;
    Place(MakeGround("DRY", -40, 0, 0xFFFFFFFF), MakeMaterial("TILES", "L2DIFFUSET0", "TILES"), {});
    Material& wet = MakeMaterial("WETTILES", "L2BUMPREFSPECMAPT0MATALPHAVERTEXALPHA", "TILES");
    AddStage(wet, specularMap, "TILES");
    AddStage(wet, bumpMap, "FLAT");
    // Alpha is 0x40, a quarter of the full value, red and green are full and blue is zero.
    constexpr uint32_t mostlyWater = 0x40FFFF00;  // vertex colours tell the road's state
    Place(MakeGround("WET", 0, 40, mostlyWater), wet, {});

    // The index counts below: 1 gets its highlight, 2 the relief, 4 the surroundings, 5 the
    // blending and 6 the animation.
    Material* balls[] = {&MakeMaterial("MATTE", "L2DIFFUSET0", "PLAIN"),
                         &MakeMaterial("PLASTIC", "L2SPECULART0", "PLAIN"),
                         &MakeMaterial("RIVETS", "L2BUMPSPECMAPT0", "PLAIN"),
                         &MakeMaterial("PAINT", "L2PAINTT0", "PLAIN"),
                         &MakeMaterial("MIRROR", "L2REFLECTIONT0", "PLAIN"),
                         &MakeMaterial("GLASS", "L2GLASST0", "PLAIN"),
                         &MakeMaterial("LAMP", "L2NOLIGHTINGT0", "LAMP.BMP")};
    balls[1]->SetColor(3, 0xFFFFFF), balls[1]->specularPower = 30;
    AddStage(*balls[2], specularMap, "TILES");
    AddStage(*balls[2], bumpMap, "BUMPS");
    AddStage(*balls[4], cubeMap, "ROOM");
    // The ball counts with its alpha, and what is behind it with the rest up to 1.
    balls[5]->SetBlend(platform::blendSourceAlpha, platform::blendInverseSourceAlpha);
    balls[5]->SetAlpha(1, 80);
    // A lamp that changes its colour, held at its second picture.
    TextureStage& lamp = balls[6]->stages[0];
    // The stage names LAMP.BMP, and its frames are files with a number of two digits before the
    // extension. They are written before the ball is placed.
    for (const auto& [name, color] : {std::pair("LAMP00.BMP", 0xFFFF0000), {"LAMP01.BMP", 0xFFFFC020}})
        PaintFile(name, 4, 4, [color = color](int, int) { return color; });
    lamp.frameCount = 2, lamp.sequence = {0, 1};
    lamp.animationSettings = TextureStage::loop, lamp.animationPeriod = 1;
    // Ball 3 stands at x = 0, on the seam of the two grounds. Balls 0 to 2 are over the dry strip
    // and 4 to 6 over the wet one, 1.05 apart.
    for (int i = 0; i < 7; ++i)
        Place(MakeBall("BALL" + std::to_string(i)), *balls[i], {1.05f * float(i - 3), 0.5f, 0});
    Instance* const last = scene->FindInstance("BALL6");
    // Rewound and then set to frame 1, the lamp shows its yellow picture however much time has
    // passed.
    last->RewindTextureAnimations(nullptr, -1);
    EXPECT_EQ(last->SetTextureAnimationFrame(1, nullptr, -1), 0);
    scene->Render(false);
    EXPECT_EQ(renderDevice->Present(), 0);
    ExpectPicture(device.Hardware().GetFrontBuffer(), "render/materials");
}

}  // namespace
