// What a scene looks like when it is drawn.
#include <gtest/gtest.h>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "render/drawingdevice.h"
#include "render/textures/texturestage.h"
#include "support/picture.h"

namespace {

using Painter = platform::Color (*)(const float place[3], const float* texel, const void* data);

platform::Color Checks(const float place[3], const float*, const void*) {
    const bool light = (int(place[0] * 32) + int(place[1] * 32)) % 2 == 0;
    return light ? platform::Color{0.7f, 0.65f, 0.5f, 1} : platform::Color{0.3f, 0.35f, 0.4f, 1};
}
platform::Color Quarters(const float place[3], const float*, const void*) {
    return {place[0] < 0.5f ? 0.9f : 0.1f, place[1] < 0.5f ? 0.7f : 0.1f, 0.3f, 1};
}
// A white disc; what lies around it is transparent.
platform::Color Disc(const float place[3], const float*, const void*) {
    return {1, 1, 1, std::hypot(place[0] - 0.5f, place[1] - 0.5f) < 0.45f ? 1.0f : 0.0f};
}
platform::Color Lamp(const float place[3], const float*, const void*) {
    const float light = std::clamp(1.5f - 3 * std::hypot(place[0] - 0.5f, place[1] - 0.5f), 0.0f, 1.0f);
    return {light, place[0] < 0.5f ? light : 0, 0, 1};
}
platform::Color Dark(const float*, const float*, const void*) { return {0.02f, 0.02f, 0.02f, 1}; }
platform::Color Pane(const float*, const float*, const void*) { return {0.3f, 0.6f, 1, 0.5f}; }

constexpr uint32_t softShadows = 0x400000;  // a flag of a scene's options

class ScenePictures : public testing::Test {
  protected:
    void SetUp() override {
        const std::pair<const char*, Painter> textures[] = {
            {"CHECKS.PNG", Checks}, {"QUARTERS.PNG", Quarters}, {"DISC.PNG", Disc},
            {"LAMP.PNG", Lamp},     {"PANE.PNG", Pane},         {"DARK.PNG", Dark}};
        for (const auto& [name, painter] : textures) {
            const auto image = platform::CreateSystemImage({.width = 256, .height = 256});
            platform::FillPixels(image, painter, nullptr);
            const std::vector<uint8_t> file = platform::WriteImageFile({image}, platform::ImageFileKind::png);
            ASSERT_TRUE(WriteBinaryFile(name, {reinterpret_cast<const char*>(file.data()), file.size()}));
        }
    }

    // The one material of a block that is saved as a mesh file.
    struct Look {
        const char* texture = "CHECKS.PNG";
        const char* shader = "L2DIFFUSET0";
        uint32_t flags = 0, stageFlags = 0;
        bool blended = false, mirror = false;
    };
    static std::unique_ptr<Mesh> MakeBlock(const Vec3& size, int shape = Scene::box) {
        std::unique_ptr<Mesh> mesh = MakePrimitive(shape);
        for (MeshVertex& vertex : mesh->vertices)
            for (int axis = 0; axis < 3; ++axis) vertex.position[axis] *= size[axis];
        return mesh;
    }
    static void Save(Mesh& mesh, const std::string& name, const Look& look) {
        MaterialLibrary library;
        Material* const material =
            library.CreateMaterial(name, look.flags, look.stageFlags, look.texture, look.shader);
        material->GetStage(0)->SetAlphaLevel(1);
        if (look.blended) material->SetBlend(5, 6);
        if (look.mirror) {
            TextureStage& stage = material->stages.emplace_back();
            stage.kind = 13, stage.mode = 5;  // a cube texture that a reflection mapper draws
            stage.flags |= TextureStage::reflection;
            material->reflectionMapperName = "ROOM";
            // Only the name is used: the mapper draws the picture.
            stage.textureName = "DARK.PNG";
        }
        mesh.ComputeTriangleBounds();
        mesh.ComputeBounds(true);
        ASSERT_EQ(mesh.SaveGMTFile({}, name, library), 0) << GetEngineError().text;
    }

    void Load(const std::string& text, uint32_t options) {
        const std::string common = R"(
AMBIENTCOLOR=(110,115,125)
VIEW=MAINVIEW {
  FOV=(80,50) CLIPPLANES=(0.2,200) SIZE=(1,1) CENTER=(0.5,0.5) COLOR=(150,180,210) CLEAR=TRUE
  POS=(0,-2.6,6) ORIENT=(-0.3,0,0)
}
LIGHT=SUN {
  TYPE=DIRECTIONAL DIR=(0.5,-0.5,0.4) COLOR=(255,245,225)
}
)";
        folder().Write("yard.scn", common + text);
        scene = CreateScene("yard.scn", options);
        ASSERT_TRUE(scene) << GetEngineError().text;
        scene->views.front()->SetEnabled(true);
    }
    platform::ImageRef Draw() {
        scene->Render(false);
        EXPECT_EQ(renderDevice->Present(), 0);
        return device.Hardware().GetFrontBuffer();
    }
    TempFolder& folder() { return device.folder; }

