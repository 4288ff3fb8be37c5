// Shows a collision mesh to developers.
#include "camera/cameramanager.h"
#include "collision/mesh/collisionmesh.h"
#include "render/renderdevice.h"

void CollisionMesh::DrawInBox(uint32_t color, const FloatBox& box, const Vec3& offset) const {
    View* const view = cameraManager->GetActiveView();
    if (!view) return;
    std::vector<ScreenLine> lines;
    const auto draw = [&](const Vec3d& from, const Vec3d& to, uint32_t fromColor) {
        lines.push_back({Vec3(from) + offset, Vec3(to) + offset, fromColor, color});
    };
    VisitLeaves(
        nodes, [&](const FloatBox& nodeBox) { return nodeBox.Overlaps(box); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = leaf.link; t < leaf.link + leaf.LeafCount(); ++t)
                for (int k = 0; k < 3; ++k) {
                    const CollisionVertex& corner = vertices[triangles[t].vertices[k]];
                    draw(corner.surface, GetCorner(triangles[t], (k + 1) % 3), color);
                    draw(corner.inner, corner.surface, 0);
                }
        });
    renderDevice->DrawWorldLines(view, renderDevice->GetActiveColorTarget(), lines, ownLineColors);
}
