// The cameras in a stepped session, worked with their keys.
#include "camera/cameramanager.h"

#include <gtest/gtest.h>

#include <set>

#include "../example/tools/kit/packarchive.h"
#include "camera/attachedcameramanager.h"
#include "camera/sentcameraoffsets.h"
#include "camera/tracksidecameramanager.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/folderregistry.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "hud/messagecenter.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/scene.h"
#include "sound/ambientsound.h"
#include "sound/vehiclesound.h"
#include "support/ears.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/sessionflow.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

// Relative to the session's data folder. The tests remove, pack or rewrite this file before a Load
// to see how the cameras cope.
constexpr std::string_view trackCameraFile = "Forgeyard\\Locations\\Larkfield\\Larkfield.cam";

// The session is not loaded here, because several tests first have to change its files or the
// number of cars. Each test calls Load itself before it uses the helpers that read the active
// view.
struct Cameras : testing::Test {
    Session session;

    // The steps after the tap let the game read the key and switch the view, so that the caller
    // can check the result at once.
    void Tap(Control control) {
        TapControl(control);
        session.Run(0.06);
    }
    // The key is still down on return, which lets a test hold a second key with it. It stays down
    // until Release.
    void Hold(Control control, double seconds) {
        HoldControl(control, true);
        session.Run(seconds);
    }
    void Release(Control control) {
        HoldControl(control, false);
        session.Run(0.06);
    }
    // Valid only while a session is loaded: after Unload the manager has no active view, and this
    // would dereference null.
    static View& Main() { return *cameraManager->GetActiveView(); }
    static VehicleGraphics& Viewed() { return *GetViewedGraphics(); }
    // Where the view looks, in the axes of the viewed vehicle.
    static Vec3 Ahead(const View& view) {
        // The third column of the view matrix is the direction of sight in world axes. The
        // transposed orientation turns it into the car's axes, where forward is -z, right is -x
        // and up is +y. The result has length 1.
        const auto& m = view.transform.matrix.m;
        return Viewed().body.orientation.TransposeTimes({m[0][2], m[1][2], m[2][2]});
    }
    // Measured from the car's body and turned into its axes, so places taken at different times
    // can be compared even if the car has moved or turned.
    static Vec3 Eye() {
        return Viewed().body.orientation.TransposeTimes(Main().eyePoint - Viewed().body.position);
    }
};

TEST_F(Cameras, KeysWalkThroughTheViews) {
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(cameraManager->GetActiveCameraName(), "COCKPIT");
    using enum VehicleViewMode;
    const struct {
        Control key;
        int32_t type;
        std::string_view name;
        VehicleViewMode mode;
    } steps[] = {{CC_CycleDriving, ViewType::tvCockpit, "TVCOCKPIT", tvCockpit},
                 {CC_CycleDriving, ViewType::nose, "NOSECAM", nothing},
                 {CC_CycleOnboard, ViewType::onboard, "ONBOARD000", exterior},
                 {CC_CycleOnboard, ViewType::onboard, "ONBOARD001", exterior},
                 {CC_CycleOnboard, ViewType::onboard, "ONBOARD000", exterior},
                 {CC_CycleDriving, ViewType::nose, "NOSECAM", nothing},
                 {CC_CycleTracking, ViewType::tracksideCycle, "TRACKING0", exterior},
                 {CC_CycleDriving, ViewType::nose, "NOSECAM", nothing},
                 {CC_CameraChange, ViewType::cockpit, "COCKPIT", cockpit},
                 {CC_CameraChange, ViewType::tvCockpit, "TVCOCKPIT", tvCockpit},
                 {CC_CameraChange, ViewType::swingman, "SWINGMAN", exterior},
                 {CC_CameraChange, ViewType::nose, "NOSECAM", nothing},
                 {CC_CycleTracking, ViewType::tracksideCycle, "TRACKING0", exterior},
                 {CC_CycleTracking, ViewType::trackside1, "TRACKING0", exterior},
                 {CC_CycleTracking, ViewType::trackside2, "TRACKING02", exterior},
                 {CC_CycleTracking, ViewType::tracksideCycle, "TRACKING0", exterior},
                 {CC_CycleSwingman, ViewType::swingman, "SWINGMAN", exterior}};
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        Tap(step.key);
        EXPECT_EQ(cameraManager->GetViewType(), step.type);
        // Only the beginning is compared, because the exact trackside camera depends on where the
        // car stands. TRACKING0 accepts the names TRACKING000 to TRACKING099, TRACKING02 just
        // those from 020 to 029.
        EXPECT_EQ(cameraManager->GetActiveCameraName().substr(0, step.name.size()), step.name);
        EXPECT_EQ(Viewed().viewMode, step.mode);
        // Relies on the numeric order of the view types, so new numbers for them would change what
        // this line expects.
        EXPECT_EQ(bool(GetVisGroups() & VisGroup::tracksideOnly), step.type < ViewType::nose);
    }
    const auto isGroup = [](const MessageLine& m) { return m.text.starts_with("Trackside Camera Group"); };
    // The table enters a trackside group five times, but each message replaces the one before.
    EXPECT_EQ(std::ranges::count_if(messageCenter.messages.GetLines(), isGroup), 1) << "only the latest";
    // While a script has control, the key must do nothing, so the view of the table's last row
    // stays.
    cameraManager->scriptControl = true;
    Tap(CC_CycleDriving);
    EXPECT_EQ(cameraManager->GetViewType(), ViewType::swingman);
}

