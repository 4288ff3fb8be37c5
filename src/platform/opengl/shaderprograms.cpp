// Pairs of shaders as programs of the driver, the stand-in for the old fixed stages, and shader constants.
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

namespace {

GLuint CompileStage(GLenum kind, const std::string& text, std::string* log) {
    const GLuint shader = glCreateShader(kind);
    const char* start = text.c_str();
    glShaderSource(shader, 1, &start, nullptr);
    glCompileShader(shader);
    GLint good = 0, length = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    glGetShaderiv(shader, GL_INFO_LOG_LENGTH, &length);
    if (log && length > 1) {
        std::string message(size_t(length), '\0');
        glGetShaderInfoLog(shader, length, nullptr, message.data());
        *log += message.c_str();
    }
    return shader;
}

void SetBools(ConstantBlock& block, int first, const bool* values, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t value[4] = {values[i]};
        block.Set(first + i, value, 1);
    }
}

}  // namespace

void GraphicsDevice::Implementation::DeleteOrphanedPrograms() {
    std::erase_if(programs, [](const auto& entry) {
        if (entry.second.IsOrphan()) glDeleteProgram(entry.second.name);
        return entry.second.IsOrphan();
    });
}

uint32_t GraphicsDevice::Implementation::GetProgram(const ShaderCodeRef& vertex, const ShaderCodeRef& pixel,
                                                    std::string* log) {
    const auto known = programs.find({vertex.get(), pixel.get()});
    if (known != programs.end() && !known->second.IsOrphan() && (known->second.name || !log))
        return known->second.name;

    DeleteOrphanedPrograms();
    Program& entry = programs[{vertex.get(), pixel.get()}];
    entry.vertex = vertex, entry.pixel = pixel;
    const ProgramText text = platform::LinkShaders(*vertex, *pixel);
    const GLuint vertexStage = CompileStage(GL_VERTEX_SHADER, text.vertex, log);
    const GLuint pixelStage = CompileStage(GL_FRAGMENT_SHADER, text.pixel, log);
    const GLuint linked = glCreateProgram();
    glAttachShader(linked, vertexStage);
    glAttachShader(linked, pixelStage);
    glLinkProgram(linked);
    GLint good = 0, length = 0;
    glGetProgramiv(linked, GL_LINK_STATUS, &good);
    glGetProgramiv(linked, GL_INFO_LOG_LENGTH, &length);
    if (log && length > 1) {
        std::string message(size_t(length), '\0');
        glGetProgramInfoLog(linked, length, nullptr, message.data());
        *log += message.c_str();
    }
    glDeleteShader(vertexStage);
    glDeleteShader(pixelStage);
    if (entry.name) glDeleteProgram(entry.name);
    entry.name = good ? linked : 0;
    if (!good) glDeleteProgram(linked);
    return entry.name;
}

bool GraphicsDevice::LinkShaders(const ShaderCodeRef& vertex, const ShaderCodeRef& pixel, std::string& log) {
    if (!self || !self->context || !pixel) return false;
    self->programChanged = true;
    return self->GetProgram(vertex ? vertex : self->GetFixedVertex(true), pixel, &log) != 0;
}

void GraphicsDevice::SetVertexShader(const ShaderCodeRef& code) {
    if (!self || self->vertexCode == code) return;
    self->vertexCode = code;
    self->programChanged = true;
}
void GraphicsDevice::SetPixelShader(const ShaderCodeRef& code) {
    if (!self || self->pixelCode == code) return;
    self->pixelCode = code;
    self->programChanged = true;
}

const ShaderCodeRef& GraphicsDevice::Implementation::GetFixedVertex(bool inPixels) {
    static const ShaderCodeRef codes[2] = {std::make_shared<ShaderCode>(GetFixedVertexCode(false)),
                                           std::make_shared<ShaderCode>(GetFixedVertexCode(true))};
    return codes[inPixels];
}

