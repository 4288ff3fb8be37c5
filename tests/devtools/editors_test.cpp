// The editors for cameras, sounds and the HUD, and the tool bars of the picture, worked by their buttons, the
// mouse and the keys on the example mod.
#include <gmock/gmock.h>

#include <numbers>

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "camera/editor/threescreensbar.h"
#include "camera/tracksidecameramanager.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "platform/system.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/trackside/trackobjects.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/scene.h"
#include "sound/ambient/crowdsandhorns.h"
#include "sound/ambientsound.h"
#include "sound/mixer/mixer.h"
#include "support/barhand.h"
#include "support/picture.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/editor/weatherbars.h"
#include "world/postfx/postfx.h"
#include "world/render.h"
#include "world/road/roadsurface.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vidman.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const std::string trackFolder = "Forgeyard\\Locations\\Larkfield\\";

// Base of the editor tests: a session on the example mod, and a hand that works the main tool bar
// by the labels of its entries. Tests change the session only through bars, mouse and keys where
// they can, then look at the game's own objects.
struct Editing : testing::Test {
    Session session;
    BarHand bar = Hand(DevToolBox::barName);

    explicit Editing(const std::function<void(StartFolder&)>& prepare = {},
                     Session::Screen screen = Session::withoutScreen)
        : session(1, prepare, screen) {
        playerFile->oldTireModel.SetClamped(true);
    }

    // The hand is given a way to run a frame, so that the program can react to what it does on the
    // bar.
    BarHand Hand(std::string_view name) {
        return {[this] { Frame(); }, std::string(name)};
    }
    // A step lasts 0.0025 seconds, so this runs the time of exactly one frame.
    void Frame() { session.Run(session.stepsPerFrame * 0.0025); }
    // Unloads first, so a second call in a test starts the next session from the files that were
    // saved. A failed load throws with the trace, which tells the reason. The frame at the end
    // lets the menu appear before a test presses anything.
    void Load() {
        session.Unload();
        if (!session.Load()) throw std::runtime_error(session.ReadTrace());
        Frame();
    }
    // A drag that ends where it began is a click.
    void Click(int x, int y) { bar.DragBeside(x, y, x, y); }
    // All keys go down together and come up together. The session runs for `seconds` after each of
    // the two, so the whole takes twice that time.
    void Hold(const std::vector<int>& keys, double seconds = 0.1) {
        for (const bool down : {true, false}) {
            for (const int key : keys) HoldKey(key, down);
            session.Run(seconds);
        }
    }
    // Saving first writes a new file beside the old one. A folder with the new file's name is in its way.
    void BlockWriting(const std::string& file, bool blocked) {
        // Two names are blocked because the new file may be called either: for Larkfield.cam they
        // are Larkfield.cam.new and Larkfield.TMP.
        for (const std::string& obstacle : {file + ".new", std::string(StripExtension(file)) + ".TMP"})
            ASSERT_TRUE(blocked ? platform::CreateFolder(obstacle) : platform::RemoveFolderTree(obstacle));
    }
};

// --- cameras --------------------------------------------------------------------------------------

struct EditedCameras : Editing {
    // Relative to the session's folder, as session.Read() takes it. BlockWriting() needs
    // session.Path() in front.
    const std::string file = trackFolder + "Larkfield.cam";

    // This and Onboard() ask the camera manager at each call, so they can be used again after
    // another Load(). References kept from before it cannot.
    static TracksideCameraManager& Trackside() { return *cameraManager->trackside; }
    static std::vector<oxaCam::oxaLocalCam>& Onboard() { return cameraManager->attached->cameras.further; }

    void Open() {
        Load();
        bar.Press("Enter Camera Editor", "Toggle Fly");
        GetEditorView()->SetViewport(0, 0, 1280, 960);  // there is no screen to give it a size
    }
    // Puts the editor's view at `eye`, looking along +z.
    static void LookFrom(const Vec3& eye) { GetEditorView()->SetPositionAndOrientation(-eye, {}); }
    // Selects what lies at a point by dragging a small box round it. The eye stands 5 before the
    // point and looks along +z, so the point falls on the centre of the view. With the viewport of
    // Open() that is (640, 480), and the box runs from (637, 477) to (643, 483).
    void DragAround(const Vec3& point) {
        LookFrom(point - Vec3(0, 0, 5));
        const View& view = *GetEditorView();
        bar.DragBeside(view.centerX - 3, view.centerY - 3, view.centerX + 3, view.centerY + 3);
    }
    // A new camera takes the place of the editor's view, so the view must be moved before the
    // button is pressed.
    void Create(const char* button, const Vec3& place) {
        LookFrom(place);
        bar.Press("New Camera", button, "<-- Back");
    }
};

