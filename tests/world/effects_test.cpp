// Smoke, spray and marks: from their lines in the terrain data file to the picture.
#include <gmock/gmock.h>

#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "sound/vehicle/soundslots.h"
#include "support/picture.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/effects/flowaroundvehicles.h"
#include "world/effects/reaction.h"
#include "world/effects/smokeandskids.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vidman.h"
#include "world/weather/weatherschedule.h"

namespace {

using testing::HasSubstr;

// Gives the live reaction, so later changes show through the reference. The type must be present,
// because the result of the search is dereferenced at once.
Reaction& Find(ReactionType type) { return *std::ranges::find(specialFX->reactions, type, &Reaction::type); }

// Makes a start step that appends a section to the terrain file and keeps all that stood there
// before. The lines are captured by value, since the step runs after this function has returned.
auto WithLines(std::string lines) {
    return [lines](StartFolder& folder) {
        const char* terrain = "Forgeyard\\Locations\\terrain.tdf";
        folder.Write(terrain, folder.Read(terrain) + "\n[LOOSE]\n" + lines);
    };
}

// The detail scales MAX by 0.6: 10 becomes the 6 in the trace, and the second splash line's 200
// becomes 120. The drift multiplier stays that of the first line, 0.3. A suspension of 0.75 is
// kept as 1 - 0.75 = 0.25, and the envelope's 1 + 2 + 4 = 7 is the base of the duration. Huge
// counts end at 16384, and a system that can't be created leaves a count of 0.
TEST(Reactions, AreReadSharedAndScaledByTheDetail) {
    Session session(
        1,
        WithLines("REACTION=SPLASH TEX=SPRAY.TGA MAX=100 DRIFTMULT=0.3 ASDENVELOPE=(1,2,4) SUSPENSION=0.75\n"
                  "REACTION=SPLASH TEX=SPRAY.TGA MAX=200 DRIFTMULT=0.9 ASDENVELOPE=(1,2,4)\n"
                  "REACTION=GROOVE TEX=SKID.TGA MAX=999999\n"
                  "REACTION=PARTICLE TEX=MISSING MAX=10 PARTICLE=BOX\n"
                  "REACTION=CONFETTI\n"));
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(std::ranges::count(specialFX->reactions, RT_SPLASH, &Reaction::type), 1);
    const Reaction& splash = Find(RT_SPLASH);
    EXPECT_EQ(splash.particleCount, 120);
    EXPECT_EQ(splash.driftMultiplier, 0.3f);
    EXPECT_EQ(splash.suspensionFactor, 0.25f);
    EXPECT_FLOAT_EQ(splash.duration, 7 * 0.3f) << "without a screen there are few colours";
    EXPECT_EQ(Find(RT_GROOVE).particleCount, 16384);
    EXPECT_EQ(Find(RT_PARTICLE).particleCount, 0);
    EXPECT_THAT(session.ReadTrace(),
                HasSubstr("Could not create 6-particle system using GMT: or TEX:MISSING.BMP"));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Unrecognized reaction \"CONFETTI\""));
}

struct Effects : testing::Test {
    // At this detail a MAX of 5 gives a ring of 5 * 0.6 = 3 particles, few enough to fill by hand.
    Session session{1, WithLines("REACTION=PARTICLE TEX=FLAME.TGA MAX=5\n")};
    const Vec3 up{0, 1, 0}, far{5000, 100, 5000};  // `far` is far from the track and the car

    void SetUp() override {
        ASSERT_TRUE(session.Load());
        session.Run(1);
    }
    const TerrainMaterial& Road() { return *specialFX->roadMaterial; }
};

TEST_F(Effects, TheRingTakesItsOldestParticleAgain) {
    Reaction& ring = Find(RT_PARTICLE);
    // The fourth request finds all three particles in use and gets number 0, the one handed out
    // first.
    for (const int index : {0, 1, 2, 0}) EXPECT_EQ(ring.AcquireParticle().index, index);
    ring.ReleaseParticle(ring.particles[0]);
    // The list of active particles is not ordered by age: 2 stands before 1 once 0 is released.
    // Code that needs the oldest can't rely on the list's order.
    EXPECT_THAT(ring.active, testing::ElementsAre(&ring.particles[2], &ring.particles[1]));
    specialFX->ClearAllParticles();
    EXPECT_EQ(ring.system->ActiveCount(), 0);
}

