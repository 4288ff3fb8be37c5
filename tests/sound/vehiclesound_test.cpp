// A vehicle's sound files, and what it plays of them.
#include "sound/vehiclesound.h"

#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "sound/ambient/listenerreverb.h"
#include "sound/soundman.h"
#include "sound/vehicle/soundfile.h"
#include "support/ears.h"
#include "support/session.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"

namespace {

constexpr auto inside = VehicleSound::insideSet, outside = VehicleSound::outsideSet;

TEST(SoundFile, SetsSamplesRangesAndEffects) {
    DataRoot root;
    root.Write(
        "car.sfx",
        "VS_OUTSIDE_TIRE_SCRUB=0.5, a\\scrub.wav\nvs_outside_tire_scrub_fr=other.wav // keeps the gain\n"
        "VS_INSIDE_HORN = no.wav\nVS_INSIDE_WIND_NOISE=0.25,My car\\wind.wav from the left\n"
        "VS_INSIDE_MIRROR=My car\\motor of the mirror\n"
        "EngRPM=(7,1,2,3)\nEngRPMPower=(2.6, 100, 200, 0)\n"
        "EngineRPM=2\n{\nMinimumRPM=1000\n\nMaximumRPM=(3000)\nNaturalRPM=2000\n}\n"
        "EngRPMCoastInside=(2,10,20,15)\nEngineRPMWrong=1\nEngineLoadBlendInside=(0.6,0.2)\n"
        "TrannyPower2RPMTorqueOutside=(3000,90)\nShiftExp=2\nBrakeBlendSpeeds=(9,6)\nBrakeFadeSpeeds=(30,60)"
        "\n"
        "non-playerEngineVolumeMinimum=0.1\nplayerEngineVolumeMinimum=0.9\nScrubFreq=(2,oops)\n");
    VehicleSound sound;
    SampleChoice choice;
    EXPECT_FALSE(ReadVehicleSoundFile(sound, "none.sfx", choice));
    for (int time = 0; time < 2; ++time) ASSERT_TRUE(ReadVehicleSoundFile(sound, "car.sfx", choice));

    const auto request = [&](size_t side, size_t slot) {
        return std::pair(choice.requests[side][slot].fileName, choice.requests[side][slot].volume);
    };
    using Request = std::pair<std::string, float>;
    EXPECT_EQ(request(outside, SoundSlot::tireScrub + 3), Request("A\\SCRUB.WAV", 0.5f));
    EXPECT_EQ(request(outside, SoundSlot::tireScrub + 1), Request("OTHER.WAV", 0.5f));
    EXPECT_EQ(request(inside, SoundSlot::horn), Request("", 1));
    EXPECT_EQ(request(inside, SoundSlot::windNoise), Request("MY CAR\\WIND.WAV", 0.25f));
    EXPECT_EQ(request(inside, SoundSlot::mirror), Request("MY CAR\\MOTOR", 1)) << "what follows is a remark";
    const auto& sets = sound.banks[inside].sets;
    EXPECT_FLOAT_EQ(sets[EngineBank::power].ranges[3].maximum, 200 * radPerSecPerRpmF);
    EXPECT_FLOAT_EQ(sets[EngineBank::coast].ranges[2].GetNaturalRpm(), 15);
    EXPECT_FLOAT_EQ(sound.banks[outside].sets[EngineBank::coast].ranges[2].GetNaturalRpm(), 2000);
    EXPECT_FLOAT_EQ(sound.banks[inside].loadBlend.to, 0.401f);
    EXPECT_EQ(sound.banks[outside].whines[EngineBank::power].samples[1].fullTorque, 90);
    EXPECT_EQ(choice.attenuations[size_t(DistanceClass::shift)].exponent, 2);
    EXPECT_EQ(std::tuple(sound.brakes.blend.from, sound.engineVolume.minimum, sound.scrubFrequency[0]),
              std::tuple(60.f, 0.1f, 1.f));
    EXPECT_FLOAT_EQ(sound.brakes.fade.to, 200);
    EXPECT_EQ(CountOf(root.ReadTrace(), "Unknown engine RPM line"), 1u);
    EXPECT_EQ(CountOf(root.ReadTrace(), "SCRUBFREQ=(2,OOPS)"), 1u);
}

TEST(SoundFile, MayLieInTheCarsArchive) {
    Session session(1, [](StartFolder& folder) {
        const std::string wren = "Forgeyard\\Vehicles\\Wren\\";
        folder.Write(wren + "sounds.mas", PackArchive({{"wren.sfx", "ScrubFreq=(0.25,1,1,1)\n"}}, true));
        ASSERT_TRUE(DeleteFileForced(folder.Path() + wren + "wren.sfx"));
    });
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    EXPECT_EQ(session.Car().sound->scrubFrequency[0], 0.25f);
}

TEST(VehicleEffects, BrakesAndDirtHandOverFromTheLowSampleToTheHigh) {
    const struct {
        float wheelSpeed, dirt, low, high;
    } cases[] = {{5, 50, 0.5f, 0}, {30, 100, 1, 0}, {62.5f, 125, 0.75f, 0.25f}, {100, 200, 0, 1}};
    for (const auto& [wheelSpeed, dirt, low, high] : cases) {
        VehicleSound sound;
        sound.UpdateBrakes(wheelSpeed, sound.brakes.pressure);
        sound.UpdateDirtyTires(dirt, dirt, {});
        sound.TriggerEffect(200, 1, 1, 1);  // there is no such effect, but a peer may send any number
        EXPECT_NEAR(sound.GetEffectVolume(SoundSlot::brakesLow), low / 2, 1e-5);
        EXPECT_NEAR(sound.GetEffectVolume(SoundSlot::brakesHigh), high / 2, 1e-5);
        EXPECT_NEAR(sound.GetEffectVolume(SoundSlot::dirtyTireLow), low, 1e-5);
        EXPECT_NEAR(sound.GetEffectVolume(SoundSlot::dirtyTireHigh), high, 1e-5);
    }
}

// The player's car with tones for samples, alone on the track.
struct ToneCar : testing::Test, Ears {
    void SetUp() override {
        for (const int frequency : {300, 1000, 2200, 3000})
            session.Write("Forgeyard\\Sounds\\T\\" + std::to_string(frequency) + ".wav",
                          ToneFile({double(frequency)}));
        std::string file =
            "EngRPM=(0,500,4000,3000)\nEngRPM=(1,2000,5000,3000)\nEngineLoadBlendOutside=(0.2,0.6)\n"
            "playerEngineVolumeMinimum=1\n";
        for (const char* line : {"POWER_ENGINE_1=T\\300", "POWER_ENGINE_2=T\\1000", "POWER_ENGINE_4=T\\3000",
                                 "COAST_ENGINE_1=T\\2200", "HORN=T\\3000"})
            file += std::string("VS_OUTSIDE_") + line + "\n";
        session.Write("Forgeyard\\Vehicles\\Wren\\wren.sfx", file);
        session.Write("Forgeyard\\Vehicles\\default.sfx", "");
        ASSERT_TRUE(session.Load());
        sound = session.Car().sound.get();
        sound->SetInside(false);
        StopAllSounds();
        ResetListenerReverb();
    }
    Heard Frame(float rpm, float throttle) {
        sound->source = {soundSystem->GetListenerPosition() - sound->enginePosition,
                         {},
                         {},
                         rpm * radPerSecPerRpmF,
                         throttle};
        sound->Update();
        soundSystem->Update();
        return HearSettled();
    }

