// The draws, and what is brought up to date before each.
#include <epoxy/gl.h>

#include <bit>

#include "platform/opengl/private.h"

namespace platform {

bool GraphicsDevice::Implementation::PrepareDraw() {
    if (programChanged) {
        // Vertices in pixels need no transform, whatever the shader.
        const ShaderCodeRef& vertex = layout && layout->inPixels ? GetFixedVertex(true)
                                      : vertexCode               ? vertexCode
                                                                 : GetFixedVertex(false);
        const ShaderCodeRef& pixel = pixelCode ? pixelCode : GetFixedPixel();
        program = {GetProgram(vertex, pixel), vertex, pixel};
        if (program.name) glUseProgram(program.name);
        programChanged = false;
    }
    if (!program.name) return false;
    const ShaderCode &vertex = *program.vertex, &pixel = *program.pixel;
    constants[vertexFloatBinding].Send(vertex.floatRegisters);
    constants[vertexIntBinding].Send(vertex.intRegisters);
    constants[vertexBoolBinding].Send(vertex.boolRegisters);
    constants[pixelFloatBinding].Send(pixel.floatRegisters);
    constants[pixelIntBinding].Send(pixel.intRegisters);
    constants[pixelBoolBinding].Send(pixel.boolRegisters);
    if (drawStateChanged) {
        if (transformChanged) {
            const auto multiply = [](const std::array<float, 16>& a, const std::array<float, 16>& b) {
                std::array<float, 16> product{};
                for (size_t row = 0; row < 4; ++row)
                    for (size_t column = 0; column < 4; ++column)
                        for (size_t k = 0; k < 4; ++k)
                            product[row * 4 + column] += a[row * 4 + k] * b[k * 4 + column];
                return product;
            };
            const auto all = multiply(
                multiply(transforms[size_t(TransformKind::world)], transforms[size_t(TransformKind::view)]),
                transforms[size_t(TransformKind::projection)]);
            std::copy(all.begin(), all.end(), drawState.transform);
            transformChanged = false;
        }
        glInvalidateBufferData(drawStateBuffer);  // else the card would have to finish earlier draws first
        glNamedBufferSubData(drawStateBuffer, 0, sizeof drawState, &drawState);
        drawStateChanged = false;
    }
    for (uint32_t managed = managedSamplers; managed; managed &= managed - 1) {
        const int sampler = std::countr_zero(managed);
        if (Get(samplers[size_t(sampler)].image).changed) BindImage(sampler);
    }
    BindTargets();
    return true;
}

namespace {
struct DriverPrimitive {
    GLenum mode;
    int vertices;
};
DriverPrimitive ToDriver(Primitive primitive, int count) {
    switch (primitive) {
        case Primitive::points:
            return {GL_POINTS, count};
        case Primitive::lines:
            return {GL_LINES, count * 2};
        case Primitive::lineStrip:
            return {GL_LINE_STRIP, count + 1};
        case Primitive::triangles:
            return {GL_TRIANGLES, count * 3};
        case Primitive::triangleStrip:
            return {GL_TRIANGLE_STRIP, count + 2};
        case Primitive::triangleFan:
            return {GL_TRIANGLE_FAN, count + 2};
    }
    return {GL_POINTS, 0};
}
}  // namespace

bool GraphicsDevice::Draw(Primitive primitive, int firstVertex, int primitiveCount) {
    if (!self || !self->CanDraw() || primitiveCount <= 0 || firstVertex < 0 ||
        !self->PrepareVertices(false) || !self->PrepareDraw())
        return false;
    const DriverPrimitive shape = ToDriver(primitive, primitiveCount);
    glDrawArrays(shape.mode, firstVertex, shape.vertices);
    return true;
}

bool GraphicsDevice::DrawIndexed(Primitive primitive, int baseVertex, int vertexCount, int firstIndex,
                                 int primitiveCount) {
    if (!self || !self->CanDraw() || primitiveCount <= 0 || vertexCount <= 0 || firstIndex < 0 ||
        !self->PrepareVertices(true) || !self->PrepareDraw())
        return false;
    const DriverPrimitive shape = ToDriver(primitive, primitiveCount);
    if (int64_t(firstIndex + shape.vertices) * 2 > self->indices->bytes) return false;
    glDrawRangeElementsBaseVertex(shape.mode, 0, GLuint(vertexCount - 1), shape.vertices, GL_UNSIGNED_SHORT,
                                  reinterpret_cast<void*>(uintptr_t(firstIndex) * 2), baseVertex);
    return true;
}

}  // namespace platform