TEST_F(EditedCameras, SavingKeepsTheMeaningAndAChangeIsThereInTheNextSession) {
    Open();
    // A copy, since the editor changes the list itself and Load() replaces it.
    const std::vector<oxaCam::oxaTrackingCam> before = Trackside().trackingCameras;
    const int32_t sounds = CountAmbientEmitters();
    const Vec3 place{10, 200, 30}, far{40, 200, 30};
    // New cameras join the groups that are switched on. With these three off, the tracking camera
    // made below is expected to have 2 as its groups.
    for (const char* group : {"TracksideGroup1", "TracksideGroup3", "TracksideGroup4"}) bar.Set(group, false);
    Create("Static Camera", far);
    Create("Tracking Camera", place);
    // 9 above the tracking camera, which keeps it out of the small box that selects that one.
    Create("Onboard Camera", place + Vec3(0, 9, 0));

    DragAround(place);
    EXPECT_TRUE(bar.Has("- Cam Name: TRACKING032"));
    // A camera must keep at least one activation location, and this one has only its first.
    bar.Press("Delete Activation Loc");
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Not allowed to delete last Activation Location"));
    bar.Set("Toggle Shake Flag", true);
    LookFrom(far);
    bar.Press("Place Camera Movement Waypoint");
    const MovementPath& path = Trackside().trackingCameras.back().path;
    // Cameras store their positions negated, so adding the place gives about zero. The path starts
    // at the camera itself and ends at the waypoint just placed.
    EXPECT_LT((path.Evaluate(0) + place).Length() + (path.Evaluate(path.GetLength()) + far).Length(), 0.01f);
    // With the start and the first waypoint these 19 ask for 21 points, one more than the 20
    // expected in the next session.
    for (int i = 1; i < 20; ++i) LookFrom(far + Vec3(float(i), 0, 0)), bar.Press("Place Camera Movement");
    // Two triggers are added and one is deleted, so one is left to get the rate of 7.
    bar.Press("Edit Cam Values", "Add new trigger", "Add new trigger", "current trigger: 0",
              "delete trigger");
    bar.Set("Vertical Fov", 20.0f);
    bar.Set("trigger rate", 7.0f);
    bar.Press("<-- Back", "Edit Sound Values");
    bar.Set("Sound File", std::string("Copter_cam.wav"));
    bar.Press("<-- Back", "New Activation Loc");
    // This catches the static camera made at `far`. Once tagged as cinematic it has no activation
    // zone in the next session, not even for a point at its own place.
    DragAround(far);
    bar.Press("Tag Cam As Cinematic", "Unselect All", "Save");
    // Onboard cameras are saved in the player's profile, apart from the file of the track's
    // cameras.
    EXPECT_THAT(session.Read(playerFile->GetProfileFolder() + "cams.cfg"), HasSubstr("LocalCam=ONBOARD002"));

    Load();
    // The sound given to the tracking camera belongs to that camera and is not counted as an
    // ambient emitter.
    EXPECT_EQ(CountAmbientEmitters(), sounds);
    ASSERT_EQ(Trackside().trackingCameras.size(), before.size() + 1);
    // The cameras go through a text file, so numbers may lose some digits and are compared with a
    // tolerance. Names, groups and flags must be the same. The order must hold too, since old and
    // new are paired by index.
    for (size_t i = 0; const oxaCam::oxaTrackingCam& old : before) {
        const oxaCam::oxaTrackingCam& now = Trackside().trackingCameras[i++];
        EXPECT_EQ(std::tie(now.name, now.groups, now.flags1), std::tie(old.name, old.groups, old.flags1));
        EXPECT_NEAR(now.lens.baseFov.vertical, old.lens.baseFov.vertical, 1e-4);
        EXPECT_LT((now.position - old.position).Length(), 0.1f);
        EXPECT_NEAR(now.GetActivationDistance({}), old.GetActivationDistance({}), 1);
    }
    const oxaCam::oxaTrackingCam& made = Trackside().trackingCameras.back();
    EXPECT_EQ(std::tuple(made.groups, made.flags1, made.lens.baseFov.vertical), std::tuple(2, 4, 20));
    EXPECT_EQ(std::tuple(made.path.GetPoints().size(), made.zones.size()), std::tuple(20u, 2u));
    ASSERT_EQ(made.triggers.size(), 1u);
    EXPECT_EQ(made.triggers[0].rate, 7);
    EXPECT_THAT(made.sound.name, testing::StrCaseEq("Copter_cam.wav"));
    EXPECT_EQ(Trackside().staticCameras.back().GetActivationDistance(far), oxaCam::oxaStaticCam::noZone);
    ASSERT_EQ(Onboard().size(), 3u);
    // The camera was made 209 high. Unlike a position, the offset from the car is not negated.
    EXPECT_GT(Onboard().back().positionOffset.y, 100);
}

