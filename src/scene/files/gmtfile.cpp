// Mesh files: a block with the mesh, every array found by its offset in the block, and then the materials.
#include "foundation/bytestream.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "render/textures/texturestage.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "scene/scene.h"

namespace {

constexpr std::string_view currentVersion = "GTAVIK_GMT_2.52";
constexpr size_t versionOffset = 440, versionSize = 16;

// Sizes in bytes that differ between the versions of mesh files.
struct Layout {
    std::string_view version;
    size_t header, part, extraCount, vertex;
};
constexpr Layout layouts[] = {
    {currentVersion, 884, 156, 92, 96},
    {"GTAVIK_GMT_2.51", 712, 136, 96, 96},
    {"GTAVIK_GMT_2.50", 712, 136, 96, 128},
};
constexpr size_t triangleSize = 32, planeSize = 16, boneSize = 240;
constexpr size_t boneNameSize = 32;

// Flags that only binding and the device set. Those in a file are ignored.
constexpr uint32_t runtimePartFlags =
    MeshPart::ownVertexBuffer | MeshPart::ownIndexBuffer | MeshPart::hasDepthBias | MeshPart::moveable |
    MeshPart::animatedStages | MeshPart::facing | MeshPart::fading | MeshPart::counted | MeshPart::bound;
constexpr uint32_t runtimeMeshFlags = Mesh::boxValid | Mesh::verticesReady | Mesh::indicesReady |
                                      Mesh::buffersPrepared | Mesh::centreValid | Mesh::outOfRange |
                                      Mesh::crossing | Mesh::culled | Mesh::animatedStages |
                                      Mesh::registeredCaster | Mesh::ambientObject;

const Layout* FindLayout(const uint8_t* scrambled) {
    uint8_t plain[versionSize];
    UnscrambleBlock16(scrambled, plain, 0);
    const std::string_view text(reinterpret_cast<const char*>(plain), currentVersion.size());
    const auto found = std::find_if(std::begin(layouts), std::end(layouts),
                                    [&](const Layout& layout) { return layout.version == text; });
    return found == std::end(layouts) ? nullptr : found;
}

Matrix44 ReadMatrix(ByteReader& block) {
    Matrix44 matrix;
    block.Read(matrix.m, sizeof matrix.m);
    matrix.flags = 0;
    return matrix;
}

class BlockReader {
  public:
    BlockReader(std::span<const uint8_t> bytes, const Layout& version) : block(bytes), layout(version) {}

    std::unique_ptr<Mesh> Read() {
        auto mesh = std::make_unique<Mesh>();
        ReadHeader(*mesh);
        ReadParts(*mesh);
        ReadVertices(*mesh);
        ReadArray(indices, [&](size_t count) { block.GetArray(mesh->indices, count); });
        ReadTriangles(*mesh);
        ReadArray(planes, [&](size_t count) { block.GetArray(mesh->planes, count); });
        ReadBones(*mesh);
        return !block.Failed() && IsSound(*mesh) ? std::move(mesh) : nullptr;
    }

  private:
    struct Array {
        uint32_t count = 0, offset = 0;
    };

    Array ReadArrayHead() { return {block.Get<uint32_t>(), block.Get<uint32_t>()}; }

    template <class Read>
    void ReadArray(const Array& array, Read read) {
        if (array.count == 0) return;  // its offset may be any number
        block.Seek(array.offset);
        read(size_t(array.count));
    }
    // For arrays whose records are read one by one: false when they cannot all be there.
    bool Holds(size_t count, size_t size) {
        if (count > block.Remaining() / size) block.Fail();
        return !block.Failed();
    }

    void ReadHeader(Mesh& mesh) {
        mesh.flags = block.Get<uint32_t>() & ~runtimeMeshFlags;
        block.Read(mesh.box.corners, sizeof mesh.box.corners);
        std::copy(std::begin(mesh.box.corners), std::end(mesh.box.corners), mesh.box.transformed);
        mesh.box.ComputeMinMax();
        block.Seek(220);
        block.Get(mesh.radius, mesh.localCentre);
        block.Seek(252);
        block.Get(mesh.lodIn, mesh.lodOut, mesh.planeCount, mesh.facingValue);
        block.Seek(272);
        block.Get(mesh.position, mesh.angles);
        block.Seek(312);
        vertices = ReadArrayHead(), indices = ReadArrayHead(), parts = ReadArrayHead();
        triangles = ReadArrayHead(), planes = ReadArrayHead(), bones = ReadArrayHead();
        block.Seek(376);
        mesh.name = block.GetText(64);
        block.Seek(488);
        block.Get(mesh.shadowRange, mesh.shadowGroups);
    }

