// Description files, the registry of shaders, the cache of compiled ones, and constants on their way into the
// picture.
#include <gmock/gmock.h>

#include "foundation/text.h"
#include "platform/shaders.h"
#include "render/drawingdevice.h"
#include "render/polygon.h"
#include "render/shaders/shadersystem.h"
#include "support/picture.h"

using testing::HasSubstr;

namespace {

// Follows shaders from their description files to the screen: looking them up by name, reading
// descriptions, reporting faulty sources, caching compiled code, and passing constants. Most tests
// write a description and a source into a temporary folder, create the device, which reads the
// descriptions, and then look a shader up, which compiles it if need be. Files, extra folders and
// cache settings therefore have to be in place before the device is created. The tests reach the
// engine through the global render device, so a drawing device must exist first.
TEST(ShaderFile, GivesEveryShaderThatTheEngineAsksFor) {
    DrawingDevice device;
    for (const char* name :
         {"L2Default", "L2DiffuseT0", "L2NOLIGHTING", "L2NOLIGHTINGT0", "L2DIFFUSENOSHADOWT0",
          "L2DIFFUSENOSHADOWFACESTAMPT0", "L2WRITEDEPTHALPHA", "L2WRITEFPDEPTH", "L2WRITEFPDEPTHFACESTAMP",
          "L2WRITEDEPTHSOLID", "L2WRITEDEPTHFACESTAMP", "L2WRITEENCODEDPOSNORM", "L2READFPDEPTH",
          "L2READDEPTH", "L2READRGBADEPTH", "L2DEPTHDISTANCE", "L2DEPTHDISTANCESOLID", "L1PROJECTSTRIP",
          "L1SHADOWPROJECTFP", "L2NOLIGHTINGPROJT0", "L2PARTICLET0", "L2SCREENT0", "L2SCREENMONOCHROMET0",
          // for the finished picture, the weather, and tyres
          "L2Luminance", "L2BrightPassDownSample", "L2DownSample4x4", "L2LumHistogram", "L2HorzBlur",
          "L2VertBlur", "L2LuminanceAdjust", "L2AlphaToLum", "L2FXAA", "L2RAINDROPS",
          "L2OCCLUDERGLOBALDRAWTEX", "L2OccludedIntensity", "L2BUMPREFSPECMAPT0MATALPHAVERTEXALPHA",
          "L2BUMPREFSPECMAPT0xT1MATALPHAVERTEXALPHA", "L2BUMPREFSPECMAPT0XT1MATALPHAVERTEXALPHAADDGROOVE",
          "L2SPECULARMAPFRESNELALPHAT0", "L2BumpSpecMapT0LerpAllVertexAlpha"}) {
        // ASSERT guards the pointer, as the passes are read next. The linking below uses EXPECT,
        // so one run names all the pairs that fail.
        const Shader* shader = renderDevice->FindShader(name, true);
        ASSERT_NE(shader, nullptr) << name;
        for (const ShaderPass& pass : shader->passes) {
            std::string log;
            // Vertex and pixel code can each compile and still not fit together, so the two are
            // linked for each pass.
            EXPECT_TRUE(renderDevice->GetD3DDevice()->LinkShaders(pass.vertex->code, pass.pixel->code, log))
                << name << ": " << log;
        }
    }
    for (const char* name : {"L0SCREENT0", "L0NOLIGHTING", "L1USEVERTEXONLY", "L2USEVERTEXPIXEL"})
        EXPECT_NE(renderDevice->FindShader(name, false), nullptr) << name;
}

// Every description needs this shader too, because the device itself draws with it.
constexpr char needed[] =
    "SHADERNAME=L2DEFAULT {\nSHADERLEVEL=(0) {\nPASS=(0) {\nVERTEXSHADER=\"default\" {\n}\n"
    "PIXELSHADER=\"default\" {\n}\n}\n}\n}\n";

// The folder is declared before the device because the device is constructed with its path. It is
// also destroyed after the device.
struct ShaderFolder {
    TempFolder folder;
    DrawingDevice device{folder.Path()};

