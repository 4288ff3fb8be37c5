// The sound system by itself, judged by what comes out.
#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "foundation/masmanager.h"
#include "game/settings/plrfile.h"
#include "sound/samplefiles.h"
#include "sound/soundman.h"
#include "support/dataroot.h"
#include "support/ears.h"

namespace {

using beepSoundSystem::beepSound;

constexpr double full = 0.25 * 0.7;  // amplitude of a tone in the middle, without reverb

struct Mixer : testing::Test, Ears, DataRoot {
    Mixer() {
        for (const int frequency : {400, 700, 1100})
            Write(std::to_string(frequency) + ".wav", ToneFile({double(frequency)}));
        soundMan->Enter();
        FaceAhead();
    }
    static void FaceAhead() {  // along -z, as a car stands
        soundSystem->SetListener({}, {0, std::numbers::pi_v<float>, 0});
    }
    static SoundPointer Loop(const char* name, int32_t flags = 0) {
        return LoadSound(name, 1, beepSound::loop, flags);
    }
    static int32_t Play(const SoundPointer& sound, const Vec3& at = {}, int32_t priority = 1) {
        return sound->Play(priority, at, {}, 1, 1, true);
    }
};

TEST_F(Mixer, GivesEachSoundItsSideAndItsFallOff) {
    const struct {
        Vec3 at;
        Attenuation law;
        int32_t flags;
        double left, right;
    } cases[] = {
        {{0, 0, -2}, {}, 0, 1, 1},
        {{2, 0, 0}, {}, 0, 1.6, 0.4},
        {{-2, 0, 0}, {}, 0, 0.4, 1.6},
        {{0, 0, 15}, {10, 0, 5}, 0, 0.5, 0.5},
        {{0, 0, 15}, {10, 1, 5}, 0, 0.125, 0.125},
        {{0, 0, 15}, {10, 1, 5, 3}, 0, 0.05, 0.05},
        {{500, 0, 0}, {}, beepSound::everywhere, 1, 1},
    };
    for (const auto& [at, law, flags, left, right] : cases) {
        const SoundPointer sound = Loop("400", flags);
        sound->attenuation = law;
        ASSERT_EQ(Play(sound, at), 0);
        const Heard heard = HearSettled();
        EXPECT_NEAR(heard.Amplitude(400, Heard::left) / full, left, 0.03 * left) << at.x << " " << at.z;
        EXPECT_NEAR(heard.Amplitude(400, Heard::right) / full, right, 0.03 * right) << at.x << " " << at.z;
    }
}

TEST_F(Mixer, SurroundSpeakersPlayItInFront) {
    for (const int32_t speakers : {6, 8}) {
        platform::AudioOutput::loopback = speakers;
        soundMan->Enter();
        FaceAhead();
        for (const Vec3& at : {Vec3(0, 0, -2), {0, 0, 2}, {2, 0, 0}}) {
            const SoundPointer sound = Loop("400");
            Play(sound, at);
            std::vector<float> samples(size_t(speakers) * Heard::rate / 10);
            GetSoundSystem().GetOutput()->Render(samples);
            std::vector<float> power(static_cast<size_t>(speakers));
            for (size_t i = 0; i < samples.size(); ++i) power[i % power.size()] += samples[i] * samples[i];
            // Newer versions of the library use the middle speaker too.
            EXPECT_GT(power[0] + power[1] + power[2], 0.85 * std::reduce(power.begin(), power.end()))
                << speakers;
            EXPECT_EQ(power[0] > 2 * power[1], at.x > 0) << speakers;
        }
    }
}

TEST_F(Mixer, ASingleSpeakerCountsAsSoonAsItIsChosen) {
    const SoundPointer sound = Loop("400");
    ASSERT_EQ(Play(sound, {2, 0, 0}), 0);
    for (const int32_t speakers : {2, 1}) {
        playerFile->outputChannels.SetClamped(speakers);
        soundSystem->Update();
        const Heard heard = HearSettled();
        EXPECT_EQ(heard.Level(Heard::left) > 1.1 * heard.Level(Heard::right), speakers == 2);
    }
}

TEST_F(Mixer, KeepsTheChannelsOfAStereoSampleFromAnArchiveApart) {
    Write("Pack\\tones.mas", PackArchive({{"both.wav", ToneFile({400, 700})}}));
    SampleFolders folders;
    folders.Add(Path() + "Pack\\");
    const SoundPointer sound = Loop("Pack\\both");
    ASSERT_TRUE(sound);
    EXPECT_FLOAT_EQ(sound->duration, 0.5f);
    Play(sound);
    const Heard heard = HearSettled();
    EXPECT_GT(heard.Amplitude(400, Heard::left), 50 * heard.Amplitude(700, Heard::left));
    EXPECT_GT(heard.Amplitude(700, Heard::right), 50 * heard.Amplitude(400, Heard::right));
}

TEST_F(Mixer, ShiftsWhatApproachesUpOnceHoweverOftenItIsUpdated) {
    const SoundPointer sound = Loop("400");
    sound->Play(1, {0, 0, -20}, {0, 0, 60}, 1, 1.5f, false);
    for (int frame = 0; frame < 5; ++frame) soundSystem->Update();
    EXPECT_NEAR(HearSettled().Loudest(500, 1000), 600 * std::sqrt(1.2 / 0.8), 5);
}

TEST_F(Mixer, TheLeastAudibleSoundYieldsItsVoice) {
    soundSystem->SetVoiceCount(2);
    const SoundPointer near = Loop("400"), far = Loop("700"), late = Loop("1100");
    Play(near, {0, 0, 10}), Play(far, {0, 0, 20});
    EXPECT_EQ(Play(late, {0, 0, 30}), 1);
    EXPECT_EQ(Play(late, {0, 0, 30}, 3), 0);
    EXPECT_EQ(std::pair(near->IsPlaying(), far->IsPlaying()), std::pair(true, false));
    EXPECT_LT(HearSettled().Amplitude(700), 0.001);
}

TEST_F(Mixer, ASoundThatWaitsForTheUpdateKeepsItsVoiceUntilItHasEnded) {
    soundSystem->SetVoiceCount(1);
    const SoundPointer once = LoadSound("400", 1), other = Loop("700");
    EXPECT_EQ(once->Play(1, {}, {}, 1, 1, false), 0);
    EXPECT_EQ(Play(other, {0, 0, 9}), 1);
    soundSystem->Update();
    EXPECT_EQ(once->GetStatus(), beepSound::playingOnce);
    Hear(0.6);
    EXPECT_EQ(Play(other, {0, 0, 9}), 0);
    EXPECT_EQ(std::pair(once->GetStatus(), other->GetStatus()), (std::pair<int32_t, int32_t>(2, 1)));
}

TEST_F(Mixer, LoopsAndHandsOverWithoutAClick) {
    soundSystem->SetVoiceCount(1);
    const SoundPointer first = Loop("400"), second = Loop("400");
    Play(first);
    Heard heard = Hear(1.1 + 1 / 1600.0);  // past the loop's seam, to a crest of the wave
    const float smooth = heard.LargestStep();
    EXPECT_LT(smooth, 1.1 * 0.25 * 2 * std::numbers::pi * 400 / Heard::rate);
    first->Stop();
    Play(second);
    heard.Append(Hear(0.1 + 1 / 1600.0));
    EXPECT_EQ(second->Play(1, {}, {}, 0.001f, 1, true), 1);
    heard.Append(Hear(0.1));
    EXPECT_LT(heard.LargestStep(), 2 * smooth);
    EXPECT_LT(Hear(0.1).Peak(), 1e-4);
}

TEST_F(Mixer, FiltersAndEchoes) {
    Write("high.wav", ToneFile({8000}));
    const SoundPointer high = Loop("high"), beep = LoadSound("700", 1);
    high->SetFilter(platform::AudioFilter::lowPass, 500);
    Play(high);
    EXPECT_LT(HearSettled().Level(), 0.03);
    high->Stop();

    const Vec3 left(1, 0, 0);
    soundMan->reverbWetLevel = 1;
    soundSystem->SetMasterReverb(1, 0.02f, 0);
    soundSystem->SetSpeakerReverb(1, 0, &left);
    Write("hiss.wav", ToneFile({300, 1234}));
    const SoundPointer other = LoadSound("hiss", 1);
    Play(beep), Play(other);
    Hear(0.52);
    const Heard tail = Hear(0.5);
    EXPECT_GT(tail.Level(Heard::left), 0.003);
    EXPECT_GT(tail.Level(Heard::left), 1.2 * tail.Level(Heard::right));
}

TEST_F(Mixer, AStreamPlaysWhatItCanOfItsFilesInTurnAndWaitsOutAPause) {
    Write("bad.wav", "RIFF nothing more");
    const StreamPointer stream = soundSystem->CreateStream();
    stream->OpenFile({"1100.wav"});
    const SoundRequest files[] = {{"none.wav"}, {"400.wav", 0.5f}, {"bad.wav"}, {"700.wav"}};
    stream->Open(files, false);
    stream->SetVolume(0.5f);
    EXPECT_NEAR(HearSettled().Amplitude(400, Heard::right), full / 2, 0.005);
    PauseAllSounds();
    EXPECT_LT(HearSettled(1).Peak(), 1e-4);
    ResumeAllSounds();
    Hear(0.4);
    EXPECT_NEAR(HearSettled().Amplitude(700), full, 0.01);
    Hear(0.5);
    EXPECT_FALSE(stream->IsActive());
}

TEST_F(Mixer, NamesABadFileOnceAndOutlivesItsOwnShutdown) {
    Write("bad.wav", ToneFile({400}).substr(0, 30));
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(Loop("none") || Loop("bad"));
    EXPECT_EQ(CountOf(ReadTrace(), "\"none.wav\" is missing"), 1u);
    EXPECT_EQ(CountOf(ReadTrace(), "\"bad.wav\" is damaged"), 1u);

    const SoundPointer sound = Loop("400");
    const StreamPointer stream = soundSystem->CreateStream();
    EXPECT_EQ(sound->Play(1, {}, {}, 1, std::nanf(""), true), 1);
    Play(sound), stream->OpenFile({"700.wav"});
    soundMan->Exit();
    soundMan->Enter();
    EXPECT_FALSE(soundSystem->IsValidSound(sound.get()));
    EXPECT_EQ(Play(sound), 1);
    stream->OpenFile({"700.wav"});
    EXPECT_LT(Hear(0.1).Peak(), 1e-4);
}

TEST_F(Mixer, MusicGoesRoundItsFolderAndFadesOut) {
    Write("Forgeyard\\Music\\a.wav", ToneFile({400})), Write("Forgeyard\\Music\\b.wav", ToneFile({700}));
    soundMan->Enter();
    StartMusic();
    std::vector<bool> low;
    for (int piece = 0; piece < 3; ++piece) {
        UpdateMusic(0.1);
        low.push_back(Hear(0.6).Amplitude(400) > 0.1);
    }
    EXPECT_TRUE(low[0] != low[1] && low[0] == low[2]);
    UpdateMusic(0.1);
    const double full = HearSettled().Level();
    FadeOutMusic();
    UpdateMusic(0.75);
    EXPECT_NEAR(HearSettled().Level() / full, 0.25, 0.02);
}

TEST(NoSound, TakesOneLineOfTheLog) {
    for (const auto& [commandLine, line] :
         {std::pair{"+NoSound", "Sound is switched off"}, {"", "Could not create sound system"}}) {
        setenv("ALSOFT_DRIVERS", "none", 1);
        DataRoot root;
        soundMan->noSound = false;
        soundMan->ParseCommandLine(commandLine);
        soundMan->Enter();
        StartMusic(), UpdateMusic(1), PlayNotificationSound(Notification::welcome), PlayRandomThunder(1);
        EXPECT_FALSE(soundSystem || IsMusicPlaying());
        EXPECT_EQ(CountOf(root.ReadTrace(), line), 1u);
    }
}

}  // namespace