// The first step with opacity only sets where a mark begins, so 1.06 adds no piece and 1.12 adds
// the first. The step on which the opacity falls to 0 still closes one, at 2. After that nothing
// is laid until the wheel slides again, and the gap from 3 to 30 isn't bridged.
TEST_F(Effects, MarksFollowAWheelThatSlides) {
    WheelSkids wheel;
    wheel.halfWidth = 0.15f;
    const struct {
        float x, opacity;
        size_t pieces;
    } steps[] = {{0, 0, 0}, {1, 0, 0}, {1.06f, 1, 0}, {1.12f, 1, 1},
                 {2, 0, 2}, {3, 0, 2}, {30, 1, 2},    {31, 1, 3}};
    for (const auto& step : steps) {
        wheel.opacities[0] = step.opacity;
        specialFX->UpdateSkids(wheel, Road(), far + Vec3{step.x, 0, 0}, up);
        EXPECT_EQ(Find(RT_SKID).active.size(), step.pieces) << step.x;
    }
    // The dry opacity is still 1 from the last step, so this update lays a fourth dry piece as
    // well. The wet mark gets its piece at once, as the wheel was already leaving a track at 31.
    wheel.opacities[2] = 1;
    specialFX->UpdateSkids(wheel, Road(), far + Vec3{32, 0, 0}, up);
    session.Run(0.5);
    EXPECT_EQ(Find(RT_WETSKID).active.size(), 1u);
    session.Run(1.5);
    EXPECT_EQ(Find(RT_WETSKID).active.size(), 0u) << "water closes over its tracks";
    EXPECT_EQ(Find(RT_SKID).active.size(), 4u);
}

TEST_F(Effects, SmokeGrowsAndLivesOnlyInItsTime) {
    Reaction& smoke = *specialFX->whiteSmoke;
    smoke.EmitAt({GetEffectsTime(), far, {2, 0, 0}}, Reaction::aboveGround);
    // This puff is dated 3 s ahead and must not be active when the first one is examined after 1
    // s.
    smoke.EmitAt({GetEffectsTime() + 3, far, {}}, Reaction::aboveGround);
    session.Run(1);
    ASSERT_EQ(smoke.active.size(), 1u);
    const Particle& drawn = smoke.system->pool[0];
    // A speed of 2 along x for one second moves the puff by 2 from where it was emitted.
    EXPECT_NEAR(drawn.transform.GetPosition().x, far.x + 2, 0.1);
    EXPECT_NEAR(drawn.transform.scale.x, 2.2, 0.45);
    EXPECT_GT(drawn.color >> 24, 150u);
    session.Run(5);
    EXPECT_TRUE(smoke.active.empty());
}

// Of the three speeds 0.5 throws no spray at all, 4 gives 0.19 of the full opacity and 60 gives
// all of it. The tolerance shrinks by the same 0.19, so the faint particle is checked as strictly
// in proportion as the dense one.
TEST_F(Effects, SprayNeedsSpeed) {
    WheelEmitter wheel;
    wheel.spray = 1;
    for (const float speed : {0.5f, 4.f, 60.f})
        specialFX->EmitTireEffects(wheel, Road(), {GetEffectsTime(), far, {speed, 0, 0}});
    const Reaction& spray = Find(RT_SPRAY);
    ASSERT_EQ(spray.active.size(), 2u);
    EXPECT_NEAR(spray.active[0]->maxAlpha, 222 * 0.19, 32 * 0.19);
    EXPECT_NEAR(spray.active[1]->maxAlpha, 222, 32);
}

