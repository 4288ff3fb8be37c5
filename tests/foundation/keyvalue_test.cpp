/*
 * Checks KeyValueTree, which parses text into nested nodes that know their source, finds keys by
 * name and writes nodes back. The season lookups read the shared contentSettings, currentSeason
 * and currentContent, so their test sets these before it asks.
 */
#include "foundation/keyvalue.h"

#include <gtest/gtest.h>

#include "foundation/smartfile.h"

namespace {

// The second closing brace in a row has no block to close and is skipped, so Season = 2021 is
// still a child of the root.
constexpr const char* definition = R"(Mod Name = Example  // shown in menus
Season = 2020
{
  Opponents = 5
  Deep
  {
    Key = a = b
  }
}
}
Season = 2021
{
  Opponents = 9
}
Flag
Empty =
)";

TEST(KeyValueTree, ReadsBlocksAndWritesThemBack) {
    KeyValueTree tree;
    tree.ReadText(definition, "a.kvn");
    ASSERT_EQ(tree.root.CountChildren(), 5);
    EXPECT_EQ(tree.root.GetValue("mod name"), "Example");
    EXPECT_EQ(tree.root.GetValue("Flag"), "");
    EXPECT_EQ(tree.root.GetValue("none"), std::nullopt);
    // The number limits the depth of the search. Key lies below Season and Deep, two levels under
    // the root's children, so 1 is too little.
    EXPECT_EQ(tree.root.Find("Key", 1), nullptr);
    const KeyValueNode* key = tree.root.Find("KEY", 2);
    ASSERT_TRUE(key);
    EXPECT_EQ(key->value, "a = b");
    EXPECT_EQ(tree.GetSourceName(key->source), "a.kvn");
    EXPECT_EQ(tree.root.GetChild(0)->GetNext(), tree.root.GetChild(1));
    EXPECT_EQ(tree.root.GetChild(4)->GetNext(), nullptr);

    SmartFile file;
    ASSERT_TRUE(file.OpenWrite("?|tree"));
    // With true, Write goes on to the siblings that follow, which is why all five children come
    // back.
    tree.root.GetChild(0)->Write(file, 0, true);
    file.Close();
    KeyValueTree again;
    ASSERT_TRUE(again.ReadFile("?|tree"));
    EXPECT_EQ(again.root.CountChildren(), 5);
    EXPECT_EQ(again.root.Find("Key", 2)->value, "a = b");
    EXPECT_FALSE(again.ReadFile("?|none"));
}

TEST(KeyValueTree, AddsAndRemovesNodes) {
    KeyValueTree tree;
    tree.ReadText("A\nB\n", "first.txt");
    KeyValueNode* added = tree.AddNode("C", "3", "second.ini", nullptr, tree.root.GetChild(0));
    EXPECT_EQ(tree.root.GetChild(1), added);
    tree.RemoveNode(tree.root.GetChild(0));
    EXPECT_EQ(tree.root.GetChild(0), added);
    EXPECT_TRUE(tree.RemoveSourcesEnding(".INI"));
    EXPECT_FALSE(tree.RemoveSourcesEnding(".ini"));
    ASSERT_EQ(tree.root.CountChildren(), 1);
    EXPECT_EQ(tree.root.GetChild(0)->name, "B");
}

TEST(KeyValueTree, EndlessNestingIsHarmless) {
    std::string text;
    // With 200000 levels, code that called itself once per level could use up the stack.
    for (int i = 0; i < 200000; ++i) text += "a\n{\n";
    KeyValueTree tree;
    tree.ReadText(text, "deep");
    EXPECT_EQ(tree.root.CountChildren(), 1);
}

TEST(KeyValueTree, SeasonKeysComeFromTheNearestPlace) {
    contentSettings.ReadText(definition, "a.kvn");
    currentSeason = "2021";
    EXPECT_EQ(FindSeasonKey("Opponents")->value, "9");
    EXPECT_EQ(FindSeasonKey("Mod Name")->value, "Example");
    // Child 1 is the 2020 season. As the current content it comes before the current season, so 5
    // wins over 9.
    currentContent = FindSeasonNode()->parent->GetChild(1);
    EXPECT_EQ(FindSeasonKey("Opponents")->value, "5");
    EXPECT_EQ(FindKeyInTrees("Opponents", nullptr, FindSeasonNode())->value, "9");
    EXPECT_EQ(FindSeasonKey("none"), nullptr);
}

}  // namespace
