// The presentation before a race, the helicopter, the letterbox and its logos.
#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "ai/path/aidatabase.h"
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/presentation/cinematicplayer.h"
#include "camera/presentation/gridwalk.h"
#include "camera/presentation/letterboxandlogos.h"
#include "camera/replay/replayman.h"
#include "camera/tracksidecameramanager.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "racecontrol/trackside/trackobjects.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"
#include "scene/view.h"
#include "support/session.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

// Steps a race session through the camera work that comes before the start and compares cameras,
// views and logos with what they should be at given moments. StartRace must come first, since it
// loads the track that the tests need. With true the game itself runs the presentation; with false
// a test can drive a CinematicPlayer or Gridwalk of its own. Begin gives such a player its script,
// and the test then calls Update on it.
struct Presentation : testing::Test {
    Session session;

    void StartRace(bool presented) {
        session.SetUpRace(3, 2);
        playerFile->Current().gridWalkthrough.SetClamped(presented);
        ASSERT_TRUE(session.Load());
    }
    bool IsWalking() const { return cameraManager->GetActiveCameraName() == "GRIDWALK_CAM"; }
    void Begin(CinematicPlayer& player, std::string_view events) {  // ";" ends a line, "|" an event
        std::string text = "PreRacePresentation\n{\nCinematicEvent\n{\n";
        // "Type=WAIT;Time=1|Type=SCRIPT_END" becomes a block of two lines and a second block of
        // one. A bar closes the open brace and opens the next, so the first and last braces are
        // added outside the loop.
        for (const char c : events)
            text += c == ';' ? "\n" : c == '|' ? "\n}\nCinematicEvent\n{\n" : std::string{c};
        session.Write("Forgeyard\\Locations\\Larkfield\\Larkfield.cin", text + "\n}\n}\n");
        ASSERT_TRUE(player.LoadTrackScript() && player.StartPresentation());
        player.Begin();
    }
};

TEST_F(Presentation, WalksDownTheGridAndThenLetsTheRaceBegin) {
    StartRace(true);
    session.Run(1);
    EXPECT_EQ(dynMan->GetViewedSlot()->scoring->place, 1);
    View& middle = *cameraManager->GetActiveView();
    // The side views must exist before the walk, since the loop below looks up LEFTVIEW by name
    // and uses it at once.
    cameraManager->attached->sideViews.SetupSideViews(middle);
    ASSERT_TRUE(session.RunUntil([&] { return IsWalking(); }, 4));
    std::array<float, 4> nearest{99, 99, 99, 99};
    Vec3 last = middle.GetPosition();
    int frames = 0;
    ASSERT_TRUE(session.RunUntil(
        [&] {
            if (!IsWalking()) return true;
            // The counter rises in the first operand, so once a look. The tap at 250 pauses, the
            // one at 300 resumes, and 275 lies between them.
            if (++frames == 250 || frames == 300) TapControl(CC_Pause);  // a pause does not lose the picture
            EXPECT_TRUE(frames != 275 || game->IsPaused());
            const Vec3 now = middle.GetPosition();
            EXPECT_EQ(middle.scene->FindView("LEFTVIEW")->GetPosition(), now);
            // exchange hands back the old position while it stores the new one, so this is the way
            // moved since the last look.
            EXPECT_LT((now - std::exchange(last, now)).Length(), 0.1f);
            // The view's position has the opposite sign of a place on the track, so the sum gives
            // the distance: a grid place at x = 10 and a view at x = -8 are 2 apart. Each place
            // keeps its smallest distance, starting from 99.
            for (int place = 0; float& distance : nearest)
                distance = std::min(distance, (aiDatabase->GetGridLocation(place++).position + now).Length());
            return false;
        },
        60));
    for (const float distance : nearest) EXPECT_LT(distance, 5);
    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::countdown; }, 5));
    EXPECT_FALSE(cameraManager->scriptControl);
    // The view went to the car in first place at the beginning; by the countdown it must be back
    // with the player.
    EXPECT_EQ(dynMan->GetViewedSlot(), &session.Slot());
    EXPECT_EQ(cameraManager->GetActiveCamera(), cameraManager->GetPreferredAttachedCamera());
}