// Going from onboard to trackside and back checks the change in both directions. The sound takes
// up the new view only in the steps after SelectView.
TEST_F(Cameras, HearTheCarFromWhereItIsSeenWhoeverChoosesTheView) {
    ASSERT_TRUE(session.Load());
    // Both views show the car from outside, but the onboard camera hears it from inside.
    for (const int32_t type : {ViewType::onboard, ViewType::firstTrackside, ViewType::onboard}) {
        cameraManager->SelectView(type, false);  // as an instant replay does at its beginning and end
        session.Run(0.06);
        EXPECT_EQ(session.Car().sound->IsInside(), type == ViewType::onboard);
    }
}

TEST_F(Cameras, StartWhereTheProfileSaysAndAreFoundByName) {
    ASSERT_TRUE(session.Load());
    for (const auto& [view, name] : {std::pair{0, "TVCOCKPIT"},
                                     {2, "NOSECAM"},
                                     {3, "SWINGMAN"},
                                     {4, "TRACKING000"},
                                     {6, "ONBOARD001"},
                                     {9, "TVCOCKPIT"}}) {
        // The request is carried out in the next step, hence the short run before the name is
        // checked. The number 9 gives the same view as 0.
        playerFile->startingView.SetClamped(view);
        cameraManager->RequestStartingView();
        session.Run(0.02);
        EXPECT_EQ(cameraManager->GetActiveCameraName(), name);
    }
    for (const char* name : {"LEFT_OF_PITS", "TRACKING007", "ONBOARD001", "2SEATER"}) {
        // Unlike the starting view, a camera chosen by name is active at once, without a step in
        // between.
        EXPECT_TRUE(cameraManager->SetActiveCameraByName(name));
        EXPECT_EQ(cameraManager->GetActiveCameraName(), name);
    }
    EXPECT_FALSE(cameraManager->SetActiveCameraByName("nowhere"));
    // These numbers belong to no view that can be selected, so SelectView has to refuse them.
    for (const int32_t type : {0, 3, 7, 20}) EXPECT_FALSE(cameraManager->SelectView(type, false));
    session.Unload();
    EXPECT_FALSE(cameraManager->GetActiveCamera() || cameraManager->GetActiveView());
}

