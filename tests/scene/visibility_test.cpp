#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "nullscene.h"
#include "render/shaders/shader.h"
#include "scene/material.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// Adds a view that looks along z from the origin.
View* AddView(Scene& scene) {
    View* const view = scene.CreateView("TEST");
    view->SetViewport(0, 0, 800, 600);
    view->SetFOV(1, 1, View::fixedFov);
    view->SetClipPlanes(1, 100);
    view->SetEnabled(true);
    view->Activate(View::activateView | View::activateProjection);
    return view;
}

}  // namespace

TEST(Visibility, CullsByFrustumAndDistance) {
    NullScene test;
    View* const view = AddView(test.scene);
    Instance* const box = AddShape(test.scene, "BOX", {});
    ASSERT_TRUE(box) << GetEngineError().text;
    Mesh& mesh = *box->meshes[0];
    const float side = std::tan(0.5f);
    const struct {
        Vec3 place;
        float lodIn, lodOut;
        bool seen;
    } cases[] = {
        {{0, 0, 50}, 0, 1000, true},
        {{0, 0, -5}, 0, 1000, false},
        {{0, 0, 101}, 0, 1000, false},
        {{0, 0, 100.3f}, 0, 1000, true},
        {{50 * side + 0.3f, 0, 50}, 0, 1000, true},    // its bounding box reaches into the view
        {{50 * side + 0.85f, 0, 50}, 0, 1000, false},  // only its bounding sphere reaches into the view
        {{0, 50 * side + 2, 50}, 0, 1000, false},
        {{0, 0, 50}, 51, 1000, false},
        {{0, 0, 50}, 0, 49, false},
        {{0, 0, 50}, 49, 51, true},
    };
    for (const auto& each : cases) {
        box->SetPosition(each.place);
        box->UpdateTransform(nullptr);
        mesh.lodIn = each.lodIn, mesh.lodOut = each.lodOut;
        for (RenderBucket& bucket : test.scene.buckets) bucket.Clear();
        box->CollectForView(*view);
        EXPECT_EQ(each.seen, !test.scene.buckets[10].Empty())
            << each.place.x << " " << each.place.y << " " << each.place.z << " " << each.lodIn;
    }
    box->SetPosition({0, 0, 50});
    box->visGroups = 5;
    view->SetMaskBits(4, false);
    for (RenderBucket& bucket : test.scene.buckets) bucket.Clear();
    box->CollectForView(*view);
    EXPECT_TRUE(test.scene.buckets[10].Empty()) << "the view shows only some of its groups";
}

// The crew of a pit box is attached to the marks on the ground. The driver sees the men also when the marks
// are behind him.
TEST(Visibility, ShowsAttachedChildrenOfWhatIsOutOfSight) {
    NullScene test;
    View* const view = AddView(test.scene);
    Instance* const marks = AddShape(test.scene, "MARKS", {0, 0, -10});
    marks->AddChild(AddShape(test.scene, "MAN", {0, 0, 20}));
    marks->UpdateTransform(nullptr);
    marks->CollectForView(*view);
    EXPECT_EQ(1u, test.scene.buckets[10].meshes.size());
}

// A position in a scene file counts only for things that move.
TEST(Visibility, WhatDoesNotMoveStandsWhereItWasModelled) {
    NullScene test;
    WriteBoxAt("FAR", {0, 0, 50});
    test.folder.Write("a.scn",
                      "INSTANCE=A {\nMESHFILE=BOX.GMT\nPOS=(0,0,-400)\n"
                      "INSTANCE=B {\nMESHFILE=FAR.GMT\nPOS=(0,0,-50)\n}\n}\n");
    ASSERT_EQ(0, test.scene.LoadSceneFile("a.scn", 0)) << GetEngineError().text;
    Instance* const parent = test.scene.FindInstance("A");
    EXPECT_GT(parent->radius, 50);
    parent->UpdateTransform(nullptr);
    EXPECT_EQ(0, parent->GetMeshWorldCenter(0).z);
    EXPECT_NEAR(50, test.scene.FindInstance("B")->GetMeshWorldCenter(0).z, 1e-3f);
}

