// Development views of a mesh: its normals, bones, box and triangles as lines.
#include "render/renderdevice.h"
#include "scene/animation.h"
#include "scene/material.h"
#include "scene/scene.h"

using platform::RenderState;

namespace {

// Bits of `Mesh::highlight`.
constexpr uint32_t showTriangleNormals = 0x1, showVertexNormals = 0x2, showBox = 0x8, showBones = 0x10,
                   showTriangles = 0x400;
// The masks overlap: 0x20 belongs to both `overlayFlat` and `overlayUnculled`, and 0x4 to both
// `overlayFlat` and `overlayAtSurface`. The bit 0x200 is in `overlay` alone, so it gives a
// wireframe with the usual shader, culling and depth comparison.
constexpr uint32_t overlayFlat = 0x64, overlayUnculled = 0x120, overlayAtSurface = 0x4, overlay = 0x364;

// Where a vertex of a skinned mesh stands now: a mixture of what its bones make of it.
class Skin {
  public:
    Skin(const Mesh& newMesh, const MeshPart& newPart) : mesh(newMesh), part(newPart) {}
    // Both are needed, because `extraData` translates the bone slots of a vertex into bones of the
    // skeleton.
    bool IsSkinned() const { return mesh.skeleton && !part.extraData.empty(); }
    Vec3 Place(const MeshVertex& vertex) const {
        return Mix(
            vertex, [&](const Matrix44& bone) { return TransformPoint(vertex.position, bone); },
            vertex.position);
    }
    // Bones only turn the normal and do not shift it. The mixture is not brought back to length 1,
    // so it can come out shorter where bones disagree.
    Vec3 Normal(const MeshVertex& vertex) const {
        return Mix(
            vertex, [&](const Matrix44& bone) { return RotateVector(vertex.normal, bone); }, vertex.normal);
    }

  private:
    template <class Transform>
    Vec3 Mix(const MeshVertex& vertex, Transform transform, const Vec3& unskinned) const {
        if (!IsSkinned()) return unskinned;
        Vec3 sum;
        // Three weights are stored and the fourth is what they leave of 1. For 0x00804000 the
        // weights are 128/255, 64/255 and 0, about 0.50, 0.25 and 0, and the fourth is about 0.25.
        float left = 1;
        for (int i = 0; i < 4; ++i) {
            // The weights stand as a colour: red, green and blue from the third byte down.
            const float weight = i == 3 ? left : float(vertex.boneWeights >> (16 - 8 * i) & 255) / 255;
            left -= weight;
            // A slot outside `extraData` yields the number of bones, which is no valid index, so
            // the test below skips it.
            const size_t slot = vertex.bones[i];
            const size_t bone =
                slot < part.extraData.size() ? part.extraData[slot] : mesh.skeleton->bones.size();
            // The weight of a skipped bone is not shared out among the others, so the result then
            // lies nearer the origin.
            if (weight > 0 && bone < mesh.skeleton->bones.size())
                sum += transform(mesh.skeleton->bones[bone].final) * weight;
        }
        return sum;
    }
    // Both are references, so a `Skin` must not outlive the mesh and part it was made from.
    const Mesh& mesh;
    const MeshPart& part;
};

}  // namespace