TEST_F(EditedCameras, FliesSelectsMovesPreviewsAndDeletes) {
    Open();
    const Vec3 place{0, 200, 0};
    Create("Static Camera", place);
    HoldControl(CC_Camera_MoveForward, true), HoldControl(CC_Camera_MoveUp, true);
    bar.Press("Fly Options");
    bar.Set(" Up/Down Lock Toggle", true);
    // Puts the view back after the presses above, which may have let it fly with the controls
    // already held. From here on it must move forward but stay at exactly the same height, as the
    // lock is on.
    LookFrom(place);
    session.Run(0.2);
    HoldControl(CC_Camera_MoveForward, false), HoldControl(CC_Camera_MoveUp, false);
    EXPECT_GT(GetEditorView()->eyePoint.z, 0);
    EXPECT_EQ(GetEditorView()->eyePoint.y, place.y);
    bar.Set(" Fore/Aft Lock Toggle", true);

    const Scene& scene = *vidMan->trackScene;
    // Gives -1 if there is no particle system of that name, and 0 if there is one that shows no
    // marker. The difference matters at the end, where leaving the editor must remove the systems
    // and not just empty them.
    const auto countMarkers = [&](std::string_view name) {
        for (const auto& system : scene.particles)
            if (system->name == name) return system->ActiveCount();
        return -1;
    };
    DragAround(place);
    // A selected camera changes from the plain marker to the one for selected cameras.
    EXPECT_EQ(std::pair(countMarkers("staticCAM00"), countMarkers("staticCAMsel00")), std::pair(0, 1));
    const oxaCam::oxaStaticCam& camera = Trackside().staticCameras.back();
    Hold({ScanCode::leftShift, ScanCode::up});
    EXPECT_EQ(camera.orientation, Vec3());
    Hold({ScanCode::leftCtrl, ScanCode::up});
    // Positions are negated, so a camera that was raised has a smaller y in its own field.
    EXPECT_GT(-camera.position.y, place.y);
    // Now the keys move the activation zone and must leave the camera where it is.
    bar.Set("Move Camera(T)/Activation(F)", false);
    Hold({ScanCode::leftCtrl, ScanCode::left});
    EXPECT_EQ(camera.position.x, 0);
    EXPECT_LT(-camera.zones[0].location.x, 0);

    bar.Press("Toggle Camera Output", "Edit Cam Values");
    EXPECT_EQ(scene.FindView("CamEd_Preview")->GetPosition(), camera.position);
    HoldKey(ScanCode::leftCtrl, true);
    // The step of the value is changed by a running frame, not by the key itself.
    session.Run(0.1);
    EXPECT_EQ(platform::FindToolBar(DevToolBox::barName)->GetParameter("Back  Plane Depth", "step"), "10.00");
    HoldKey(ScanCode::leftCtrl, false);
    // The static camera is still selected, and the drag adds the onboard one. The menu then
    // shrinks to what can be done with several cameras at once.
    DragAround(-Onboard()[0].position);
    EXPECT_THAT(bar.Entries(), ElementsAre("- Num Cams Currently Selected: 2", "Unselect All",
                                           "--------------", "Delete Selected Camera(s)"));
    Hold({ScanCode::del});
    // The preview showed the deleted camera, so it has to go with it.
    EXPECT_FALSE(scene.FindView("CamEd_Preview"));
    EXPECT_TRUE(Trackside().staticCameras.empty());

    bar.Press("return to Editor Hub");
    // The hub menu comes back with the next frame.
    Frame();
    EXPECT_EQ(bar.Title(), "Main Editor Menu");
    EXPECT_EQ(countMarkers("staticCAM00"), -1);
    EXPECT_TRUE(cameraManager->GetActiveView()->flags & View::enabled);
    // One request is left, that of the hub menu. The editor has given back its own.
    EXPECT_EQ(vidMan->cursorRequests, 1);
    session.Restart();
    EXPECT_EQ(Onboard().size(), 1u);
}

