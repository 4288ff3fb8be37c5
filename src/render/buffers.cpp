// How the kinds of vertices lie in memory.
#include "render/buffers.h"

using platform::VertexElement;
using enum platform::VertexType;
using Usage = platform::VertexUsage;

namespace {

constexpr uint8_t geometryStream = 0, bumpStream = 2, texture0Stream = 3;

constexpr VertexElement screenElements[] = {
    {0, 0, float4, Usage::positionT, 0}, {0, 16, color, Usage::color, 0},
    {0, 20, float3, Usage::texcoord, 0}, {0, 32, float3, Usage::texcoord, 1},
    {0, 44, float3, Usage::texcoord, 2}, {0, 56, float3, Usage::texcoord, 3}};
constexpr VertexElement worldElements[] = {
    {0, 0, float3, Usage::position, 0},  {0, 12, float3, Usage::normal, 0},
    {0, 24, color, Usage::color, 0},     {0, 28, color, Usage::color, 1},
    {0, 32, float2, Usage::texcoord, 0}, {0, 40, float2, Usage::texcoord, 1},
    {0, 48, float2, Usage::texcoord, 2}, {0, 56, float2, Usage::texcoord, 3}};
constexpr VertexElement worldBumpElements[] = {
    {0, 0, float3, Usage::position, 0},  {0, 12, float3, Usage::normal, 0},
    {0, 24, color, Usage::color, 0},     {0, 28, color, Usage::color, 1},
    {0, 32, float3, Usage::tangent, 0},  {0, 44, float3, Usage::binormal, 0},
    {0, 56, float2, Usage::texcoord, 0}, {0, 64, float2, Usage::texcoord, 1},
    {0, 72, float2, Usage::texcoord, 2}, {0, 80, float2, Usage::texcoord, 3}};
constexpr VertexElement standardElements[] = {
    {0, 0, float3, Usage::position, 0},      {0, 12, float3, Usage::normal, 0},
    {0, 24, color, Usage::color, 0},         {0, 28, float1, Usage::color, 1},
    {0, 32, ubyte4, Usage::blendIndices, 0}, {0, 36, color, Usage::blendWeight, 0},
    {0, 40, float3, Usage::tangent, 0},      {0, 52, float3, Usage::binormal, 0},
    {0, 64, float2, Usage::texcoord, 0},     {0, 72, float2, Usage::texcoord, 1},
    {0, 80, float2, Usage::texcoord, 2},     {0, 88, float2, Usage::texcoord, 3}};
constexpr VertexElement particleElements[] = {{0, 0, float3, Usage::position, 0},
                                              {0, 12, color, Usage::color, 0},
                                              {0, 16, float2, Usage::texcoord, 0},
                                              {0, 24, float2, Usage::texcoord, 1}};
constexpr VertexElement slElements[] = {{0, 0, float3, Usage::position, 0},
                                        {0, 12, color, Usage::color, 0},
                                        {0, 16, float3, Usage::texcoord, 0},
                                        {0, 28, float1, Usage::texcoord, 1}};
// World vertices in separate streams, without and with the directions of bump maps.
constexpr VertexElement splitElements[] = {
    {geometryStream, 0, float3, Usage::position, 0},  {geometryStream, 12, float3, Usage::normal, 0},
    {geometryStream, 24, color, Usage::color, 0},     {geometryStream, 28, color, Usage::color, 1},
    {texture0Stream, 0, float2, Usage::texcoord, 0},  {texture0Stream, 8, float2, Usage::texcoord, 1},
    {texture0Stream, 16, float2, Usage::texcoord, 2}, {texture0Stream, 24, float2, Usage::texcoord, 3},
    {bumpStream, 0, float3, Usage::tangent, 0},       {bumpStream, 12, float3, Usage::binormal, 0}};
constexpr size_t splitWithoutBump = 8;

}  // namespace

VertexDeclaration GetVertexDeclaration(uint32_t kinds) {
    switch (kinds) {
        case worldVertices:
            return worldElements;
        case screenVertices:
            return screenElements;
        case particleVertices:
            return particleElements;
        case worldBumpVertices:
            return worldBumpElements;
        case standardVertices:
            return standardElements;
        case slVertices:
            return slElements;
        case geometryVertices | texture0Vertices:
            return VertexDeclaration(splitElements).first(splitWithoutBump);
        case geometryVertices | texture0Vertices | bumpVertices:
            return splitElements;
        default:
            return {};
    }
}

int GetVertexStride(VertexKind kind) {
    switch (kind) {
        case boneVertices:
            return 8;
        case bumpVertices:
            return 24;
        case geometryVertices:
        case texture0Vertices:
        case texture1Vertices:
        case particleVertices:
        case slVertices:
            return 32;
        case worldVertices:
            return 64;
        case screenVertices:
            return 68;
        case worldBumpVertices:
            return 88;
        case standardVertices:
            return 96;
    }
    return 0;
}
