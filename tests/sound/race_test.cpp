// What is heard in a session on the example's content.
#include <gtest/gtest.h>

#include <set>

#include "../example/tools/kit/packarchive.h"
#include "ai/path/waypoint.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "camera/viewtypes.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/ambient/crowdexcitement.h"
#include "sound/ambient/listenerreverb.h"
#include "sound/ambient/stocksounds.h"
#include "sound/ambientsound.h"
#include "sound/commentary.h"
#include "sound/soundman.h"
#include "sound/speech/commentaryscript.h"
#include "sound/vehiclesound.h"
#include "support/ears.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "ui/sessionflow.h"
#include "vehicle/vehicle.h"

namespace {

constexpr std::string_view cameraFile = "Forgeyard\\Locations\\Larkfield\\Larkfield.cam";

struct Race : testing::Test, Ears {
    Heard Run(double seconds) {
        const double frame = session.stepsPerFrame * Game::stepLength;
        Heard heard;
        for (int64_t left = std::lround(seconds / frame); left > 0; --left) {
            session.Run(frame);
            heard.Append(Hear(frame));
        }
        return heard;
    }
    void StartRace(int opponents) {
        session.SetUpRace(opponents, 5);
        ASSERT_TRUE(session.Load());
        session.HandPlayerToAI();
        ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60));
    }
    Session session;
};

TEST_F(Race, TheEnginesPitchFollowsItsSpeedAndAPauseIsSilent) {
    ASSERT_TRUE(session.Load());
    TestWheel wheel;
    double throttle = 0;
    session.beforeStep = [&] { wheel.Drive(0, throttle, 1, 1); };
    std::vector<double> notes;
    for (const double pedal : {0.0, 1.0}) {
        throttle = pedal;
        Run(4);
        const double firings = session.Car().engineSpeed / radPerSecPerRpmF / 30;  // per second
        notes.push_back(Run(0.3).Loudest(0.7 * firings, 1.3 * firings));
        EXPECT_NEAR(notes.back(), firings, 0.04 * firings);
    }
    EXPECT_GT(notes[1], 3 * notes[0]);

    TapControl(CC_Pause);
    Run(0.2);
    EXPECT_LT(Run(0.3).Peak(), 0.001);
    TapControl(CC_Pause);
    Run(0.3);
    session.Step();  // time goes on between the last frame and the pause that the exit menu begins
    game->SetPaused(true);
    PauseAllSounds();
    Run(0.2);
    EXPECT_LT(Run(0.3).Peak(), 0.001);
    game->SetPaused(false);
    ResumeAllSounds();
    EXPECT_GT(Run(0.3).Level(), 0.03);
    EXPECT_EQ(
        CountOf(session.ReadTrace(), "Sound file") + CountOf(session.ReadTrace(), "commentary script\n"), 0u);
}

TEST_F(Race, APassingCarCrossesFromEarToEarAndFades) {
    playerFile->reverbWetVolume.SetClamped(0);
    StartRace(0);
    const Vehicle& car = session.Car();
    // The listener stands at a post on the left of the road and looks across it: cars come from his right.
    const Vec3 ahead = -car.orientation.Column(2),
               post = car.position + ahead * 60.f + car.orientation.Column(0) * 8.f;
    cameraManager->SelectView(ViewType::trackside1, false);
    const float yaw = car.angles.y + std::numbers::pi_v<float> / 2;
    const auto hearAt = [&](float past) {
        EXPECT_TRUE(session.RunUntil([&] { return Dot(car.position - post, ahead) > past; }, 20));
        StopAllSounds();
        soundSystem->SetListener(post, {0, std::numbers::pi_v<float> - yaw, 0});
        car.sound->Update();
        soundSystem->Update();
        return HearSettled(0.2);
    };
    const Heard coming = hearAt(-20), beside = hearAt(0), going = hearAt(20), gone = hearAt(120);
    EXPECT_GT(coming.Level(Heard::right), 2.5 * coming.Level(Heard::left));
    EXPECT_GT(going.Level(Heard::left), 2.5 * going.Level(Heard::right));
    EXPECT_LT(gone.Level(), beside.Level() / 3);
}