TEST_F(EditedCameras, LeavingAsksAndAFailedSaveKeepsTheChanges) {
    Open();
    Create("Static Camera", {0, 200, 0});
    // Going back to the hub does not ask. The change stays unsaved until the session is about to
    // end, and then the question comes up.
    bar.Press("return to Editor Hub");
    const std::string before = session.Read(file);
    BlockWriting(session.Path() + file, true);
    options->RealtimeExitRequest = RealtimeExit::leaveNextFrame;
    session.Run(0.1);
    bar.Press("(Y)es");
    // A failed save must lose nothing: the old file is untouched, the question stays open and the
    // camera is still there for the second try.
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Could not write"));
    EXPECT_EQ(bar.Title(), "save cameras 1st?");
    EXPECT_EQ(session.Read(file), before);

    BlockWriting(session.Path() + file, false);
    bar.Press("(Y)es");
    EXPECT_FALSE(IsCameraEditorActive());
    EXPECT_THAT(session.Read(file), HasSubstr("StaticCam=STATIC001"));
}

TEST_F(EditedCameras, WhatIsRefusedIsGone) {
    Open();
    const size_t tracking = Trackside().trackingCameras.size(), onboard = Onboard().size();
    const int32_t sounds = CountAmbientEmitters();
    Create("Tracking Camera", {0, 200, 0});
    Create("Onboard Camera", {0, 200, 0});
    bar.Press("Ambient Sound Manager", "Add Crowd Sound", "Unselect Sound", "<-- Back");
    // False means that the question is open and the caller has to wait. After the answer no, the
    // changes have been taken back and the same call gives true.
    EXPECT_FALSE(cameraEditor.AskToSave());
    bar.Press("(N)o");
    EXPECT_TRUE(cameraEditor.AskToSave());
    EXPECT_EQ(std::tuple(Trackside().trackingCameras.size(), Onboard().size(), CountAmbientEmitters()),
              std::tuple(tracking, onboard, sounds));
}

TEST_F(EditedCameras, TheOnboardCamerasOfEachVehicleThatWasEditedAreSaved) {
    Open();
    Create("Onboard Camera", {0, 200, 0});
    // Asked for while the first car's cameras are loaded, as the other vehicle replaces them
    // below.
    const std::string file = cameraManager->attached->GetEditedCamerasFile();
    VehicleEntry other;
    other.cameraFile = "other.cam";
    cameraManager->attached->LoadVehicleCams(other, nullptr);
    EXPECT_TRUE(Onboard().empty());
    bar.Press("Save");
    // The edited cameras are no longer the loaded ones, yet saving must still write them to the
    // file of their own car.
    EXPECT_THAT(session.Read(file), HasSubstr("LocalCam=ONBOARD"));
}

TEST_F(EditedCameras, AmbientSoundsArePlacedBoundAndSaved) {
    // The file has to exist, so that only the blank in its name can be the reason for not taking
    // it.
    session.Write(MakeAmbientPath("two words.wav"), "");
    Open();
    bar.Press("Ambient Sound Manager", "Pick 1st Sound", "Select Previous Sound");
    // Going back from the first sound wraps round to the last.
    EXPECT_EQ(bar.Title(), "Sound 4 of 4");
    LookFrom({1, 2, 3});
    bar.Press("Delete Sound", "Add Flare Sound", "Add Generic Sound");
    bar.Set("Sound File", std::string("pithorn.wav"));
    // Not taken: the sound is expected to keep pithorn.wav.
    bar.Set("Sound File", std::string("two words.wav"));
    bar.Set("Sound Range", 55.0f);
    bar.Press("Unselect Sound", "Add Crowd Sound");
    bar.Set("Sound Type", std::string("ANNOUNCER"));
    // Nothing is up there, so the sound stays unbound.
    DragAround({0, 900, 0});
    EXPECT_TRUE(bar.Has("NO Instance Bound"));
    DragAround(GetPlaceOfObject(*vidMan->trackScene->FindInstance("SCOREBOARD")));
    EXPECT_TRUE(bar.Has("(SCOREBOARD) Instance Bound"));
    bar.Press("Unselect Sound", "<-- Back", "Save");

    Load();
    // One of four sounds was deleted and three were added, but five come back. The flare sound,
    // left as it was made, is not among them, so the generic and the crowd sound are at 3 and 4.
    ASSERT_EQ(CountAmbientEmitters(), 5);
    const AmbientSoundEmitterBase* first = GetAdjacentAmbientEmitter(nullptr, 0);
    const AmbientSoundEmitterBase &placed = *GetAdjacentAmbientEmitter(first, 3),
                                  &bound = *GetAdjacentAmbientEmitter(first, 4);
    EXPECT_THAT(placed.file, testing::StrCaseEq("pithorn.wav"));
    // Sounds keep their place as it is, not negated as cameras do.
    EXPECT_EQ(std::pair(placed.position, placed.attenuation.range), std::pair(Vec3(1, 2, 3), 55.0f));
    EXPECT_EQ(bound.kind, AmbientKind::announcer);
    EXPECT_EQ(bound.instance->name, "SCOREBOARD");
}