TEST(Visibility, ShowsAChildThatStandsFarFromItsParent) {
    NullScene test;
    View* const view = AddView(test.scene);
    WriteShape("BOX");
    test.folder.Write("a.scn",
                      "INSTANCE=A {\nMOVEABLE=TRUE\nMESHFILE=BOX.GMT\n"
                      "INSTANCE=B {\nMOVEABLE=TRUE\nMESHFILE=BOX.GMT\nPOS=(10,0,0)\n}\n}\n");
    ASSERT_EQ(0, test.scene.LoadSceneFile("a.scn", 0)) << GetEngineError().text;
    Instance* const parent = test.scene.FindInstance("A");
    parent->SetPosition({-50 * std::tan(0.5f) - 5, 0, 50});  // out of sight
    parent->UpdateTransform(nullptr);
    parent->CollectForView(*view);
    EXPECT_EQ(1u, test.scene.buckets[10].meshes.size());
}

// Meshes that are levels of detail of one thing change over at the same distance.
TEST(Visibility, ChainsLevelsOfDetail) {
    NullScene test;
    WriteShape("BOX"), WriteShape("LOW", "ROAD", Scene::pyramid);
    test.folder.Write("a.scn",
                      "INSTANCE=A {\n  MESHFILE=BOX.GMT LODOUT=(100)\n"
                      "  MESHFILE=LOW.GMT LODIN=(100.00005) LODOUT=(500)\n}\n");
    ASSERT_EQ(0, test.scene.InitFromFile("a.scn", 0)) << GetEngineError().text;
    const auto& meshes = test.scene.FindInstance("A")->meshes;
    EXPECT_NEAR(100.01f, meshes[0]->lodOut, 1e-4f);
    EXPECT_EQ(&meshes[0]->worldCentre, meshes[1]->sortCentre);
}

TEST(Visibility, SortsBucketsByDistance) {
    std::minstd_rand random(3);
    std::vector<std::unique_ptr<Mesh>> meshes;
    const Vec3 eye;
    for (const auto& [number, nearestFirst] : {std::pair(10, true), std::pair(15, false)}) {
        for (const size_t count : {size_t(5), size_t(3000)}) {
            RenderBucket bucket;
            InitBucket(bucket, number);
            for (size_t i = 0; i < count; ++i) {
                meshes.push_back(std::make_unique<Mesh>());
                meshes.back()->worldCentre.x = float(random() % 1000);  // some of them equal
                bucket.Add(*meshes.back(), &eye);
            }
            std::vector<RenderBucket::Item> expected = bucket.meshes;
            std::stable_sort(expected.begin(), expected.end(), [&](const auto& a, const auto& b) {
                return nearestFirst ? a.distance < b.distance : a.distance > b.distance;
            });
            bucket.Sort();
            const auto isSame = [](const auto& a, const auto& b) { return a.mesh == b.mesh; };
            EXPECT_TRUE(std::equal(expected.begin(), expected.end(), bucket.meshes.begin(), isSame));
        }
    }
}

// A projector's light would show the whole sheets that leaves and wires are painted on.
TEST(Visibility, ProjectorsLeaveOutWhatIsSeenThrough) {
    NullScene test;
    WriteShape("WALL", "BRICK"), WriteShape("TREE", "LEAVES");
    View* const view = AddView(test.scene);
    Projector lamp(test.scene);
    lamp.flags |= Projector::alwaysVisible | Projector::fromSceneFile;
    for (const char* name : {"WALL", "TREE"}) {
        Instance* const instance = AddShape(test.scene, name, {0, 0, 5}, std::string(name) + ".GMT");
        if (instance->name == "TREE")
            instance->meshes[0]->parts[0].material->renderFlags |= RenderDevice::alphaTest;
        instance->CollectForView(*view);
    }
    test.scene.visibleProjectors = {&lamp};
    test.scene.FlushBucket(test.scene.buckets[10]);
    EXPECT_THAT(test.scene.projectedParts,
                ElementsAre(&test.scene.FindInstance("WALL")->meshes[0]->parts[0]));
}