TEST_F(Race, FromTheCockpitACarIsHeardOnItsSideAndAFullGridDoesNotClip) {
    StartRace(19);
    EXPECT_EQ(GetCurrentVehicleEntry(), GetVehicleEntry(session.Slot().vehicleIndex)) << "for the menus";
    cameraManager->SelectView(ViewType::cockpit, false);
    const Heard start = Run(3);
    EXPECT_GT(start.Level(), 0.1);
    EXPECT_LE(start.Peak(), 1);
    EXPECT_GT(GetCrowdExcitement(), 0.5f);
    const Vehicle& car = session.Car();
    EXPECT_LT((soundSystem->GetListenerPosition() - car.position).Length(), 2);

    StopAllSounds();
    Hear(1);
    VehicleSound& other = *session.Car(1).sound;
    other.source.position = car.position + car.orientation * Vec3(4, 0, 0);
    other.Update();
    soundSystem->Update();
    const Heard heard = HearSettled();
    EXPECT_GT(heard.Level(Heard::left), 1.5 * heard.Level(Heard::right));
}

TEST_F(Race, AWallEchoesBesideTheCarAsItIsShown) {
    StartRace(0);
    cameraManager->SelectView(ViewType::cockpit, false);
    Run(0.1);
    const Waypoint& at = *session.Car().GetNearestWaypoint();
    for (const auto& [fromWall, echoes] : {std::pair{3.f, true}, {-50.f, false}}) {
        session.Car().sound->source.position = at.position + at.perpendicular * (fromWall - at.wallLeft);
        EXPECT_EQ(UpdateListenerReverb(), echoes) << fromWall;
    }
}

TEST_F(Race, OnTheOvalTheSpotterCallsTheSideOnce) {
    session.SelectTrack("Rookmoor");
    StartRace(1);
    const Vehicle& player = session.Car();
    ASSERT_TRUE(session.RunUntil(
        [&] { return player.velocity.Length() > 25 && session.Slot().scoring->phase == RacePhase::racing; },
        60));
    Vehicle& other = session.Car(1);
    float left = 30;
    session.beforeStep = [&] {
        const Vec3 place = player.GetReferencePosition() + player.orientation * Vec3(left, 0, 0);
        other.SetReferencePose(player.angles, place, false);
        other.velocity = player.velocity, other.angularVelocity = player.angularVelocity;
        other.acceleration = player.acceleration;
    };
    Run(3);
    const auto begin = float(session.Time());
    left = 4;
    Run(0.8);
    const float called = *GetLastPlayTime("Car Inside");
    EXPECT_GT(called, begin);
    Run(1.8);
    EXPECT_EQ(*GetLastPlayTime("Car Inside"), called);
    EXPECT_LT(*GetLastPlayTime("Car Outside"), begin);
}

TEST_F(Race, ACrashIsHeard) {
    StartRace(1);
    const Vehicle& car = session.Car();
    const auto& samples = car.sound->banks[VehicleSound::outsideSet].samples;
    cameraManager->SelectView(ViewType::swingman, false);
    const auto hears = [&](size_t first) {
        return std::ranges::any_of(std::span(samples).subspan(first, 5),
                                   &beepSoundSystem::beepSound::IsPlaying);
    };
    Run(0.1);
    EXPECT_FALSE(hears(SoundSlot::hitOtherCar));
    session.Car(1).SetReferencePose(car.angles, car.GetReferencePosition() + car.orientation * Vec3(0, 0, 6),
                                    true);
    session.Car(1).SetForwardSpeed(15);
    EXPECT_TRUE(session.RunUntil([&] { return hears(SoundSlot::hitOtherCar); }, 1));
}

TEST_F(Race, TheExampleSaysLapTimes) {
    CommentaryScript script;
    ASSERT_TRUE(script.ReadCommentaryScript("Forgeyard\\Commentary\\Commentary.ini"));
    for (const auto& [time, words] : {std::pair{84.75, "one twenty four point seven "},
                                      {65.0, "one oh five point zero "},
                                      {30.25, "thirty point two "}}) {
        std::string said;
        for (const SoundRequest& file :
             script.EvaluateCommentaryEvent(*script.FindCommentaryEvent("PlayerLaptime"), {time}))
            said += std::string(StripExtension(GetPathFileName(file.fileName))) + " ";
        EXPECT_EQ(said, words);
    }

    StartRace(0);
    session.Slot().scoring->SetLapTime(session.Slot().scoring->laps++, 65);
    for (const int32_t when : {1, 2}) {  // 1: outside races, 2: always
        playerFile->spotterLaptimes.SetClamped(when);
        TriggerLaptimeCommentary(session.Slot());
        Run(0.1);
        EXPECT_EQ(*GetLastPlayTime("PlayerLaptime") > 0, when == 2);
    }
}