TEST_F(Cameras, TheDriverLooksAheadAsideAndBehind) {
    ASSERT_TRUE(session.Load());
    // A z below -0.99 means that the view points forward within about 8 degrees. The mirror's view
    // has to point backward just as closely.
    EXPECT_LT(Ahead(Main()).z, -0.99);
    EXPECT_GT(Ahead(*vidMan->trackScene->FindView("REARVIEW")).z, 0.99);
    Hold(CC_LookRight, 1);
    // Right is -x in the car's axes, hence the minus sign. One second is enough for the head to
    // reach the glance angle of the profile.
    EXPECT_NEAR(Ahead(Main()).x, -std::sin(playerFile->glanceAngle), 0.02);
    // Looking right is still held here, so this also checks that both directions add up. The limit
    // is 0.5 rad up or down, and sin(0.5) is about 0.48.
    for (const auto& [control, height] : {std::pair{CC_LookUp, 1.f}, {CC_LookDown, -1.f}}) {
        Hold(control, 1);
        EXPECT_NEAR(Ahead(Main()).y, height * std::sin(0.5f), 0.05);
        Release(control);
        // The head needs time to come back to level before the next direction is tried.
        session.Run(1);
    }
    Hold(CC_RearLook, 0.1);
    // Looking back began while the glance to the right was held. Once that ends, only the look
    // back may remain.
    Release(CC_LookRight);
    session.Run(1);
    EXPECT_GT(Ahead(Main()).z, 0.99);
    Release(CC_RearLook);
    // Release steps for just 0.06 s, so the view has to jump forward again instead of swinging
    // round.
    EXPECT_LT(Ahead(Main()).z, -0.99);

    // In free look the camera moves to where it looks, whichever way the car stands.
    const Vec3 seat = Eye();
    Tap(CC_ToggleFreeLook);
    Hold(CC_Camera_YawRight, 0.6);
    Release(CC_Camera_YawRight);
    session.Run(0.5);
    // The turn runs out after the key is released, and has to come to a full stop within the half
    // second, not just to a slow drift.
    EXPECT_EQ(cameraManager->look.yaw.rate, 0);
    EXPECT_LT(Ahead(Main()).x, -0.5);
    Hold(CC_Camera_MoveForward, 0.5);
    Release(CC_Camera_MoveForward);
    // Ahead has length 1, so the camera must have moved one metre along its line of sight, give or
    // take 10 cm. A move along the car's own axis would fail, since the view is turned well to the
    // right.
    EXPECT_LT((Eye() - seat - Ahead(Main())).Length(), 0.1);

    // A new angle in the profile must reach the view while it is in use, and even in free look.
    playerFile->verticalFOVDegrees.SetClamped(50);
    session.Run(0.02);
    EXPECT_FLOAT_EQ(Main().vFovDeg, 50);
    Hold(CC_Camera_ZoomIn, 0.3);
    Release(CC_Camera_ZoomIn);
    EXPECT_LT(Main().vFovDeg, 45);
    Hold(CC_ZeroFreeLook, 0.1);
    // The one key undoes both the move and the zoom: the eye is back at the seat and the angle at
    // the 50 degrees of the profile.
    EXPECT_LT((Eye() - seat).Length(), 0.05);
    EXPECT_FLOAT_EQ(Main().vFovDeg, 50);
}

// Four modes follow each other and 0 switches the mirror off. Mode 1 comes twice with different
// results: the virtual mirror is there on the first round, but gone after the step through 0. So
// whether it shows cannot be told from the mode alone.
TEST_F(Cameras, TheMirrorKeyAddsTheVirtualMirrorAndStepsThroughItsModes) {
    ASSERT_TRUE(session.Load());
    const View& rear = *vidMan->trackScene->FindView("REARVIEW");
    for (const auto& [mode, panels] : {std::pair{1, true}, {2, true}, {3, true}, {0, false}, {1, false}}) {
        Tap(CC_ToggleMirror);
        EXPECT_EQ(playerFile->rearview, mode);
        EXPECT_EQ(cameraManager->attached->ShowsVirtualMirror(), panels);
        EXPECT_EQ(bool(rear.flags & View::enabled), mode != 0);
    }
    Tap(CC_CycleSwingman);
    // The chase view starts without the mirror, whatever the mode was in the cockpit, and the next
    // press brings it back.
    EXPECT_FALSE(rear.flags & View::enabled);
    Tap(CC_ToggleMirror);
    EXPECT_TRUE(rear.flags & View::enabled);
    Hold(CC_RearLook, 0.1);
    EXPECT_TRUE(Viewed().body.instance->IsVisible()) << "hidden only while the mirror is drawn";
}