    void ReadParts(Mesh& mesh) {
        ReadArray(parts, [&](size_t count) {
            if (!Holds(count, layout.part)) return;
            mesh.parts.resize(count);
            int32_t firstVertex = 0, firstIndex = 0;
            for (size_t i = 0; i < count; ++i) {
                MeshPart& part = mesh.parts[i];
                block.Seek(parts.offset + i * layout.part);
                part.flags = block.Get<uint32_t>() & ~runtimePartFlags;
                part.vertexCount = block.Get<int32_t>(), block.Skip(4);
                part.indexCount = block.Get<int32_t>();
                block.Seek(parts.offset + i * layout.part + 36);
                part.fileMaterial = block.Get<int32_t>();
                if (part.vertexCount < 0 || part.indexCount < 0 ||
                    uint32_t(part.vertexCount) > vertices.count - uint32_t(firstVertex) ||
                    uint32_t(part.indexCount) > indices.count - uint32_t(firstIndex)) {
                    block.Fail();
                    return;
                }
                // The parts own consecutive ranges, whatever their records say.
                part.firstVertex = firstVertex, part.firstIndex = firstIndex;
                firstVertex += part.vertexCount, firstIndex += part.indexCount;

                block.Seek(parts.offset + i * layout.part + layout.extraCount);
                const Array extra = ReadArrayHead();
                ReadArray(extra, [&](size_t bytes) { block.GetArray(part.extraData, bytes); });
            }
        });
    }

    void ReadVertices(Mesh& mesh) {
        ReadArray(vertices, [&](size_t count) {
            if (layout.vertex == sizeof(MeshVertex)) {
                block.GetArray(mesh.vertices, count);
            } else if (Holds(count, layout.vertex)) {
                mesh.vertices.resize(count);
                for (MeshVertex& vertex : mesh.vertices) {
                    block.Get(vertex);
                    block.Skip(layout.vertex - sizeof(MeshVertex));
                }
            }
        });
    }

    void ReadTriangles(Mesh& mesh) {
        static_assert(sizeof(MeshTriangle) == triangleSize && sizeof(Plane) == planeSize);
        ReadArray(triangles, [&](size_t count) { block.GetArray(mesh.triangles, count); });
    }

    void ReadBones(Mesh& mesh) {
        ReadArray(bones, [&](size_t count) {
            if (!Holds(count, boneSize)) return;
            mesh.bones.resize(count);
            for (size_t i = 0; i < count; ++i) {
                MeshBone& bone = mesh.bones[i];
                block.Seek(bones.offset + i * boneSize + 8);
                bone.parent = block.Get<int32_t>();
                bone.name = block.GetText(boneNameSize);
                bone.rest = ReadMatrix(block), bone.bind = ReadMatrix(block), bone.offset = ReadMatrix(block);
            }
        });
    }

    // Whether every index lies within its list and every vertex has a finite position.
    static bool IsSound(const Mesh& mesh) {
        for (const MeshVertex& vertex : mesh.vertices)
            if (!vertex.position.IsFinite()) return false;
        for (const MeshPart& part : mesh.parts) {
            const auto first = mesh.indices.begin() + part.firstIndex;
            if (std::any_of(first, first + part.indexCount,
                            [&](uint16_t index) { return int(index) >= part.vertexCount; }))
                return false;
        }
        for (const MeshTriangle& triangle : mesh.triangles) {
            for (const uint16_t vertex : triangle.vertices)
                if (vertex >= mesh.vertices.size()) return false;
            if (uint32_t(triangle.part) >= mesh.parts.size() ||
                uint32_t(triangle.plane) >= mesh.planes.size())
                return false;
        }
        for (const MeshBone& bone : mesh.bones)
            if (bone.parent < -1 || bone.parent >= int(mesh.bones.size())) return false;
        return true;
    }