void RenderDevice::DrawMeshDebug(const MeshDebugSettings& settings, Mesh& mesh, MeshPart& part) {
    constexpr uint32_t any = showTriangleNormals | showVertexNormals | showBox | showBones | showTriangles;
    if (!drawing || !(mesh.highlight & any)) return;
    // Vertices of a mesh that does not move are taken to be in world space already, hence the
    // identity matrix.
    const Matrix44 world =
        mesh.instance && mesh.instance->IsMoveable() ? mesh.instance->worldMatrix : Matrix44();
    const Skin skin(mesh, part);
    std::vector<ScreenLine> lines;
    // Callers give points in the mesh's own space. Both ends go through the world matrix, so a
    // scale in it stretches the drawn normals too.
    const auto add = [&](const Vec3& from, const Vec3& to, uint32_t color) {
        lines.push_back({TransformPoint(from, world), TransformPoint(to, world), color, color});
    };
    const float length = settings.normalLength;
    const int firstVertex = part.firstVertex,
              endVertex = std::min(part.firstVertex + part.vertexCount, mesh.GetVertexCount());

    if (mesh.highlight & showVertexNormals)
        for (int i = firstVertex; i < endVertex; ++i) {
            const MeshVertex& vertex = mesh.GetVertex(i);
            const Vec3 place = skin.Place(vertex);
            add(place, place + skin.Normal(vertex) * length, 0x00A0A0A0);
            // Tangent and binormal are not moved by the bones here, so on a skinned mesh they
            // would point the wrong way.
            if (skin.IsSkinned()) continue;
            add(place, place + vertex.tangent * (length / 2), 0x00FF0000);
            add(place, place + vertex.binormal * (length / 2), 0x0000FF00);
        }
    for (const MeshTriangle& triangle : mesh.triangles) {
        // The triangles of all parts stand in one list, and comparing addresses picks those of
        // this part; `part` must therefore be an element of `mesh.parts`, not a copy.
        if (&mesh.parts[size_t(triangle.part)] != &part) continue;
        Vec3 corners[3], centre, end;
        for (int i = 0; i < 3; ++i) {
            const MeshVertex& vertex = mesh.GetVertex(triangle.vertices[i]);
            corners[i] = skin.Place(vertex);
            centre += corners[i] / 3;
        }
        if (mesh.highlight & showTriangleNormals) {
            // The normal from two edges follows the corners as the bones have moved them. The
            // stored plane does not, so it replaces this one only on an unskinned mesh with a
            // valid plane index.
            end = centre + Cross(corners[1] - corners[0], corners[2] - corners[0]).Normalized() * length;
            if (!skin.IsSkinned() && triangle.plane >= 0 && triangle.plane < int(mesh.planes.size()))
                end = centre + mesh.planes[size_t(triangle.plane)].normal * length;
            add(centre, end, 0x00303030);
        }
        if ((mesh.highlight & showTriangles) && (mesh.flags & Mesh::collisionTarget))
            for (int i = 0; i < 3; ++i) add(corners[i], corners[(i + 1) % 3], 0xFFC0C0C0);
    }
    if ((mesh.highlight & showBones) && mesh.skeleton) {
        // `final` acts on vertices in the mesh's space, so a point in the bone's own space has to
        // go through `local` first.
        const auto placeOf = [](const Vec3& point, const SkeletonBone& bone) {
            return TransformPoint(TransformPoint(point, bone.local), bone.final);
        };
        for (const SkeletonBone& bone : mesh.skeleton->bones) {
            const Vec3 place = placeOf({}, bone);
            const std::pair<Vec3, uint32_t> axes[] = {
                {{length, 0, 0}, 0xFFFF0000}, {{0, length, 0}, 0xFF00FF00}, {{0, 0, length}, 0xFF0000FF}};
            for (const auto& [axis, color] : axes) add(place, placeOf(axis, bone), color);
            // A root bone has no valid parent index and gets its axes but no orange line.
            if (bone.parent >= 0 && bone.parent < int(mesh.skeleton->bones.size()))
                add(placeOf({}, mesh.skeleton->bones[size_t(bone.parent)]), place, 0xFFFF8000);
        }
    }
    if (mesh.highlight & showBox) {
        const Vec3 centre = mesh.localCentre;
        // Six strokes surround the centre and leave a gap in the middle: with a length of 1 each
        // runs from 0.1 to 1.1 away from it.
        for (const Vec3& axis : {Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)})
            for (const float side : {-1.0f, 1.0f}) {
                const Vec3 start = centre + axis * (0.1f * side);
                add(start, start + axis * (side * length), 0xFFFFFFFF);
            }
        // Edges of the box can lie exactly on the mesh's surface, where the usual strict
        // comparison would hide them. The usual one is put back before the collected lines are
        // drawn.
        SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLessEqual));
        Vec3 corners[8];
        for (int i = 0; i < 8; ++i) corners[i] = TransformPoint(mesh.box.corners[i], world);
        DrawBox(nullptr, corners, false);
        SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLess));
    }
    DrawWorldLines(settings.view, nullptr, lines, ownLineColors);
}

// Draws the part a second time as lines and then puts back the states it changed, so it belongs
// after the part's normal draw has set its pass and material.
void RenderDevice::DrawMeshPartWireframe(MeshPart& part, int baseVertex, const Material& material,
                                         bool withoutMesh) {
    // A part without a mesh has no highlight bits; it gets the overlay at its surface unless
    // `withoutMesh` is set.
    const uint32_t shown = part.mesh ? part.mesh->highlight : withoutMesh ? 0 : overlayAtSurface;
    if (!drawing || !(shown & overlay)) return;
    if ((shown & overlayFlat) && wireframeShader) SetPixelShader(wireframeShader->passes[0].pixel);
    SetRenderState(RenderState::fillMode, uint32_t(platform::fillWireframe));
    // Switching culling off takes precedence: with 0x24 the depth comparison stays as it was. The
    // state is set directly and not through `SetCullMode`, so `cullMode` still holds the value to
    // go back to.
    if (shown & overlayUnculled)
        SetRenderState(RenderState::cullMode, uint32_t(platform::cullNone));
    else if (shown & overlayAtSurface)
        SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLessEqual));
    // Taking alpha blending out of the flags keeps the lines opaque on a transparent material.
    SetBlendMode(material.renderFlags & ~uint32_t(alphaBlending), opaqueBlend, blendAlphaReference);
    DrawPart(part, baseVertex);
    SetRenderState(RenderState::fillMode, uint32_t(platform::fillSolid));
    SetRenderState(RenderState::cullMode, uint32_t(cullMode));
    SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLess));
    SetPixelShader(currentPass.pixel);
    SetBlendMode(material.renderFlags,
                 BlendWord(uint32_t(material.sourceBlend), uint32_t(material.destinationBlend)),
                 blendAlphaReference);
}