TEST_F(Cameras, SideScreensContinueTheMiddleOne) {
    ASSERT_TRUE(session.Load());
    // Called directly, so that the views to the left and right exist before the nose camera is
    // selected.
    cameraManager->attached->sideViews.SetupSideViews(Main());
    cameraManager->SelectView(ViewType::nose, false);
    session.Run(0.1);
    const View &left = *Main().scene->FindView("LEFTVIEW"), &right = *Main().scene->FindView("RIGHTVIEW");
    // Each side view is turned by one whole horizontal angle, so that its edge meets the middle
    // one's. With 60 degrees, the middle covers 30 to either side and the left view goes on from
    // 30 to 90. Left is +x in the car's axes.
    EXPECT_NEAR(Ahead(left).x, std::sin(Main().hFov), 0.01);
    EXPECT_NEAR(Ahead(right).x, -std::sin(Main().hFov), 0.01);
    // The three views have equal widths: the middle one starts where the left one ends, the right
    // one after two widths. A pixel is allowed for rounding.
    EXPECT_NEAR(Main().left, left.width, 1);
    EXPECT_NEAR(right.left, 2 * left.width, 1);
    EXPECT_EQ(left.shadowGroups, Main().shadowGroups) << "the same things cast shadows";

    cameraManager->SelectView(ViewType::firstTrackside, false);  // looks down, and the side views with it
    session.Run(0.1);
    // The height of the car in the axes of the given view. Turning a camera about its own up axis
    // leaves this height as it is, whereas a turn about the world's vertical changes it as soon as
    // the camera looks down.
    const auto height = [](const View& view) {
        return TransformPoint(Viewed().referencePosition, view.transform.matrix).y;
    };
    // Makes sure that the camera really is tilted, as otherwise the two checks below would prove
    // little.
    EXPECT_GT(std::fabs(Ahead(Main()).y), 0.02);
    EXPECT_NEAR(height(left), height(Main()), 0.01);
    EXPECT_NEAR(height(right), height(Main()), 0.01);
}

TEST_F(Cameras, BothTracksideGroupsKeepTheCarInThePictureAllLap) {
    session.SetUpRace(0, 3);
    ASSERT_TRUE(session.Load());
    session.Run(1);
    session.HandPlayerToAI();
    // Waits until the car is on its way, because the cameras are to follow a moving one.
    ASSERT_TRUE(session.RunUntil([] { return Viewed().velocity.Length() > 5; }, 60));
    cameraManager->SelectView(ViewType::firstTrackside, false);
    std::set<const void*> used;
    // Runs as the condition of RunUntil, so the picture is checked again and again along the way
    // and not just at the end.
    const auto allUsed = [&] {
        used.insert(cameraManager->GetActiveCamera());
        const Vec3 car = TransformPoint(Viewed().referencePosition, Main().transform.matrix);
        // The car's reference point must lie inside a cone that fits the height of the picture. At
        // 100 m and an angle of 30 degrees it may be up to 26.8 m off the middle. A car behind the
        // camera has a negative z and fails too.
        EXPECT_LT(std::hypot(car.x, car.y), car.z * std::tan(Main().vFov / 2))
            << cameraManager->GetActiveCameraName();
        EXPECT_LT(car.z, 150);
        // Stops at the first failure, so that the steps after it do not report the same thing over
        // and over. Otherwise it stops when as many different cameras have been in use as the
        // track has.
        return HasFailure() || used.size() == cameraManager->trackside->trackingCameras.size();
    };
    // Gives the new view time to take over before the first check, so that the driving camera is
    // not counted as a trackside one.
    session.Run(0.1);
    EXPECT_TRUE(session.RunUntil(allUsed, 400));
}

