#include "kit/meshbuilder.h"

#include <array>
#include <cmath>
#include <stdexcept>

#include "foundation/engineerror.h"
#include "render/textures/texturestage.h"

Vec3 FaceNormal(const Vec3& a, const Vec3& b, const Vec3& c) { return Cross(c - a, b - a).Normalized(); }

void MeshBuilder::Triangle(const Corner& a, const Corner& b, const Corner& c) {
    constexpr float smallest = 1e-6f;
    if (Cross(c.position - a.position, b.position - a.position).LengthSquared() < smallest * smallest) return;
    const Vec3 normal = FaceNormal(a.position, b.position, c.position);
    for (Corner corner : {a, b, c}) {
        corner.normal = frame.Turn(corner.normal == Vec3() ? normal : corner.normal);
        corner.position = frame.Place(corner.position);
        corner.bone = bone;
        current->corners.push_back(corner);
    }
}

void MeshBuilder::Box(const Vec3& low, const Vec3& high, float repeat) {
    const Vec3 size = high - low;
    const auto side = [&](const Vec3& origin, const Vec3& along, const Vec3& up) {
        const float u = repeat > 0 ? along.Length() / repeat : 1, v = repeat > 0 ? up.Length() / repeat : 1;
        Quad({origin + up, {0, 0}, {}}, {origin, {0, v}, {}}, {origin + along, {u, v}, {}},
             {origin + along + up, {u, 0}, {}});
    };
    const Vec3 x{size.x, 0, 0}, y{0, size.y, 0}, z{0, 0, size.z};
    side(low, x, y);        // towards -z
    side(high - y, -x, y);  // +z
    side(low + z, -z, y);   // -x
    side(low + x, z, y);    // +x
    side(low + y, x, z);    // top
    side(low + z, x, -z);   // bottom
}

int MeshBuilder::TriangleCount() const {
    size_t corners = 0;
    for (const auto& [material, part] : parts) corners += part.corners.size();
    return int(corners / 3);
}

namespace {

using Place = std::array<int, 3>;  // tenths of millimetres

Place PlaceOf(const Vec3& point) {
    const auto round = [](float v) { return int(std::lround(v * 10000)); };
    return {round(point.x), round(point.y), round(point.z)};
}

}  // namespace

void MeshBuilder::SmoothNormals(float angle) {
    struct Face {
        Vec3 normal;
        float area;
    };
    const float limit = std::cos(angle * 0.017453292f);
    std::map<Place, std::vector<Face>> faces;
    std::vector<Face> own;
    for (auto& [material, part] : parts) {
        for (size_t i = 0; i < part.corners.size(); i += 3) {
            const Vec3 &a = part.corners[i].position, &b = part.corners[i + 1].position,
                       &c = part.corners[i + 2].position;
            own.push_back({FaceNormal(a, b, c), Cross(c - a, b - a).Length()});
            for (const Vec3& corner : {a, b, c}) faces[PlaceOf(corner)].push_back(own.back());
        }
    }
    size_t face = 0;
    for (auto& [material, part] : parts) {
        for (size_t i = 0; i < part.corners.size(); ++i) {
            const Vec3 normal = own[face + i / 3].normal;
            Vec3 sum;
            for (const Face& other : faces[PlaceOf(part.corners[i].position)])
                if (Dot(other.normal, normal) >= limit) sum += other.normal * other.area;
            part.corners[i].normal = sum.Normalized();
        }
        face += part.corners.size() / 3;
    }
}

namespace {

void AddMaterial(MaterialLibrary& library, const std::string& name, const MaterialLook& look) {
    auto material = std::make_unique<Material>();
    material->SetName(name);
    material->shaderName = look.shader;
    for (const int set : {1, 2}) material->SetColor(set, look.color);
    material->SetColor(3, look.gloss);
    material->specularPower = look.glossPower;
    if (look.blended) material->SetBlend(5, 6);
    if (look.twoSided) material->flags |= Material::twoSided;
    if (look.background) material->flags |= Material::background;
    if (!look.texture.empty()) {
        TextureStage& stage = material->stages.emplace_back();
        stage.textureName = look.texture;
        stage.mode = 3;
        stage.flags = TextureStage::mipmapped | TextureStage::mipMode2;
        stage.mipLevels = -1;
        if (look.frames > 1) {
            stage.frameCount = look.frames;
            for (int frame = 0; frame < look.frames; ++frame) stage.sequence.push_back(frame);
            stage.animationSettings = TextureStage::clamp;
            stage.animationPeriod = 1e6f;  // s: it never moves on by itself
        }
        if (look.framePeriod > 0) {
            stage.animationSettings = TextureStage::loop, stage.animationPeriod = look.framePeriod;
            stage.sequence.push_back(0);  // a loop ends before the last entry
        }
        if (look.drawnInto) stage.flags = TextureStage::renderTarget, stage.mipLevels = 1;
        if (look.isDisplay) stage.flags |= TextureStage::neverHdr;
        if (look.cutOut) stage.flags |= TextureStage::alpha, stage.SetAlphaLevel(1);
    }
    if (!look.secondTexture.empty()) {
        constexpr size_t roadStages = 7;  // the stages for bumps and for a mirror stay empty
        TextureStage second = material->stages.front(), empty;
        second.textureName = look.secondTexture;
        empty.kind = TextureStage::noTexture;
        material->stages.push_back(second);
        material->stages.resize(roadStages, empty);
    }
    library.Add(std::move(material));
}

}  // namespace

