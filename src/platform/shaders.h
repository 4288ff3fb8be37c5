// Compiles shader source of the older high-level dialect, or of its assembler dialect, to what the graphics
// device links into a program.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {

// One compiled stage: the text of its program, and how it meets the other stage, its vertices and constants.
struct ShaderCode {
    struct Variable {                      // an input or output
        std::string type, name, semantic;  // "vec3" or "vec2[4]"; the semantic ends in its number
    };
    struct Sampler {
        enum Kind { flat, cube, volume };
        int unit;  // 0 to 15
        Kind kind;
    };

    bool vertex = false;
    bool clampedColors = false;  // colours between the stages are cut to 0..1, before model 3
    std::string text;
    std::vector<Variable> inputs, outputs;
    std::vector<Sampler> samplers;
    int floatRegisters = 0, intRegisters = 0, boolRegisters = 0;  // highest used one + 1

    std::string Save() const;  // as the compiled-shader cache keeps it
    static std::optional<ShaderCode> Load(std::string_view saved);
};

struct ShaderSource {
    std::string_view text, fileName;
    std::string_view entry;    // function, unused for assembler source
    std::string_view profile;  // "vs_2_0", "ps_3_0", ...
    std::vector<std::pair<std::string, std::string>> defines;
    // The text of a quoted include; none when it is missing.
    std::function<std::optional<std::string>(std::string_view name)> include;
    bool assembler = false;
};
// The stage, or none with the compiler's messages, each with its file and line.
std::optional<ShaderCode> CompileShader(const ShaderSource& source, std::string& messages);
// The source after its preprocessor; none, with messages, when that fails.
std::optional<std::string> PreprocessShader(const ShaderSource& source, std::string& messages);

// --- for the graphics device --------------------------------------------------------------------------
// The OpenGL 4.5 texts of a pair of stages. Their interface:
// - attributes lie at `GetAttributeLocation`; absent ones read as (0, 0, 0, 1), an absent COLOR0 as white;
// - samplers of pixel shaders are texture units 0 to 15, those of vertex shaders 16 to 31;
// - constants lie in std140 uniform blocks at the bindings below. The first three of each stage hold as many
//   vec4, ivec4 and uvec4 (whose x is 0 or 1) as `ShaderCode` says; a block that it does not use is absent.
enum ConstantBinding {
    vertexFloatBinding = 0,
    vertexIntBinding = 1,
    vertexBoolBinding = 2,
    pixelFloatBinding = 3,
    pixelIntBinding = 4,
    pixelBoolBinding = 5,
    drawStateBinding = 6,
};
// The uniform block at `drawStateBinding`: what the device does around the shaders, in std140 layout.
struct DrawState {
    float halfPixel[2] = {};           // 1 / viewport width, -1 / viewport height
    float alphaReference = 0;          // 0 to 1
    float alphaTest = 8;               // comparison, 1 never to 8 always
    float viewport[4] = {0, 0, 1, 1};  // x, y, width, height in pixels, for vertices in pixels
    float textureFactor[4] = {1, 1, 1, 1};
    float transform[16] = {};  // world to clip space, for world vertices without a shader
};
struct ProgramText {
    std::string vertex, pixel;
};
ProgramText LinkShaders(const ShaderCode& vertex, const ShaderCode& pixel);

// Stand-ins for the missing stage when a draw has no vertex shader, or no pixel shader. Vertices in pixels
// always take `GetFixedVertexCode(true)`.
const ShaderCode& GetFixedVertexCode(bool verticesInPixels);
struct FixedStage {  // operations and arguments have the numbers of the texture-stage states
    int colorOperation = 1, alphaOperation = 1;                        // 1 ends the stages
    int colorArguments[3] = {1, 2, 1}, alphaArguments[3] = {1, 2, 1};  // the third is argument 0
    int texCoord = 0;
    bool textured = false;
};
ShaderCode MakeFixedPixelCode(std::span<const FixedStage> stages);

// The attribute location of a vertex element, given by its semantic in capitals, such as "TEXCOORD", and its
// number; -1 for one that no shader reads.
int GetAttributeLocation(std::string_view semantic, int index);

}  // namespace platform