TEST_F(Cameras, TheSpectatorKeepsHisCameraUntilHeAsksForTheNext) {
    ASSERT_TRUE(session.Load());
    Tap(CC_CycleSpectator);
    const oxaCam::oxaBaseCam* nearest = cameraManager->GetActiveCamera();
    // The first press chooses the camera nearest to the car.
    EXPECT_EQ(nearest, cameraManager->trackside->FindNearestCamera(Viewed().referencePosition));
    Tap(CC_CycleSpectator);
    session.Run(1);
    // The second press goes on to the next camera. The car has not moved, so after a second at
    // this one the view would be back at the nearest if it still followed the car.
    EXPECT_EQ(cameraManager->GetActiveCameraName(), "TRACKING001");
    Tap(CC_CycleDriving);
    EXPECT_FALSE(cameraManager->IsFreeLookOn());

    for (const Control key : {CC_ToggleFreeLook, CC_CycleSwingman}) Tap(key);
    EXPECT_FALSE(cameraManager->IsFreeLookOn()) << "each view begins at its own place";
    Tap(CC_ToggleFreeLook);
    EXPECT_TRUE(cameraManager->IsFreeLookOn());
    // Opening the options has to end free look, which was switched on just before.
    GoToOptions(false);
    EXPECT_FALSE(cameraManager->IsFreeLookOn()) << "the menus need the mouse";
}

TEST_F(Cameras, TheSpectatorStepsThroughStaticOnesWhereThereAreNoOthers) {
    ASSERT_TRUE(session.Load());
    TracksideCameraManager& trackside = *cameraManager->trackside;
    trackside.staticCameras.resize(2);
    // Both cameras belong to the second group and have one zone, so the first group is left empty
    // once the tracking cameras are gone.
    for (oxaCam::oxaStaticCam& camera : trackside.staticCameras)
        camera.groups = ViewType::trackside2, camera.zones.assign(1, {});
    trackside.SetCamera(&trackside.staticCameras.front());  // the next line may delete the camera in use
    trackside.trackingCameras.clear();
    Tap(CC_CycleTracking);
    EXPECT_NE(cameraManager->GetActiveCamera(), nullptr) << "the first group has none";
    // The first press may choose the camera already in use, since it looks for the nearest. From
    // the second on, the camera has to change with each press, which with two of them means going
    // back and forth.
    for (int press = 0; press < 4; ++press) {
        const oxaCam::oxaBaseCam* const before = cameraManager->GetActiveCamera();
        Tap(CC_CycleSpectator);
        EXPECT_NE(cameraManager->GetActiveCamera(), nullptr);
        EXPECT_TRUE(press == 0 || cameraManager->GetActiveCamera() != before);
    }
}

TEST_F(Cameras, TheChaseCameraStandsBehindTheCarWhoeverWasSeenBefore) {
    ASSERT_TRUE(session.Load());
    AttachedCameraManager fresh;  // has read no car's cameras, as when the profile's car is not in the series
    const VehicleEntry& vehicle = *GetVehicleEntry(session.Slot().vehicleIndex);
    fresh.LoadVehicleCams(vehicle, &session.Slot());
    // A manager that has read nothing before must still take the distance from the car's cameras.
    // The second reading of the same car then has to leave the 9 alone.
    EXPECT_GT(fresh.GetCamera(AttachedKind::swingman)->radius, 3);
    fresh.GetCamera(AttachedKind::swingman)->radius = 9;
    fresh.LoadVehicleCams(vehicle, &session.Slot());
    EXPECT_EQ(fresh.GetCamera(AttachedKind::swingman)->radius, 9) << "where the player has swung it";
}