void MeshBuilder::Save(const std::string& folder, const MaterialTable& looks) const {
    Mesh mesh;
    mesh.name = name;
    mesh.bones = bones;
    mesh.flags |= Mesh::lit;
    if (!bones.empty()) mesh.flags |= Mesh::vertexKinds;
    MaterialLibrary library;
    std::map<std::array<float, 13>, uint16_t> known;  // vertices of the part
    std::map<std::array<int, 4>, int32_t> planes;
    for (const auto& [material, part] : parts) {
        if (part.corners.empty()) continue;
        const auto look = looks.find(material);
        if (look == looks.end()) throw std::runtime_error(name + ": no material " + material);
        const std::string& saved = look->second.savedName;
        AddMaterial(library, (saved.empty() ? material : saved) + materialSuffix, look->second);

        known.clear();
        MeshPart& made = mesh.parts.emplace_back();
        made.firstVertex = mesh.GetVertexCount();
        made.firstIndex = int32_t(mesh.indices.size());
        made.fileMaterial = library.Count() - 1;
        for (size_t i = 0; i < bones.size(); ++i) made.extraData.push_back(uint8_t(i));
        for (size_t i = 0; i < part.corners.size(); i += 3) {
            MeshTriangle& triangle = mesh.triangles.emplace_back();
            for (size_t j = 0; j < 3; ++j) {
                const Corner& corner = part.corners[i + j];
                const Vec3 &p = corner.position, &n = corner.normal;
                const auto [entry, isNew] = known.try_emplace(
                    {p.x, p.y, p.z, n.x, n.y, n.z, corner.uv.u, corner.uv.v, float(corner.color >> 16),
                     float(corner.color & 0xFFFF), float(corner.bone), corner.secondUv.u, corner.secondUv.v},
                    uint16_t(mesh.GetVertexCount() - made.firstVertex));
                if (isNew) {
                    MeshVertex& vertex = mesh.vertices.emplace_back();
                    vertex.position = p, vertex.normal = n, vertex.color = corner.color;
                    vertex.secondColor = 1;
                    vertex.bones[0] = corner.bone;
                    if (!bones.empty()) vertex.boneWeights = 0x00FF0000;  // all weight on the first bone
                    vertex.uv[0][0] = corner.uv.u, vertex.uv[0][1] = corner.uv.v;
                    vertex.uv[1][0] = corner.secondUv.u, vertex.uv[1][1] = corner.secondUv.v;
                }
                mesh.indices.push_back(entry->second);
                triangle.vertices[j] = uint16_t(entry->second + made.firstVertex);
            }
            const Vec3 &a = part.corners[i].position,
                       normal = FaceNormal(a, part.corners[i + 1].position, part.corners[i + 2].position);
            const auto round = [](float v, float steps) { return int(std::lround(v * steps)); };
            const float d = -Dot(normal, a);
            const auto [plane, isNewPlane] = planes.try_emplace(
                {round(normal.x, 1e5f), round(normal.y, 1e5f), round(normal.z, 1e5f), round(d, 1e4f)},
                int32_t(mesh.planes.size()));
            if (isNewPlane) mesh.planes.push_back({normal, d});
            triangle.part = int32_t(mesh.parts.size()) - 1;
            triangle.plane = plane->second;
        }
        made.vertexCount = mesh.GetVertexCount() - made.firstVertex;
        made.indexCount = int32_t(mesh.indices.size()) - made.firstIndex;
    }
    if (mesh.GetVertexCount() > 65535)
        throw std::runtime_error(name + ": more vertices than a mesh can have");
    mesh.ComputeTriangleBounds();
    mesh.ComputeBounds(true);
    if (mesh.SaveGMTFile(folder, name, library) != 0) throw std::runtime_error(GetEngineError().text);
}