TEST_F(Editing, TheSmallBarsReachTheirValuesAndGoWithTheSession) {
    Load();
    ToggleCameraAdjustBar(true);
    Hand("CamAdjBar").Set(" CamRight  Width Mult", 0.5f);
    EXPECT_EQ(cameraManager->attached->sideViews.adjustments[SideViews::right].widthMult, 0.5f);

    bar.Press("Enter Sound Editor");
    bar.Set("Max Volume", 0.25f);
    EXPECT_EQ(GetSoundSystem().GetMasterVolume(), 0.25f);
    EXPECT_EQ(bar.Get<int32_t>("Sample Freq"), 2);
    bar.Press("Return to Menu Hub");
    Frame();
    // The sound editor has given back its cursor request, and the hub menu holds the one that is
    // left.
    EXPECT_EQ(vidMan->cursorRequests, 1);
    bar.Press("Enter Sound Editor");
    // Loading with the sound editor still open: the next session must begin at the hub menu,
    // without the bar for adjusting cameras.
    Load();
    EXPECT_EQ(bar.Title(), "Main Editor Menu");
    EXPECT_FALSE(IsCameraAdjustBarOpen());
}

TEST_F(Editing, AMemberOfThePitCrewIsMovedByKeys) {
    Load();
    session.Slot().pitState->tenSecondCrew->Show(false);
    Hold({ScanCode::leftCtrl, ScanCode::a});
    // Each move is written to the file at once, so the text can be compared after every key.
    Hold({ScanCode::left});
    const std::string moved = session.Read("pitcrewposition.txt");
    EXPECT_THAT(moved, HasSubstr("Position"));
    Hold({ScanCode::right});
    EXPECT_NE(session.Read("pitcrewposition.txt"), moved);
}

// --- the HUD --------------------------------------------------------------------------------------

struct EditedHud : Editing {
    void Open() {
        Load();
        // The HUD editor opens only on a 4:3 screen. The size is set after loading and before the
        // button is pressed.
        vidMan->uiWidth = vidMan->uiHeight * 4 / 3;
        bar.Press("Enter HUD Editor");
    }
};

