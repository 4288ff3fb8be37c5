// Tyres that give way and suspension arms that follow the wheels.
#include <gtest/gtest.h>

#include <bit>

#include "camera/cameramanager.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "scene/view.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/tyredeformation.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

// The low byte is 0x80 in each case. On the tread the upper sixteen bits hold 0x0200 plus a sample
// number: 200 steps times three profile points make 600 samples, so three quarters round is 0.75 *
// 600 = 450, and 0x0200 + 450 = 0x03C2.
TEST(TyreDeformationTest, VerticesOnTheTreadNameTheirSample) {
    const TyreDeformation tyre({0.2f, 0.3f, 200, {{0.05f, -0.3f}, {0, -0.3f}, {-0.05f, -0.3f}}});
    const std::pair<Vec3, uint32_t> cases[] = {
        {{0.01f, 0, -0.3f}, 0x02000080},  // angle 0, the middle point
        {{-0.06f, 0.3f, 0}, 0x03C20280},  // three quarters round: from sample 450 on
        {{0.08f, 0, -0.3f}, 0x80},        // beside the tread
        {{0, 0, -0.24f}, 0x80},           // below the tread
        {{0, 0.2f, 0}, 0x80},             // on the rim
    };
    for (const auto& [position, tag] : cases) EXPECT_EQ(tyre.GetVertexTag(position), tag) << position.x;
    // With a profile of one point even a vertex exactly on that point keeps the bare tag.
    EXPECT_EQ(TyreDeformation({0.2f, 0.3f, 72, {{0, -0.3f}}}).GetVertexTag({0, 0, -0.3f}), 0x80u);
}

TEST(DeformationTest, ATyreIsToldItsGroundAndItsSamples) {
    Session session;
    ASSERT_TRUE(session.Load());
    session.Run(1);
    TyreDeformation& tyre = *session.Car().graphics->fittings->deformation.tyres[0];
    std::vector<uint16_t> ring(504, 0x3FFF);
    ring[503] = 5, ring[0] = 1, ring[1] = 2, ring[2] = 3;
    // Four samples from 503 on run over the end of the 504 long ring, so this push also takes in
    // entries 0, 1 and 2.
    tyre.PushSamples(ring, 503, 4);

    cameraManager->GetActiveView()->transform.matrix = {};  // the view is at the origin and looks along +z
    VehicleGraphics& graphics = *session.Car().graphics;
    const Vec3 centre = graphics.ToWorld(graphics.wheels[0].tyre.position);
    const auto lookFrom = [&](float distance) {
        // Moves the view so that the wheel's centre lies `distance` ahead of it, whatever place
        // the car has on the track.
        cameraManager->GetActiveView()->transform.matrix.m[3][2] = distance - centre.z;
        return tyre.PrepareConstants();
    };
    const std::span<const float> near = lookFrom(3);
    ASSERT_EQ(near.size(), 74u * 4);
    EXPECT_EQ(near[tyre.showsSamples], 1);
    // The direction comes in the tyre's own frame, so it has to go through the wheel's and then
    // the body's orientation before it can be compared with the world's up.
    const Vec3 up = graphics.body.orientation *
                    (graphics.wheels[0].tyre.orientation * Vec3(near[16], near[17], near[18]));
    EXPECT_GT(up.y, 0.99);
    EXPECT_NEAR(near[tyre.groundDistance], -0.292, 0.005);
    EXPECT_NEAR(near[tyre.meshRadius], 0.3, 1e-4);
    // Word i holds sample 2i in its low 14 bits and sample 2i - 1 in the next 14, with 0x40000000
    // added. Word 1 is 3 + (2 << 14), and word 252 has only sample 503, which is 5 << 14. Even two
    // samples of 0x3FFF give 0x4FFFFFFF, still a finite float.
    const auto word = [&](size_t i) { return std::bit_cast<uint32_t>(near[tyre.firstSamples + i]); };
    EXPECT_EQ(word(0), 0x40000001u);
    EXPECT_EQ(word(1), 0x40008003u);
    EXPECT_EQ(word(252), 0x40014000u);

    const std::span<const float> far = lookFrom(300);
    EXPECT_EQ(far.size(), 11u * 4);
    EXPECT_NEAR(far[tyre.groundDistance], -0.3, 0.001);
    playerFile->fullTireShader.SetClamped(false);
    EXPECT_EQ(lookFrom(3)[tyre.showsSamples], 0);
}

TEST(DeformationTest, TheTyreShaderGetsTheTyreBesideWhatItAskedFor) {
    Session session(1, {}, Session::inSmallWindow);
    ASSERT_TRUE(session.Load());
    const Shader* const shader = renderDevice->FindShader(TyreDeformation::shaderName, false);
    ASSERT_TRUE(shader);
    constexpr uint32_t needed = viewProjConstants | userDefinedConstants;
    EXPECT_EQ(shader->passes[0].vertex->constants & needed, needed);
}

TEST(DeformationTest, TheArmsOuterEndsFollowTheirWheel) {
    Session session;
    ASSERT_TRUE(session.Load());
    VehicleGraphics& graphics = *session.Car().graphics;
    const Mesh& mesh = *graphics.fittings->suspension->meshes[0];
    // Returns a copy of the vertices. The second call deforms the same mesh again, so a reference
    // would make both poses look alike.
    const auto lift = [&](float height) {
        graphics.SetSimpleWheelPose(0, Vec3(0.76f, 0.3f + height, -1.3f) + graphics.originOffset, 0);
        graphics.fittings->deformation.DeformSuspension(graphics, 0);
        return mesh.vertices;
    };
    const std::vector<MeshVertex> before = lift(0), after = lift(0.05f);
    int outerEnds = 0;
    for (size_t i = 0; i < before.size(); ++i) {
        const Vec3 at = before[i].position, moved = after[i].position - at;
        if (at.x < 0.09f || at.z > 0) {
            EXPECT_EQ(moved, Vec3());
        } else if (at.x > 0.66f) {
            EXPECT_LT((moved - Vec3(0, 0.05f, 0)).Length(), 1e-4);
            // Without this count the test would also pass for a mesh that has no vertex near the
            // wheel. Vertices between 0.09 and 0.66 are left unchecked, as they may move by a part
            // of the lift.
            ++outerEnds;
        }
    }
    EXPECT_GT(outerEnds, 0);
}

}  // namespace