    DrawingDevice device;
    Scene* scene = nullptr;
};

}  // namespace

// Things in the sun, one behind glass, one cut out by its texture, and a row that fades into the haze.
TEST_F(ScenePictures, ShowShadowsGlassAndHaze) {
    Save(*MakeBlock({40, 0.2f, 80}), "GROUND", {});
    Save(*MakeBlock({1, 1, 1}), "CRATE", {.texture = "QUARTERS.PNG"});
    Save(*MakeBlock({1.4f, 1.6f, 0.05f}), "GLASS",
         {.texture = "PANE.PNG", .shader = "L2NOLIGHTINGT0", .flags = Material::blended, .blended = true});
    Save(*MakeBlock({1.3f, 1.3f, 0.02f}), "SIGN", {.texture = "DISC.PNG", .stageFlags = TextureStage::alpha});
    std::string text = R"(
FOGMODE=EXP
FOGCOLOR=(150,180,210)
FOGDENSITY=(0.045)
MAXSHADOWRANGE=(40)
INSTANCE=GROUND {
  MOVEABLE=TRUE
  MESHFILE=GROUND.GMT
  POS=(0,-0.1,20)
}
INSTANCE=GLASS {
  MOVEABLE=TRUE
  MESHFILE=GLASS.GMT
  POS=(-1.2,0.8,-1.5)
}
INSTANCE=SIGN {
  MOVEABLE=TRUE
  MESHFILE=SIGN.GMT SHADOWCASTER=(TRUE,TEXTURE)
  POS=(1.1,1.1,-1.5)
}
)";
    for (int i = 0; i < 6; ++i)
        text += FormatText(
            "INSTANCE=CRATE%d {\n  MOVEABLE=TRUE\n  MESHFILE=CRATE.GMT SHADOWCASTER=(TRUE)\n  "
            "POS=(%d,0.5,%d)\n}\n",
            i, i % 2 == 0 ? -2 : 3, i * 6);
    Load(text, Scene::shadowOptions | Scene::shadowAtlas | softShadows);
    ExpectPicture(Draw(), "scene/yard");

    constexpr int ambientRegister = 44;
    const CascadedShadowMap& maps = *scene->shadowMaps;
    const Matrix44& ambient = maps.textureMatrices[size_t(maps.cascadeCount)];
    float sent[16];
    GetPixelShaderConstants(ambientRegister, sent, 4);
    EXPECT_TRUE(std::equal(std::begin(sent), std::end(sent), ambient.Data()));
}

TEST_F(ScenePictures, ShowShadowsWithSoftOrSharpEdges) {
    Save(*MakeBlock({40, 0.2f, 80}), "GROUND", {});
    Save(*MakeBlock({1, 1, 1}), "CRATE", {});
    const auto drawWith = [&](uint32_t options) {
        if (scene) DestroyScene(scene);
        Load(R"(
INSTANCE=GROUND {
  MOVEABLE=TRUE
  MESHFILE=GROUND.GMT
  POS=(0,-0.1,20)
}
INSTANCE=CRATE {
  MOVEABLE=TRUE
  MESHFILE=CRATE.GMT SHADOWCASTER=(TRUE)
  POS=(0,0.5,0)
}
)",
             Scene::shadowOptions | Scene::shadowAtlas | options);
        return Draw();
    };
    SetShadowMapOptions(128, 4, false);  // large texels make the difference plain
    const platform::ImageRef soft = drawWith(softShadows), sharp = drawWith(0);
    EXPECT_GT(CompareColors(soft, sharp), 0);
    EXPECT_EQ(CompareColors(soft, drawWith(softShadows)), 0) << "switched on again";
}

TEST_F(ScenePictures, GiveLateArrivalsTheShadowsOfTheirOwnScene) {
    Load("", Scene::shadowOptions | Scene::shadowAtlas);
    Scene* const showroom = CreateScene("yard.scn", 0);
    ASSERT_TRUE(showroom) << GetEngineError().text;
    DestroyScene(showroom);
    Save(*MakeBlock({1, 1, 1}), "CAR", {.shader = "L2PAINTT0"});
    ASSERT_TRUE(scene->CreateInstance("CAR", "CAR.GMT", Instance::moveable)) << GetEngineError().text;
    EXPECT_EQ(renderDevice->GetShaderDefine("NUMSHADOWMAPS").value_or(""),
              std::to_string(scene->shadowMaps->cascadeCount));
}