TEST_F(EditedHud, SavingKeepsTheMeaningAndAChangeIsThereInTheNextSession) {
    Open();
    // The layout as text makes one comparison cover all of it: saving and loading without a change
    // must give the same text.
    const std::string unchanged = FormatHudLayout(hudLayout);
    bar.Press("Save");
    Open();
    EXPECT_EQ(FormatHudLayout(hudLayout), unchanged);

    const size_t texts = hudLayout.statBar.texts.size();
    bar.Press("Edit Statbar", "Add new LED", "edit LED #1");
    bar.Set("Trigger", std::string("LowFuel"));
    bar.Set("ScreenSizeW", 0.25f);
    bar.Press("partition texture");
    // The clicks are two corners of the lamp's part of the texture. From (10, 20) to (40, 70) it
    // is 50 high, as checked after the reload.
    Click(10, 20), Click(40, 70);
    bar.Press("main menu", "Edit Statbar", "edit TEXT menu #1", "delete Text Object");
    // After the deletion the next text has moved up to #1, so the colour goes to that one.
    bar.Press("Edit Statbar", "edit TEXT menu #1");
    bar.Set("Color2 greed", 17);
    bar.Press("main menu", "Edit Statbar", "Add new digital gauge", "edit gauge menu #1");
    bar.Set("number of points", 2);
    bar.Press("partition texture");
    Click(5, 6), Click(7, 8);
    // Escape is held while the texture is shown for clicking. It must not reach the session as a
    // wish to leave.
    Hold({ScanCode::escape}, 0.8);
    EXPECT_EQ(options->RealtimeExitRequest, RealtimeExit::driving);
    // Going down to 0 points and back to 2 must not lose the places that were clicked.
    for (const int points : {0, 2}) bar.Set("number of points", points);
    bar.Press("main menu", "Attach Variables");
    bar.Set("TVOP_gearPosX", std::string("Stat bar"));
    // Attaching the value to the stat bar puts it on that bar's page, where it is set next.
    bar.Set("TVOP_tachNeedleAbsoluteMax", std::string("Stat bar"));
    bar.Press("main menu", "Edit Statbar");
    bar.Set("TVOP_tachNeedleAbsoluteMax", 12000.0f);
    bar.Press("main menu", "chat box");
    // Above the limit: 1 is expected in the next session.
    bar.Set("CHATBOX_SCREENYSIZE", 2.0f);
    // The chat shows while its page is open, so that its size can be seen. Leaving the editor
    // switches it off again.
    EXPECT_TRUE(messageCenter.chat.active);

    BlockWriting(GetHudLayoutPath(), true);
    bar.Press("main menu", "Save");
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Could not write"));
    BlockWriting(GetHudLayoutPath(), false);
    bar.Press("Save", "Return To Editor Hub");
    EXPECT_FALSE(messageCenter.chat.active);

    Load();
    const HudImage& lamp = hudLayout.statBar.images.at(0);
    EXPECT_EQ(std::tuple(lamp.kind, lamp.screen.width, lamp.texture.y, lamp.texture.height),
              std::tuple(int32_t(LampKind::LowFuel), 0.25f, 20, 50));
    ASSERT_EQ(hudLayout.statBar.texts.size(), texts - 1);
    // Green is the second lowest byte of the colour.
    EXPECT_EQ(hudLayout.statBar.texts[0].colour2 >> 8 & 0xFF, 17u);
    const std::vector<FlatPoint>& frames = hudLayout.statBar.gauges.at(0).frames;
    // Two points are kept as three frames. The first two have the clicked heights 6 and 8, and the
    // last stays at 0.
    ASSERT_EQ(frames.size(), 3u);
    EXPECT_EQ(std::tuple(frames[0].y, frames[1].y, frames[2].y), std::tuple(6.0f, 8.0f, 0.0f));
    EXPECT_EQ(hudLayout.attachment[HudParam::TVOP_gearPosX], onStatBar);
    EXPECT_EQ(GetHudParameter(HudParam::TVOP_tachNeedleAbsoluteMax), 12000);
    EXPECT_EQ(GetHudParameter(HudParam::CHATBOX_SCREENYSIZE), 1);
}

TEST_F(EditedHud, LeavingAsksAndAChangeIsSavedOrGone) {
    constexpr int width = HudParam::HUDSTATSBAR_SCREENXSIZE;
    // Leaves the editor with an unsaved change and then asks to end the session, which must bring
    // up the question first.
    const auto changeAndLeave = [&](float value) {
        Open();
        bar.Press("Edit Statbar");
        bar.Set("HUDSTATSBAR_SCREENXSIZE", value);
        bar.Press("main menu", "Return To Editor Hub");
        options->RealtimeExitRequest = RealtimeExit::leaveNow;
        session.Run(0.1);
        EXPECT_EQ(bar.Title(), "save HUD 1st?");
    };
    changeAndLeave(0.25f);
    BlockWriting(GetHudLayoutPath(), true);
    bar.Press("yes");
    // The save failed, so the question stays and the program must not end yet.
    EXPECT_EQ(bar.Title(), "save HUD 1st?");
    BlockWriting(GetHudLayoutPath(), false);
    bar.Press("yes");
    session.Run(0.1);
    // Reads the wish to end the program and clears it, so that the second round starts afresh.
    EXPECT_TRUE(options->endProgram.exchange(false));

    changeAndLeave(0.75f);
    bar.Press("no");
    session.Run(0.1);
    EXPECT_TRUE(options->endProgram.exchange(false));
    // The 0.75 was refused, so the value is back at 0.25, which the first round saved.
    EXPECT_EQ(GetHudParameter(width), 0.25f);
}

TEST_F(EditedHud, EveryPageOpensButNoneOnAWideScreen) {
    Open();
    const std::vector<std::string> buttons = bar.Entries();
    // The last two buttons are left out of this round, which expects a "main menu" button on each
    // page it opens.
    for (const std::string& button : std::span(buttons).first(buttons.size() - 2))
        bar.Press(button, "main menu");
    EXPECT_EQ(onScreen->mfdMode, MfdPage::raceInfo);
    bar.Press("Return To Editor Hub");
    Frame();
    // 800 * 4 / 3 is 1066.67, so the width is a little short of 4:3. The editor must allow for
    // that rounding.
    vidMan->uiWidth = 1066, vidMan->uiHeight = 800;  // the 4:3 part of 1280 x 800, in whole pixels
    bar.Press("Enter HUD Editor", "Return To Editor Hub");
    Frame();
    vidMan->uiWidth = vidMan->uiHeight * 16 / 9;
    bar.Press("Enter HUD Editor");
    EXPECT_FALSE(hudState.editorOpen);
    EXPECT_THAT(session.ReadTrace(), HasSubstr("needs a 4:3 screen"));
}

