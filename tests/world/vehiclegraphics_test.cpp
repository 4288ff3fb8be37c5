/*
 * Tests the graphics of a vehicle from its files to what is drawn in each frame. Most tests take a
 * slot that the session leaves free, load the Wren or a made-up vehicle into it, change a
 * FrameState and let Frame hand it over and update the graphics; the results are then read from
 * the scene's instances, materials and lights. The session has to be loaded before a vehicle, and
 * the graphics released before the session ends. Other tests use the session's own car or single
 * classes without a session.
 */
#include "world/vehiclegraphics/vehiclegraphics.h"

#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "render/textures/texture.h"
#include "render/textures/texturestage.h"
#include "scene/animation.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "sound/vehiclesound.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/mirrors.h"
#include "world/vehiclegraphics/tempnetvehicle.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegenfile.h"
#include "world/vidman.h"

using testing::HasSubstr;

namespace {

// A coordinate that is not a number fails as well, because the comparison is then false.
MATCHER_P(IsAt, point, "") { return (arg - point).Length() < 1e-3f; }

// A vehicle in a slot that the session does not use. The test makes up its frame states.
struct SpareVehicle : testing::Test {
    // Declared first, so it is constructed before slot and graphics look into dynMan and is
    // destroyed after them.
    Session session;
    VehicleSlot& slot = dynMan->slots[50];
    VehicleGraphics& graphics = *slot.vehicle->graphics;
    FrameState state;

    void SetUp() override {
        ASSERT_TRUE(session.Load());
        slot.shown = true;
    }
    // Runs before the session is destroyed. Some tests have released the graphics themselves by
    // then, so a second Release must do no harm.
    void TearDown() override { graphics.Release(); }

