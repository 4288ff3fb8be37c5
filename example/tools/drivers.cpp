// Writes what a player chooses for himself: helmets with their descriptions, and the flags that consist of
// stripes, crosses and discs. For other nations the menus show "No picture".
#include <cmath>

#include "foundation/smartfile.h"
#include "kit/cards.h"
#include "kit/generator.h"

namespace {

constexpr Paint red{0.82f, 0.08f, 0.15f}, white{0.98f, 0.98f, 0.98f}, blue{0.02f, 0.22f, 0.58f},
    green{0, 0.55f, 0.28f}, yellow{1, 0.8f, 0.05f}, black{0.03f, 0.03f, 0.03f}, orange{1, 0.52f, 0.2f},
    sky{0.1f, 0.55f, 0.85f};

// --- flags

enum Pattern { bands, posts, nordicCross, cross, saltire, disc };

// The nationality is also the file's name. Stripes share the flag equally, so a wider one is made
// by repeating its paint: the Colombian yellow is two of four, half the flag.
struct Flag {
    const char* nationality;
    Pattern pattern;
    std::vector<Paint> paints;  // the ground's comes first where the pattern is a figure
};
const Flag flags[] = {{"Armenian", bands, {red, blue, orange}},
                      {"Austrian", bands, {red, white, red}},
                      {"Belgian", posts, {black, yellow, red}},
                      {"Bulgarian", bands, {white, green, red}},
                      {"Colombian", bands, {yellow, yellow, blue, red}},
                      {"Danish", nordicCross, {red, white}},
                      {"Dutch", bands, {red, white, blue}},
                      {"English", cross, {white, red}},
                      {"Estonian", bands, {sky, black, white}},
                      {"Finnish", nordicCross, {white, blue}},
                      {"French", posts, {blue, white, red}},
                      {"German", bands, {black, red, yellow}},
                      {"Hungarian", bands, {red, white, green}},
                      {"Icelandic", nordicCross, {blue, white, red}},
                      {"Indonesian", bands, {red, white}},
                      {"Irish", posts, {green, white, orange}},
                      {"Italian", posts, {green, white, red}},
                      {"Japanese", disc, {white, red}},
                      {"Lithuanian", bands, {yellow, green, red}},
                      {"Luxembourgian", bands, {red, white, sky}},
                      {"Monacon", bands, {red, white}},
                      {"Nigerian", posts, {green, white, green}},
                      {"Norwegian", nordicCross, {red, white, blue}},
                      {"Peruvian", posts, {red, white, red}},
                      {"Polish", bands, {white, red}},
                      {"Romanian", posts, {blue, yellow, red}},
                      {"Scottish", saltire, {blue, white}},
                      {"Spanish", bands, {red, yellow, yellow, red}},
                      {"Swedish", nordicCross, {blue, yellow}},
                      {"Thai", bands, {red, white, blue, blue, white, red}},
                      {"Ukrainian", bands, {blue, yellow}}};

Paint GetFlagPaint(const Flag& flag, float u, float v) {
    // A flag's width by its height; half the width of a cross's arm.
    constexpr float aspect = 1.5f, arm = 0.1f;
    const std::vector<Paint>& paints = flag.paints;
    // The place times the number of paints, cut to a whole number, is the stripe's index: with
    // three paints 0.7 gives 2.1 and so the last. u and v must stay below 1, which would index
    // past the end.
    if (flag.pattern == bands || flag.pattern == posts)
        return paints[size_t((flag.pattern == bands ? v : u) * float(paints.size()))];
    // Both distances are in flag heights, so that a disc is round and the two arms of an upright
    // cross are equally wide.
    const float x = std::fabs(u - (flag.pattern == nordicCross ? 0.37f : 0.5f)) * aspect,
                y = std::fabs(v - 0.5f);
    // How far the point lies within the figure's edge, negative outside. The smaller of x and y
    // belongs to the nearer arm of a cross. Dividing x by the aspect again makes the saltire's
    // arms run into the flag's corners.
    const float inside = flag.pattern == disc      ? 0.3f - std::hypot(x, y)
                         : flag.pattern == saltire ? arm - std::fabs(y - x / aspect)
                                                   : arm - std::min(x, y);
    // The third paint begins 0.042 within the edge and so reaches 0.058 to each side of an arm's
    // middle, against 0.1 for the whole arm.
    if (paints.size() > 2 && inside > arm / 2.4f) return paints[2];
    return Mix(paints[0], paints[1], Smooth(-0.006f, 0.006f, inside));
}

// --- helmets

struct Helmet {
    const char *name, *description;
    Paint (*paint)(float u, float v);  // u runs around from the back, v down from the crown
};
// u = 0 and u = 1 meet at the back, so a pattern that varies with u has to repeat a whole number
// of times. Sunburst's ten rays cover four fifths of the round at the crown and narrow to nothing
// at v = 0.4.
constexpr Helmet helmets[] = {
    {"Chequer", "White, with a chequered band.",
     [](float u, float v) {
         // Three rows of 24 columns, black where the sum is odd: u = 0.13 and v = 0.22 give 3 + 4
         // = 7. The even number of columns keeps the colours alternating across the back.
         return v > 0.2f && v < 0.35f && (int(u * 24) + int(v / 0.05f)) % 2 ? black : white;
     }},
    {"Ember", "Red, fading into yellow at the chin.",
     [](float, float v) { return Mix(red, yellow, Smooth(0.3f, 0.8f, v)); }},
    {"Midnight", "Black, with two thin golden rings.",
     [](float, float v) { return std::fabs(std::fabs(v - 0.28f) - 0.03f) < 0.012f ? yellow : black; }},
    {"Sunburst", "Blue, with white rays from the crown.",
     [](float u, float v) { return std::fabs(std::remainder(u * 10, 1.0f)) < 0.4f - v ? white : sky; }},
    {"Willow", "Green, with a white wave.", [](float u, float v) {
         // 37.7 is six times 2 pi, so six whole waves go around.
         return std::fabs(v - 0.27f - 0.04f * std::sin(u * 37.7f)) < 0.035f ? white : green;
     }}};

void WriteHelmet(const std::string& folder, const Helmet& helmet) {
    constexpr Paint visor{0.08f, 0.1f, 0.14f};
    Picture picture(256, 128);
    // The visor is tested first and so covers every helmet's pattern, around the front at u = 0.5.
    picture.Fill([&](float u, float v) {
        return std::fabs(u - 0.5f) < 0.2f && v > 0.38f && v < 0.62f ? visor : helmet.paint(u, v);
    });
    // `folder` has to end with a backslash. The description's file keeps the picture's ending, as
    // in Ember.tga.txt.
    const std::string file = folder + helmet.name + ".tga";
    picture.Save(file);
    SaveText(std::string(helmet.description) + '\n', file + ".txt");
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string flagFolder = root + "\\Forgeyard\\Options\\Flags\\",
                      helmetFolder = root + "\\Forgeyard\\Helmets\\";
    MakeDirectoryTree(flagFolder);
    MakeDirectoryTree(helmetFolder);
    for (const Flag& flag : flags) {
        Picture picture(card::flag.width, card::flag.height);
        picture.Fill([&](float u, float v) { return GetFlagPaint(flag, u, v); });
        SaveAs(picture, flagFolder + flag.nationality + ".jpg");
    }
    for (const Helmet& helmet : helmets) WriteHelmet(helmetFolder, helmet);
}