TEST_F(Race, TheMenusHaveMusicAndTheMonitorHearsThePits) {
    StartMusic();
    UpdateMusic(0.1);
    EXPECT_GT(Hear(1).Level(), 0.01);
    playerFile->realtimeInMonitor.current = false;
    ASSERT_TRUE(session.Load());
    EXPECT_FALSE(IsMusicPlaying());

    GoToOptions(false);
    EXPECT_LT(HearSettled(0.5).Level(), 0.002);
    soundMan->Update();
    EXPECT_GT(Hear(3).Level(), 0.004);

    playerFile->soundFXVolume.SetClamped(0);
    soundMan->Update();
    EXPECT_LT(HearSettled(3).Peak(), 0.001);
    playerFile->soundFXVolume.SetClamped(1);
    soundMan->Restart();
    PauseAllSounds();  // as before the start of a race
    soundMan->Update();
    EXPECT_GT(Hear(3).Level(), 0.004);
}

TEST_F(Race, AReplayThatEndsAtTheMonitorFallsSilent) {
    StartRace(0);
    Run(1);
    const auto isCarHeard = [&] {
        return std::ranges::any_of(session.Car().sound->banks, [](const EngineBank& bank) {
            return std::ranges::any_of(bank.samples,
                                       [](const SoundPointer& one) { return one && one->IsPlaying(); });
        });
    };
    playerFile->realtimeInMonitor.current = false;
    options->monitorMode = true;
    replayMan->SetPlaybackMode(PlaybackMode::play);
    for (const bool shown : {true, false}) {
        replayMan->viewActive = shown;
        soundMan->Update();
        EXPECT_EQ(isCarHeard(), shown);
    }
    options->monitorMode = false;
}

TEST_F(Race, TheCrowdOfAReplayIsAsExcitedAsItWas) {
    session.SetUpRace(0, 5);
    ASSERT_TRUE(session.Load());
    const auto listen = [] {
        CrowdExcitement crowd;
        for (int i = 0; i < 40; ++i) crowd.Update(0.5f);
        return crowd.level;
    };
    EXPECT_LT(listen(), 0.9f) << "the race has not begun";
    replayMan->replayLoaded = true;
    EXPECT_GT(listen(), 0.9f) << "its start";
    replayMan->replayLoaded = false;
}

TEST_F(Race, RainGrowsFromLightToHeavy) {
    session.Write("light_rain.wav", ToneFile({400})), session.Write("heavy_rain.wav", ToneFile({700}));
    ASSERT_TRUE(session.Load());
    StopAllSounds();
    soundMan->stockSounds->UpdateRain(0.6f);
    soundSystem->Update();
    const Heard heard = HearSettled();
    EXPECT_NEAR(heard.Amplitude(400) / heard.Amplitude(700), 0.6 / 0.4, 0.3);
    const VehicleSound& car = *session.Car().sound;
    EXPECT_NEAR(car.GetEffectVolume(SoundSlot::lightRain) / car.GetEffectVolume(SoundSlot::heavyRain), 1.5,
                0.01);
}

TEST_F(Race, ACameraTakesTheListenerAndItsOwnSoundWithIt) {
    session.Write("Forgeyard\\Sounds\\Ambient\\hums.mas", PackArchive({{"Hum.wav", ToneFile({3000})}}));
    session.Write(cameraFile,
                  "StaticCam=A\n{\nSoundName=\"Hum.wav\"\nSoundParams=(1,1,1)\nListenerPos=(1,2,3)\n"
                  "ListenerVol=0.5\nActivationRadius=10\n}\n");
    ASSERT_TRUE(session.Load());
    TapControl(CC_CycleTracking);
    Run(0.1);
    EXPECT_EQ(soundSystem->GetListenerPosition(), Vec3(-1, -2, -3));
    EXPECT_NEAR(Run(0.1).Amplitude(3000), 0.25 * 0.7 * 0.5, 0.01);
    TapControl(CC_CycleSwingman);
    Run(0.1);
    EXPECT_LT(Run(0.1).Amplitude(3000), 0.01);

    for (const auto control : {CC_CycleTracking, CC_Pause, CC_CycleSwingman, CC_Pause})
        TapControl(control), Run(0.1);
    EXPECT_LT(Run(0.1).Amplitude(3000), 0.01) << "left during a pause";
}

std::string WrittenBlocks() {
    SmartFile file;
    EXPECT_TRUE(file.OpenWrite("?|blocks"));
    WriteAmbientSoundBlocks(file);
    file.Close();
    return *ReadWholeFile("?|blocks");
}

