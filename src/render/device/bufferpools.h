// The render device's pools of shared vertex and index buffers: static ones are filled once and counted by
// reference, dynamic ones are appended to and discarded when full.
#pragma once

#include <map>

#include "render/buffers.h"

struct BufferPools {
    std::vector<VertexBuffer*> staticVertices, dynamicVertices;
    std::vector<IndexBuffer*> staticIndices, dynamicIndices;
    // Sizes of new buffers, in vertices or indices.
    int staticVertexSize = 131072, dynamicVertexSize = 65536;
    int staticIndexSize = 524288, dynamicIndexSize = 65536;
    std::map<uint32_t, platform::VertexLayoutRef> layouts;  // by the kinds of vertices
};
