/*
 * Checks the things a scene holds: instances, lights, shadow cascades, particles and reflection
 * mappers. Each test builds its own NullScene, fills it with shapes or a scene file, calls by hand
 * the one step it is about, and then reads the fields which that step has filled. Actors,
 * visibility groups and shadow options are set through free functions rather than through the
 * scene, so they are not tied to one test's scene; the tests of actors and groups put theirs back
 * at the end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/text.h"
#include "nullscene.h"
#include "render/shaders/shader.h"

using testing::ElementsAre;

TEST(Instance, TransformsAndTrees) {
    NullScene test;
    Instance* const car = AddShape(test.scene, "CAR", {10, 0, 0});
    Instance* const wheel = AddShape(test.scene, "WHEEL", {0, 0, 2});
    ASSERT_TRUE(car && wheel) << GetEngineError().text;
    // One turn is 6.283185, and 7 less that is 0.716815. The -1 is within a turn and keeps its
    // sign.
    car->SetOrientation({7.0f, -1.0f, 0});
    EXPECT_NEAR(0.716815f, car->GetOrientation().x, 1e-5f) << "reduced to one turn";
    EXPECT_EQ(-1, car->GetOrientation().y);

    // A child leaves the scene's own list, so the count below falls from 2 to 1 and rises again
    // after RemoveChild, which puts the wheel at the end.
    car->AddChild(wheel);
    wheel->AddChild(car);  // refused, or the car would be its own descendant
    EXPECT_EQ(1, test.scene.GetInstanceCount());
    // A quarter turn about y carries the wheel's offset from (0, 0, 2) to (2, 0, 0), and the car's
    // x of 10 makes it 12. Updating the car updates its child as well.
    car->SetOrientation({0, 1.5707963f, 0});
    car->UpdateTransform(nullptr);
    EXPECT_NEAR(12, wheel->worldCentre.x, 1e-4f);
    car->RemoveChild(wheel, false);
    EXPECT_EQ(2, test.scene.GetInstanceCount());
    EXPECT_EQ(wheel, test.scene.GetInstance(1));
    // An index past the end gives null.
    EXPECT_EQ(nullptr, test.scene.GetInstance(2));
}

TEST(Instance, AStampLeansWithTheView) {
    NullScene test;
    Instance* const sign = AddShape(test.scene, "SIGN", {0, 0, 5});
    sign->flags |= Instance::stamp;
    View& view = *test.scene.CreateView("TEST");
    // The third angle tilts the view sideways, so a sign that merely turned towards the eye and
    // stayed upright would fail.
    view.SetPositionAndOrientation({}, {0.2f, 0.4f, 0.5f});
    view.Activate(View::activateView);
    sign->UpdateTransform(&view);
    // Row 1 of both matrices is the up axis.
    for (int axis = 0; axis < 3; ++axis)  // the sign's top points up in the picture
        EXPECT_NEAR(view.worldMatrix.m[1][axis], sign->worldMatrix.m[1][axis], 1e-5f);
}

TEST(Instance, VisibilitySwitches) {
    NullScene test;
    Instance& box = *AddShape(test.scene, "BOX", {});
    // The box goes through the steps in order, and 2 leaves a switch as it was: the second step
    // keeps what the first has set, and the last keeps the 0 of the step before it.
    const struct {
        int visible, rendered;
        bool isVisible, isRendered;
    } steps[] = {{0, 1, false, true},
                 {2, 2, false, true},
                 {1, 2, true, true},
                 {1, 0, true, false},
                 {0, 2, false, false}};
    for (const auto& step : steps) {
        box.SetVisibility(step.visible, step.rendered);
        EXPECT_EQ(step.isVisible, box.IsVisible());
        EXPECT_EQ(step.isRendered, box.IsRendered());
    }
    // 5 puts the box into groups 1 and 4. Switching group 1 is enough to hide it and to bring it
    // back; group 4 is not touched.
    box.visGroups = 5;
    SetVisGroups(1, false);
    EXPECT_FALSE(box.IsInVisGroups());
    SetVisGroups(1, true);
    EXPECT_TRUE(box.IsInVisGroups());
}

// A segment touches the faces that it enters from their front, and whoever has registered for that is called.
TEST(Instance, SegmentsTouchAndTrigger) {
    NullScene test;
    // Static, because a lambda without captures can still use it. It outlives the test, so it is
    // cleared in case the test is repeated in the same process.
    static std::string calls;
    calls.clear();
    const ActorCallback note = [](ActorEvent& event) { calls += char(event.userData); };
    EXPECT_EQ(0, CreateActor("VEHICLE", note, 'v'));
    // Names are compared without regard to case, and a name that is taken is refused.
    EXPECT_EQ(-1, CreateActor("vehicle", note, 'x'));
    EXPECT_EQ(0, CreateResponse("TIMING", note, 't'));

    Instance& probe = *AddShape(test.scene, "PROBE", {0, 3, 0});
    Instance& wall = *AddShape(test.scene, "WALL", {0, 0, 0});
    // The mesh is marked as something that can be hit before the probe is tested against it.
    wall.meshes[0]->flags |= Mesh::collisionTarget;
    EXPECT_EQ(0, test.scene.SetInstanceActor(probe, "VEHICLE"));
    EXPECT_EQ(0, test.scene.AddInstanceResponse(wall, "VEHICLE", "TIMING"));
    // A response has to be created before it can be attached; PITSTOP never was.
    EXPECT_EQ(-1, test.scene.AddInstanceResponse(wall, "VEHICLE", "PITSTOP"));

    // The pairs are start and end as seen from the probe. It stands at y = 3, so they run between
    // 3 and -2 in the scene: the first downwards, the second upwards, the third 2 to the side of
    // the wall.
    probe.SetCollisionPoints(
        {{{0.1f, 0, 0.2f}, {0.1f, -5, 0.2f}}, {{0.1f, -5, 0.2f}, {0.1f, 0, 0.2f}}, {{2, 0, 0}, {2, -5, 0}}});
    // The result is 0 although two segments hit, because the third does not.
    EXPECT_EQ(0, probe.TestCollision(wall));
    // Each hit calls the response first and then the actor.
    EXPECT_EQ("tvtv", calls) << "down through the top, and up through the bottom";
    const ActorEvent* const contact = probe.GetCollisionContact(0);
    ASSERT_TRUE(contact);
    EXPECT_NEAR(0.508f, contact->position.y, 1e-4f);
    EXPECT_EQ((Vec3{0, 1, 0}), contact->normal);
    EXPECT_EQ(&wall, contact->target);
    // Point 2 exists but has no contact, which is no error. Point 3 does not exist, and that
    // leaves the message below.
    EXPECT_FALSE(probe.GetCollisionContact(2)) << "beside it";
    EXPECT_FALSE(probe.GetCollisionContact(3));
    EXPECT_EQ("Invalid collision point index in instance PROBE", GetEngineError().text);

    probe.ClearCollisionHits();
    // With the third point off, the two that remain both hit, and the result turns to 1.
    probe.collision->points[2].state = Instance::CollisionPoint::off;
    wall.SetPosition({0, 0.5f, 0});
    EXPECT_EQ(1, probe.TestCollision(wall)) << "all that are on";
    // Removing the actors also clears what instances hold of them, so no pointer to a removed
    // actor stays behind.
    RemoveAllActors();
    EXPECT_EQ(nullptr, probe.actor);
    EXPECT_TRUE(wall.responses.empty());
}

// --- lights ---------------------------------------------------------------------------------------

TEST(Lights, NearestOnesAreChosen) {
    NullScene test;
    Instance& car = *AddShape(test.scene, "CAR", {});
    View& view = *test.scene.CreateView("TEST");
    test.scene.omniLimit = 2;
    // The lights are created out of order, while the selection must come sorted by distance. L30
    // is too far for its range of 10; L6 would be second, but is left out as the car's own, so L9
    // follows L3.
    for (const float x : {30.0f, 3.0f, 9.0f, 6.0f}) {
        Light& light = *test.scene.CreateLight("L" + std::to_string(int(x)), Light::omni, Scene::lightActive);
        light.SetOuterRange(10), light.SetPosition({x, 0, 0});
    }
    test.scene.FindLight("L6")->parent = &car;  // the car's own lamp does not light it
    // The count covers the lights of the scene, chosen or not.
    EXPECT_EQ(4, test.scene.omniLightCount);
    test.scene.SelectInstanceLights(view, car, Light::omni);
    EXPECT_THAT(car.omniLights, ElementsAre(test.scene.FindLight("L3"), test.scene.FindLight("L9")));

    // A destroyed light must also leave the lists of the instances that had chosen it, or they
    // would point to freed memory.
    test.scene.DestroyLight(test.scene.FindLight("L3"));
    EXPECT_EQ(1u, car.omniLights.size());
    EXPECT_EQ(3, test.scene.omniLightCount);
    // A light of unknown type is refused.
    EXPECT_EQ(nullptr, test.scene.CreateLight("ODD", 9, 0));
}

// A long road has several meshes, and its rails may be a child of it. Each is lit by the lights near it.
TEST(Lights, EachMeshThatStandsStillHasItsOwn) {
    NullScene test;
    // Each box has a lamp 3 above it. With a range of 10 and 100 between the boxes, no lamp
    // reaches a second one.
    WriteBoxAt("HERE", {}), WriteBoxAt("THERE", {100, 0, 0}, false), WriteBoxAt("RAIL", {200, 0, 0});
    std::string text;
    for (const int x : {0, 100, 200})
        text += FormatText("LIGHT=L%d {\nTYPE=OMNI\nPOS=(%d,3,0)\nRANGE=(1,10)\n}\n", x, x);
    test.folder.Write("a.scn", text +
                                   "INSTANCE=ROAD {\nMESHFILE=HERE.GMT\nMESHFILE=THERE.GMT\n"
                                   "INSTANCE=RAIL {\nMESHFILE=RAIL.GMT\n}\n}\n");
    ASSERT_EQ(0, test.scene.LoadSceneFile("a.scn", 0)) << GetEngineError().text;
    View& view = *test.scene.CreateView("TEST");
    // ApplyVertexConstants is not given a scene, so the one it works for is set here.
    SetSceneVertexConstants(&test.scene, &view);
    const Instance& road = *test.scene.FindInstance("ROAD");
    float x = 0;
    for (Mesh* mesh : {road.meshes[0].get(), road.meshes[1].get(), road.children[0]->meshes[0].get()}) {
        mesh->flags |= Mesh::lit;
        VertexShader shader;
        ApplyVertexConstants(shader, &view, &mesh->parts[0], omniLightConstants);
        constexpr int lightPositions = 44;
        // What the shader would receive is read back from the register. Its x is the light's
        // position: 0, 100 and 200 in turn, where a list shared by the whole road would give the
        // same lamp each time.
        float sent[4] = {};
        GetVertexShaderConstants(lightPositions, sent, 1);
        EXPECT_EQ(x, sent[0]);
        x += 100;
    }
}

TEST(Lights, ManySpotLightsFadeWithTheirAngle) {
    NullScene test;
    Instance& car = *AddShape(test.scene, "CAR", {});
    View& view = *test.scene.CreateView("TEST");  // the eye at the origin
    // This limit takes the nearest eight, S0 to S7. The check of the angle then drops S5, and S8
    // does not move up into its place, so seven remain.
    test.scene.spotLimit = 8;
    // A second, overall limit, set high enough here not to matter. At 0, further down, it leaves
    // no spot light at all.
    test.scene.SetMaxLights(20);
    for (int i = 0; i < 10; ++i) {
        Light& light = *test.scene.CreateLight("S" + std::to_string(i), Light::spot, Scene::lightActive);
        light.SetOuterRange(50), light.SetConeAngle(1);
        light.SetPosition({0, 0, 1 + float(i)});
        const float away = i == 5 ? 0.8f : -0.3f;  // along z; above 0 it points away from the eye
        // The x part is chosen so that the direction has length 1: 0.8 goes with 0.6.
        light.SetDirection({std::sqrt(1 - away * away), 0, away});
    }
    test.scene.SelectInstanceLights(view, car, Light::spot);
    EXPECT_EQ(7u, car.spotLights.size()) << "two beyond the limit and one that points away";
    EXPECT_EQ(1, car.spotLights[0]->intensityScale2);
    EXPECT_EQ(1, car.spotLights[4]->intensityScale2);
    test.scene.FindLight("S6")->SetDirection({0.9f, 0, 0.436f});
    test.scene.SelectInstanceLights(view, car, Light::spot);
    // The strength falls from 1 at a cosine of 0 to nothing at 0.707, and 1.4144 is 1 / 0.707. For
    // 0.436 that makes about 0.383. S5, at 0.8, lies beyond the end and is gone.
    EXPECT_NEAR((0.707f - 0.436f) * 1.4144f, test.scene.FindLight("S6")->intensityScale2, 0.01f);
    test.scene.SetMaxLights(0);
    test.scene.SelectInstanceLights(view, car, Light::spot);
    EXPECT_TRUE(car.spotLights.empty());
}

TEST(Lights, ScreensBesideEachOtherChooseAmongTheSameSpotLights) {
    NullScene test;
    Light& behind = *test.scene.CreateLight("S", Light::spot, Scene::lightActive);
    behind.SetOuterRange(50), behind.SetConeAngle(1);
    behind.SetPosition({0, 0, -10}), behind.SetDirection({0, 0, -1});
    // Nothing is rendered here, so the bounds are brought up to date by hand once the light has
    // its place, range and cone.
    behind.UpdateBounds();
    View &main = *test.scene.CreateView("MAIN"), &other = *test.scene.CreateView("OTHER");
    main.SetClipPlanes(1, 1000), main.Activate(View::activateView);
    EXPECT_FALSE(behind.IsVisible(main));
    // As a child on the same target, the other view makes the light count for both. Given a target
    // of its own, it no longer affects the main view.
    main.AddChild(&other);
    EXPECT_TRUE(behind.IsVisible(main) && behind.IsVisible(other));
    Texture mirror;
    other.renderTarget = &mirror;
    EXPECT_FALSE(behind.IsVisible(main));
}

// --- shadows, reflections, particles --------------------------------------------------------------

TEST(ShadowMaps, SplitsAndOptions) {
    NullScene test;
    CascadedShadowMap maps(test.scene);
    maps.cascadeCount = 4;
    // The lists are sized by hand to match cascadeCount before the splits are written into them.
    maps.nearDistances.resize(4), maps.farDistances.resize(4);
    // Each split mixes a logarithmic and an even division, 0.96 to 0.04. For the first: 100 to the
    // power 1/4 is 3.1623, the even one is 25.75, and 3.0358 + 1.03 gives 4.0658.
    maps.ComputeSplits(1, 100, 0.96f);
    const float expected[] = {4.0658f, 11.62f, 33.3679f, 100};
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(expected[i], maps.GetCascadeFar(i), 0.001f);
    // Moving the far end of cascade 2 leaves its near end where cascade 1 stops.
    maps.SetCascadeFar(50, 2);
    EXPECT_NEAR(11.62f, maps.GetCascadeNear(2), 0.001f);
    // A logarithmic division cannot begin at 0. The expected 0.1 is what a near distance of 0.01
    // gives: 0.01 * 10000 to the power 1/4.
    maps.ComputeSplits(0, 100, 1);
    EXPECT_NEAR(0.1f, maps.GetCascadeFar(0), 0.001f);

    // Values out of range are brought to the nearest limit, not refused: 5000 becomes 4096, and -3
    // cascades become 0.
    const struct {
        int side, cascades, keptSide, keptCascades;
    } options[] = {{0, -3, 4, 0}, {5000, 12, 4096, 8}, {1024, 3, 1024, 3}};
    for (const auto& each : options) {
        SetShadowMapOptions(each.side, each.cascades, false);
        EXPECT_EQ(each.keptSide, GetShadowMapOptions().side);
        EXPECT_EQ(each.keptCascades, GetShadowMapOptions().cascades);
    }
}

TEST(Particles, StackKeepsActiveOnesTogether) {
    NullScene test;
    ParticleSystemDesc description;
    description.flags = ParticleSystemDesc::plane | ParticleSystemDesc::editable;
    description.name = "smoke", description.count = 6, description.color = 0x00FF0000;
    ParticleSystem* const system = test.scene.CreateParticleSystem(description);
    ASSERT_TRUE(system) << GetEngineError().text;
    // Two triangles of three indices make 6 for one side.
    EXPECT_EQ(12, system->indicesPerParticle) << "seen from both sides";
    // The colour was given with an alpha of 0 and is stored as opaque.
    EXPECT_EQ(0xFFFF0000, system->templateVertices[0].color);
    // The second 5 is active already and 9 is beyond the six particles, so neither changes
    // anything. The stack then holds 5, 2 and 4.
    for (const int n : {5, 5, 2, 4, 9}) system->ActivateParticle(n);
    EXPECT_EQ(3, system->ActiveCount());
    // Marks a vertex of particle 4, the last on the stack, so that its move can be followed.
    system->SetVertex(4, 1, {1, 2, 3}, 0xFF00FF00);
    // Particle 5 has the first place. Filling the gap from the end keeps the active ones in one
    // run without shifting the others.
    system->DeactivateParticle(5);
    EXPECT_EQ(&system->pool[4], system->stack[0]) << "the last one takes the free place";
    EXPECT_EQ((Vec3{1, 2, 3}), system->particleVertices[1].position) << "with its vertices";
    // More than there are is cut to the six of the pool.
    system->SetActiveCount(99);
    EXPECT_EQ(6, system->ActiveCount());

    WriteShape("CRUMB", "ROAD", Scene::box, 0, 5);
    description.flags = ParticleSystemDesc::gmt | ParticleSystemDesc::editable;
    description.gmtFile = "CRUMB.GMT";
    const ParticleSystem* const crumbs = test.scene.CreateParticleSystem(description);
    ASSERT_TRUE(crumbs) << GetEngineError().text;
    // With a mesh file, the number of vertices follows from the mesh and not from the four corners
    // of a plane.
    EXPECT_EQ(size_t(crumbs->part.vertexCount), crumbs->particleVertices.size());

    WriteShape("DIAMOND", "ROAD", Scene::diamond);
    // In turn: no particles, no kind given, and a mesh that has more than one list of triangles.
    const struct {
        uint32_t flags;
        int count;
        const char *file, *message;
    } refused[] = {{ParticleSystemDesc::plane, 0, "", "Invalid number of particles for system"},
                   {0, 3, "", "Plane is the only supported type for internal particles"},
                   {ParticleSystemDesc::gmt, 3, "DIAMOND.GMT", "GMT particle must have only 1 trilist"}};
    for (const auto& each : refused) {
        description.flags = each.flags, description.count = each.count, description.gmtFile = each.file;
        EXPECT_EQ(nullptr, test.scene.CreateParticleSystem(description));
        EXPECT_EQ(each.message, GetEngineError().text);
    }
}

TEST(Reflections, UntrackedMappersBeginApart) {
    NullScene test;
    for (const float rate : {1.0f, 2.0f})
        test.scene.CreateReflectionMapper("M", ReflectionMapper::cubic, -1, nullptr)->SetUpdateRate(rate);
    test.scene.SetReflectionTimers(0);
    // The allowed range is 0.175 to 0.575, so a timer that begins at 0 fails.
    for (const auto& mapper : test.scene.reflectionMappers) EXPECT_NEAR(0.375, mapper->timer.GetTime(), 0.2);
    Instance* const box = AddShape(test.scene, "BOX", {});
    ReflectionMapper& mapper = *test.scene.reflectionMappers[0];
    EXPECT_EQ(0, mapper.AddReflectorByName("box"));
    EXPECT_EQ(-1, mapper.AddReflectorByName("gone"));
    // An instance that is unloaded must leave the mappers too, or they would go on to draw freed
    // memory.
    UnloadInstance(box);
    EXPECT_TRUE(mapper.reflectors.empty());
}

TEST(Reflections, FollowWithoutTurning) {
    NullScene test;
    Instance* const car = AddShape(test.scene, "CAR", {3, 0, 0});
    // The car is turned so that a mapper which took over its orientation would be noticed below.
    car->SetOrientation({0, 1, 0});
    ReflectionMapper& mapper = *test.scene.CreateReflectionMapper("M", ReflectionMapper::cubic, 16, car);
    mapper.AddReflector(car, true);
    mapper.Enable();
    mapper.Render(*test.scene.CreateView("TEST"));
    // Faces are in the usual order of a cube map, +X, -X, +Y, -Y, +Z, -Z, so number 4 looks along
    // +Z and has no rotation of its own.
    const View& ahead = *mapper.views[4];
    EXPECT_EQ((Vec3{3, 0, 0}), ahead.eyePoint);
    EXPECT_EQ(Vec3(), ahead.GetOrientation());
}