TEST_F(Race, EmittersComeFromTheCameraFileOrElseFromTheMeshes) {
    session.Write(cameraFile,
                  "AmbientSound=Generic\n{\nFile=light_rain.wav\nAttenuation=(20,0,4)\nPosition=(1,2,3)\n}\n"
                  "AmbientSound=Generic\n{\nPosition=(4,5,6)\nFile=light_rain.wav\n}\n"
                  "AmbientSound=Flare\n{\nPosition=(7,8,9)\n}\nAmbientSound=Crowd\n{\nInstance=Nowhere\n}\n");
    ASSERT_TRUE(session.Load());
    // Entries that make no sound here stay in the file.
    const std::string usual = "{\n  ATTENUATION=(75.000000, 0.750000, 2.500000)\n  ";
    EXPECT_EQ(
        WrittenBlocks(),
        "AMBIENTSOUND=generic\n{\n  FILE=LIGHT_RAIN.WAV\n  ATTENUATION=(20.000000, 0.750000, 4.000000)\n"
        "  POSITION=(1.000000, 2.000000, 3.000000)\n}\n"
        "AMBIENTSOUND=pithorn\n{\n  ATTENUATION=(30.000000, 0.450000, 1.500000)\n  INSTANCE=PITLIGHTIN\n}\n"
        "AMBIENTSOUND=GENERIC\n" +
            usual + "POSITION=(4,5,6)\n}\nAMBIENTSOUND=FLARE\n" + usual +
            "POSITION=(7,8,9)\n}\nAMBIENTSOUND=CROWD\n" + usual + "INSTANCE=NOWHERE\n}\n");

    const AmbientSoundEmitterBase* generic = GetAdjacentAmbientEmitter(nullptr, 0);
    const AmbientSoundEmitterBase* horn = GetAdjacentAmbientEmitter(generic, -1);
    RemoveAmbientEmitter(generic);
    StopAllSounds();
    soundSystem->SetListener(horn->position, {});
    UpdateAmbientSounds();
    EXPECT_LT(HearSettled(1).Level(), 0.01);
    TriggerPitHorn();
    UpdateAmbientSounds();
    EXPECT_GT(HearSettled().Level(), 0.05);

    RemoveAmbientEmitter(horn);
    session.Write(cameraFile, WrittenBlocks());
    LoadAmbientEmitters();
    EXPECT_EQ(CountAmbientEmitters(), 0) << "the last one that was deleted stays away";
}

TEST_F(Race, ATracksArchiveMayHoldACrowdOfItsOwn) {
    session.Write("Forgeyard\\Locations\\Larkfield\\crowd.mas", PackArchive({{"ours.wav", ToneFile({400})}}));
    session.Write(cameraFile, "AmbientSound=Crowd\n{\nFile=ours.wav\nPosition=(1,2,3)\n}\n");
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(GetAdjacentAmbientEmitter(nullptr, 0)->file, "OURS.WAV");
    EXPECT_EQ(CountOf(session.ReadTrace(), "OURS.wav\" is missing"), 0u);
}

TEST_F(Race, AnnouncementsTakeTurnsAndCanBeMuted) {
    constexpr double tones[] = {400, 600, 900};
    for (int i = 0; i < 3; ++i)
        session.Write(FormatText("Forgeyard\\Sounds\\Ambient\\announcer_%d.wav", i + 1),
                      ToneFile({tones[i]}, 0.3));
    ASSERT_TRUE(session.Load());
    StopAllSounds();
    ResetListenerReverb();
    AmbientSoundEmitterBase* announcer =
        CreateAmbientEmitterAt(AmbientKind::announcer, soundSystem->GetListenerPosition());
    ASSERT_TRUE(announcer);
    std::set<int> heard;
    for (int turn = 0; turn < 3; ++turn) {
        announcer->Trigger(1);
        const Heard now = HearSettled();
        for (int i = 0; i < 3; ++i)
            if (now.Amplitude(tones[i]) > 0.05) heard.insert(i);
        Hear(0.3);  // until the announcement has ended
    }
    EXPECT_EQ(heard.size(), 3u);
    announcer->Trigger(1);
    announcer->Trigger(0);
    EXPECT_LT(HearSettled().Level(), 0.01);
}

TEST(WithoutSound, TheTracksEmittersAreKeptForItsFile) {
    Session session;
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(CountOf(WrittenBlocks(), "INSTANCE=STAND"), 3u);
}

}  // namespace