TEST(Visibility, ListsPartsByShaderAndMaterial) {
    NullScene test;
    WriteShape("A", "ROAD"), WriteShape("B", "GRASS");
    View* const view = AddView(test.scene);
    for (const char* name : {"A", "B"})
        for (const float z : {9.0f, 5.0f})
            AddShape(test.scene, name, {0, 0, z}, std::string(name) + ".GMT")->CollectForView(*view);
    test.scene.FlushBucket(test.scene.buckets[10]);
    PassList& list = test.scene.passLists[10];
    ASSERT_EQ(1u, list.shaders.size());
    const std::vector<Material*> materials = list.shaders[0]->passMaterials[10];
    ASSERT_EQ(2u, materials.size());
    for (const Material* material : materials) EXPECT_EQ(2u, material->passes[10].parts.size());
    EXPECT_EQ(25, materials[0]->passes[10].nearest);
    test.scene.ClearPassList(10);
    EXPECT_TRUE(list.Empty() && materials[0]->passes[10].parts.empty());
}

TEST(Visibility, TreeFindsWhatStandsBelowTheView) {
    NullScene test;
    std::string text;
    for (int i = 0; i < 16; ++i) {
        const std::string name = "HOUSE" + std::to_string(i);
        WriteBoxAt(name, {100.0f * float(i % 4), 0, 100.0f * float(i / 4)}, i != 8);
        const std::string planes = i == 15 ? "  PLANES=(4)\n" : "";  // not cut off by the view's far end
        text += "INSTANCE=" + name + " {\n" + planes + "  MESHFILE=" + name + ".GMT LODOUT=(1000)\n}\n";
    }
    test.folder.Write("a.scn", text);
    test.scene.flags |= Scene::useVisTree;
    ASSERT_EQ(0, test.scene.InitFromFile("a.scn", 0)) << GetEngineError().text;
    View* const view = AddView(test.scene);
    const auto look = [&](const Vec3& eye, float yaw) {
        view->SetPositionAndOrientation(-eye, {0, yaw, 0});
        view->Activate(View::activateView | View::activateProjection);
        for (RenderBucket& bucket : test.scene.buckets) bucket.Clear();
        test.scene.visTree->CollectForView(*view, ++test.scene.visFrame);
        std::vector<std::string> seen;
        for (const RenderBucket::Item& item : test.scene.buckets[10].meshes) seen.push_back(item.mesh->name);
        return seen;
    };
    EXPECT_THAT(look({0, 0, -20}, 0), ElementsAre("HOUSE0"));
    EXPECT_THAT(look({0, 0, 130}, 0), ElementsAre("HOUSE8"));
    EXPECT_THAT(look({300, 0, -20}, 0), UnorderedElementsAre("HOUSE3", "HOUSE15"));
    EXPECT_TRUE(look({5000, 0, 0}, 0).empty());
    UnloadInstance(test.scene.FindInstance("HOUSE0"));
    EXPECT_TRUE(look({0, 0, -20}, 0).empty());
}

