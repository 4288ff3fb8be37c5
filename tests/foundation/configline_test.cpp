/*
 * Checks ConfigLine, which holds one line of a settings file at a time: Normalize prepares the
 * text and returns its kind, and the Read methods then look up keys in that prepared text. One
 * object serves line after line, so a result depends on the latest Normalize. An output for which
 * the line has no usable value keeps what it held.
 */
#include "foundation/configline.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Text in quotes keeps its case, its blanks and its slashes, while the rest is put in capitals and
// loses its comment. A closing brace with a comment behind it counts as content, although its text
// is the same as that of a closing line.
TEST(ConfigLine, PreparesLinesAndTellsTheirKinds) {
    const struct {
        const char* line;
        const char* text;
        ConfigLine::Kind kind;
    } cases[] = {
        {"  Gear = ( 1, 2 )  \r\n", "GEAR = (1,2)", ConfigLine::content},
        {"Name=\"My Car // fast\" // the name", "NAME=\"My Car // fast\"", ConfigLine::content},
        {"", "", ConfigLine::empty},
        {" \t\r\n", "", ConfigLine::empty},
        {"end }", "END }", ConfigLine::closing},
        {"end } // not a closing", "END }", ConfigLine::content},
        {"  // nothing else", "", ConfigLine::comment},
        {"\xEF\xBB\xBFGear=1", "GEAR=1", ConfigLine::content},
    };
    ConfigLine line;
    for (const auto& c : cases) {
        EXPECT_EQ(line.Normalize(c.line), c.kind) << c.line;
        EXPECT_EQ(line.Text(), c.text);
    }
}

TEST(ConfigLine, ReadsNumbersByKey) {
    ConfigLine line;
    line.Normalize("Mass=(+1.5, -2e3, 1e999) Count=7 Big=99999999999 Text=\"a Count=9\" On=1 Size = 4");
    double a = 0, b = 0, c = 0;
    EXPECT_TRUE(line.ReadDoubles("mass", a, b, c));
    EXPECT_EQ(a, 1.5);
    EXPECT_EQ(b, -2000);
    // Numbers too large for their type are still read: 1e999 becomes infinity, and Big below stops
    // at the largest int.
    EXPECT_TRUE(std::isinf(c));
    int count = 0;
    EXPECT_TRUE(line.ReadInts("COUNT", count));
    EXPECT_EQ(count, 7);
    EXPECT_TRUE(line.ReadInts("Big", count));
    EXPECT_EQ(count, 2147483647);
    bool on = false;
    EXPECT_TRUE(line.ReadBools("On", on));
    EXPECT_TRUE(on);
    EXPECT_FALSE(line.ReadInts("Size", count));  // the key in the line is "Size "
    EXPECT_TRUE(line.ReadInts("Size ", count));
    EXPECT_EQ(count, 4);
    // A key must match as a whole, not just the end of COUNT.
    EXPECT_FALSE(line.ReadInts("ount", count));

    // When a line has too few values, those are stored, and the other outputs keep theirs.
    line.Normalize("Pos=(1,2)");
    float x = 9, y = 9, z = 9;
    EXPECT_FALSE(line.ReadFloats("Pos", x, y, z));
    EXPECT_EQ(x, 1);
    EXPECT_EQ(y, 2);
    EXPECT_EQ(z, 9);
    for (const char* bad : {"Pos=", "Pos=(", "Pos=nan", "Pos=x"}) {
        line.Normalize(bad);
        EXPECT_FALSE(line.ReadFloats("Pos", z)) << bad;
    }
    EXPECT_EQ(z, 9);
}

TEST(ConfigLine, ChangesNumbers) {
    // Each case starts from 10, so += gives 14 and /= gives 2.5. Division by zero is refused and
    // leaves the 10. The key must come first in the line, unlike for ReadInts.
    const struct {
        const char* line;
        double result;  // when the value was 10
        bool read;
    } cases[] = {{"Mass=4", 4, true},       {"Mass+=(4)", 14, true}, {"Mass-=4", 6, true},
                 {"mass*=4", 40, true},     {"Mass/=4", 2.5, true},  {"Mass/=0", 10, false},
                 {"X=1 Mass=4", 10, false}, {"Mass2=4", 10, false}};
    ConfigLine line;
    for (const auto& c : cases) {
        double value = 10;
        line.Normalize(c.line);
        EXPECT_EQ(line.ReadDoublesModified("Mass", value), c.read) << c.line;
        EXPECT_EQ(value, c.result) << c.line;
    }
}

TEST(ConfigLine, ReadsTexts) {
    ConfigLine line;
    std::string text = "old", second = "old";
    line.Normalize("Name=\"My Car\" Rest=1");
    EXPECT_TRUE(line.ReadQuoted("NAME", text));
    EXPECT_EQ(text, "My Car");
    EXPECT_FALSE(line.ReadQuoted("Rest", text));  // a text is read only for the line's first key
    line.Normalize("File=a b.txt");
    EXPECT_TRUE(line.ReadQuoted("File", text));
    EXPECT_EQ(text, "A B.TXT");
    for (const char* none : {"File=", "File=\"\"", "File"}) {
        line.Normalize(none);
        EXPECT_FALSE(line.ReadQuoted("File", text)) << none;
    }
    line.Normalize("X=1 Pair=left,right");
    EXPECT_TRUE(line.ReadTextPair("pair", text, &second));
    EXPECT_EQ(text + "|" + second, "LEFT|RIGHT");
    line.Normalize("Pair=one");
    EXPECT_TRUE(line.ReadTextPair("pair", text, &second));
    // The second text is still the one from the line before, because this line has no comma.
    EXPECT_EQ(text + "|" + second, "ONE|RIGHT");
}

}  // namespace
