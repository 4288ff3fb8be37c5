// The views of a mesh for developers in one picture: normals, box, triangles, and a box of glass.
#include <gtest/gtest.h>

#include "drawingdevice.h"
#include "support/picture.h"

namespace {

TEST(DebugPicture, ShowsWhatAMeshIsMadeOf) {
    DrawingDevice device;
    Scene* scene = CreateEmptyScene();
    scene->SetAmbientColor(200, 200, 200);
    View* view = scene->CreateView("Main");
    view->SetEnabled(true);
    view->SetClearColor(0x202830);
    view->SetViewport(0, 0, 320, 180);
    view->SetClipPlanes(0.1f, 100);
    view->SetPosition({0, 0, 3});

    // Each constant is one bit, so a shape can ask for several views at once: triangleNormals |
    // box is 0x9.
    constexpr uint32_t triangleNormals = 0x1, vertexNormals = 0x2, wireframe = 0x4, box = 0x8;
    const struct {
        int shape;
        float x;
        uint32_t shown;
    } shapes[] = {{Scene::box, -1.7f, triangleNormals | box},
                  {Scene::pyramid, 0, vertexNormals | wireframe},
                  {Scene::diamond, 1.7f, wireframe}};
    for (const auto& one : shapes) {
        Instance* instance = scene->CreatePrimitive("Shape" + std::to_string(one.shape), "", one.shape);
        // The three x values keep the shapes apart in the picture, and z = 0 puts them 3 units
        // before the camera, well between the clip planes at 0.1 and 100.
        instance->SetPosition({one.x, 0.3f, 0});
        instance->SetOrientation({0.5f, 0.5f, 0});
        // The flags must be set before Render and DrawMeshDebug run, since both draw from the same
        // meshes.
        instance->meshes[0]->highlight = one.shown;
    }
    scene->Render(false);  // draws the wireframes too
    renderDevice->BeginScene();
    for (const auto& instance : scene->moveables)
        for (const auto& mesh : instance->meshes)
            for (MeshPart& part : mesh->parts) {
                renderDevice->DrawMeshDebug({.normalLength = 0.3f, .view = view}, *mesh, part);
            }
    // The remainder turns the counter into a walk round the face: i = 0, 1, 2, 3 gives x = -0.6,
    // 0.6, 0.6, -0.6 with z = 0.4, 0.4, -0.4, -0.4. Plain bits for x would cross the face
    // diagonally.
    Vec3 corners[8];
    for (int i = 0; i < 8; ++i)  // round the lower face, then round the upper one
        corners[i] = {(i & 3) % 3 ? 0.6f : -0.6f, i & 4 ? -0.7f : -0.95f, i & 2 ? -0.4f : 0.4f};
    renderDevice->DrawBox(nullptr, corners, true);
    // Present comes before the comparison because the picture is read from the front buffer.
    EXPECT_EQ(renderDevice->Present(), 0);
    ExpectPicture(device.Hardware().GetFrontBuffer(), "render/debug");
}

}  // namespace