// --- the picture ----------------------------------------------------------------------------------

struct EditedPicture : Editing {
    // Both settings are on before the session starts. A small window is needed because these tests
    // measure what is drawn.
    EditedPicture()
        : Editing([](StartFolder&) { config->UseHDRProcess = config->UsePostFX = true; },
                  Session::inSmallWindow) {}

    // Measures the picture without the tool bars.
    float GetBrightness() {
        // The bars are only hidden and can still be worked by a hand. The frame draws the picture
        // anew without them.
        for (const auto& open : platform::GetToolBars()) open->Define("", "hide");
        Frame();
        return GetScreenBrightness();
    }
};

TEST_F(EditedPicture, ThePostProcessingIsSwitchedAndItsProfileEditedAndSaved) {
    session.SetUpRace(0, 1);
    playerFile->shadows.SetClamped(0);
    Load();
    bar.Press("Toggle Post fx Menus");
    const BarHand post = Hand("PostFX");
    const float usual = GetBrightness();
    post.Set("Tone Mapper", std::string("Linear"));
    EXPECT_GT(std::abs(GetBrightness() - usual), 1);
    EXPECT_EQ(platform::FindToolBar("PostFX")->GetParameter("White Point", "visible"), "false");
    // The steps build on each other: HDR off, then post effects off too, then HDR alone. The wide
    // tolerance asks for a similar picture, not the same one.
    for (const auto& [name, on] : {std::pair{"Use HDR", false}, {"Use PostFX", false}, {"Use HDR", true}}) {
        post.Set(name, on);
        EXPECT_NEAR(GetBrightness(), usual, 70) << name;
    }

    const std::string file = session.Path() + trackFolder + "clear.hdp";
    session.Write("day.hdp",
                  "ProfileVersion=1.00\n\n[Element]\nStartET=30000\n\n[Element]\nStartET=84000\n\n");
    platform::LocalTime summer = weatherGfx->GetTime();
    // Daylight saving is on before the profile is loaded. The start at 84000 must still come back
    // unchanged from the saved file.
    summer.daylightSaving = true;
    weatherGfx->SetTime(summer);
    post.Set("Filename", session.Path() + "day");
    post.Press("Load Profile");
    post.Set("Run Profile", false);
    post.Set("White Point", 3.0f);
    // The profile has three elements now. One is deleted below, which leaves two, the one starting
    // at 84000 still last.
    post.Press("Add Element", "Next Element");
    EXPECT_EQ(post.Get<int32_t>("Current"), 2) << "its times are those of the track's own profiles";
    post.Press("Next Element", "Delete Element");
    post.Set("Filename", file);
    BlockWriting(file, true);
    post.Press("Save Profile");
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Could not write"));
    BlockWriting(file, false);
    post.Press("Save Profile");
    HDRProfile saved;
    ASSERT_TRUE(saved.Load(file, false, true));
    // The file was read with version 1.00 but is saved with the version in use.
    EXPECT_EQ(saved.version, HDRProfile::usedVersion);
    ASSERT_EQ(saved.elements.size(), 2u);
    EXPECT_EQ(std::pair(saved.elements[0].whitePoint, saved.elements[1].startTime),
              std::pair(3.0f, 84000.0f));
}