    ByteReader block;
    const Layout& layout;
    Array vertices, indices, parts, triangles, planes, bones;
};

std::string ScrambledVersion() {
    uint8_t plain[versionSize] = {}, scrambled[versionSize];
    std::copy(currentVersion.begin(), currentVersion.end(), plain);
    ScrambleBlock16(plain, scrambled, 0);
    return std::string(reinterpret_cast<const char*>(scrambled), versionSize);
}

// The block of the current version: header, parts, triangles, planes, bones, vertices, indices, extra data.
std::string WriteBlock(const Mesh& mesh) {
    const Layout& layout = layouts[0];
    ByteWriter block;
    block.PutZeroes(layout.header);
    block.Set(0, mesh.flags & ~runtimeMeshFlags);
    block.Set(4, mesh.box.corners);
    block.Set(220, mesh.radius);
    block.Set(224, mesh.localCentre);
    const float lods[] = {mesh.lodIn, mesh.lodOut};
    block.Set(252, lods);
    block.Set(260, mesh.planeCount);
    block.Set(264, mesh.facingValue);
    block.Set(272, mesh.position);
    block.Set(284, mesh.angles);
    std::copy_n(mesh.name.begin(), std::min<size_t>(mesh.name.size(), 63), block.bytes.begin() + 376);
    std::copy_n(ScrambledVersion().begin(), versionSize, block.bytes.begin() + versionOffset);
    block.Set(488, mesh.shadowRange);
    block.Set(492, mesh.shadowGroups);

    const auto setArray = [&](size_t field, size_t count) {
        block.Set(field, uint32_t(count));
        block.Set(field + 4, uint32_t(block.bytes.size()));
    };
    setArray(328, mesh.parts.size());
    const size_t parts = block.bytes.size();
    block.PutZeroes(mesh.parts.size() * layout.part);
    setArray(336, mesh.triangles.size());
    block.PutArray(mesh.triangles);
    setArray(344, mesh.planes.size());
    block.PutArray(mesh.planes);
    setArray(352, mesh.bones.size());
    for (const MeshBone& bone : mesh.bones) {
        const size_t end = block.bytes.size() + boneSize;
        block.PutZeroes(8);
        block.Put(bone.parent);
        block.PutText(bone.name, boneNameSize);
        block.Put(bone.rest.m, bone.bind.m, bone.offset.m);
        block.PutZeroes(end - block.bytes.size());
    }
    setArray(312, mesh.vertices.size());
    block.PutArray(mesh.vertices);
    setArray(320, mesh.indices.size());
    block.PutArray(mesh.indices);

    for (size_t i = 0; i < mesh.parts.size(); ++i) {
        const MeshPart& part = mesh.parts[i];
        const size_t at = parts + i * layout.part;
        block.Set(at, part.flags & ~runtimePartFlags);
        block.Set(at + 4, part.vertexCount);
        block.Set(at + 12, part.indexCount);
        block.Set(at + 36, part.fileMaterial);
        setArray(at + layout.extraCount, part.extraData.size());
        block.PutArray(part.extraData);
    }
    return std::move(block.bytes);
}

std::string MeshFileName(std::string_view folder, std::string_view name) {
    std::string path = folder.empty() ? std::string(name) : std::string(folder) + "\\" + std::string(name);
    if (!EndsWithNoCase(name, ".gmt")) path += ".gmt";
    return path;
}

// The name of a path's file, without folder and extension.
std::string BaseName(std::string_view path) { return std::string(StripExtension(GetPathFileName(path))); }

// Bytes as C source, in lines of at most 80 characters or a little more.
void PrintBytes(std::string& out, std::string_view bytes) {
    out += "{ \n";
    int width = 0;
    for (const char byte : bytes) {
        out += FormatText("0x%.2X, ", unsigned(uint8_t(byte)));
        width += 6;
        if (width > 79) out += '\n', width = 0;
    }
}

// A material as the engine's own record had it, which is what users of the exported headers expect.
std::string MaterialRecord(const Material& material) {
    constexpr size_t recordSize = 916, nameSize = 64, passState = 128 + 32 + 384;
    ByteWriter record;
    const auto putColor = [&](int set) {
        const Color4 color = material.GetColor(set);
        record.Put(color.r, color.g, color.b, color.a);
    };
    record.Put(material.flags);
    record.PutText(material.name, nameSize);
    record.PutText(material.code, 5), record.bytes.pop_back();
    putColor(2), putColor(1), putColor(3), putColor(4);
    record.Put(material.lighting);
    record.PutZeroes(passState);
    record.PutZeroes(4 + 8);  // in place of the load count and of pointers
    record.Put(material.sourceBlend, material.destinationBlend, material.lightingFactor,
               material.specularPower, material.env.c, material.env.a, material.env.b, material.sortBias);
    record.PutZeroes(8);  // in place of the stages
    record.PutText(material.shaderName, nameSize);
    record.PutZeroes(4);
    record.PutText(material.reflectionMapperName, 32);
    record.PutZeroes(recordSize - record.bytes.size());
    return record.bytes;
}

}  // namespace