TEST(View, ProjectsPointsToTheScreen) {
    NullScene test;
    renderDevice->backBufferWidth = 1280, renderDevice->backBufferHeight = 720;
    View* const view = test.scene.CreateView("TEST");
    view->SetViewport(0, 0, 1, 1, View::fractionOfBackBuffer);
    view->SetFOV(0, 1.3089969f);
    EXPECT_NEAR(2 * std::atan(1280.0f / 720 * std::tan(0.65449845f)), view->hFov, 1e-5f);
    view->SetPositionAndOrientation({-10, 0, 0}, {0, 0, 0});
    view->Activate(View::activateView | View::activateProjection);
    const auto at = [&](const Vec3& point) {
        const View::Pixel pixel = view->ProjectToScreen(point);
        return std::pair(pixel.x, pixel.y);
    };
    EXPECT_EQ(std::pair(640, 360), at({10, 0, 5}));
    EXPECT_EQ(std::pair(1280, 360), at({100, 0, 5})) << "clamped to the edge";
    // The view's matrices bring a point to the same pixel.
    const Vec3 point{12, 1, 8};
    const auto& m = view->viewProjection.m;
    const auto clip = [&](int i) {
        return point.x * m[0][i] + point.y * m[1][i] + point.z * m[2][i] + m[3][i];
    };
    EXPECT_NEAR(640 + 640 * clip(0) / clip(3), at(point).first, 1);
    EXPECT_NEAR(360 - 360 * clip(1) / clip(3), at(point).second, 1);

    ScreenPoint found;
    EXPECT_FALSE(ProjectToScreen({10, 0, -5}, *view, 100, 0, found)) << "behind";
    EXPECT_FALSE(ProjectToScreen({10, 0, 500}, *view, 100, 0, found)) << "too far";
    ASSERT_TRUE(ProjectToScreen(point, *view, 100, 360, found));
    EXPECT_NEAR(at(point).first, found.x, 1);
    EXPECT_NEAR(0, found.left.y, 1e-4f) << "on the given row";
}

// A material that reads the screen, as hot air does, reads it where its view is: here on the middle one of
// three screens.
TEST(View, ReadsTheScreenWhereItStands) {
    NullScene test;
    renderDevice->backBufferWidth = 1200, renderDevice->backBufferHeight = 400;
    View* const view = test.scene.CreateView("TEST");
    view->SetViewport(400, 0, 400, 400);
    view->Activate(View::activateView | View::activateProjection);
    Material material;
    material.flags |= Material::readsScreen;
    MeshPart part;
    part.material = &material;
    VertexShader shader;
    ApplyVertexConstants(shader, view, &part, textureProjectConstants);
    constexpr int textureMatrixRegister = 36;
    float m[4][4] = {};
    GetVertexShaderConstants(textureMatrixRegister, m[0], 4);
    for (const auto& [side, across] : {std::pair(-1.0f, 1.0f / 3), {1.0f, 2.0f / 3}}) {
        const float x = side * std::tan(view->hFov / 2);
        EXPECT_NEAR((x * m[0][0] + m[2][0] + m[3][0]) / (x * m[0][3] + m[2][3] + m[3][3]), across, 1e-3f);
    }
}

TEST(View, KeepsCallbacksAndTransforms) {
    NullScene test;
    View* const view = test.scene.CreateView("TEST");
    static std::string calls;
    calls.clear();
    const ViewCallback note = [](View&, void* data) { calls += static_cast<const char*>(data); };
    view->AddPreDrawCallback(note, const_cast<char*>("a"));
    view->AddPreDrawCallback(note, const_cast<char*>("b"));  // the same function is not added twice
    view->RunPreDrawCallbacks();
    EXPECT_EQ("a", calls);

    view->SetOrientation({0.1f, 0.2f, 0.3f});
    view->SetOrientationOffset({0, 0.5f, 0});
    view->SetOrientation({0.1f, 0.2f, 0});
    EXPECT_NEAR(0.7f, view->GetOrientation().y, 1e-5f);
    view->SetOrientationOffset({});
    view->SetOrientation({0.1f, 0.2f, 0.3f});
    view->SaveTransform(true);
    view->SetPosition({9, 9, 9});
    view->SaveTransform(false);
    EXPECT_EQ((Vec3{}), view->GetPosition());
}
