// Text helpers, threads and the trace log.
#include <gtest/gtest.h>

#include <atomic>

#include "foundation/text.h"
#include "foundation/thread.h"
#include "foundation/tracelog.h"
#include "support/tempfolder.h"

namespace {

TEST(Text, MatchesPatterns) {
    const struct {
        const char *name, *pattern;
        bool matches;
    } cases[] = {{"Road.GMT", "*.gmt", true},   {"road", "*.*", true},      {"road.gmt", "r??d*", true},
                 {"road.gmt2", "*.gmt", false}, {"aab", "*ab", true},       {"", "*", true},
                 {"road", "", false},           {"a.b.gmt", "a*.gmt", true}};
    for (const auto& c : cases)
        EXPECT_EQ(MatchesPattern(c.name, c.pattern), c.matches) << c.name << c.pattern;
}

TEST(Text, TakesPathsApart) {
    EXPECT_EQ(StripToFolder("a\\b.c\\d"), "a\\b.c\\");
    EXPECT_EQ(StripToFolder("a\\b.c/d"), "a\\b.c/");
    EXPECT_EQ(GetPathFileName("a\\b.c"), "b.c");
    EXPECT_EQ(GetPathFileName("a\\b/c.d"), "c.d");
    EXPECT_EQ(StripExtension("a\\b.c.d"), "a\\b.c");
    for (const char* name : {"a.b\\c", "../c"}) EXPECT_EQ(StripExtension(name), name);
    EXPECT_EQ(EscapeFileName("C:\\con.txt\\a:b?"), "C:\\+~63on.txt\\a+~3Ab+~3F");
    EXPECT_EQ(UnescapeFileName("C:\\+~63on.txt\\a+~3Ab+~3F"), "C:\\con.txt\\a:b?");
    EXPECT_EQ(SanitizeFileName("a.b/c+~41"), "a_b_c-~41");
}

TEST(Text, FormatsNumbers) {
    EXPECT_EQ(FormatThousands(999), "999");
    EXPECT_EQ(FormatThousands(1234007), "1,234,007");
    EXPECT_EQ(FormatDecimal1(2), "2");
    EXPECT_EQ(FormatDecimal1(12345.25f, true), "12,345.2");
    EXPECT_EQ(FormatDecimal1(999.97f, true), "1,000");
}

TEST(Thread, EventsPassEveryItemOn) {
    tTavik::Event given, taken;
    constexpr int count = 2000;
    std::atomic<int> item{0};
    int sum = 0;
    tTavik::Thread consumer([&](tTavik::Thread& self) {
        if (!self.Enter()) return;
        while (self.KeepRunning() && given.Wait()) {
            given.Reset();
            const int received = item;
            sum += received;
            taken.Set();
            if (received == count) break;
        }
        self.Leave();
    });
    ASSERT_TRUE(consumer.Start());
    EXPECT_FALSE(consumer.Start());
    for (int i = 1; i <= count; ++i) {
        item = i;
        given.Set();
        ASSERT_TRUE(taken.Wait(60000));
        taken.Reset();
    }
    EXPECT_TRUE(consumer.WaitFinished(60000));
    EXPECT_EQ(sum, count * (count + 1) / 2);
    EXPECT_FALSE(consumer.IsRunning());
}

TEST(Thread, StopEndsAWait) {
    int passes = 0;
    tTavik::Thread worker([&](tTavik::Thread& self) {
        if (!self.Enter()) return;
        while (self.KeepRunning()) {
            ++passes;
            self.SetWaitInterval(3600000);
        }
        self.Leave();
    });
    for (int run = 1; run <= 2; ++run) {
        ASSERT_TRUE(worker.Start());
        EXPECT_TRUE(worker.Stop(60000));
    }
    EXPECT_LE(passes, 2);
}

TEST(TraceLog, WritesWhatMattersAndHidesPasswords) {
    const TempFolder folder;
    TRACE(1, "before the file");
    TraceLog::Open("", "kelvane trace=2 +Password  \"open sesame\" +x");
    TRACE(2, "entry %d", 7);
    TRACE(3, "too fine");
    TRACE(1, "\xD6st and \xC4\x8C\xC3\xA1slav");  // the second word has a letter outside of Latin-1
    TraceLog::Close();
    const std::string log = folder.Read("trace.txt");
    EXPECT_THAT(log, testing::HasSubstr("before the file"));
    EXPECT_THAT(log, testing::HasSubstr("+Password  ####HIDDEN#### +x"));
    EXPECT_THAT(log, testing::ContainsRegex("\nservices_tes +[0-9]+: entry 7"));
    EXPECT_THAT(log, testing::HasSubstr("\xC3\x96st and \xC4\x8C\xC3\xA1slav")) << "in UTF-8";
    EXPECT_THAT(log, testing::Not(testing::HasSubstr("too fine")));
    EXPECT_THAT(log, testing::Not(testing::HasSubstr("sesame")));
}

TEST(TraceLog, KeepsWhatAnotherRunningProgramHasWritten) {
    const TempFolder folder;
    std::FILE* const other = platform::OpenLog("trace.txt");
    ASSERT_TRUE(other);
    std::fputs("first", other);
    std::fflush(other);
    TraceLog::Open("", "second");
    TraceLog::Close();
    EXPECT_THAT(folder.Read("trace.txt"), testing::ContainsRegex("first\n.*second"));
    std::fclose(other);
    TraceLog::Open("", "trace=all");
    TraceLog::Close();
    EXPECT_EQ(TraceLog::level, 3) << "which is no number";
    EXPECT_THAT(folder.Read("trace.txt"), testing::Not(testing::HasSubstr("first")));
}

}  // namespace