TEST_F(Effects, EngineSmokeFlowsAroundItsCarAsTheProfileSays) {
    const VehicleGraphics& car = *session.Car().graphics;
    // The centre of the flow is given in the car's frame, so it is turned by the body's
    // orientation and then moved to the car's place.
    const Vec3 inside = car.body.orientation * car.flowCentre + car.referencePosition;
    Reaction& smoke = *specialFX->blackSmoke;
    for (const bool smokeFlow : {false, true})
        for (const bool emitterFlow : {false, true}) {
            playerFile->smokeFlow.current = smokeFlow, playerFile->engineEmitterFlow.current = emitterFlow;
            // Leaves the ring empty in each of the four rounds, so that the one active particle is
            // the one just emitted.
            smoke.ReleaseAllParticles();
            EngineEmitter engine;
            engine.blackSmoke.amount = 1;
            specialFX->EmitEngineEffects(engine, {GetEffectsTime(), inside, {}, session.Slot().index});
            smoke.Update();
            ASSERT_EQ(smoke.active.size(), 1u);
            const float height = smoke.system->pool[size_t(smoke.active[0]->index)].transform.GetPosition().y;
            // Only the setting for the emitter decides whether the smoke starts above the car. The
            // general smoke setting makes no difference here, which is why both of its values are
            // tried.
            EXPECT_EQ(height > inside.y + 0.5f, emitterFlow) << smokeFlow;
        }
}

TEST_F(Effects, SparksBounce) {
    ReactionParticle& spark = Find(RT_SPARK).AcquireParticle();
    // The ground lies 0.5 below and the spark falls at 10, so it hits after about 0.05 s, well
    // within the run. One bounce halves the sideways speed from 4 to 2; a second would leave 1.
    // The late death keeps the spark from expiring first.
    spark.death = 100, spark.position = far, spark.velocity = {4, -10, 0}, spark.groundOffset = far.y - 0.5f;
    session.Run(0.2);
    EXPECT_GT(spark.position.y, spark.groundOffset);
    EXPECT_EQ(spark.velocity.x, 2);
}

TEST_F(Effects, RimsAndFloorsThrowSparksWhereTheSurfaceGivesAny) {
    Vehicle& car = session.Car();
    const Reaction& sparks = Find(RT_SPARK);
    CockpitInfo& info = car.graphics->fittings->info;
    const auto scrapes = [&](bool withRim, bool onSparkingGround, bool bodySparks) {
        // All materials are changed together, so the result doesn't depend on which of them the
        // car stands on.
        for (TerrainMaterial& material : specialFX->materials) material.sparks = onSparkingGround;
        info.bodySparks = bodySparks;
        // Two seconds let the sparks of the previous case burn out. The check after it makes sure
        // that what is found later comes from this scrape.
        session.Run(2);
        EXPECT_TRUE(sparks.active.empty());
        withRim ? car.EmitWheelSparks(3, {0, 2, 20}) : car.TriggerEmitter(0, {0, 3, 20});
        session.Run(0.04);
        return !sparks.active.empty();
    };
    // A rim needs only a sparking ground: it throws sparks with the body's switch off, and none on
    // other ground with it on. The floor needs the body's switch even where the ground gives
    // sparks.
    EXPECT_TRUE(scrapes(true, true, false));
    EXPECT_FALSE(scrapes(true, false, true));
    EXPECT_TRUE(scrapes(false, true, true));
    EXPECT_FALSE(scrapes(false, true, false));
}

TEST_F(Effects, WhatHasScrapedThrowsNoSparksInTheNextSession) {
    const Reaction& sparks = Find(RT_SPARK);
    for (TerrainMaterial& material : specialFX->materials) material.sparks = true;
    session.Run(2);
    session.Car().EmitWheelSparks(3, {0, 2, 20});
    session.Run(0.04);
    // Sparks must be there before the restart, or finding none afterwards would prove nothing.
    ASSERT_FALSE(sparks.active.empty());
    session.Restart();
    session.Run(1.5);
    EXPECT_TRUE(sparks.active.empty());
}

TEST(EffectsInARace, CarsThrowSprayOnlyInTheWet) {
    for (const bool raining : {false, true}) {
        Session session;
        session.SetUpRace(1, 1);
        constexpr int32_t asScheduled = 5;
        // The schedule filled in below is for this setting. Both are set before loading, and each
        // weather gets a session of its own.
        playerFile->Current().weather.current = asScheduled;
        for (auto& list : weatherSchedule.lists)
            list = {{.Sky = raining ? 8 : 0,
                     .RainChange = raining ? 100 : 0,
                     .RainDensity = 2,
                     .Temperature = 10}};
        ASSERT_TRUE(session.Load());
        // Spray needs speed, so the other car must first be faster than 15. The dry round waits
        // for the same speed, and thus its lack of spray is due to the weather alone.
        ASSERT_TRUE(session.RunUntil([&] { return session.Car(1).velocity.Length() > 15; }, 40));
        EXPECT_EQ(Find(RT_SPRAY).active.empty(), !raining);
        EXPECT_EQ(Find(RT_WETSKID).active.empty(), !raining);
    }
}

