// Stages for what has no shader of its own: vertices placed by one transform, and the colour mixed from the
// textures as older cards did it.
#include <set>

#include "platform/shaders/steps.h"

namespace platform {

namespace {

ShaderCode MakeFixedVertexCode(bool verticesInPixels) {
    ShaderCode code;
    code.vertex = true;
    code.inputs = {{"vec4", "vs_position", verticesInPixels ? "POSITIONT0" : "POSITION0"},
                   {"vec4", "vs_diffuse", "COLOR0"},
                   {"vec4", "vs_specular", "COLOR1"}};
    code.outputs = {{"vec4", "vs_clip", "POSITION0"},
                    {"vec4", "vs_outDiffuse", "COLOR0"},
                    {"vec4", "vs_outSpecular", "COLOR1"}};
    code.text = "void vs_main() {\n    vs_outDiffuse = vs_diffuse;\n    vs_outSpecular = vs_specular;\n";
    for (int i = 0; i < 4; ++i) {
        const std::string n = Number(i);
        code.inputs.push_back({"vec4", "vs_texCoord" + n, "TEXCOORD" + n});
        code.outputs.push_back({"vec4", "vs_outTexCoord" + n, "TEXCOORD" + n});
        code.text += "    vs_outTexCoord" + n + " = vs_texCoord" + n + ";\n";
    }
    code.text += verticesInPixels
                     ? "    vec2 place = (vs_position.xy - viewport.xy) / viewport.zw * 2.0 - 1.0;\n"
                       "    float w = vs_position.w > 0.0 ? 1.0 / vs_position.w : 1.0;\n"
                       "    vs_clip = vec4(place.x, -place.y, vs_position.z, 1.0) * w;\n}\n"
                     : "    vs_clip = transform * vec4(vs_position.xyz, 1.0);\n}\n";
    return code;
}

std::string ArgumentText(int argument, int stage) {
    constexpr int complement = 0x10, alphaReplicate = 0x20;
    static const char* const names[] = {"diffuse", "current", "", "textureFactor", "specular"};
    const int source = argument & 0xF;
    std::string text = source == 2 ? "texel" + Number(stage) : source < 5 ? names[source] : "current";
    if (argument & complement) text = "(vec4(1.0) - " + text + ")";
    if (argument & alphaReplicate) text += ".aaaa";
    return text;
}

// The shader's expression for an operation. The arguments come in the order 1, 2, 0: few operations have the
// last.
std::string OperationText(int operation, const int (&arguments)[3], int stage) {
    const std::string a = ArgumentText(arguments[0], stage), b = ArgumentText(arguments[1], stage),
                      c = ArgumentText(arguments[2], stage), texel = "texel" + Number(stage);
    switch (operation) {
        case 2:
            return a;
        case 3:
            return b;
        case 4:
            return a + " * " + b;
        case 5:
            return a + " * " + b + " * 2.0";
        case 6:
            return a + " * " + b + " * 4.0";
        case 7:
            return a + " + " + b;
        case 8:
            return a + " + " + b + " - 0.5";
        case 9:
            return "(" + a + " + " + b + " - 0.5) * 2.0";
        case 10:
            return a + " - " + b;
        case 11:
            return a + " + " + b + " - " + a + " * " + b;
        case 12:
            return "mix(" + b + ", " + a + ", diffuse.a)";
        case 13:
            return "mix(" + b + ", " + a + ", " + texel + ".a)";
        case 14:
            return "mix(" + b + ", " + a + ", textureFactor.a)";
        case 24:
            return "vec4(dot(" + a + ".rgb - 0.5, " + b + ".rgb - 0.5) * 4.0)";
        case 25:
            return c + " + " + a + " * " + b;
        case 26:
            return "mix(" + b + ", " + a + ", " + c + ")";
        default:
            return "current";
    }
}

}  // namespace

const ShaderCode& GetFixedVertexCode(bool verticesInPixels) {
    static const ShaderCode codes[] = {MakeFixedVertexCode(false), MakeFixedVertexCode(true)};
    return codes[verticesInPixels];
}

ShaderCode MakeFixedPixelCode(std::span<const FixedStage> stages) {
    ShaderCode code;
    code.inputs = {{"vec4", "ps_diffuse", "COLOR0"}, {"vec4", "ps_specular", "COLOR1"}};
    code.outputs = {{"vec4", "ps_color", "COLOR0"}};
    code.clampedColors = true;
    std::string declarations;
    std::string body = "    vec4 diffuse = ps_diffuse, specular = ps_specular, current = diffuse;\n";
    std::set<int> texCoords;
    for (int i = 0; i < int(stages.size()) && stages[size_t(i)].colorOperation > 1; ++i) {
        const FixedStage& stage = stages[size_t(i)];
        const std::string n = Number(i);
        if (stage.textured) {
            const int set = stage.texCoord & 7;
            if (texCoords.insert(set).second)
                code.inputs.push_back({"vec4", "ps_texCoord" + Number(set), "TEXCOORD" + Number(set)});
            code.samplers.push_back({i, ShaderCode::Sampler::flat});
            declarations += "layout(binding = " + n + ") uniform sampler2D stage" + n + ";\n";
            body += "    vec4 texel" + n + " = texture(stage" + n + ", ps_texCoord" + Number(set) + ".xy);\n";
        } else {
            body += "    vec4 texel" + n + " = vec4(1.0);\n";
        }
        // Colour and alpha both start from what the stage before left.
        const std::string alpha =
            stage.alphaOperation > 1
                ? "(" + OperationText(stage.alphaOperation, stage.alphaArguments, i) + ").a"
                : "current.a";
        body += "    current = clamp(vec4((" + OperationText(stage.colorOperation, stage.colorArguments, i) +
                ").rgb, " + alpha + "), 0.0, 1.0);\n";
    }
    code.text = declarations + "void ps_main() {\n" + body + "    ps_color = current;\n}\n";
    return code;
}

}  // namespace platform
