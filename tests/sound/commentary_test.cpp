// The commentary: its scripts, the queue of its files, and the spotter.
#include "sound/commentary.h"

#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "foundation/masmanager.h"
#include "game/settings/plrfile.h"
#include "sound/soundman.h"
#include "sound/speech/commentaryqueue.h"
#include "sound/speech/spotter.h"
#include "support/dataroot.h"
#include "support/ears.h"
#include "world/vidman.h"

namespace {

struct Script : testing::Test, DataRoot {
    // The first letters of the files that the event "E" plays.
    std::string Say(const std::string& body, const CommentaryInputs& inputs = {},
                    const std::string& more = "") {
        Write("Forgeyard\\Commentary\\a", "a"), Write("Forgeyard\\Commentary\\b", "b");
        Write("script.ini", more + "Event=E\n{\n" + body + "\n}\n");
        CommentaryScript script;
        EXPECT_TRUE(script.ReadCommentaryScript("script.ini"));
        files = script.EvaluateCommentaryEvent(*script.FindCommentaryEvent("e"), inputs);
        std::string said;
        for (const SoundRequest& file : files) said += file.fileName.back();
        return said;
    }
    std::vector<SoundRequest> files;
};

TEST_F(Script, TestsNumbers) {
    const struct {
        std::string variable, test;
        double input;
        bool passes;
    } cases[] = {
        {"INPUT1", "5", 5, true},
        {"INPUT1", "5", 5.1, false},
        {"input1", "(2,5)", 5, true},
        {"INPUT1", ">= 2, <= 5", 2, true},
        {"INPUT1", "> 0, < 1", 0.5, true},
        {"INPUT1", "> 0, < 1", 0, false},
        {"INPUT1", "(> 0, < 1)", 1, false},
        {"INPUT2FLOATFUNC, 2, 0, 0", "14.5", 0, true},
        {"INPUT1ROUNDFUNC, 1, 10, 0", "8", 87.6, true},
        {"INPUT1INTFUNC, 1, 0, 60", "5", 125.9, true},
        {"INPUT1INTFUNC, 1, -1, 0", "(-1e301, 0)", 1e300, true},
        {"RANDOM", "(0, 1)", 7, true},
        {"SESSION", "0", 7, true},
        {"2.5", "2.5", 0, true},
        {"INPUT4", "(0, 9)", 1, false},
    };
    for (const auto& [variable, test, input, passes] : cases)
        EXPECT_EQ(Say("Variable=" + variable + "\n{\nValue=" + test + "\n{\nFile=a\n}\n}", {input, 7.25, 0}),
                  passes ? "a" : "")
            << variable << " " << test;
}

TEST_F(Script, GoesOnPastItsMistakes) {
    EXPECT_EQ(Say("File=a\nFile=none\nValue=x\nColour=red\nVolume=0.5\nPlayEvent=Nobody\nFile=b", {},
                  "MAS=none.mas\nEvent=\nOther=1\n"),
              "ab");
    EXPECT_EQ(std::pair(files[0].volume, files[1].volume), std::pair(1.f, 0.5f));
    for (const char* report : {"file \"none\"", "\"Value=x\"", "label \"Colour\"", "event \"Nobody\"",
                               "MAS file \"none.mas\"", "must have valid name", "root entry \"Other\""})
        EXPECT_EQ(CountOf(ReadTrace(), report), 1u) << report;
}

TEST_F(Script, EndsACircleOfEvents) {
    EXPECT_TRUE(Say("File=a\nPlayEvent=F\nPlayEvent=F", {}, "Event=F\n{\nFile=b\nPlayEvent=E\n}\n")
                    .starts_with("abab"));
    EXPECT_EQ(CountOf(ReadTrace(), "in a circle"), 1u);
}

struct Queue : testing::Test, DataRoot {
    void Ask(CommentaryEvent& event, double mark, float now = 0, bool force = false) {
        queue.QueueCommentaryEvent({&event, {mark}, now}, force, now);
    }
    double Next(float now) {
        const auto request = queue.TakeNext(now);
        return request ? request->inputs[0] : -1;
    }
    CommentaryQueue queue;
    CommentaryEvent plain, urgent;
};

TEST_F(Queue, PutsTheUrgentFirstAndDropsTheLast) {
    plain.spacing = -1, plain.pause = urgent.pause = 0, urgent.priority = 2;
    for (int mark = 0; mark < 20; ++mark) Ask(plain, mark);
    Ask(urgent, 99);
    EXPECT_EQ(Next(0), 99);
    for (int mark = 0; mark < 15; ++mark) EXPECT_EQ(Next(0), mark);
    EXPECT_EQ(Next(0), -1);
}

TEST_F(Queue, KeepsPausesSpacingLifetimeAndDetail) {
    plain.pause = 2, plain.spacing = 5;
    Ask(plain, 1), Ask(plain, 2), Ask(urgent, 3);
    EXPECT_EQ(Next(0), 1);
    queue.NoteSpeech(1);
    EXPECT_EQ(Next(2.9f), -1);
    EXPECT_EQ(Next(3), 3);
    Ask(plain, 4, 3);
    EXPECT_EQ(Next(13.1f), -1);
    plain.detail = 4;
    Ask(plain, 5, 20), Ask(plain, 6, 20, true);
    EXPECT_EQ(Next(20), 6);
    playerFile->spotterDetail.SetClamped(0);
    Ask(plain, 7, 30, true);
    EXPECT_EQ(Next(30), -1);
}

// The player drives along -z. The others stay where they are beside him, unless `Car` is told where they will
// be soon.
struct Spotting : testing::Test, Ears, DataRoot {
    static constexpr const char* calls[] = {"Clear",        "Clear Inside",   "Clear Outside",
                                            "Car Inside",   "Cars Inside",    "Car Outside",
                                            "Cars Outside", "Cars Both Sides"};
    Spotting() {
        std::string script;
        for (const char* call : calls)
            script += std::string("Event=") + call + "\n{\nSpacing=0\nBreak=0\n}\n";
        Write("Forgeyard\\Commentary\\Commentary.ini", script);
        soundMan->Enter();
        InitCommentary();
    }
    static SpotterCar Car(float left, float behind, std::optional<float> behindSoon = {}) {
        return {{{{{left, 0, behind}}, {{left, 0, behindSoon.value_or(behind)}}}}, 2, 2, 1, 1};
    }
    std::string Look(const std::vector<SpotterCar>& others, float after = 0.25f) {
        vidMan->graphicsTime = now += after;
        spotter.Judge(Car(0, 0), others, 10, now);
        UpdateCommentary();
        for (const char* call : calls)
            if (GetLastPlayTime(call) == now) return call;
        return "";
    }
    Spotter spotter;
    float now = 0;
};

TEST_F(Spotting, TakesTheConfiguredScriptBeforeThePlainOneAndTheEnglishLast) {
    commentaryFile = "Own.ini";
    for (const std::string file : {"CommentaryEnglish-USA.ini", "Own.ini"}) {
        Write("Forgeyard\\Commentary\\" + file, "Event=" + file + "\n{\n}\n");
        InitCommentary();
        vidMan->graphicsTime = ++now;
        UpdateCommentary();
        TriggerCommentaryEvent(file, true, 0, 0, 0);
        UpdateCommentary();
        EXPECT_EQ(GetLastPlayTime(file) == now, file == "Own.ini");
    }
}

TEST_F(Spotting, SpeaksWithTheFilesOfItsOwnSeries) {
    for (const std::string voice : {"first", "second"}) {
        Write("Forgeyard\\Commentary\\" + voice + ".mas", PackArchive({{"call.wav", voice}}));
        Write("Forgeyard\\Commentary\\Commentary.ini", "MAS=" + voice + ".mas\n");
        InitCommentary();
        const auto file = MasOpenFile("call.wav");
        ASSERT_TRUE(file);
        EXPECT_EQ(std::string(file->contents->begin(), file->contents->end()), voice);
    }
}

TEST_F(Spotting, ANewSessionCutsHimShortAndHearsEverythingAnew) {
    Write("Forgeyard\\Commentary\\long.wav", ToneFile({400}, 5));
    Write("Forgeyard\\Commentary\\Commentary.ini", "Event=Rare\n{\nSpacing=60\nFile=long.wav\n}\n");
    InitCommentary();
    vidMan->graphicsTime = 2;
    for (int session = 0; session < 2; ++session) {
        RestartCommentary();
        EXPECT_LT(HearSettled().Peak(), 1e-4);
        TriggerCommentaryEvent("Rare");
        UpdateCommentary();
        EXPECT_GT(HearSettled().Amplitude(400), 0.1);
    }
}

TEST_F(Spotting, CallsEachChangeOnceAndRemindsAfterAWhile) {
    EXPECT_EQ(Look({Car(3, 30), Car(15, 0)}), "");
    EXPECT_EQ(Look({Car(3, 8, -5)}), "");  // about to pass
    EXPECT_EQ(Look({Car(3, 1)}), "Car Inside");
    EXPECT_EQ(Look({Car(3, 1)}, 2.5f), "");
    EXPECT_EQ(Look({Car(3, 1)}, 1.8f), "Car Inside");
    EXPECT_EQ(Look({Car(3, 3), Car(3, -3)}), "");
    EXPECT_EQ(Look({Car(3, 1), Car(6, 0)}), "Cars Inside");
    EXPECT_EQ(Look({Car(3, 1), Car(-3, 0)}), "Cars Both Sides");
    EXPECT_EQ(Look({Car(3, 1), Car(-3, 7)}), "Clear Outside");
    EXPECT_EQ(Look({Car(-3, 1)}), "Car Outside");
    const std::string free = Look({Car(-3, 7)});
    EXPECT_TRUE(free == "Clear" || free == "Clear Outside") << free;
}

}  // namespace