    Session session;
    VehicleSound* sound = nullptr;
};

TEST_F(ToneCar, BlendsItsEngineBySpeedAndThrottle) {
    constexpr double full = 0.25 * 0.7;  // amplitude of a tone without reverb
    const struct {
        float rpm, throttle;
        double low, high, coast;
    } cases[] = {{400, 1, 0, 0, 0},  {1500, 1, 1, 0, 0},          {2500, 0.6f, 0.75, 0.25, 0},
                 {9000, 1, 0, 1, 0}, {1500, 0.3f, 0.25, 0, 0.75}, {1500, 0.2f, 0, 0, 1}};
    for (const auto& [rpm, throttle, low, high, coast] : cases) {
        const Heard heard = Frame(rpm, throttle);
        for (const auto& [recorded, share] : {std::pair{300, low}, {1000, high}, {2200, coast}, {3000, 0}})
            EXPECT_NEAR(heard.Amplitude(float(recorded) * rpm / 3000) / full, share, 0.05)
                << rpm << " " << recorded;
    }
    playerFile->playerVolumeRatio.SetClamped(0);  // as when the player mutes his car in a session
    EXPECT_LT(Frame(1500, 1).Peak(), 0.001);
}

struct ToneField : ToneCar {
    ToneField() { session.SetUpRace(19, 5); }
};

TEST_F(ToneField, EnginesThatIdleAlikeDoNotHumAsOne) {
    playerFile->engineVolume.SetClamped(0.1f);  // all of them together must not reach the limiter
    const auto hearOthers = [&](int count) {
        StopAllSounds();
        for (int i = 1; i <= count; ++i) {
            VehicleSound& other = *session.Car(i).sound;
            other.SetInside(false);
            other.source = {soundSystem->GetListenerPosition(), {}, {}, 1500 * radPerSecPerRpmF, 1};
            other.Update();
        }
        soundSystem->Update();
        return HearSettled().Amplitude(150);
    };
    const double one = hearOthers(1);
    EXPECT_GT(one, 0.001);
    EXPECT_LT(hearOthers(19), 0.8 * 19 * one);
}

TEST_F(ToneCar, ALoopEndsWhenNobodyAsksForIt) {
    sound->TriggerEffect(SoundSlot::horn, 1, 1, 1);
    EXPECT_GT(Frame(0, 0).Amplitude(3000), 0.1);
    EXPECT_LT(Frame(0, 0).Peak(), 0.001);
}

TEST_F(ToneCar, FallsSilentWhenItIsHidden) {
    EXPECT_GT(Frame(1500, 1).Peak(), 0.1);
    session.Slot().shown = false;
    EXPECT_LT(Frame(1500, 1).Peak(), 0.001);
}

TEST_F(ToneCar, HearsItsSuspensionWorkAndTheDirtOnItsTyres) {
    auto& wheels = session.Car().frameState.wheels;
    for (FrameWheelRecord& wheel : wheels) wheel.springSpeed = wheel.pickup = 0;
    wheels[1].springSpeed = -2;
    wheels[2].pickup = 0.5f, wheels[2].pose.spin = -250;
    dynMan->UpdateVehicleFrame(session.Slot());
    EXPECT_NEAR(sound->GetEffectVolume(SoundSlot::dirtyTireLow), 0.75, 1e-5);
    EXPECT_NEAR(sound->GetEffectVolume(SoundSlot::dirtyTireHigh), 0.25, 1e-5);
    EXPECT_NEAR(sound->GetEffectVolume(SoundSlot::suspension), 0.2, 1e-5);
}

TEST_F(ToneCar, TuningHoldsTheEngineAndWritesAFileThatCanBeReadBack) {
    HoldKey(ScanCode::leftCtrl, true), HoldKey(ScanCode::y, true);
    session.Run(0.1);
    HoldKey(ScanCode::leftCtrl, false), HoldKey(ScanCode::y, false);
    session.Run(0.1);
    sound->SetInside(false);
    TapControl(CC_PitMenuIncrementValue);
    session.Run(0.3);
    EXPECT_NEAR(HearSettled().Loudest(600, 1000), 800, 5);
    EXPECT_NE(session.Read("engine.sfx").find("EngRPMPowerOutside=(1,  2000.00,999999.00,  3000.00)\n"),
              std::string::npos);
    VehicleSound again;
    SampleChoice choice;
    ASSERT_TRUE(ReadVehicleSoundFile(again, "engine.sfx", choice));
    EXPECT_NEAR(again.banks[outside].sets[EngineBank::power].ranges[0].GetNaturalRpm(), 3001.35, 0.02);
}

}  // namespace