    // Replaces both files, so a test that calls this again loses the earlier description.
    void Write(const std::string& description, const std::string& source) const {
        folder.Write("test.gfx", needed + description);
        folder.Write("test.fx", source);
    }
    // Describes a shader that draws on the screen. Its pixel function has the shader's name in lower case.
    static std::string Describe(const std::string& name, const std::string& stages = "") {
        // For "ONE" the pixel function is "one" in TEST.FX. The stages text lands inside the pixel
        // shader's block, after the FILE line, so its lines must be ones that belong there.
        return "SHADERNAME=" + name +
               " {\n SHADERDESC=\"About it\"\n SHADERDOWNGRADE=L0LOW\n SHADERLEVEL=(2) {\n" +
               "  PASS=(0) {\n   VERTEXSHADER=\"fvf_screenT0\" {\n   }\n   PIXELSHADER=\"" + LowerCase(name) +
               "\" {\n    FILE=TEST.FX\n" + stages + "   }\n  }\n }\n}\n";
    }
};

TEST(ShaderFile, ReadsStagesConstantsAndLevels) {
    ShaderFolder files;
    // TWO names the pixel shader "one" without a file, and so takes the one that ONE described.
    // The source starts with a UTF-8 byte order mark, which the reader has to skip. The mark is a
    // literal of its own because the f of "float4" would otherwise be read as another hex digit.
    files.Write(
        ShaderFolder::Describe("ONE",
                               "    STAGESTATE=(3,DIFFUSEMAP,MODULATE)\n    STAGESTATE=(1,CUBEMAP,LERP)\n"
                               "    SAMPLERSTATE=(0,CLAMP,MIRROR,BORDER)\n"
                               "    SHADERCONSTANTS=(LIGHTING,BUMPSCALE)\n") +
            "SHADERNAME=TWO {\n SHADERPUBLIC=FALSE\n"
            " SHADERLEVEL=(2) {\n  PASS=(0) {\n   VERTEXSHADER=\"vsTwo\" {\n    FILE=TEST.FX\n"
            "    SHADERCONSTANTS=(VIEWPROJ,FOG)\n   }\n   PIXELSHADER=\"one\" {\n   }\n  }\n"
            "  PASS=(1) {\n   VERTEXSHADER=\"default\" {\n   }\n   PIXELSHADER=\"one\" {\n   }\n  }\n }\n"
            " SHADERLEVEL=(0) {\n  PASS=(0) {\n   VERTEXSHADER=\"default\" {\n   }\n"
            "   PIXELSHADER=\"default\" {\n   }\n  }\n }\n}\n",
        "\xEF\xBB\xBF"
        "float4 one() : COLOR { return 1; }\n"
        "float4 vsTwo(float4 p : POSITION) : POSITION { return p; }\n");
    ASSERT_EQ(files.device.Create(), 0) << GetEngineError().text;

    // The name is written in another case than in the file, so this also checks that case does not
    // matter.
    const Shader* one = renderDevice->FindShader("One", true);
    ASSERT_NE(one, nullptr);
    EXPECT_EQ(one->description, "About it");
    EXPECT_EQ(one->downgradeName, "L0LOW");
    const PixelShader& pixel = *one->passes[0].pixel;
    EXPECT_EQ(pixel.constants, lightingConstants | bumpScaleConstants);
    // The STAGESTATE lines fill the stages in their order. Their numbers only tell how many stages there are.
    ASSERT_EQ(pixel.stages.size(), 4u);
    // The first line has number 3 but fills stage 0, while that 3 makes the count four. The
    // CUBEMAP line comes second and fills stage 1.
    EXPECT_EQ(pixel.stages[0].map, 1);
    EXPECT_EQ(pixel.stages[0].blend, 3);
    EXPECT_EQ(pixel.stages[0].addressV, 2);
    EXPECT_EQ(pixel.stages[0].addressW, -1);
    EXPECT_EQ(pixel.lerpStage, 1);
    EXPECT_TRUE(pixel.stages[1].lerp);

    Shader* two = renderDevice->FindShader("TWO", true);
    ASSERT_NE(two, nullptr);
    EXPECT_FALSE(two->isPublic);
    EXPECT_EQ(two->level, 3);  // the first level that the device can draw
    // Two passes show that the block of level 2 was taken, as the block of level 0 has only one.
    // The level read back is one higher than the number in the file.
    ASSERT_EQ(two->passes.size(), 2u);
    EXPECT_EQ(two->passes[0].vertex->constants, viewProjConstants | fogConstants);
    // The same object, not an equal copy: both shaders share one pixel shader.
    EXPECT_EQ(two->passes[1].pixel, one->passes[0].pixel);

    // Vertex and pixel shaders are released with the last shader that uses them.
    ++two->references;
    // Gives back the reference added just above, which was the last one, so the pointer is not
    // used after this. The vertex shader vsTwo goes too, while "one" stays because ONE still uses
    // it.
    renderDevice->ReleaseShader(two);
    EXPECT_EQ(renderDevice->FindShader("TWO", false), nullptr);
    EXPECT_EQ(renderDevice->shaders->FindVertexShader("vsTwo"), nullptr);
    EXPECT_NE(renderDevice->shaders->FindPixelShader("one"), nullptr);
    // The pixel shader "one" exists, so the unknown vertex shader is what makes this fail.
    EXPECT_EQ(renderDevice->CreateShader("THREE", 3, "", "nowhere", "one", "", true, ""), nullptr);
    EXPECT_EQ(GetEngineError().text, "Invalid vertex shader");
}

TEST(ShaderFile, CountsOnceInTheFirstFolderThatHasIt) {
    const TempFolder second;
    ShaderFolder files;
    files.Write("", "float4 own() : COLOR { return 1; }\nfloat4 more() : COLOR { return 1; }\n");
    // The first folder has a test.gfx too, so this one is passed over and OWN stays unknown,
    // although its function exists. The name more.gfx occurs only here, so MORE is read, and its
    // source is found in the first folder.
    second.Write("test.gfx", ShaderFolder::Describe("OWN"));
    second.Write("more.gfx", ShaderFolder::Describe("MORE"));
    // Must come before Create, which reads the descriptions.
    renderDevice->AddShaderFolder(second.Path());
    ASSERT_EQ(files.device.Create(), 0) << GetEngineError().text;
    EXPECT_FALSE(renderDevice->FindShader("OWN", true));
    EXPECT_TRUE(renderDevice->FindShader("MORE", true));
}

TEST(ShaderFile, TellsWhereASourceIsWrong) {
    ShaderFolder files;
    files.Write(ShaderFolder::Describe("WRONG"),
                "float4 good() : COLOR { return 1; }\n\nfloat4 wrong() : COLOR { return missing; }\n");
    // Static, so that the callback can reach it without a capture. It outlives the test, hence the
    // clearing before use.
    static std::string reported;
    reported.clear();
    SetEngineErrorCallback([](int, const std::string& text) { reported += text; }, -1);
    EXPECT_EQ(files.device.Create(), 0);
    EXPECT_EQ(renderDevice->FindShader("WRONG", true), nullptr);
    EXPECT_THAT(reported, HasSubstr("wrong"));
    EXPECT_THAT(reported, HasSubstr("TEST.FX:3: 'missing'"));
    reported.clear();
    // The failure is remembered, so the second lookup neither compiles nor reports again.
    EXPECT_EQ(renderDevice->FindShader("WRONG", true), nullptr) << "as each part of each car asks";
    EXPECT_EQ(reported, "");

    // A source that compiles, but that the graphics driver refuses.
    files.folder.Write("test.fx", "float4 wrong() : COLOR9 { return 1; }\n");
    // Without this the remembered failure would answer, and the new source would not be tried.
    renderDevice->shaders->faulty.clear();
    EXPECT_EQ(renderDevice->FindShader("WRONG", true), nullptr);
    EXPECT_THAT(reported, HasSubstr("The graphics driver refuses wrong@TEST.FX"));
    // The checks before this are EXPECT, so a failed one does not leave the callback set for later
    // tests.
    SetEngineErrorCallback(nullptr, 0);
    files.folder.Write("test.fx", "float4 wrong() : COLOR { return 1; }\n");
    renderDevice->shaders->faulty.clear();
    EXPECT_NE(renderDevice->FindShader("WRONG", true), nullptr) << "mended";
}

// Two makers may begin with a copy of one shader, so that two files have functions of one name.
TEST(ShaderFile, AFunctionBelongsToItsFile) {
    ShaderFolder files;
    TempFolder cache;
    renderDevice->cacheShaders = true;
    renderDevice->AddShaderCacheFolder(cache.Path());
    std::string others = ShaderFolder::Describe("OTHER");
    // The first "other" in lower case is the name of the pixel function, as the shader's own name
    // is in capitals. OTHER now uses paint from OTHER.FX, and PAINT uses paint from TEST.FX.
    others.replace(others.find("other"), 5, "paint"), others.replace(others.find("TEST.FX"), 7, "OTHER.FX");
    files.Write(others + ShaderFolder::Describe("PAINT"), "float4 paint() : COLOR { return 1; }\n");
    files.folder.Write("other.fx", "float4 paint() : COLOR { return 0; }\n");
    const auto getText = [](const char* name) {
        const Shader* const shader = renderDevice->FindShader(name, true);
        // A missing shader gives a text that cannot match, so the check fails with a message
        // instead of reading through a null pointer.
        return shader ? shader->passes[0].pixel->code->text : "none";
    };
    for (int i = 0; i < 2; ++i) {  // first compiled, then taken from the cache
        ASSERT_EQ(files.device.Create(), 0) << GetEngineError().text;
        EXPECT_THAT(getText("PAINT"), HasSubstr("vec4(1.0)"));
        EXPECT_THAT(getText("OTHER"), HasSubstr("vec4(0.0)"));
        // Releasing the device makes the second round start anew, with only the cache folder kept.
        // If the cache told functions apart by name alone, both shaders would get the same
        // constant there.
        renderDevice->ReleaseDevice();
    }
}

TEST(ShaderFile, KeepsCompiledShaders) {
    ShaderFolder files;
    TempFolder cache;
    renderDevice->cacheShaders = true;
    renderDevice->AddShaderCacheFolder(cache.Path());
    files.Write(ShaderFolder::Describe("KEPT"), "float4 kept() : COLOR { return float4(1, 0, 0, 1); }\n");
    // Goes through a whole life of the device, so a shader found in one call is not simply still
    // in memory at the next.
    const auto isFound = [&] {
        EXPECT_EQ(files.device.Create(), 0) << GetEngineError().text;
        const bool found = renderDevice->FindShader("KEPT", true) != nullptr;
        renderDevice->ReleaseDevice();
        return found;
    };
    EXPECT_TRUE(isFound());
    // The stored file is named after the function and its source file, with the dot turned into an
    // underscore.
    EXPECT_TRUE(platform::FileExists(cache.Path() + "kept@TEST_FX.obj"));
    files.folder.Write("test.fx", "this is no source any more");
    // The source can no longer be compiled, so only the stored code can make this succeed.
    EXPECT_TRUE(isFound());
    // Done by hand instead of through isFound, because the define has to be set between creating
    // the device and looking the shader up.
    ASSERT_EQ(files.device.Create(), 0);
    renderDevice->SetShaderDefine("NUMSHADOWMAPS", "7", true);
    EXPECT_FALSE(renderDevice->FindShader("KEPT", true)) << "compiled for other shadows";
    PurgeShaderObjectCache();
    EXPECT_FALSE(isFound());
}

// Constants of every kind, some of them in the last register that there is.
TEST(ShaderConstants, ReachThePicture) {
    ShaderFolder files;
    // Red shows a float register, green a matrix, and blue an integer and a boolean register
    // together, so a wrong channel tells which kind got lost.
    files.Write(
        ShaderFolder::Describe("REGISTERS"),
        "float4 high : register(c223); row_major float4x4 m : register(c12); bool on : register(b15);\n"
        "int4 loop : register(i3); float loose;\n"
        "float4 registers() : COLOR {\n"
        "  float sum = 0; for (int i = 0; i < loop.y; ++i) sum += 0.1;\n"
        "  return float4(high.w, mul(float4(0, 0, 1, 0), m).y, on ? sum : 0, 1); }\n");
    ASSERT_EQ(files.device.Create(), 0) << GetEngineError().text;
    Polygon* const polygon = CreatePolygon(Polygon::screen, nullptr);
    // Direct3D 9 has pixel centres at whole coordinates, so the shift by half a pixel makes the
    // quad cover exactly 320 by 180 pixels.
    const float corners[4][2] = {{-0.5f, -0.5f}, {-0.5f, 179.5f}, {319.5f, 179.5f}, {319.5f, -0.5f}};
    for (int i = 0; i < 4; ++i)
        polygon->SetScreenVertex(i, corners[i][0], corners[i][1], 0, 0, 0, 0xFFFFFFFF);
    EXPECT_EQ(polygon->SetLayerShaderByName(renderDevice->FindShader("REGISTERS", true), ""), 0);

    const float high[4] = {0, 0, 0, 0.2f};
    // Multiplying the row vector (0, 0, 1, 0) by the matrix picks its third row, and y is the
    // second number there: element 9, the 0.4.
    const float matrix[16] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0.4f, 0, 0, 0, 0, 0, 0};
    const int loop[4] = {0, 6, 0, 0};
    const bool on = true;
    const auto draw = [&] {
        SetPixelShaderConstants(223, high, 1);
        SetPixelShaderConstants(12, matrix, 4);
        SetPixelShaderBoolConstants(15, &on, 1);
        SetPixelShaderConstantsI(3, loop, 1);
        EXPECT_EQ(polygon->Draw(nullptr, nullptr), 0);
    };
    // Red is 0.2 * 255 = 51 = 0x33, green is 0.4 * 255 = 102 = 0x66, and blue is six steps of 0.1,
    // so 0.6 * 255 = 153 = 0x99.
    EXPECT_EQ(GetPixel(files.device.DrawFrame(0, draw), 160, 90) & 0xFFFFFF, 0x336699u);
    renderDevice->ResetShaderConstantCaches();  // the same values are sent again
    EXPECT_EQ(GetPixel(files.device.DrawFrame(0, draw), 0, 179) & 0xFFFFFF, 0x336699u);
}

}  // namespace
