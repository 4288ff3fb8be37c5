/*
 * Compiles small shaders and checks both the messages for faulty sources and what is recorded
 * about good ones. MakeSource puts together a source with its entry, profile and a callback for
 * included files, and CompileShader turns it into code or gives back nothing and leaves the reason
 * in a string. The checks then look at the inputs, outputs, samplers and registers of the code,
 * and at whether it survives being saved as text and loaded again.
 */
#include "platform/shaders.h"

#include <gmock/gmock.h>

using namespace platform;
using testing::HasSubstr;

namespace {

ShaderSource MakeSource(std::string_view text, std::string_view entry, std::string_view profile) {
    ShaderSource source;
    source.text = text;
    source.fileName = "PAINT.FX";
    source.entry = entry;
    source.profile = profile;
    // Stands in for the disk. One file is sound, one has its fault on the second line, and other
    // names yield nothing, as a file that cannot be found would.
    source.include = [](std::string_view name) -> std::optional<std::string> {
        if (name == "wrong.fxh") return "float4 Wrong() {\n return nothing;\n}\n";
        if (name != "common.fxh") return std::nullopt;
        return "float4 Common() { return 1; }\nfloat4 second;\n";
    };
    return source;
}

TEST(Shaders, TellWhereASourceIsWrong) {
    struct Case {
        const char *text, *message;
    } cases[] = {
        {"float4 main() : COLOR\n{\n    return unknownName;\n}\n", "PAINT.FX:3: 'unknownName'"},
        {"#include \"common.fxh\"\nbool b : register(b1);\nfloat4 main() : COLOR\n{\n    return oops;\n}\n",
         "PAINT.FX:5: 'oops'"},
        {"#include \"missing.fxh\"\nfloat4 main() : COLOR { return 1; }\n", "missing.fxh"},
        {"float4 other() : COLOR { return 1; }\n", "PAINT.FX has no function main"},
        {"#include \"wrong.fxh\"\nfloat4 main() : COLOR { return 1; }\n", "wrong.fxh:2: 'nothing'"},
        {"float4 main(uniform bool) : COLOR { return 1; }\n", "PAINT.FX: the compiler fails on it"},
    };
    for (const Case& one : cases) {
        std::string messages;
        EXPECT_FALSE(CompileShader(MakeSource(one.text, "main", "ps_3_0"), messages)) << one.text;
        EXPECT_THAT(messages, HasSubstr(one.message));
    }
    // The fault is on the third line. The apostrophe in the comment before it must not be taken
    // for the start of a quoted text, which would swallow the line end and the instruction after
    // it.
    ShaderSource assembler = MakeSource("ps_1_1\ntex t0 ; it's read\nblend r0, t0\n", "", "ps_1_1");
    assembler.assembler = true;
    std::string messages;
    EXPECT_FALSE(CompileShader(assembler, messages));
    EXPECT_THAT(messages, HasSubstr("PAINT.FX:3"));
    EXPECT_THAT(messages, HasSubstr("unknown instruction blend"));
    // One operand has no register name, and the other has the number 2^32 - 1, which would turn
    // into -1 in a signed 32-bit integer. Both must be refused before the number is used as an
    // index.
    for (const char* text : {"ps_1_1\ntex .xyz\n", "ps_1_1\ntexm3x3tex t4294967295, t0\n"}) {
        assembler.text = text;
        EXPECT_FALSE(CompileShader(assembler, messages)) << text;
    }
    // After all these faulty shaders a good one is still compiled.
    EXPECT_TRUE(CompileShader(MakeSource("float4 main() : COLOR { return 1; }", "main", "ps_3_0"), messages))
        << messages;
}

TEST(Shaders, TakeTheIdiomsOfTheOldDialect) {
    // Some of these give values in unusual ways. The flat list {1, 2, 3, max(4, 5)} fills two
    // pairs, so a[1] is (3, 5) and a[1].xyxy is (3, 5, 3, 5). The names _41 and _m30 mean the same
    // matrix element, because the first form counts from 1 and the second from 0.
    const char* const sources[] = {
        "float4 main(float4 w : TEXCOORD0) : COLOR { float a[4] = (float[4])w; return a[3]; }",
        "static const float2 a[2] = {1, 2, 3, max(4, 5)};\nfloat4 main() : COLOR { return a[1].xyxy; }",
        "struct Light { float4 color; int kind; };\nLight light;\n"
        "float4 main(uniform bool on) : COLOR { return on && light.kind == 1 ? light.color : 0; }",
        "texture sky < string Name = \"a\"; >;\nfloat4 tint : COLOR < bool Shown = true; int Order = 2; > = "
        "1;\n"
        "float4 main() : COLOR { return tint; }\nTechnique T { pass P { } }",
        "Texture sky; float4x4 w[2]; float4x4 Get() { return w[0]; }\n"
        "float4 main(float4 p : TEXCOORD0) : COLOR {\n"
        " w[1]._m00_m11 = 1; return float4(w[1]._41_42_43 + (w[0] * 2)._m30_m31_m32, Get()._11_12.y * p.x); "
        "}",
        "sampler ramp; float4 main(float x : TEXCOORD0_centroid) : COLOR { return tex1D(ramp, x); }",
    };
    for (const char* text : sources) {
        std::string messages;
        const auto code = CompileShader(MakeSource(text, "main", "ps_3_0"), messages);
        ASSERT_TRUE(code) << text << messages;
        // The suffix of TEXCOORD0_centroid must be gone, and a uniform parameter such as `on` must
        // not be listed as an input. Sources without inputs pass this loop unchecked; for them it
        // is enough to compile.
        for (const auto& input : code->inputs) EXPECT_EQ(input.semantic, "TEXCOORD0");
    }
}

// The vertex shader of a blur hands an array of texture coordinates to the pixel shader.
TEST(Shaders, AnArrayBetweenTheStagesHasASemanticForEachElement) {
    // The four elements start at TEXCOORD2 and so take the indices 2 to 5, and POSITION without an
    // index counts as POSITION0. Gathering them in a set makes the order of the outputs
    // irrelevant.
    std::string messages;
    const auto code =
        CompileShader(MakeSource("struct V { float4 p : POSITION; float2 taps[4] : TEXCOORD2; };\n"
                                 "V main(float4 p : POSITION) { V v; v.p = p;"
                                 "for (int i = 0; i < 4; ++i) v.taps[i] = p.xy * i; return v; }",
                                 "main", "vs_2_0"),
                      messages);
    ASSERT_TRUE(code) << messages;
    std::set<std::string> semantics;
    for (const auto& output : code->outputs) semantics.insert(output.semantic);
    EXPECT_EQ(semantics,
              (std::set<std::string>{"POSITION0", "TEXCOORD2", "TEXCOORD3", "TEXCOORD4", "TEXCOORD5"}));
}

// Sampler b holds unit 1 by its register, so a gets 0 and c the next free one, 2; the unused
// sampler takes none. The kind comes from the function that reads the sampler, and for c it has to
// be followed through the parameter of Look.
TEST(Shaders, SamplersWithoutARegisterTakeTheFreeUnits) {
    std::string messages;
    const auto code = CompileShader(MakeSource("sampler unused, a, c; sampler b : register(s1);\n"
                                               "float4 Look(float3 d, sampler s) { return texCUBE(s, d); }\n"
                                               "float4 main(float3 uv : TEXCOORD0) : COLOR"
                                               "{ return Look(uv, c) + tex2D(a, uv.xy) + tex3D(b, uv); }",
                                               "main", "ps_2_0"),
                                    messages);
    ASSERT_TRUE(code) << messages;
    std::map<int, int> kinds;
    for (const ShaderCode::Sampler& sampler : code->samplers) kinds[sampler.unit] = sampler.kind;
    using Sampler = ShaderCode::Sampler;
    EXPECT_EQ(kinds, (std::map<int, int>{{0, Sampler::flat}, {1, Sampler::volume}, {2, Sampler::cube}}));
}

TEST(Shaders, AreKeptAndReadBackWhole) {
    std::string messages;
    const auto code = CompileShader(
        MakeSource("sampler map : register(s2); float4 tint : register(c6);\n"
                   "float4 main(float2 uv : TEXCOORD1) : COLOR { return texCUBE(map, uv.xyy) * tint; }",
                   "main", "ps_2_0"),
        messages);
    ASSERT_TRUE(code) << messages;
    const std::string saved = code->Save();
    const auto read = ShaderCode::Load(saved);
    ASSERT_TRUE(read);
    // Saving the loaded code once more compares everything the text holds without naming each
    // field.
    EXPECT_EQ(read->Save(), saved);
    // Register c6 is the highest in use, and counting from c0 makes seven.
    EXPECT_EQ(read->floatRegisters, 7);
    ASSERT_EQ(read->samplers.size(), 1u);
    EXPECT_EQ(read->samplers[0].unit, 2);
    EXPECT_EQ(read->samplers[0].kind, ShaderCode::Sampler::cube);
    // Cuts the text at every seventh length, from nothing up to just short of the whole, and none
    // of these beginnings may pass for complete code.
    for (size_t length = 0; length < saved.size(); length += 7)
        EXPECT_FALSE(ShaderCode::Load(std::string_view(saved).substr(0, length))) << length;
    std::string damaged = saved;
    // This leans on the exact text that Save writes: if the sequence were not found, replace would
    // throw. The number put in its place is far too large, and Load has to notice it.
    damaged.replace(damaged.find("0 1 7"), 5, "0 1 9999");
    EXPECT_FALSE(ShaderCode::Load(damaged));
}

}  // namespace