TEST_F(Presentation, TheScriptMayLieInTheTracksArchive) {
    // The loose script goes and the archive comes before the track is loaded, so the script can be
    // found in the archive only.
    std::filesystem::remove(session.folder / "Forgeyard/Locations/Larkfield/Larkfield.cin");
    session.Write(
        "Forgeyard\\Locations\\Larkfield\\script.mas",
        PackArchive({{"Larkfield.cin", "PreRacePresentation\n{\nCinematicEvent\n{\nType=WAIT\n}\n}\n"}}));
    StartRace(false);
    CinematicPlayer player;
    EXPECT_TRUE(player.LoadTrackScript() && player.StartPresentation());
}

TEST_F(Presentation, TheWalkEndsAtTheLastCarThatWasThereWhenItBegan) {
    StartRace(false);
    const auto setOpponents = [&](int32_t controlMode) {
        for (int i = 1; i <= 3; ++i) session.Car(i).controlMode = controlMode;
        dynMan->BuildSlotMap();
    };
    const int32_t driven = session.Car(1).controlMode;
    // The walk is made while the three opponents count as unloaded, and they return right after.
    // It has to end by the cars it found when it was made.
    setOpponents(unloadedVehicle);
    Gridwalk walk;
    setOpponents(driven);
    // Each check moves the walk on by one graphics step, and Step returns true at the end.
    EXPECT_TRUE(session.RunUntil([&] { return walk.Step(float(vidMan->graphicsStep)); }, 30));
}

TEST_F(Presentation, CanBeSkippedOrLeftInTheMiddleOfTheWalk) {
    StartRace(true);
    ASSERT_TRUE(session.RunUntil([&] { return IsWalking(); }, 4));
    // A restart in the middle of the walk must bring the walk up again, and so must the later
    // restart after a skip.
    session.Restart();
    ASSERT_TRUE(session.RunUntil([&] { return IsWalking(); }, 4));
    TapKey(ScanCode::space);
    session.Run(0.5);
    EXPECT_EQ(game->GetSessionPhase(), SessionPhase::countdown);
    EXPECT_TRUE(cameraManager->IsAttachedCurrent() && !IsWalking() && !cameraManager->scriptControl);
    session.Restart();
    ASSERT_TRUE(session.RunUntil([&] { return IsWalking(); }, 4));
}

TEST_F(Presentation, EventsRunInTurnAndThoseNotUnderstoodAreSkipped) {
    StartRace(false);
    // The seconds are the running time of the whole script. In the first case 1 s and two waits of
    // 0.5 s make 2; in the second, Wait=no lets the next event start at once, so 1.5 s remain
    // instead of 2.5. Events with probability 0, an unknown type or no type take no time, and
    // SCRIPT_END keeps the later camera from being selected.
    const struct {
        std::string_view events;
        double seconds;
        std::string_view camera;
    } cases[] = {
        {"Type=camera_select;Camera=NOSECAM;Time=+1|Type=WAIT;Time=0.5;Iterations=2", 2, "NOSECAM"},
        {"Type=WAIT;Time=1;Wait=no|Type=WAIT;Time=1.5", 1.5, "TVCOCKPIT"},
        {"Type=CAMERA_SELECT;Camera=NOSECAM;Probability=0;Time=9", 0, "TVCOCKPIT"},
        {"Type=DANCE;Time=9|Type=CAMERA_SELECT;Camera=<any trackside>;Time=9|"
         "Type=CAMERA_TARGET_SELECT;Position=5;Driver=<PLAYER>;Time=9|Type=COMMENTARY_STOP",
         0, "TVCOCKPIT"},
        {"Type=CAMERA_SET_LAST;Camera=COCKPIT|Type=CAMERA_SELECT;Camera=<last>|Time=9", 0, "COCKPIT"},
        {"Type=SCRIPT_END|Type=CAMERA_SELECT;Camera=NOSECAM", 0, "TVCOCKPIT"}};
    for (const auto& [events, seconds, camera] : cases) {
        // Cases that select nothing expect this camera, so what the case before has left must not
        // remain.
        cameraManager->SetActiveCameraByName("TVCOCKPIT");
        CinematicPlayer player;
        Begin(player, events);
        const double start = session.Time();
        // The comma updates the player once per check and then asks whether it is done. The limit
        // of 5 s ends a case in which a skipped event's 9 s were waited for, and the time check
        // then fails.
        session.RunUntil([&] { return player.Update(), !player.IsRunning(); }, 5);
        EXPECT_NEAR(session.Time() - start, seconds, 0.15) << events;
        EXPECT_EQ(cameraManager->GetActiveCameraName(), camera) << events;
    }
}

