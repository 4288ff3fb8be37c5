// The file in which a finished mesh waits for the next time: little-endian, without gaps.
//
//   u32 magic, u32 nodes, 2 bits a node (0 inner, else the leaf's triangles) in u32 words, u32 source
//   checksum, u32 sources, their three names each, u32 triangles, the triangles (24 bytes), u32 vertices, the
//   vertices (54 bytes), u8 moving, u32 validation, u32 adjacency, for a static mesh u32 surfaces and a float
//   each, u32 content checksum, u32 version, u32 reserved, the file's name
//
// Boxes, links and adjacency are not stored: they are computed again when the file is read.
#include "collision/mesh/collisionmesh.h"
#include "foundation/bytestream.h"
#include "foundation/smartfile.h"

namespace {

constexpr uint32_t magic = 1235, version = 3;
constexpr uint32_t validationOffset = 0x3D41A7C5;
constexpr uint32_t nodesPerWord = 16;
constexpr size_t longestName = 1023;
constexpr size_t vertexSize = 54;

void PutName(ByteWriter& file, std::string_view name) {
    file.PutText(name.substr(0, longestName), std::min(name.size(), longestName) + 1);
}

std::string GetName(ByteReader& file, std::string_view bytes) {
    const size_t length = bytes.substr(file.Position(), longestName + 1).find('\0');
    if (length != std::string_view::npos) return file.GetText(length + 1);
    file.Fail();
    return {};
}

uint32_t MakeValidation(uint32_t content, uint32_t source) { return (content ^ source) + validationOffset; }

// Links the subtree that begins at the cursor; false when the nodes are no tree.
bool LinkTree(std::vector<CollisionNode>& nodes, size_t& cursor, int depth) {
    while (depth < treeStackSize && cursor < nodes.size()) {
        CollisionNode& node = nodes[cursor++];
        if (node.LeafCount() > 0) return true;
        if (!LinkTree(nodes, cursor, ++depth)) return false;
        node.link = uint32_t(cursor);
    }
    return false;
}

}  // namespace

bool CollisionMesh::WriteCache(std::string_view fileName) const {
    ByteWriter file;
    file.bytes.reserve(triangles.size() * sizeof(CollisionTriangle) + vertices.size() * vertexSize +
                       nodes.size() / 2 + 65536);
    file.Put(magic);
    file.Put(uint32_t(nodes.size()));
    for (size_t i = 0; i < nodes.size(); i += nodesPerWord) {
        uint32_t word = 0;
        for (size_t k = 0; k < nodesPerWord && i + k < nodes.size(); ++k)
            word |= nodes[i + k].LeafCount() << (2 * k);
        file.Put(word);
    }
    file.Put(sourceChecksum);
    file.Put(uint32_t(sources.size()));
    for (const CollisionSource& source : sources)
        for (const std::string* name : {&source.instanceName, &source.meshName, &source.materialName})
            PutName(file, *name);
    file.Put(uint32_t(triangles.size()));
    file.PutArray(triangles);
    file.Put(uint32_t(vertices.size()));
    for (const CollisionVertex& vertex : vertices)
        file.Put(vertex.inner, vertex.surface, uint16_t(vertex.triangleCount), vertex.surfaceCell);
    const bool moving = !localVertices.empty();
    file.Put(uint8_t(moving));
    file.Put(MakeValidation(contentChecksum, sourceChecksum));
    file.Put(uint32_t(adjacency.size()));
    if (!moving) {
        file.Put(uint32_t(surfaceOffsets.size()));
        file.PutArray(surfaceOffsets);
    }
    file.Put(contentChecksum);
    file.Put(version);
    file.Put(uint32_t(0));
    PutName(file, fileName);
    return WriteBinaryFile(fileName, file.bytes);
}

bool CollisionMesh::ReadCache(std::string_view fileName) {
    Clear();
    const std::optional<std::string> bytes = ReadWholeFile(fileName);
    if (bytes && ParseCache(*bytes)) return true;
    Clear();
    return false;
}