TEST_F(Cameras, FollowTheFieldInItsOrderAndComeBackWhenAVehicleLeaves) {
    session.SetUpRace(3, 2);
    ASSERT_TRUE(session.Load());
    session.Run(3);
    // Read once, before the taps, since the expected places are counted from it.
    const int32_t own = session.Slot().scoring->place;
    for (const auto& [key, places] :
         {std::pair{CC_ViewPrevVehicle, 1}, {CC_ViewMyVehicle, 0}, {CC_ViewNextVehicle, 3}}) {
        Tap(key);
        // The places run from 1 to 4 and wrap round. From place 4, one further gives (3 + 1) % 4 +
        // 1 = 1, and three further is the same as one back. The key for one's own car comes
        // between the two, so that both count from there.
        EXPECT_EQ(dynMan->GetViewedSlot()->scoring->place, (own - 1 + places) % 4 + 1);
        EXPECT_EQ(Viewed().viewMode, VehicleViewMode::cockpit);
    }
    // The player's own car is now seen from outside, so it may no longer be drawn as from the
    // cockpit.
    EXPECT_EQ(GetSlotGraphics(&session.Slot())->viewMode, VehicleViewMode::exterior);
    EXPECT_FALSE(cameraManager->SetViewedSlot(50) || cameraManager->SetViewedSlot(500));
    // Goes past the check in the camera manager and views an empty slot, as if its car had just
    // left. The next step has to bring the view back to the player.
    dynMan->SetViewedSlot(&session.Slot(50));
    session.Run(0.02);
    EXPECT_EQ(dynMan->GetViewedSlot(), dynMan->GetPlayerSlot());

    std::set<int32_t> types, slots;
    cameraManager->StartTvDirector(1, 2);
    EXPECT_TRUE(session.RunUntil(
        [&] {
            // Collects what the director shows. Within 60 s it has to use at least five types of
            // view and visit all four cars.
            types.insert(cameraManager->GetViewType()), slots.insert(cameraManager->GetAppliedViewedSlot());
            return types.size() >= 5 && slots.size() == 4;
        },
        60));
}

TEST_F(Cameras, AVehicleWithoutOnboardCamerasIsSeenFromTheDrivingCamera) {
    ASSERT_TRUE(session.Load());
    Tap(CC_CycleOnboard);
    ASSERT_EQ(cameraManager->GetViewType(), ViewType::onboard);
    // The catalogue hands out read-only entries, but the manager reads the cameras from this very
    // one, so changing a copy would have no effect.
    const_cast<VehicleEntry*>(GetVehicleEntry(session.Slot().vehicleIndex))->cameras.further.clear();
    cameraManager->ReloadViewedCameras();  // as when another vehicle is viewed
    session.Run(0.02);
    EXPECT_EQ(cameraManager->GetActiveCameraName(), "COCKPIT");
    EXPECT_EQ(Viewed().viewMode, VehicleViewMode::cockpit);
}