// A lamp's pattern on the ground, smoke, a mirror of the things around it, and an arm that its bones bend.
TEST_F(ScenePictures, ShowPatternsSmokeMirrorsAndBones) {
    Save(*MakeBlock({40, 0.2f, 40}), "GROUND", {});
    Save(*MakeBlock({1, 1, 1}), "CRATE", {.texture = "QUARTERS.PNG"});
    Save(*MakeBlock({1.6f, 1.6f, 1.6f}, Scene::box), "MIRROR",
         {.texture = "DARK.PNG", .shader = "L2REFLECTIONT0", .mirror = true});

    // The upper half of the arm follows the second bone.
    const std::unique_ptr<Mesh> arm = MakeBlock({0.4f, 1.6f, 0.4f});
    arm->bones = {{-1, "UPPER", {}, {}, {}}, {0, "LOWER", {}, {}, {}}};
    for (MeshVertex& vertex : arm->vertices) {
        vertex.bones[1] = 1;
        vertex.boneWeights = vertex.position.y > 0 ? 0x0000FF00 : 0x00FF0000;  // second byte: bone 1
    }
    arm->flags |= Mesh::vertexKinds;
    arm->parts.front().extraData = {0, 1};
    Save(*arm, "ARM", {.texture = "QUARTERS.PNG"});
    AnimationFile bend;
    bend.name = "BEND", bend.kind = AnimationFile::boneTracks, bend.frameTime = 1;
    bend.tracks = {{"UPPER", "", 0, {{0, {}, {}, {0, 0, 0, 1}}}},
                   {"LOWER", "", 1, {{0, {0.7f, 0, 0}, {}, {0, 0, 0, 1}}}}};
    ASSERT_EQ(bend.Save("bend.anm"), 0);

    Load(R"(
INSTANCE=GROUND {
  MOVEABLE=TRUE
  MESHFILE=GROUND.GMT POS=(0,-0.1,0)
  PROJECTOR=SPOT {
    TEXMAP=LAMP.PNG POS=(-2,3,0) DIR=(0,-1,0) RADIUS=(6) OFFSET=(0) PLANES=(0.5,6) INTENSITY=(1)
  }
}
INSTANCE=CRATE {
  MOVEABLE=TRUE
  MESHFILE=CRATE.GMT REFLECT=TRUE
  POS=(2.2,0.5,-0.5)
}
INSTANCE=MIRROR {
  MOVEABLE=TRUE
  MESHFILE=MIRROR.GMT
  POS=(0.4,0.9,0)
  ORIENT=(0,0.6,0)
}
INSTANCE=ARM {
  MOVEABLE=TRUE
  MESHFILE=ARM.GMT
  ANIMFILE=BEND.ANM
  POS=(-0.9,0.8,-1.5)
}
REFLECTIONMAPPER=ROOM {
  TYPE=CUBIC
  TEXTURESIZE=(64) POS=(0.4,0.9,0)
  REFLECTOR=GROUND
  REFLECTOR=CRATE
}
)",
         0);
    ParticleSystemDesc description;
    description.flags = ParticleSystemDesc::plane | ParticleSystemDesc::faceCamera;
    description.name = "SMOKE", description.texture = "DISC.PNG";
    description.count = 5;
    description.materialFlags = Material::blended;
    ParticleSystem* const smoke = scene->CreateParticleSystem(description);
    ASSERT_TRUE(smoke) << GetEngineError().text;
    smoke->SetActiveCount(5);
    for (int i = 0; i < 5; ++i) {
        smoke->SetParticlePosition(i, {-2.5f + 0.3f * float(i), 0.6f + 0.45f * float(i), 1});
        smoke->SetParticleColor(i, 0x60FFFFFF);
    }
    ExpectPicture(Draw(), "scene/effects");
}

TEST_F(ScenePictures, ShowSmokeAtNightByTheLampsAroundTheEye) {
    std::string lamps;  // more than a shader can take; only the last two are near
    for (int i = 0; i < 30; ++i)
        lamps += FormatText("LIGHT=LAMP%d {\n  TYPE=OMNI POS=(%d,3,0) RANGE=(0,20) COLOR=(128,128,128)\n}\n",
                            i, i < 28 ? 500 + i : i - 27);
    Load(lamps, 0);
    ParticleSystemDesc description;
    description.flags = ParticleSystemDesc::plane | ParticleSystemDesc::faceCamera;
    description.name = "SMOKE", description.texture = "DISC.PNG", description.count = 1;
    ParticleSystem* const smoke = scene->CreateParticleSystem(description);
    ASSERT_TRUE(smoke) << GetEngineError().text;
    smoke->SetActiveCount(1);
    smoke->SetParticlePosition(0, {0, 1, 0});
    smoke->SetParticleScale(0, {5, 5, 5});
    const auto getBrightness = [&](float ambient) {
        constexpr int skyAmbientRegister = 56;
        const float values[] = {ambient, ambient, ambient, 1};
        SetPixelShaderConstants(skyAmbientRegister, values, 1);
        return int(GetPixel(Draw(), 160, 90) >> 8 & 255);
    };
    const int day = getBrightness(0.55f), lit = getBrightness(0.1f);
    scene->FindLight("LAMP29")->SetActive(false);
    const int half = getBrightness(0.1f);
    scene->FindLight("LAMP28")->SetActive(false);
    const int dark = getBrightness(0.1f);
    EXPECT_GT(day, lit);
    EXPECT_GT(lit, half + 20);
    EXPECT_GT(half, dark + 20);
}