TEST_F(Editing, SkyRoadAndMaterialsAreTunedWithinTheirLimits) {
    Load();
    Scene& scene = *vidMan->trackScene;
    bar.Press("Toggle Weather gfx Menus");
    const BarHand time = Hand(timeBarName), road = Hand(wetBarName);
    // 1500 is below the limit and leaves the year at 1600.
    for (const int year : {1600, 1500}) time.Set("Year", year);
    EXPECT_EQ(weatherGfx->GetTime().year, 1600);
    // February has no 31st. The frame below has to cope with that.
    time.Set("Month", 2), time.Set("Day", 31);
    time.Set("Turbidity", 9.0);
    Frame();
    EXPECT_EQ(weatherGfx->sky->GetAtmosphere()->conditions.turbidity, 9);
    time.Set("Fog Mode", std::string("Linear"));
    // Fog cannot begin behind its end: 600 is beyond 500, so the start stays at 10.
    time.Set("Fog In", 10.0f), time.Set("Fog Out", 500.0f), time.Set("Fog In", 600.0f);
    EXPECT_EQ(scene.GetFogIn(), 10);

    road.Set("Manual Wet&Damp", true), road.Set("Water Depth %", 0.75f);
    weatherGfx->wetRoad->ApplyManualValues();
    // The cells hold bytes: 0.75 * 255 = 191.25 becomes 191. The bar keeps its own value, so it
    // still shows exactly 0.75.
    EXPECT_EQ(weatherGfx->wetRoad->cells[0][RoadChannel::water], 191);
    EXPECT_EQ(road.Get<float>("Water Depth %"), 0.75f);
    road.Press("Save Gripline", "Load Gripline");
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Loaded DefaultGripline.bin"));

    Material& material = *GetMaterialLibrary().CreateMaterial("LACQUER", 0, 0, "", "");
    material.GetStage(0)->kind = 4;
    // The bar takes in the materials when it is made, so it is made again now that LACQUER exists.
    platform::DeleteToolBar(materialBarName);
    CreateMaterialBar();
    Hand(materialBarName).Set("LACQUER .Ref Fres Exp", 7.0f);
    EXPECT_EQ(material.GetStage(0)->envC, 7);

    bar.Press("Toggle Weather gfx Menus");
    EXPECT_FALSE(time.IsOpen() || road.IsOpen());
}

struct EditedLamps : Editing {
    // Gives the car a headlight projector by changing its model file before the session starts. If
    // the text to insert before is not found, insert() throws and the test fails instead of
    // running without the beam.
    EditedLamps()
        : Editing([](StartFolder& folder) {
              const char* file = "Forgeyard\\Vehicles\\Wren\\wren.gen";
              std::string model = folder.Read(file);
              model.insert(model.find("INSTANCE=LFTIRE"), "PROJECTOR=HEADLIGHT {\nTEXMAP=WREN_TACH.TGA\n}\n");
              folder.Write(file, model);
          }) {}
};

TEST_F(EditedLamps, TheViewedCarsLightsAndWipersAreTuned) {
    Load();
    bar.Press("Toggle Light & Wiper Menus");
    const BarHand lights = Hand("Headlights"), wipers = Hand("Wipers");
    lights.Set("Beam Far", 80.0f);
    lights.Set("Left Light Cone", 90.0f);
    wipers.Set("Wipers", std::string("Fast"));
    wipers.Set("Wiper Rates 2 Fast", 3.0f);
    wipers.Set("Glass Rates Body Normal", 4.0f);
    const VehicleGraphics::Fittings& car = *session.Car().graphics->fittings;
    ASSERT_TRUE(car.lights.beam && car.lights.headLights[0]);
    EXPECT_EQ(car.lights.beam->view->farClip, 80);
    // The bar takes degrees and the light holds radians: 90 becomes half of pi.
    EXPECT_FLOAT_EQ(car.lights.headLights[0]->coneAngle, std::numbers::pi_v<float> / 2);
    EXPECT_EQ(session.Slot().wiperState, wiperFast);
    EXPECT_EQ(std::pair(car.wipers[1].rates[1], car.rainGlass[1].textureRates[0]), std::pair(3.0f, 4.0f));
    session.Unload();
    // The bars point into the car's fittings, so they must close when the session is unloaded.
    EXPECT_FALSE(lights.IsOpen() || wipers.IsOpen());
}

TEST_F(EditedPicture, ShadowSplitsStayInOrder) {
    session.SetUpRace(0, 1);
    // Shadows are slow in software. So the session has none, and the maps are made after its last frame.
    playerFile->shadows.SetClamped(0);
    ASSERT_TRUE(session.Load());
    ASSERT_EQ(vidMan->trackScene->CreateCascadedShadowMap(64, 3, 0), 0);
    CascadedShadowMap& maps = *vidMan->trackScene->shadowMaps;
    maps.ComputeSplits(1, 100, 0.5f);
    weatherGfx->ShowBars(true);
    // This hand gets no way to run frames, as none may be drawn here.
    const BarHand shadows{{}, shadowBarName};
    shadows.Set("Split 0 Far Plane: ", 1.0f);
    // A split must stay below the next one. A value equal to it is refused, and the 1 set before
    // remains.
    shadows.Set("Split 0 Far Plane: ", maps.GetCascadeFar(1));
    EXPECT_EQ(maps.GetCascadeFar(0), 1);
    // The last split is also the end of all shadows, so the scene's range follows it.
    shadows.Set("Split 2 Far Plane: ", 400.0f);
    EXPECT_EQ(vidMan->trackScene->maxShadowRange, 400);
}

}  // namespace
