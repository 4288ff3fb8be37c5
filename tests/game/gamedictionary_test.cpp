/*
 * Loads a dictionary file with one bad line and checks that exact matches are translated, while
 * other text, such as "pit" in small letters, comes back as it was.
 */
#include "game/gamedictionary.h"

#include <gtest/gtest.h>

#include "foundation/text.h"
#include "support/tracecapture.h"

namespace {

TEST(GameDictionary, TranslatesWhatItHas) {
    const TraceCapture trace;
    const TempFolder folder;
    GameDictionary dictionary;
    gameDictionary = &dictionary;
    EXPECT_FALSE(dictionary.Load("GAME.DIC"));
    EXPECT_EQ(TranslateText("Pit"), "Pit");
    folder.Write("GAME.DIC",
                 "\"Race\", =, \"Rennen\"\r\n\nnot a line\n\"Pit\", =, \"Box\"\n\"say \"a, b\"\", =, \"\"a, "
                 "b\" sagen\"\n");
    ASSERT_TRUE(dictionary.Load("GAME.DIC"));
    EXPECT_EQ(trace.Count("GAME.DIC, line 3 is not"), 1);
    const struct {
        const char *text, *translation;
    } cases[] = {
        {"Pit", "Box"}, {"pit", "pit"}, {"say \"a, b\"", "\"a, b\" sagen"}, {"", ""}, {"not", "not"}};
    for (const auto& c : cases) EXPECT_EQ(TranslateText(c.text), c.translation);
    gameDictionary = nullptr;
}

}  // namespace