TEST_F(Presentation, ComesBackToItsCameraAfterOtherVehiclesHaveBroughtTheirOwn) {
    StartRace(false);
    AttachedCameraManager& attached = *cameraManager->attached;
    attached.onboardEdited = true;  // once saved, edited cameras are read anew for each vehicle
    ASSERT_TRUE(attached.SaveEditedOnboardCameras());
    oxaCam::oxaBaseCam& besideTrack = cameraManager->trackside->trackingCameras.front();
    // Now an attached and a trackside camera share one name, so finding the original again by name
    // alone could give the wrong one.
    besideTrack.name = "ONBOARD001";
    for (const bool onboard : {true, false}) {
        const auto shows = [onboard] {
            return cameraManager->GetActiveCameraName() == "ONBOARD001" &&
                   cameraManager->IsAttachedCurrent() == onboard;
        };
        cameraManager->SetActiveCamera(onboard ? attached.FindCamera("ONBOARD001") : &besideTrack);
        CinematicPlayer player;
        Begin(player, "Type=CAMERA_SELECT;Camera=<original>");
        // The other vehicle brings its own attached cameras, so the one that was current at Begin
        // has to be found again.
        cameraManager->SetViewedSlot(session.Slot(1).index);
        cameraManager->SetActiveCameraByName("COCKPIT");
        player.Update();
        EXPECT_TRUE(shows());
        cameraManager->SetActiveCameraByName("COCKPIT");
        // Stop must restore the original camera too, without an event that asks for it.
        player.Stop();
        EXPECT_TRUE(shows());
    }
}

TEST_F(Presentation, TheHelicopterFliesByTheTimeThatIsShown) {
    StartRace(false);
    Instance& helicopter = *FindTrackObject("HELICOPTER");
    session.Run(3);
    const Vec3 before = helicopter.GetPosition();
    session.Run(3);
    EXPECT_GT((helicopter.GetPosition() - before).Length(), 40);

    helicopter.Hide();  // drawing it would move the rotor's pictures on
    Material* const rotor = GetMaterialLibrary().FindMaterial("HELI");
    std::vector<MeshPart>& parts = helicopter.meshes.front()->parts;
    const auto blades = std::ranges::find(parts, rotor, &MeshPart::material);
    ASSERT_TRUE(rotor && blades != parts.end());
    // A value set by hand serves as a marker: if anything set the picture back during the next 0.1
    // s, it would be gone.
    blades->stageFrames[0] = 1;
    session.Run(0.1);
    EXPECT_EQ(blades->stageFrames[0], 1) << "nothing puts them back while time moves";
    helicopter.Show();

    TapControl(CC_InstantReplay);
    ASSERT_TRUE(session.RunUntil([] { return replayMan->viewActive && replayMan->GetTargetTime() < 1; }, 2));
    // Shown time is back near 3 s, where the first position was taken, while the live race is past
    // 6 s and its helicopter more than 40 away.
    session.RunUntil([] { return replayMan->GetTargetTime() > 3; }, 4);
    EXPECT_LT((helicopter.GetPosition() - before).Length(), 2);
}

TEST_F(Presentation, LogosTakeTurnsWhileTheLetterboxIsOpen) {
    StartRace(false);
    const auto after = [&](double seconds) { return session.Run(seconds), letterboxFade.GetLogo(); };
    EXPECT_EQ(after(2), LetterboxFade::productLogo);
    session.HandPlayerToAI();
    EXPECT_EQ(after(2), LetterboxFade::aiLogo);
    session.Slot().ToggleAIControl();
    // The AI logo outlasts its cause: it is still there 1 s after the AI lets go, and gone after 2
    // s.
    EXPECT_EQ(after(1), LetterboxFade::aiLogo);
    EXPECT_EQ(after(1), LetterboxFade::noLogo);
    pluginManager->hasUnapproved = true;
    EXPECT_EQ(after(1), LetterboxFade::pluginLogo);

    playerFile->allowHUDInCockpit.SetClamped(false);
    cameraManager->SetActiveCameraByName("COCKPIT");
    FadeScreenOut(2);
    // Half of a fade of 2 s has passed, hence the level 0.5. The fade in of 0 s below needs no
    // frame to take effect.
    session.Run(1);
    EXPECT_NEAR(letterboxFade.GetLevel(), 0.5f, 0.03f);
    FadeScreenIn(0);
    EXPECT_FALSE(letterboxFade.IsShowing());
    session.Run(0.02);  // one frame
    // Opening the letterbox must not bring back a HUD that the player has turned off for the
    // cockpit.
    EXPECT_FALSE(hudState.overlay.raceHudShown);
}

}  // namespace