const ShaderCodeRef& GraphicsDevice::Implementation::GetFixedPixel() {
    if (!stagesChanged) return fixedPixelCode;
    std::vector<FixedStage>& fixed = fixedStages;
    std::vector<int>& key = fixedKey;
    fixed.clear(), key.clear();
    for (size_t i = 0; i < stages.size(); ++i) {
        const auto value = [&](StageState state) { return int(stages[i].values[size_t(state)]); };
        if (value(StageState::colorOperation) <= int(stageDisable)) break;
        FixedStage stage;
        stage.colorOperation = value(StageState::colorOperation);
        stage.alphaOperation = value(StageState::alphaOperation);
        const StageState color[3] = {StageState::colorArgument1, StageState::colorArgument2,
                                     StageState::colorArgument0};
        const StageState alpha[3] = {StageState::alphaArgument1, StageState::alphaArgument2,
                                     StageState::alphaArgument0};
        for (size_t k = 0; k < 3; ++k)
            stage.colorArguments[k] = value(color[k]), stage.alphaArguments[k] = value(alpha[k]);
        stage.texCoord = value(StageState::texcoordIndex) & 7;
        stage.textured = samplers[i].image != nullptr;
        if (!stage.textured && stage.alphaArguments[0] == argumentTexture)
            stage.alphaArguments[0] = argumentDiffuse;
        for (const int part :
             {stage.colorOperation, stage.alphaOperation, stage.colorArguments[0], stage.colorArguments[1],
              stage.colorArguments[2], stage.alphaArguments[0], stage.alphaArguments[1],
              stage.alphaArguments[2], stage.texCoord, int(stage.textured)})
            key.push_back(part);
        fixed.push_back(stage);
    }
    ShaderCodeRef& code = fixedPixelCodes[key];
    if (!code) code = std::make_shared<ShaderCode>(MakeFixedPixelCode(fixed));
    stagesChanged = false;
    return fixedPixelCode = code;
}

// --- constants ------------------------------------------------------------------------------------

void ConstantBlock::Set(int first, const void* source, int count) {
    if (first < 0 || count <= 0 || first + count > registers) return;
    std::memcpy(&values[size_t(first)], source, size_t(count) * 16);
    if (changedFrom >= changedTo) changedFrom = first, changedTo = first + count;
    changedFrom = std::min(changedFrom, first);
    changedTo = std::max(changedTo, first + count);
}

// Sends the registers that the shader uses, when one of them has changed. Later ones wait for a shader that
// uses them. The old content is given up: else the card would first have to finish the draws that read it.
void ConstantBlock::Send(int used) {
    used = std::min(used, registers);  // a shader may name more than there are
    if (changedFrom >= std::min(changedTo, used)) return;
    glInvalidateBufferData(buffer);
    glNamedBufferSubData(buffer, 0, used * 16, values.data());
    changedFrom = used, changedTo = registers;
}

void GraphicsDevice::SetVertexFloats(int first, const float* values, int registers) {
    if (self) self->constants[vertexFloatBinding].Set(first, values, registers);
}
void GraphicsDevice::SetPixelFloats(int first, const float* values, int registers) {
    if (self) self->constants[pixelFloatBinding].Set(first, values, registers);
}
void GraphicsDevice::SetVertexInts(int first, const int32_t* values, int registers) {
    if (self) self->constants[vertexIntBinding].Set(first, values, registers);
}
void GraphicsDevice::SetPixelInts(int first, const int32_t* values, int registers) {
    if (self) self->constants[pixelIntBinding].Set(first, values, registers);
}
void GraphicsDevice::SetVertexBools(int first, const bool* values, int count) {
    if (self) SetBools(self->constants[vertexBoolBinding], first, values, count);
}
void GraphicsDevice::SetPixelBools(int first, const bool* values, int count) {
    if (self) SetBools(self->constants[pixelBoolBinding], first, values, count);
}

}  // namespace platform
