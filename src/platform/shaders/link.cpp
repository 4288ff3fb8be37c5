// Makes the two program texts that the driver links from a pair of compiled stages.
//
// Everything between the stages travels as vec4 with zeroes for what is not written: drivers refuse to link
// outputs and inputs of different sizes, and inputs that nobody writes.
#include "platform/shaders/steps.h"

namespace platform {
namespace {

constexpr int firstLinkTexCoord = 2, firstAttributeTexCoord = 8;

struct NamedLocation {
    std::string_view semantic;
    int location;
};
// Locations of what goes from stage to stage, and of vertex data. Drivers need not have more than 16 of each.
constexpr NamedLocation linkLocations[] = {{"COLOR0", 0},    {"COLOR1", 1},    {"FOG0", 10},
                                           {"NORMAL0", 11},  {"TANGENT0", 12}, {"BINORMAL0", 13},
                                           {"POSITION1", 14}};
constexpr NamedLocation attributeLocations[] = {{"POSITION0", 0},     {"POSITIONT0", 0}, {"BLENDWEIGHT0", 1},
                                                {"BLENDINDICES0", 2}, {"NORMAL0", 3},    {"COLOR0", 4},
                                                {"COLOR1", 5},        {"TANGENT0", 6},   {"BINORMAL0", 7}};
constexpr int lastLinkLocation = 15;

template <size_t count>
int FindLocation(const NamedLocation (&list)[count], std::string_view semantic, int firstTexCoord,
                 int absent) {
    constexpr std::string_view texCoord = "TEXCOORD";
    if (semantic.starts_with(texCoord) && semantic.size() == texCoord.size() + 1)
        return firstTexCoord + (semantic.back() - '0');
    for (const NamedLocation& entry : list)
        if (entry.semantic == semantic) return entry.location;
    return absent;
}
int GetLinkLocation(std::string_view semantic) {
    return FindLocation(linkLocations, semantic, firstLinkTexCoord, lastLinkLocation);
}
int GetAttribute(std::string_view semantic) {
    return FindLocation(attributeLocations, semantic, firstAttributeTexCoord, -1);
}

// How a variable of a type lies in locations: how many, and which part of each vec4.
struct Shape {
    int locations = 1;
    std::string_view part;
    bool indexed = false;  // a matrix or an array
};
Shape GetShape(std::string_view type) {
    const auto digit = [&](size_t i) {
        return i < type.size() && type[i] >= '1' && type[i] <= '9' ? type[i] - '0' : 1;
    };
    constexpr std::string_view all = ".xyzw";
    const size_t bracket = type.find('[');
    if (bracket != std::string_view::npos)
        return {digit(bracket + 1), all.substr(0, 1 + size_t(digit(bracket - 1))), true};
    if (type.starts_with("mat")) return {digit(3), all.substr(0, 1 + size_t(digit(type.size() - 1))), true};
    return {1, all.substr(0, 1 + size_t(digit(type.size() - 1))), false};
}

std::string DeclareGlobal(const ShaderCode::Variable& variable) {
    const size_t bracket = std::min(variable.type.find('['), variable.type.size());
    return variable.type.substr(0, bracket) + " " + variable.name + variable.type.substr(bracket) + ";\n";
}

// "name = type(source 0, source 1, ...);"
template <class GetSource>
std::string LoadVariable(const ShaderCode::Variable& variable, GetSource getSource) {
    const Shape shape = GetShape(variable.type);
    std::string arguments;
    for (int i = 0; i < shape.locations; ++i)
        arguments += (i ? ", " : "") + getSource(i) + std::string(shape.part);
    return "    " + variable.name + " = " + variable.type + "(" + arguments + ");\n";
}

std::string DeclareConstants(const ShaderCode& code) {
    const std::string prefix = code.vertex ? "vs_" : "ps_";
    const int binding = code.vertex ? vertexFloatBinding : pixelFloatBinding;
    const auto block = [&](int offset, const char* type, char suffix, int registers) {
        if (registers == 0) return std::string();
        return "layout(std140, binding = " + Number(binding + offset) + ") uniform " + prefix + suffix +
               "Block { " + type + " " + prefix + suffix + "[" + Number(registers) + "]; };\n";
    };
    return block(0, "vec4", 'f', code.floatRegisters) + block(1, "ivec4", 'i', code.intRegisters) +
           block(2, "uvec4", 'b', code.boolRegisters) +
           "layout(std140, binding = " + Number(drawStateBinding) +
           ") uniform DrawState {\n"
           "    vec2 halfPixel; float alphaReference; float alphaTest;\n"
           "    vec4 viewport; vec4 textureFactor; mat4 transform;\n};\n";
}

// The old devices took powers, roots and logarithms of the amount. Today's give "not a number" below zero.
// Functions would not do: Mesa 25 does not carry the invariance of the position through their calls.
constexpr char amountText[] = R"(
#define pow(x, y) pow(abs(x), y)
#define sqrt(x) sqrt(abs(x))
#define inversesqrt(x) inversesqrt(abs(x))
#define log(x) log(abs(x))
#define log2(x) log2(abs(x))
)";

std::string MakeVertexText(const ShaderCode& vertex) {
    std::string declarations, before, after;
    std::set<int> written;
    for (const ShaderCode::Variable& input : vertex.inputs) {
        const int first = GetAttribute(input.semantic);
        declarations += DeclareGlobal(input);
        if (first < 0) continue;  // no vertices have it
        for (int i = 0; i < GetShape(input.type).locations; ++i)
            declarations +=
                "layout(location = " + Number(first + i) + ") in vec4 attribute" + Number(first + i) + ";\n";
        before += LoadVariable(input, [&](int i) { return "attribute" + Number(first + i); });
    }
    for (const ShaderCode::Variable& output : vertex.outputs) {
        declarations += DeclareGlobal(output);
        if (output.semantic == "POSITION0") {
            after += "    gl_Position = " + output.name + ";\n";
        } else if (output.semantic == "PSIZE0") {
            after += "    gl_PointSize = " + output.name + ";\n";
        } else {
            const Shape shape = GetShape(output.type);
            for (int i = 0; i < shape.locations; ++i) {
                const int location = GetLinkLocation(output.semantic) + i;
                if (!written.insert(location).second) continue;
                const std::string link = "link" + Number(location);
                declarations += "layout(location = " + Number(location) + ") out vec4 " + link + ";\n";
                after += "    " + link + " = vec4(0.0);\n    " + link + std::string(shape.part) + " = " +
                         output.name + (shape.indexed ? "[" + Number(i) + "]" : "") + ";\n";
            }
        }
    }
    // Passes with other shaders draw over what has the same depth: all must place it alike, to the last bit.
    return "#version 450\ninvariant gl_Position;\n" + DeclareConstants(vertex) + declarations + amountText +
           vertex.text + "void main() {\n" + before + "    vs_main();\n" + after +
           // The old devices have pixel centres at whole coordinates.
           "    gl_Position.xy += halfPixel * gl_Position.w;\n}\n";
}

constexpr char alphaTestText[] = R"(
bool PassesAlphaTest(float alpha) {
    int test = int(alphaTest);
    float difference = floor(alpha * 255.0 + 0.5) - floor(alphaReference * 255.0 + 0.5);
    return test == 8 || (difference < 0.0 ? (test & 1) == 0 && test != 0 : difference > 0.0 ? test >= 5 : test == 3 || test == 4 || test == 7);
}
)";