TEST_F(Cameras, SavedOnboardOnesCountForTheirVehicleUntilItsMakerChangesHis) {
    ASSERT_TRUE(session.Load());
    AttachedCameraManager& attached = *cameraManager->attached;
    // A copy, so that the test can give it other camera files without changing the catalogue.
    VehicleEntry vehicle = *GetVehicleEntry(session.Slot().vehicleIndex);
    const std::string vehicles = MakePath(Folder::vehicles);
    const auto load = [&](const std::string& folder) {
        vehicle.cameraFile = vehicles + folder + "\\cams.cam";
        attached.LoadVehicleCams(vehicle, nullptr);
        return attached.cameras.further.front().name;
    };
    // Both files have the same name, so only the folder can tell the two vehicles apart.
    for (const char* folder : {"One\\", "Two\\"}) session.Write(vehicles + folder + "cams.cam", "");
    const std::string own = load("One");
    attached.cameras.further.front().name = "EDITED";
    // The name was written directly into the list, so the mark that something has changed must be
    // set by hand before saving.
    attached.onboardEdited = true;
    ASSERT_TRUE(attached.SaveEditedOnboardCameras());
    EXPECT_EQ(load("Two"), own);
    EXPECT_EQ(load("One"), "EDITED");
    const auto inProfile = [&](const char* name) {
        return session.folder / platform::DiskPath(playerFile->GetProfileFolder() + name);
    };
    const auto saved = inProfile("onboard_One_cams.cfg"), older = inProfile("onboard_cams.cfg");
    // Renames the saved file to the form without a folder, which must still be read. It is named
    // back afterwards for the last check.
    std::filesystem::rename(saved, older);
    EXPECT_EQ(load("One"), "EDITED") << "its name had no folder once";
    std::filesystem::rename(older, saved);
    const auto changed = session.folder / platform::DiskPath(vehicles + "One\\cams.cam");
    // One hour ahead makes the vehicle's own file newer than the saved one, however coarse the
    // clock of the file system is. The saved cameras then no longer count.
    std::filesystem::last_write_time(changed,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(load("One"), own);
}

TEST_F(Cameras, AreSavedAndLoadedAndDoWithoutATracksFile) {
    // Has to happen before Load, which reads the file. Without trackside cameras the request is
    // refused and the view stays in the cockpit.
    std::filesystem::remove(session.folder / platform::DiskPath(trackCameraFile));
    ASSERT_TRUE(session.Load());
    EXPECT_FALSE(cameraManager->SelectView(ViewType::firstTrackside, false));
    EXPECT_EQ(cameraManager->GetViewType(), ViewType::cockpit);

    AttachedCameraManager& attached = *cameraManager->attached;
    attached.GetCamera(AttachedKind::swingman)->radius = 9;
    // Takes out both onboard cameras by their indices, so the key for them has nothing to show and
    // leaves the view as it was.
    attached.RemoveOnboardCameras(std::array<size_t, 2>{0, 1});
    Tap(CC_CycleOnboard);
    EXPECT_EQ(cameraManager->GetViewType(), ViewType::cockpit);
    ASSERT_TRUE(attached.SaveCamFile(playerFile->GetProfileFolder() + "cams.cfg"));
    TracksideCameraManager& trackside = *cameraManager->trackside;
    // The same name goes into both lists to see which one is searched first. The later check finds
    // the fixed camera, and finds it in spite of the small letter.
    trackside.staticCameras.emplace_back().name = trackside.trackingCameras.emplace_back().name = "Both";
    ASSERT_TRUE(trackside.SaveCamFile(session.Path() + std::string(trackCameraFile)));

    session.Unload();
    ASSERT_TRUE(session.Load());
    // Asks the manager again instead of using the references from above, since the session has
    // been unloaded and loaded in between. The 9 now comes from the file saved in the profile.
    EXPECT_EQ(cameraManager->attached->GetCamera(AttachedKind::swingman)->radius, 9);
    EXPECT_EQ(cameraManager->FindCamera("both")->GetKind(), oxaCam::oxaBaseCam::fixed);
    EXPECT_TRUE(cameraManager->SelectView(ViewType::trackside1, false));
    session.Run(0.1);
    EXPECT_FALSE(cameraManager->GetActiveCamera());  // neither trackside camera has an activation zone
}

TEST_F(Cameras, OfATrackMayLieInAnArchiveBesideItsScene) {
    // The archive is filled from the loose file, so this must come before that file is removed.
    // After that, the cameras can only come from the archive.
    session.Write("Forgeyard\\Locations\\Larkfield\\packed.mas",
                  PackArchive({{"Larkfield.cam", session.Read(trackCameraFile)}}));
    std::filesystem::remove(session.folder / platform::DiskPath(trackCameraFile));
    ASSERT_TRUE(session.Load());
    EXPECT_TRUE(cameraManager->SelectView(ViewType::trackside1, false));
    EXPECT_GT(CountAmbientEmitters(), 1) << "its sounds stand in the same file";
}

TEST(CameraShadows, ReachAsFarInTheCarAsThePlayerWants) {
    Session session(1, {}, Session::inSmallWindow);
    // Set before Load, and the range is checked without a step, so loading alone has to apply it.
    playerFile->shadows.current = 1;
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(cameraManager->GetActiveCameraName(), "COCKPIT");
    EXPECT_EQ(vidMan->trackScene->maxShadowRange, 50);
}

TEST(CameraSounds, StayWithTheirCamerasWhileOthersComeAndGo) {
    const Ears ears;
    Session session;
    ASSERT_TRUE(session.Load());
    // Works on three kinds of camera list in turn. The second camera gets a sound, which must stay
    // its own when the list grows and when the camera before it is removed.
    const auto check = [](auto& cameras, const auto& removeFirst) {
        cameras.resize(2);
        cameras[1].sound.name = "Copter_cam.wav";
        cameras[1].StartSound();
        const auto sound = cameras[1].running.sound;
        // Without a real sound, the comparison below would also hold for two empty ones.
        ASSERT_TRUE(sound);
        // One more than the capacity forces the vector to move its cameras to new memory, so a
        // sound tied to an address would be lost here.
        cameras.resize(cameras.capacity() + 1);
        removeFirst(std::array<size_t, 1>{0});
        // The camera with the sound has moved from index 1 to 0. The one that follows was added by
        // the second resize and must be silent. At least three cameras were there, so index 1
        // still exists.
        EXPECT_EQ(cameras[0].running.sound, sound);
        EXPECT_FALSE(cameras[1].running.sound);
    };
    AttachedCameraManager& attached = *cameraManager->attached;
    TracksideCameraManager& trackside = *cameraManager->trackside;
    check(attached.cameras.further, [&](auto first) { attached.RemoveOnboardCameras(first); });
    check(trackside.staticCameras, [&](auto first) { trackside.RemoveStaticCameras(first); });
    check(trackside.trackingCameras, [&](auto first) { trackside.RemoveTrackingCameras(first); });
}

TEST_F(Cameras, OffsetsTravelInThirtyOneBytes) {
    // A metre has 2048 steps: 0.5 gives 1024. Twenty metres would give 40960, which no short can
    // hold, so the value stops at 32767, and at -32767 on the other side.
    EXPECT_EQ(PackVec3ToShorts({20, -20, 0.5f}), (std::array<int16_t, 3>{32767, -32767, 1024}));
    ASSERT_TRUE(session.Load());
    // The slot without a car gives its number and then the short 0x8000, or -32768. The limits
    // above stop one short of that value, so it cannot be mistaken for an offset.
    EXPECT_EQ(PackViewedCameraOffsets(session.Slot(7)), (PackedCameraOffsets{7, 0x00, 0x80}));
    PackedCameraOffsets record = PackViewedCameraOffsets(session.Slot());
    // Byte 0 is the slot, and the shorts follow with the low byte first. Bytes 13 and 14 are the
    // seventh short, the x of the third camera: 0xFC00 is -1024, and -1024 / 2048 is -0.5.
    record[13] = 0x00, record[14] = 0xFC;  // moves the nose camera half a metre to the right
    UnpackViewedCameraOffsets(record);
    EXPECT_EQ(cameraManager->attached->GetCamera(AttachedKind::nose)->positionOffset.x, -0.5f);
    // Packing again must give the same bytes, so nothing is lost or rounded on the way through the
    // cameras.
    EXPECT_EQ(PackViewedCameraOffsets(session.Slot()), record);
    // No check follows for slot 200: the call only has to return.
    record[0] = 200;
    UnpackViewedCameraOffsets(record);

    session.Unload();
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(cameraManager->attached->GetCamera(AttachedKind::nose)->positionOffset.x, 0)
        << "a host's place is for his session";
}

TEST(CameraRules, AServerReplacesTheViewsThatItForbids) {
    // The row is the rule of the server, the column the view asked for. Rule 0 changes nothing,
    // rule 1 turns views 3 to 5 into 1, rule 2 does so with 0 as well, and rules 3 and 4 leave
    // only view 1 or view 4.
    constexpr int32_t allowed[5][6] = {
        {0, 1, 2, 3, 4, 5}, {0, 1, 2, 1, 1, 1}, {1, 1, 2, 1, 1, 1}, {1, 1, 1, 1, 1, 1}, {4, 4, 4, 4, 4, 4}};
    for (int32_t forced = 0; forced < 5; ++forced)
        for (int32_t view = 0; view < 6; ++view)
            EXPECT_EQ(ForcedView::Allow(view, forced), allowed[forced][view]);
}

TEST(CameraRules, TheGlanceAlongASlideFadesWithItsAngleAndAtLowSpeed) {
    // Gives a velocity in the car's axes, with forward as -z, that points sideways by the given
    // angle.
    const auto drift = [](float angle, float speed) {
        return GetDriftAngle({speed * std::sin(angle), 0, -speed * std::cos(angle)});
    };
    // At 30 m/s a slide of about 10 degrees counts nearly in full, while at 5 m/s only half of the
    // 0.1 rad is left. Rolling backwards is a slide of almost half a turn and must give no glance,
    // or the head would swing round.
    EXPECT_NEAR(drift(0.176f, 30), 0.175, 1e-3);
    EXPECT_NEAR(drift(-0.1f, 5), -0.05, 1e-3);
    EXPECT_NEAR(drift(-3.1415f, 30), 0, 1e-3);
}

}  // namespace