bool CollisionMesh::ParseCache(std::string_view bytes) {
    ByteReader file({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    if (file.Get<uint32_t>() != magic) return false;
    const uint32_t nodeCount = file.Get<uint32_t>();
    const size_t wordCount = (size_t(nodeCount) + nodesPerWord - 1) / nodesPerWord;
    std::vector<uint32_t> leafCounts;
    if (!file.GetArray(leafCounts, wordCount)) return false;
    const uint32_t inLastWord = nodeCount % nodesPerWord;
    if (inLastWord > 0 && leafCounts.back() >> (inLastWord * 2) != 0) return false;
    nodes.resize(nodeCount);
    uint64_t inLeaves = 0;
    for (size_t i = 0; i < nodes.size(); ++i) {
        nodes[i].word = leafCounts[i / nodesPerWord] >> (i % nodesPerWord * 2) & CollisionNode::leafCountMask;
        nodes[i].link = uint32_t(inLeaves);
        inLeaves += nodes[i].word;
    }
    size_t cursor = 0;
    if (nodeCount > 0 && (!LinkTree(nodes, cursor, 0) || cursor != nodes.size())) return false;

    sourceChecksum = file.Get<uint32_t>();
    const uint32_t sourceCount = file.Get<uint32_t>();
    if (sourceCount > file.Remaining() / 3) return false;  // each name has at least its terminating zero
    sources.resize(sourceCount);
    for (CollisionSource& source : sources)
        for (std::string* name : {&source.instanceName, &source.meshName, &source.materialName})
            *name = GetName(file, bytes);

    const uint32_t triangleCount = file.Get<uint32_t>();
    if (triangleCount != inLeaves || !file.GetArray(triangles, triangleCount)) return false;

    const uint32_t vertexCount = file.Get<uint32_t>();
    if (vertexCount > file.Remaining() / vertexSize) return false;
    vertices.resize(vertexCount);
    int64_t adjacencyLength = 0;
    for (CollisionVertex& vertex : vertices) {
        uint16_t count = 0;
        file.Get(vertex.inner, vertex.surface, count, vertex.surfaceCell);
        vertex.adjacencyStart = int32_t(adjacencyLength - 1);
        if (count == 0 || !vertex.inner.IsFinite() || !vertex.surface.IsFinite()) return false;
        adjacencyLength += count - 1;
    }

    const bool moving = file.Get<uint8_t>() != 0;
    const uint32_t validation = file.Get<uint32_t>();
    if (file.Get<uint32_t>() != adjacencyLength ||
        int64_t(triangleCount) * 3 != adjacencyLength + vertexCount)
        return false;
    adjacency.resize(size_t(adjacencyLength));
    for (uint32_t t = 0; t < triangleCount; ++t) {
        if (triangles[t].source >= sourceCount) return false;
        for (const uint32_t vertex : triangles[t].vertices) {
            if (vertex >= vertexCount) return false;
            // The triangles of the next vertex begin in the adjacency list where those of this one end.
            const int64_t end =
                vertex + 1 < vertexCount ? vertices[vertex + 1].adjacencyStart + 1 : adjacencyLength;
            if (vertices[vertex].adjacencyStart + int64_t(vertices[vertex].triangleCount) >= end &&
                vertices[vertex].triangleCount > 0)
                return false;
            AppendVertexTriangle(vertex, t);
        }
    }
    if (moving) {
        MakeLocalCopy();
    } else {
        const uint32_t surfaceCount = file.Get<uint32_t>();
        if (!file.GetArray(surfaceOffsets, surfaceCount)) return false;
    }

    const uint32_t storedChecksum = file.Get<uint32_t>();
    if (file.Get<uint32_t>() != version) return false;
    file.Get<uint32_t>();
    GetName(file, bytes);
    if (file.Failed() || file.Remaining() > 0 || storedChecksum != ComputeContentChecksum() ||
        validation != MakeValidation(contentChecksum, sourceChecksum))
        return false;
    RefitBounds();
    return true;
}
