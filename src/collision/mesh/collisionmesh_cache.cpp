// The file in which a finished mesh waits for the next time: little-endian, without gaps.
//
//   u32 magic, u32 nodes, 2 bits a node (0 inner, else the leaf's triangles) in u32 words, u32 source
//   checksum, u32 sources, their three names each, u32 triangles, the triangles (24 bytes), u32 vertices, the
//   vertices (54 bytes), u8 moving, u32 validation, u32 adjacency, for a static mesh u32 surfaces and a float
//   each, u32 content checksum, u32 version, u32 reserved, the file's name
//
// Boxes, links and adjacency are made anew.
#include <cstring>

#include "collision/mesh/collisionmesh.h"
#include "foundation/smartfile.h"

namespace {

constexpr uint32_t magic = 1235, version = 3;
constexpr uint32_t validationOffset = 0x3D41A7C5;
constexpr uint32_t nodesPerWord = 16;
constexpr size_t longestName = 1023;
constexpr size_t vertexSize = 54;

class Writer {
  public:
    template <class T>
    void Put(const T& value) {
        Put(&value, sizeof value);
    }
    void Put(const void* source, size_t count) { bytes.append(static_cast<const char*>(source), count); }
    void PutName(std::string_view name) {
        bytes += name.substr(0, longestName);
        bytes += '\0';
    }
    std::string bytes;
};

// Gives nothing more once it has been asked for more than there is.
class Reader {
  public:
    explicit Reader(std::string_view b) : bytes(b) {}
    template <class T>
    T Get() {
        T value{};
        Get(&value, 1);
        return value;
    }
    template <class T>
    void Get(T* out, size_t count) {
        if (!Has(count, sizeof(T)) || count == 0) return;
        std::memcpy(out, bytes.data(), count * sizeof(T));
        bytes.remove_prefix(count * sizeof(T));
    }
    // Whether that many records can follow: to be asked before memory is taken for them.
    bool Has(uint64_t count, size_t size) {
        if (good && count * size > bytes.size()) good = false;
        return good;
    }
    std::string GetName() {
        const size_t end = bytes.substr(0, longestName + 1).find('\0');
        if (end == std::string_view::npos) good = false;
        if (!good) return {};
        std::string name(bytes.substr(0, end));
        bytes.remove_prefix(end + 1);
        return name;
    }
    bool IsGood() const { return good; }
    bool IsAtEnd() const { return good && bytes.empty(); }

  private:
    std::string_view bytes;
    bool good = true;
};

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
    Writer file;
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
            file.PutName(*name);
    file.Put(uint32_t(triangles.size()));
    file.Put(triangles.data(), triangles.size() * sizeof(CollisionTriangle));
    file.Put(uint32_t(vertices.size()));
    for (const CollisionVertex& vertex : vertices) {
        file.Put(&vertex, sizeof(Vec3d) * 2);
        file.Put(uint16_t(vertex.triangleCount));
        file.Put(vertex.surfaceCell);
    }
    const bool moving = !localVertices.empty();
    file.Put(uint8_t(moving));
    file.Put(MakeValidation(contentChecksum, sourceChecksum));
    file.Put(uint32_t(adjacency.size()));
    if (!moving) {
        file.Put(uint32_t(surfaceOffsets.size()));
        file.Put(surfaceOffsets.data(), surfaceOffsets.size() * sizeof(float));
    }
    file.Put(contentChecksum);
    file.Put(version);
    file.Put(uint32_t(0));
    file.PutName(fileName);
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
    Reader file(bytes);
    if (file.Get<uint32_t>() != magic) return false;
    const uint32_t nodeCount = file.Get<uint32_t>();
    const size_t wordCount = (size_t(nodeCount) + nodesPerWord - 1) / nodesPerWord;
    if (!file.Has(wordCount, sizeof(uint32_t))) return false;
    std::vector<uint32_t> leafCounts(wordCount);
    file.Get(leafCounts.data(), wordCount);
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
    if (!file.Has(sourceCount, 3)) return false;  // a zero byte for each name at least
    sources.resize(sourceCount);
    for (CollisionSource& source : sources)
        for (std::string* name : {&source.instanceName, &source.meshName, &source.materialName})
            *name = file.GetName();

    const uint32_t triangleCount = file.Get<uint32_t>();
    if (!file.Has(triangleCount, sizeof(CollisionTriangle)) || triangleCount != inLeaves) return false;
    triangles.resize(triangleCount);
    file.Get(triangles.data(), triangleCount);

    const uint32_t vertexCount = file.Get<uint32_t>();
    if (!file.Has(vertexCount, vertexSize)) return false;
    vertices.resize(vertexCount);
    int64_t adjacencyLength = 0;
    for (CollisionVertex& vertex : vertices) {
        file.Get(&vertex.inner, 2);
        const uint16_t count = file.Get<uint16_t>();
        vertex.surfaceCell = file.Get<uint32_t>();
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
            // The next vertex's triangles begin where this one's end.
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
        if (!file.Has(surfaceCount, sizeof(float))) return false;
        surfaceOffsets.resize(surfaceCount);
        file.Get(surfaceOffsets.data(), surfaceCount);
    }

    const uint32_t storedChecksum = file.Get<uint32_t>();
    if (file.Get<uint32_t>() != version) return false;
    file.Get<uint32_t>();
    file.GetName();
    if (!file.IsAtEnd() || storedChecksum != ComputeContentChecksum() ||
        validation != MakeValidation(contentChecksum, sourceChecksum))
        return false;
    RefitBounds();
    return true;
}