    // Takes the way of a real vehicle: its gen file is evaluated for this slot into a scene file,
    // and Setup builds the model from that. A failed ASSERT here leaves just this helper, not the
    // test that called it.
    void Load(std::string_view vehicleFile = "wren.veh") {
        slot.vehicleIndex = FindVehicleIndex(MakePath(Folder::vehicles, "Wren\\").append(vehicleFile));
        constexpr std::string_view file = "?|spare.scn";
        ASSERT_TRUE(ReadVehicleGenFile(*GetVehicleEntry(slot.vehicleIndex), file, slot.index, nullptr));
        ASSERT_TRUE(graphics.Setup(file));
        graphics.Reset(true);
    }
    // The state is taken as of its own time, and ahead tells how many seconds later the picture is
    // shown. state.time itself does not advance.
    void Frame(double ahead = 0) {
        graphics.TakeFrameState(state, state.time + ahead);
        graphics.Update();
    }
    // Searches below the body, so a part that has come off is not found.
    Instance* Find(std::string_view name) const {
        return vidMan->trackScene->FindInstance(name, graphics.body.instance);
    }
    // Names what is drawn among the body's direct children, in their order. A dash stands for a
    // body that is not drawn itself, though its children may be.
    std::string ListDrawn() const {
        std::string names = graphics.body.instance->IsRendered() ? "body" : "-";
        for (const auto& child : graphics.body.instance->children)
            if (child->IsRendered()) names += " " + child->name;
        return names;
    }
};

TEST_F(SpareVehicle, TellsThePhysicsWhereItsPartsAreAndLeavesNothingBehind) {
    // Counted before the vehicle is loaded, to be compared once it has gone.
    const int instances = vidMan->trackScene->GetInstanceCount(), materials = GetMaterialLibrary().Count();
    Load();
    const Vehicle::GraphicsLayout& layout = slot.vehicle->graphicsLayout;
    // Forward is negative z, so wheel 0 is a front wheel and wheel 3 a rear one, on opposite
    // sides.
    EXPECT_THAT(layout.wheels[0], IsAt(Vec3(0.76f, 0.3f, -1.3f)));
    EXPECT_THAT(layout.wheels[3], IsAt(Vec3(-0.76f, 0.3f, 1.25f)));
    EXPECT_FLOAT_EQ(layout.bodyBottom, 0.04f);
    EXPECT_THAT(layout.eyePoint, IsAt(Vec3(0, 0.75f, 0.25f)));
    EXPECT_LT(graphics.modelBounds.minimum.z, graphics.bodyBounds.minimum.z)
        << "the wing is ahead of the nose";
    EXPECT_LT(graphics.frontWing.position.z, -1.8f) << "it turns about its own middle";

    // A detached part no longer hangs on the body, so releasing the body alone would leave it in
    // the scene.
    graphics.DetachPart(graphics.rearWing);
    graphics.Release();
    EXPECT_EQ(vidMan->trackScene->GetInstanceCount(), instances);
    EXPECT_EQ(GetMaterialLibrary().Count(), materials);
}

TEST_F(SpareVehicle, IsSeenFromOverItsWheelsWithoutAnEyePoint) {
    // This replaces the Wren's cockpit file with one that has no eye point. The eye then goes
    // midway between the axles: (-1.3 + 1.25) / 2 = -0.025.
    session.Write("Forgeyard/Vehicles/Wren/wren_cockpit.ini", "BodySparks=1\n");
    Load();
    EXPECT_THAT(graphics.eyePoint, IsAt(Vec3(0, 1.05f, -0.025f)));
}

TEST_F(SpareVehicle, IsABoxWithoutAModel) {
    session.Write("broken.scn", "INSTANCE=SLOT050 {\nMESHFILE=NOTHING.GMT\n}\n");
    // Both an empty name and a scene whose mesh is missing lead to the same box. Setup still
    // succeeds, and Frame shows that the box can be updated.
    for (const std::string& file : {std::string(), session.Path() + "broken.scn"}) {
        ASSERT_TRUE(graphics.Setup(file));
        EXPECT_THAT(graphics.bodyBounds.maximum, IsAt(Vec3(0.75f, 0.55f, 1.75f)));
        EXPECT_THAT(graphics.wheels[1].tyrePosition, IsAt(Vec3(-0.75f, -0.25f, -1.5f)));
        EXPECT_THAT(graphics.eyePoint, IsAt(Vec3(0, 0.5f, 0)));
        Frame();
    }
    EXPECT_THAT(session.ReadTrace(), testing::ContainsRegex("Unable to read .*broken.scn"));
}

TEST_F(SpareVehicle, WearsTheLiveryOfItsFileOrOfItsSlot) {
    const auto texture = [](std::string_view material) {
        return GetMaterialLibrary().FindMaterial(material)->GetStage(0)->textureName;
    };
    Load("wren_77.veh");
    EXPECT_THAT(texture("WCCARBODY_050"), testing::EndsWith("wren_77"));
    EXPECT_THAT(texture("WCHELMET_050"), testing::EndsWith("wren_77helmet"));
    EXPECT_EQ(graphics.skinName, "wren_77.tga");

    // A skin that is found is used. A missing one, or a name with folders in it, falls back to the
    // vehicle's own livery.
    for (const auto& [skin, used] : {std::pair("wren_88.tga", "wren_88.tga"),
                                     {"lost.tga", "wren_77.tga"},
                                     {"..\\Wren\\wren_88.tga", "wren_77.tga"}}) {
        slot.bodySkin = skin;
        Load("wren_77.veh");
        EXPECT_EQ(graphics.skinName, used) << skin;
    }
    // A player's skin gets the same name as the vehicle's own livery. The list is read again so
    // that it is known, and the own livery must still win.
    session.Write("Forgeyard/Vehicles/Wren/wren_77Skins/wren_77.tga",
                  session.Read("Forgeyard/Vehicles/Wren/wren_77.tga"));
    ReloadVehicleSkins();
    slot.bodySkin = "wren_77.tga";
    Load("wren_77.veh");
    EXPECT_THAT(graphics.skinName, testing::StrCaseEq("wren_77.tga")) << "not the one of a player's folder";

    // A helmet set in the slot goes before the one that belongs to the vehicle file.
    slot.helmet = MakePath(Folder::helmets, "Ember.tga");
    Load("wren_77.veh");
    EXPECT_THAT(texture("WCHELMET_050"), testing::EndsWith("Helmets\\Ember"));
}

TEST(OwnVehicle, HasItsDriverWearTheHelmetOfTheProfile) {
    Session session;
    // Set before loading, since the helmet is chosen while the vehicle loads. The profile must win
    // over what the slot still holds.
    playerFile->helmet.Set("Ember");
    dynMan->slots[0].helmet = "Another.tga";  // left by an earlier network game
    ASSERT_TRUE(session.Load());
    const Material* helmet = GetMaterialLibrary().FindMaterial("WCHELMET_000");
    EXPECT_THAT(helmet->GetStage(0)->textureName, testing::EndsWith("Helmets\\Ember"));
}

TEST_F(SpareVehicle, ShowsWhatEachViewCanSee) {
    Load();
    const std::pair<VehicleViewMode, const char*> cases[] = {
        {VehicleViewMode::cockpit,
         "body LFTIRE RFTIRE LRTIRE RRTIRE SUSPENSION FWING RWING COCKPIT DRIVER WHEEL"},
        {VehicleViewMode::nothing, "-"},
        {VehicleViewMode::exterior,
         "body LFTIRE RFTIRE LRTIRE RRTIRE SUSPENSION FWING RWING SHADE RAINLIGHT HLIGHTDS HLIGHTPS DRIVER "
         "HELMET "
         "WHEEL"}};
    for (const auto& [mode, drawn] : cases) {
        graphics.SetVehicleViewMode(mode);
        Frame();
        EXPECT_EQ(ListDrawn(), drawn);
    }
    // The player's settings apply to a vehicle that he drives himself. With these two the rear
    // tyres, rear wing, driver and steering wheel drop out of the cockpit view.
    state.controlMode = localPhysics;
    playerFile->steeringWheel.current = 2;
    playerFile->selfInCockpitRearview.current = 0;
    graphics.SetVehicleViewMode(VehicleViewMode::cockpit);
    Frame();
    EXPECT_EQ(ListDrawn(), "body LFTIRE RFTIRE SUSPENSION FWING COCKPIT");
    playerFile->partialCockpitView.current = 1;
    // The partial cockpit leaves tyres and suspension in view while the body around them is not
    // drawn.
    graphics.SetVehicleViewMode(VehicleViewMode::cockpit, true);
    Frame();
    EXPECT_EQ(ListDrawn(), "- LFTIRE RFTIRE SUSPENSION");
    // A slot that is not shown turns a request for the exterior into the view of nothing.
    slot.shown = false;
    graphics.SetVehicleViewMode(VehicleViewMode::exterior);
    EXPECT_EQ(graphics.viewMode, VehicleViewMode::nothing);
}

TEST_F(SpareVehicle, FollowsItsFrameStateALittleAhead) {
    Load();
    graphics.originOffset = {0, -0.3f, 0};
    state.position = {10, 1, 0}, state.velocity = {0, 0, -50};
    state.wheels[0].pose.position = {0.8, 0.05, -1.3};
    state.wheels[0].pose.spin = -10;
    state.steering = 0.5f;
    Frame(0.02);
    // 0.02 s at -50 give z = -1, and the origin offset lowers y from 1 to 0.7.
    EXPECT_THAT(graphics.body.instance->GetPosition(), IsAt(Vec3(10, 0.7f, -1)));
    // Wheels hang on the lowered body, so the offset is taken out again: 0.05 + 0.3 = 0.35. The
    // spin gives -10 * 0.02 = -0.2 of rotation.
    EXPECT_THAT(graphics.wheels[0].tyre.position, IsAt(Vec3(0.8f, 0.35f, -1.3f)));
    EXPECT_NEAR(graphics.wheels[0].tyre.angles.x, -0.2, 1e-4);
    // Looking ahead is limited: five seconds would give z = -250, but the vehicle stops at -2.75,
    // which is 0.055 s at this speed. A late state therefore cannot throw it far off.
    Frame(5);
    EXPECT_THAT(graphics.referencePosition, IsAt(Vec3(10, 1, -2.75f)));

    // With the vibration off the eye can be compared exactly. Its height is 1 - 0.3 + 0.75 + 0.05
    // = 1.5, and its z is -2.75 + 0.25 = -2.5.
    playerFile->cockpitVibrationMult1.current = 0;
    playerFile->seatAdjustmentUp.current = 0.05f;
    EXPECT_THAT(graphics.GetDriverEyePoint().position, IsAt(Vec3(10, 1.5f, -2.5f)));
    // A state with a broken position must not reach the scene.
    state.position.x = NAN;
    Frame();
    EXPECT_TRUE(graphics.body.position.IsFinite());
}

TEST_F(SpareVehicle, BlursFastWheelsAndBlinksUnderThePitLimiter) {
    Load();
    const auto frameOf = [&](std::string_view name) {
        return Find(name)->meshes[0]->parts[0].stageFrames[0];
    };
    // A fast wheel shows the blurred frame 1 and a slow one frame 0. The sign tells just the
    // direction.
    state.wheels[0].pose.spin = -100, state.wheels[1].pose.spin = -5;
    state.pitLimiterOn = true;
    // The blinking depends on the graphics time alone, so the test sets the time: the light is on
    // at 0.1 s and off at 0.5 s.
    vidMan->graphicsTime = 0.1;
    Frame();
    EXPECT_EQ(frameOf("LFTIRE"), 1);
    EXPECT_EQ(frameOf("RFTIRE"), 0);
    EXPECT_EQ(frameOf("RAINLIGHT"), 1);
    vidMan->graphicsTime = 0.5;
    Frame();
    EXPECT_EQ(frameOf("RAINLIGHT"), 0);
}

TEST_F(SpareVehicle, ShowsWetTyresOrEachCompound) {
    Load();
    // The spare vehicle borrows the tyre brand of the session's car, and the pointer is set to
    // null again at the end.
    slot.vehicle->tireBrand = session.Car().tireBrand;
    const auto wears = [&](int looks, int compound) {
        graphics.fittings->info.graphicalTireCompounds = looks;
        state.wheels[0].compound = compound;
        Frame();
        // Each look of the tyre takes wheelSpeedAnims frames in a row, so the division gives the
        // number of the look without the blur.
        return graphics.wheels[0].compoundFrame / graphics.GetCockpitInfo().wheelSpeedAnims;
    };
    constexpr int hard = 1, wet = 2;
    // With one look all tyres are alike. With two, just wet tyres differ, and with three each
    // compound has its own, so hard, number 1, shows look 1.
    EXPECT_EQ(wears(1, wet), 0);
    EXPECT_EQ(wears(2, hard), 0);
    EXPECT_EQ(wears(2, wet), 1);
    EXPECT_EQ(wears(3, hard), 1);
    slot.vehicle->tireBrand = nullptr;
}

TEST_F(SpareVehicle, WipesAsItsDriverDoes) {
    Load();
    AnimationFile file;
    Animation sweep(file);
    WiperSlot& wiper = graphics.fittings->wipers[1];
    wiper.animations = {&sweep};
    slot.wiperState = wiperFast;
    Frame();
    EXPECT_EQ(wiper.state, wiperFast);
    EXPECT_TRUE(sweep.IsPlaying());

    // From a speed of 1 the wiper slows down to the normal rate. Eight frames of 0.25 s are enough
    // to arrive at exactly 0.5.
    wiper.speed = 1;
    slot.wiperState = wiperNormal;
    vidMan->graphicsStep = 0.25;
    for (int frame = 0; frame < 8; ++frame) Frame();
    EXPECT_EQ(sweep.rate, 0.5f);
    // The sweep is a local variable, so the pointer to it must go before the graphics are released
    // in TearDown.
    wiper.animations.clear();
}

TEST_F(SpareVehicle, ShowsItsInstrumentsToWhoGetsInLater) {
    Load();
    EXPECT_FALSE(graphics.fittings->display.IsSetUp());
    VehicleSlot* const own = dynMan->GetPlayerSlot();
    // The display is made when the vehicle becomes the player's, not when it loads. The old slot
    // is put back right after the check, because the session still relies on it.
    dynMan->SetPlayerSlot(&slot);
    graphics.UpdateCockpitDisplay();
    EXPECT_TRUE(graphics.fittings->display.IsSetUp());
    dynMan->SetPlayerSlot(own);

    graphics.fittings->display.Release();
    graphics.UpdateCockpitDisplay();
    EXPECT_FALSE(graphics.fittings->display.IsSetUp()) << "seen from outside, it needs none";
    graphics.SetVehicleViewMode(VehicleViewMode::cockpit);
    graphics.UpdateCockpitDisplay();
    EXPECT_TRUE(graphics.fittings->display.IsSetUp());
}

TEST(LateDriver, SeesInstrumentsFromTheCarsOwnArchive) {
    const std::string folder = "Forgeyard\\Vehicles\\Wren\\", needle = "OWN_NEEDLE.TGA";
    Session session(1, {}, Session::inSmallWindow);
    // The needle exists under this name in the vehicle's archive alone, so finding it later shows
    // that the archive can still be opened after loading.
    session.Write(folder + "dials.mas",
                  PackArchive({{needle, session.Read(folder + "WREN_GEAR.TGA")}}, true));
    session.Write(folder + "wren_cockpit.ini",
                  "TachometerBackground=\"WREN_TACH.TGA\"\nTachometerNeedleMap=\"" + needle +
                      "\"\nSpeedBackground=\"WREN_SPED\"\n");
    ASSERT_TRUE(session.Load());
    EXPECT_THAT(session.ReadTrace(), testing::HasSubstr("no texture to draw into \"WREN_SPED\""));
    VehicleGraphics& graphics = *session.Car().graphics;
    // Releasing the display frees the needle, which nothing else uses, so the next update has to
    // load it once more.
    graphics.fittings->display.Release();
    ASSERT_FALSE(FindTexture(needle));
    graphics.UpdateCockpitDisplay();
    EXPECT_TRUE(FindTexture(needle));

    const Texture& dial = *FindTexture("WREN_TACH.TGA");
    const int users = dial.references;
    graphics.fittings->display.Release();
    // The display gives back the one reference that it took. Otherwise the count would not reach
    // zero.
    EXPECT_EQ(dial.references, users - 1) << "it would stay when the vehicle that brought it leaves";
}

TEST(IncompleteVehicle, IsDrawnWithoutWhatIsMissingWhichTheLogNames) {
    const std::string folder = "Forgeyard\\Vehicles\\Wren\\";
    Session session(1, [&](StartFolder& start) {
        // The files are removed before the session loads. A mesh and a texture are chosen because
        // a missing mesh costs a part, while a missing texture is reported with the name of its
        // user.
        for (const char* file : {"WREN_CARBON.TGA", "WREN_FWING.GMT"})
            ASSERT_TRUE(platform::RemoveFile(start.Path() + folder + file));
    });
    ASSERT_TRUE(session.Load());
    const VehicleGraphics& graphics = *session.Car().graphics;
    ASSERT_TRUE(graphics.body.instance);
    EXPECT_EQ(graphics.body.instance->name, "SLOT000");
    EXPECT_TRUE(graphics.rearWing.instance);
    EXPECT_FALSE(graphics.frontWing.instance);
    const std::string log = session.ReadTrace();
    EXPECT_THAT(log, HasSubstr("WREN_FWING.GMT cannot be loaded"));
    // The log must lead from the missing file to the gen file that names it and to the vehicle.
    EXPECT_THAT(log, HasSubstr("wren.gen asks for it, for the vehicle"));
    EXPECT_THAT(log, HasSubstr("WREN_CARBON.TGA cannot be loaded. WREN_"));
}

TEST(IncompleteVehicle, WithoutItsBodyAStandInTakesItsPlace) {
    Session session(1, [&](StartFolder& start) {
        // All three meshes that could serve as the body are removed, so none of them can replace
        // another.
        for (const char* file : {"WREN_BODY.GMT", "WREN_BODYLOW.GMT", "WREN_HULL.GMT"})
            ASSERT_TRUE(platform::RemoveFile(start.Path() + "Forgeyard\\Vehicles\\Wren\\" + file));
    });
    ASSERT_TRUE(session.Load());
    const Instance* const body = session.Car().graphics->body.instance;
    ASSERT_TRUE(body);
    EXPECT_FALSE(body->meshes.empty());
}

TEST_F(SpareVehicle, LosesPartsAndGetsThemBack) {
    Load();
    Instance* wing = graphics.frontWing.instance;
    const Vec3 place = wing->GetPosition();
    // The first entries of partStates are the wheels in their usual order, so index 1 is the right
    // front tyre.
    state.partStates[Vehicle::frontWingPart] = state.partStates[1] = Vehicle::partOff;
    state.partStates[Vehicle::firstBodyPart] = Vehicle::partOff;  // the Wren has no such part
    slot.vehicle->sound->TriggerEffect(SoundSlot::hitWall, 1, 1, 1);
    Frame();
    // Parts that come off must not change the volume of an impact that is already sounding.
    EXPECT_EQ(slot.vehicle->sound->GetEffectVolume(SoundSlot::hitWall), 1);
    EXPECT_TRUE(graphics.AnyPartDetached());
    EXPECT_FALSE(Find("FWING") || Find("RFTIRE"));
    // The lost wing leaves the body but is still drawn, now as a thing of its own in the scene.
    EXPECT_TRUE(!wing->parent && wing->IsRendered());

    // An empty state means that all parts are on. The same wing instance returns to its old place
    // instead of being loaded anew.
    state.partStates = {};
    Frame();
    EXPECT_FALSE(graphics.AnyPartDetached());
    EXPECT_EQ(Find("FWING"), wing);
    EXPECT_EQ(wing->GetPosition(), place);
}

TEST_F(SpareVehicle, IsTrackedSmoothlyAndFoundAgainAfterAJump) {
    Load();
    const Vec3 camera{500, 0, 500};
    state.velocity = {0, 0, -40};
    for (int frame = 0; frame < 100; ++frame) {
        // The vehicle covers 0.8 in each frame, so a limit of 1.5 lets the target lag by less than
        // two frames.
        state.position += state.velocity * 0.02f;
        Frame();
        EXPECT_LT((graphics.GetTrackingTarget(camera, 0.02f).position - state.position).Length(), 1.5f);
    }
    // A jump of 100 is far more than a frame's way. The target must go there at once, not glide
    // across the track.
    state.position.x += 100;
    Frame();
    EXPECT_THAT(graphics.GetTrackingTarget(camera, 0.02f).position, IsAt(state.position));
}

TEST_F(SpareVehicle, MovesThePictureInItsMirrors) {
    Load();
    const Mesh& glass = *Find("COCKPIT")->meshes[1];
    const float u = glass.vertices[0].uv[0][0];
    // The second round returns to a shift of 0 and must give the first value again. Shifts are
    // thus added to the original coordinates and do not pile up.
    for (const float shift : {0.1f, 0.f}) {
        playerFile->leftMirrorHoriz.current = shift;
        graphics.UpdateCockpitMirrors();
        EXPECT_NEAR(glass.vertices[0].uv[0][0], u + shift, 1e-6);
    }
}

// A vehicle with things that the Wren hasn't got: one of its meshes stands for each of them.
struct FittedVehicle : SpareVehicle {
    static std::string Part(const std::string& name, const std::string& more = "") {
        return "INSTANCE=" + name + " {\nMOVEABLE=TRUE\nMESHFILE=WREN_HELMET.GMT\n" + more + "\n}\n";
    }
    static std::string Lamp(const std::string& name) { return "LIGHT=" + name + " {\nTYPE=OMNI\n}\n"; }
    // Replaces the Wren's own files before loading, so the vehicle has just the given parts as
    // children of its body. An empty cockpit text leaves all of its values at their defaults.
    void LoadWith(const std::string& parts, const std::string& cockpit = "") {
        session.Write("Forgeyard\\Vehicles\\Wren\\wren.gen",
                      "SEARCHPATH=\"<TEAMDIR>\"\n" + Part("SLOT<ID>", parts));
        session.Write("Forgeyard\\Vehicles\\Wren\\wren_cockpit.ini", cockpit);
        Load();
    }
};

TEST_F(FittedVehicle, BorrowsAStandInAndGivesItBack) {
    session.Write("Forgeyard\\Vehicles\\MultiplayerVehicle.SCN",
                  "SEARCHPATH=\"" + MakePath(Folder::vehicles, "Wren\\") + "\"\n" + Part("TEMPNETVEH"));
    FillTempNetVehiclePool(1);
    Instance* standIn = vidMan->trackScene->FindInstance("TEMPNETVEHLOADED");
    ASSERT_TRUE(standIn);
    ASSERT_TRUE(graphics.Setup());
    EXPECT_EQ(vidMan->trackScene->FindInstance("SLOT050"), standIn);
    EXPECT_FALSE(TakeTempNetVehicle());
    graphics.Release();
    EXPECT_FALSE(standIn->IsVisible());
    EXPECT_EQ(TakeTempNetVehicle(), standIn);
}

TEST_F(FittedVehicle, LightsItsLamps) {
    LoadWith(Part("HLIGHTDS") + Part("HLIGHTPS") + Part("BLIGHTDS") + Part("BLIGHTPS") + Lamp("HEADLIGHTL") +
             Lamp("TAILLIGHTL") + Lamp("BRAKELIGHT") + Lamp("BRAKELIGHTR"));
    // A light that is switched off may still have an intensity, so it counts as 0 here.
    const auto brightness = [&](std::string_view name) {
        const Light& light = *vidMan->trackScene->FindLight(name, graphics.body.instance);
        return light.IsActive() ? light.GetIntensity(2) : 0;
    };
    Frame();
    EXPECT_EQ(brightness("HEADLIGHTL") + brightness("TAILLIGHTL") + brightness("BRAKELIGHT"), 0);
    state.brakeLightsOn = true;
    Frame();
    // The single brake light and the right one have different strengths when braking, 2.5 and 5.
    EXPECT_EQ(brightness("BRAKELIGHT"), 2.5f);
    EXPECT_EQ(brightness("BRAKELIGHTR"), 5);
    state.brakeLightsOn = false, state.headlightsOn = true;
    Frame();
    EXPECT_EQ(brightness("HEADLIGHTL"), 1);
    // The vehicle has a left tail light but no right one. The right brake light then glows at 1
    // with the headlights, as the left tail light would.
    EXPECT_EQ(brightness("BRAKELIGHTR"), 1) << "it stands in for the right tail light";
    // Hiding the slot puts the lamps out, though the headlights are still on in the state. They
    // must come back when it is shown again.
    slot.shown = false;
    Frame();
    EXPECT_EQ(brightness("HEADLIGHTL") + brightness("TAILLIGHTL") + brightness("BRAKELIGHTR"), 0);
    slot.shown = true;
    Frame();
    EXPECT_EQ(brightness("HEADLIGHTL"), 1);
    state.headlightsOn = false;
    Frame();
    EXPECT_EQ(brightness("BRAKELIGHT"), 0) << "it does not wait for the next braking";

    state.headlightsOn = true;
    Instance& body = *graphics.body.instance;
    body.SetVisibility(0, 0, true), body.SetVisibility(1, 0);  // as when too many vehicles are in view
    Frame();
    // Lamps in the scene would light the road on their own, so they go out with a body that is not
    // drawn.
    EXPECT_EQ(brightness("HEADLIGHTL") + brightness("BRAKELIGHT"), 0);
}

TEST_F(FittedVehicle, MovesItsFlapsAndFurtherTyres) {
    LoadWith(
        Part("REARFLAP", "POS=(0,1,2)") + Part("RRTIRE", "POS=(-1,0,1)") + Part("AUX_RRTIRE", "POS=(-1,0,2)"),
        "RearFlapPosChange=(0,0.2,0)");
    // The rear flap opens at 2 per second: in 0.25 s it gets halfway, and half of 0.2 is 0.1,
    // which makes 1.1. The rate of 100 closes it within a single frame.
    graphics.SetFlapRates(1, 2, 100);
    vidMan->graphicsStep = 0.25;
    state.rearFlapOpen = true;
    state.wheels[3].pose.position = {-1, 0.1, 1};
    Frame();
    EXPECT_THAT(Find("REARFLAP")->GetPosition(), IsAt(Vec3(0, 1.1f, 2)));
    // The further tyre follows the movement of its wheel, here 0.1 upwards, but keeps its own z of
    // 2.
    EXPECT_THAT(Find("AUX_RRTIRE")->GetPosition(), IsAt(Vec3(-1, 0.1f, 2)));
    EXPECT_TRUE(Find("AUX_RRTIRE")->IsVisible());
    state.rearFlapOpen = false;
    state.partStates[3] = Vehicle::partOff;
    Frame();
    EXPECT_THAT(Find("REARFLAP")->GetPosition(), IsAt(Vec3(0, 1, 2)));
    EXPECT_FALSE(Find("AUX_RRTIRE")->IsVisible()) << "it comes off with its wheel";
}

TEST_F(FittedVehicle, ShowsItsWoundsOnceAPartIsOff) {
    LoadWith(Part("DEBRIS3") + Part("WHOLE") + Part("TORN"));
    graphics.FindDamageChildren("whole", "torn");
    graphics.TrackRadiatorCover("Debris3");
    EXPECT_EQ(ListDrawn(), "body DEBRIS3 WHOLE");
    // The index comes from TrackRadiatorCover. If no cover had been found, at() would throw
    // instead of writing outside the states.
    state.partStates.at(size_t(graphics.radiatorCover)) = Vehicle::partOff;
    Frame();
    // The cover itself is gone, and the torn piece has taken the place of the whole one.
    EXPECT_EQ(ListDrawn(), "body TORN");
}

TEST_F(FittedVehicle, TakesItsFlamesAndHotAirAlongWhenItIsNotDrawn) {
    LoadWith(Part("HEAT_FX") + Part("BACKFIRE"));
    // Full throttle at the rev limit is what brings out the hot air.
    slot.vehicle->revLimit = state.engineSpeed = state.throttle = 1;
    vidMan->graphicsTime = vidMan->graphicsStep = 1;
    Frame();
    graphics.StartBackfire();
    EXPECT_EQ(ListDrawn(), "body HEAT_FX BACKFIRE");
    Instance& body = *graphics.body.instance;
    body.SetVisibility(0, 0, true), body.SetVisibility(1, 0);  // as when too many vehicles are in view
    Frame();
    // A backfire that starts while the body is not drawn must not make its flame visible on its
    // own.
    graphics.StartBackfire();
    EXPECT_EQ(ListDrawn(), "-");
}

TEST_F(SpareVehicle, FadesAsItComesCloseToTheViewedOne) {
    Load();
    state.fadeDistance = 20;
    // With a fade distance of 20 the vehicle is opaque at 30, half transparent at 12.5 and already
    // invisible at 4, before the two touch.
    for (const auto& [distance, alpha] : {std::pair(12.5f, 128), {4.f, 0}, {30.f, 255}}) {
        // The distance is measured from the vehicle that is viewed, so the state is placed
        // relative to it.
        state.position = dynMan->GetViewedSlot()->vehicle->graphics->referencePosition + Vec3(distance, 0, 0);
        Frame();
        graphics.UpdateFade();
        EXPECT_NEAR(GetMaterialLibrary().FindMaterial("WCHELMET_050")->GetAlphaByte(1), alpha, 1) << distance;
    }
}

TEST(MirrorPlane, PutsTheEyesImageAtTheMirrorAndShowsTheWantedAngles) {
    const Vec3 eye{0.3f, 0.8f, 0.2f}, mirror{0, 0.9f, -0.8f};
    MirrorPlane plane;
    plane.Setup(eye, mirror, 1.2f, 0.2f);
    // The plane lies halfway between eye and mirror, at right angles to the line joining them, so
    // reflecting the eye gives the mirror's position. The view angles are measured from there.
    EXPECT_THAT(plane.Reflect(eye), IsAt(mirror));
    EXPECT_NEAR(GetAngleBetween(mirror, plane.edges[0], plane.edges[1]), 1.2, 0.01);
    EXPECT_NEAR(GetAngleBetween(mirror, plane.edges[2], plane.edges[3]), 0.2, 0.01);
}

TEST(DriverFigure, KeepsItsArmsAtTheLock) {
    AnimationFile file;
    file.duration = 4, file.frameCount = 4;  // keys at 0, 1, 2 and 3 s
    Animation arms(file);
    DriverFigure driver;
    driver.animations[DriverFigure::steer] = &arms;
    // Steering from -1 to 1 is spread over the duration of 4: 0 gives 2, and 0.9 gives 1.9 / 2 * 4
    // = 3.8. Times after the last key are held at 3, so the arms stay at the lock.
    for (const auto& [steering, time] : {std::pair(-1.f, 0.f), {0.f, 2.f}, {0.9f, 3.f}, {1.f, 3.f}}) {
        driver.ShowSteering(steering);
        EXPECT_EQ(arms.time, time) << steering;
    }
}

TEST(VehicleGraphics, NotesImpactsAroundItself) {
    VehicleGraphics graphics;
    // There are eight sectors of 45 degrees, counted from straight ahead towards positive x: the
    // side is 2, the rear corner on that side 3 and the opposite side 6.
    const std::pair<Vec3, int> cases[] = {{{0, 0, -2}, 0}, {{1, 0, 0}, 2}, {{1, 0, 1}, 3}, {{-1, 0, 0}, 6}};
    for (const auto& [point, sector] : cases) EXPECT_EQ(graphics.AddImpact(point, {0.1f, 0, 0}), sector);
    graphics.AddImpact({0, 0, -2}, {1, 0, 0});
    // A sector keeps its strongest impact: the speed of 1 raised it to 2, and a weaker hit
    // afterwards does not lower it. SoftenImpacts then takes it down by one.
    graphics.AddImpact({0, 0, -2}, {0.1f, 0, 0});
    EXPECT_THAT(graphics.impactSectors, testing::ElementsAre(2, 0, 1, 1, 0, 0, 1, 0));
    graphics.SoftenImpacts();
    EXPECT_EQ(graphics.impactSectors[0], 1);
}

TEST(VehicleGraphics, PacksItsEffectsToTheByte) {
    VehicleEffects effects;
    // Wheel 0 has steps of squeal but no squeal, so its upper bits stay empty and the full skid
    // gives 0x07. Full squeal on wheel 3 fills the five bits above: 31 * 8 = 0xF8.
    effects.wheels[0] = {.skid = 1, .squealSteps = 31, .brakeGlow = 0.5f};
    effects.wheels[3] = {.squeal = 1, .squealSteps = 7, .brakeGlow = 1};
    effects.exhaust = {0, 0, 1};
    // Brake glow takes four bits for each wheel: 0.5 becomes 8 and 1 becomes 15. The last exhaust
    // value fills the top three bits, 7 * 32 = 224.
    EXPECT_EQ(VehicleGraphics().PackState(effects), (PackedGraphicsState{0x07, 0, 0, 0xF8, 0x0F, 0x80, 224}));
}

}  // namespace