std::string MakePixelText(const ShaderCode& pixel, const ShaderCode& vertex) {
    std::string declarations, before, after;
    std::set<int> written, declared;
    for (const ShaderCode::Variable& output : vertex.outputs)
        for (int i = 0; i < GetShape(output.type).locations; ++i)
            written.insert(GetLinkLocation(output.semantic) + i);
    for (const ShaderCode::Variable& input : pixel.inputs) {
        declarations += DeclareGlobal(input);
        before += LoadVariable(input, [&](int i) -> std::string {
            if (input.semantic == "VPOS0") return "vec4(gl_FragCoord.xy - 0.5, 0.0, 0.0)";
            if (input.semantic == "VFACE0") return "vec4(gl_FrontFacing ? 1.0 : -1.0)";
            const int location = GetLinkLocation(input.semantic) + i;
            if (!written.contains(location)) return "vec4(0.0)";
            const std::string link = "link" + Number(location);
            if (declared.insert(location).second)
                declarations += "layout(location = " + Number(location) + ") in vec4 " + link + ";\n";
            const bool clamped = pixel.clampedColors && input.semantic.starts_with("COLOR");
            return clamped ? "clamp(" + link + ", 0.0, 1.0)" : link;
        });
    }
    for (const ShaderCode::Variable& output : pixel.outputs) {
        declarations += DeclareGlobal(output);
        if (output.semantic == "DEPTH0") {
            after += "    gl_FragDepth = " + output.name + ";\n";
            continue;
        }
        const std::string target = "target" + output.semantic.substr(output.semantic.size() - 1);
        declarations += "layout(location = " + output.semantic.substr(output.semantic.size() - 1) +
                        ") out vec4 " + target + ";\n";
        after += "    " + target + std::string(GetShape(output.type).part) + " = " + output.name + ";\n";
        if (target == "target0") after += "    if (!PassesAlphaTest(target0.a)) discard;\n";
    }
    return "#version 450\n" + DeclareConstants(pixel) + declarations + alphaTestText + amountText +
           pixel.text + "void main() {\n" + before + "    ps_main();\n" + after + "}\n";
}

}  // namespace

int GetAttributeLocation(std::string_view semantic, int index) {
    return GetAttribute(std::string(semantic) + Number(index));
}

ProgramText LinkShaders(const ShaderCode& vertex, const ShaderCode& pixel) {
    return {MakeVertexText(vertex), MakePixelText(pixel, vertex)};
}

}  // namespace platform