TEST(EffectsInARace, AWetRoadTakesNoRubber) {
    Session session;
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    VehicleGraphics& car = *session.Car().graphics;
    for (const auto& [sound, amount] :
         {std::pair{int32_t(SoundSlot::skid), 1.0f}, {int32_t(SoundSlot::wetSkid), 0.0f}}) {
        // The second sound of the ground tells wet from dry here. With the wheel skidding fully in
        // both rounds, the wet sound alone takes smoke and rubber mark from 1 to 0.
        for (TerrainMaterial& ground : specialFX->materials) ground.secondSound = sound;
        for (VehicleEffects::Wheel& wheel : car.effects.wheels) wheel.skid = 1;
        // No session step runs in this loop, so the graphics time is moved on by hand before
        // emitting.
        vidMan->graphicsTime += 0.02;
        EmitGroundEffects(car);
        EXPECT_EQ(car.fittings->wheelEmitters[0].tireSmoke.amount, amount);
        EXPECT_EQ(car.fittings->skids[0].opacities[0], amount);
    }
}

// The box spans 9 to 11 along x. A particle inside goes to the nearer side, and a step that leads
// further in is added outwards: from 9.5 with a step of 0.25 it lands at 9 - 0.25 = 8.75. With a
// step that already leads out it stops at 9. One above the box stays where it is.
TEST(VehicleBox, PushesParticlesOutSideways) {
    const VehicleBox box{{10, 0, 0}, {}, {-1, 0, -2}, {1, 1, 2}};
    const struct {
        float x, y, step, pushed;
    } cases[] = {
        {9.5f, 0.5f, 0.25f, 8.75f}, {9.5f, 0.5f, -0.25f, 9}, {10.5f, 0.5f, -0.25f, 11.25f}, {10, 2, 0, 10}};
    for (const auto& c : cases) {
        Vec3 position{c.x, c.y, 0};
        PushOutOfVehicleBox(box, {c.step, 0, 0}, position);
        EXPECT_EQ(position, Vec3(c.pushed, c.y, 0));
    }
}

TEST(DrawnEffects, ACarThatSlidesLeavesSmokeAndMarks) {
    Session session(1, {}, Session::inSmallWindow);
    session.SetUpRace(0, 1);
    playerFile->shadows.SetClamped(0);
    ASSERT_TRUE(session.Load());
    session.Run(0.1);

    // The car is shown sliding along a curve to the place where it stands.
    VehicleGraphics& car = *session.Car().graphics;
    // A copy, because the loop moves the body itself and needs the fixed place to measure from.
    const VehiclePart parked = car.body;
    for (VehicleEffects::Wheel& wheel : car.effects.wheels) wheel.skid = 1;
    // A step of 0.25 is exact in binary, so the last round has `left` at 0 and the car ends where
    // it was parked. The curve starts 20 * 20 * 0.006 = 2.4 to the side, and 0.25 in 0.02 s makes
    // a speed of about 12.5.
    for (float left = 20; left >= 0; left -= 0.25f) {
        car.body.position = parked.position + parked.orientation * Vec3{left * left * 0.006f, 0, left};
        vidMan->graphicsTime += 0.02;
        EmitGroundEffects(car);
    }
    specialFX->Update();

    View& view = *vidMan->trackScene->FindView("MAINVIEW");
    const Vec3 eye = car.ToWorld({4, 2.6f, 9}), towards = car.ToWorld({0, 0, 3}) - eye;
    // The view takes the eye's position negated.
    view.SetPosition(-eye);
    view.SetOrientation({std::asin(towards.Normalized().y), -std::atan2(towards.x, towards.z), 0});
    vidMan->trackScene->Render(false);
    renderDevice->Clear(0xFF707070);  // only the effects are to be seen
    renderDevice->SetRenderState(platform::RenderState::depthTest, 0u);
    for (const auto& system : vidMan->trackScene->blendedParticles) system->Render(view);
    renderDevice->EndScene();
    renderDevice->Present();
    ExpectPicture(renderDevice->GetD3DDevice()->GetFrontBuffer(), "world/pictures/smoke");
}

}  // namespace