std::unique_ptr<Mesh> ReadMeshFile(std::string_view path, MaterialLibrary& library, bool* olderVersion) {
    const std::string name(path);
    const std::unique_ptr<MasFile> file = MasOpenFile(path);
    if (!file) {
        SetEngineError(-1, "Error loading mesh file %s to memory", name.c_str());
        return nullptr;
    }
    const std::span<const uint8_t> bytes(file->Data(), size_t(file->Size()));
    const size_t versionAt = sizeof(uint32_t) + versionOffset;
    const Layout* layout =
        bytes.size() >= versionAt + versionSize ? FindLayout(bytes.data() + versionAt) : nullptr;
    if (!layout) {
        SetEngineError(-1, "Wrong GMT version (or GMT version not allowed) for file %s", name.c_str());
        NotifyEngineError();
        return nullptr;
    }
    ByteReader reader(bytes);
    const size_t blockSize = reader.Get<uint32_t>();
    std::unique_ptr<Mesh> mesh;
    if (blockSize <= reader.Remaining())
        mesh = BlockReader(bytes.subspan(sizeof(uint32_t), blockSize), *layout).Read();
    if (!mesh) {
        SetEngineError(-1, "Error reading mesh from GMT file %s", name.c_str());
        return nullptr;
    }
    reader.Skip(blockSize);
    const bool current = layout == &layouts[0];
    ClearEngineError();
    if ((current ? library.ReadSection(reader) : library.ReadOldSection(reader)) != 0) {
        const std::string reason = GetEngineError().text;
        SetEngineError(-1, "%s%sError reading material lib from GMT file %s", reason.c_str(),
                       reason.empty() ? "" : "\n", name.c_str());
        return nullptr;
    }
    if (olderVersion) *olderVersion = !current;
    const std::string base = BaseName(path);
    if (!TextEqualNoCase(base, mesh->name)) mesh->SetName(base);
    return mesh;
}

int Instance::LoadGMTFile(std::string_view path, uint32_t meshFlags) {
    MaterialLibrary library;
    bool older = false;
    std::unique_ptr<Mesh> mesh = ReadMeshFile(path, library, &older);
    if (!mesh) return -1;
    if (older && scene && scene->flags & Scene::convertMeshes && !meshConversionFolder.empty())
        (void)mesh->SaveGMTFile(meshConversionFolder, GetPathFileName(path),
                                library);  // a failed save is no reason not to load
    const std::vector<Material*> added = GetMaterialLibrary().Merge(library);
    mesh->instance = this;
    mesh->flags |= meshFlags;
    const std::string name = mesh->name;
    if (mesh->Bind(library) != 0) {
        mesh->Release();
        GetMaterialLibrary().RemoveUnused(added);
        return -1;
    }
    mesh->name = name;  // as the file has it: binding has put it in upper case
    SetPositionAndOrientation(mesh->position, mesh->angles);
    IncludeBox(mesh->box);
    AddMesh(std::move(mesh));
    return 0;
}

// The instance's box grows by that of a mesh or a child, and so do those above it.
void Instance::IncludeBox(const BoundingBox& other) {
    BoundingBox own = box;
    own.Grow(other.min), own.Grow(other.max);
    box.SetFromMinMax(own.min, own.max);
    box.Transform(transform.matrix);
    worldCentre = box.GetCentre();
    radius = box.GetRadius();
    if (parent) parent->IncludeBox(box);
}

int Mesh::SaveGMTFile(std::string_view folder, std::string_view fileName, const MaterialLibrary& library,
                      bool materialsFirst) const {
    const std::string path = MeshFileName(folder, fileName);
    const std::string block = WriteBlock(*this);
    ByteWriter file;
    if (materialsFirst) {
        file.PutZeroes(sizeof(uint32_t));
        library.WriteSection(file);
        file.Set(0, uint32_t(file.bytes.size()));
    }
    file.Put(uint32_t(block.size()));
    file.Write(block.data(), block.size());
    if (!materialsFirst) library.WriteSection(file);
    if (WriteBinaryFile(path, file.bytes)) return 0;
    SetEngineError(-1, "Error writing GMT file %s.", path.c_str());
    return -1;
}

int Mesh::SaveHeaders(std::string_view folder, std::string_view fileName,
                      const MaterialLibrary& library) const {
    const std::string file(fileName), prefix = std::string(folder) + "\\";
    if (library.materials.empty()) {
        SetEngineError(-1, "Invalid material lib for GMT include file %s.", file.c_str());
        return -1;
    }
    const std::string material = MaterialRecord(*library.materials.front());
    std::string text = FormatText("static unsigned char PrimMat[%d]=\n", int(material.size()));
    PrintBytes(text, material);
    if (!WriteBinaryFile(prefix + "mat.h", text + "\n};\n \n")) {
        SetEngineError(-1, "Error opening GMT include file %s.", file.c_str());
        return -1;
    }
    const std::string block = WriteBlock(*this);
    text = FormatText("\n#define %s_SIZE %d\n\nstatic unsigned char %sMesh[%d]=\n", UpperCase(name).c_str(),
                      int(block.size()), name.c_str(), int(block.size()));
    PrintBytes(text, block);
    if (!WriteBinaryFile(prefix + file + ".h", text + "\n}; \n")) {
        SetEngineError(-1, "Error opening GMT file %s.", file.c_str());
        return -1;
    }
    return 0;
}
