// The look of the menus: colours, fonts, and for each kind and size of widget an attribute set with the
// pictures of its states. Pages ask for what they need; only that is painted and written.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "grid.h"
#include "kit/fontsheet.h"
#include "kit/packarchive.h"

namespace colour {
inline constexpr Paint night{0.035f, 0.055f, 0.105f}, well{0.055f, 0.085f, 0.155f},
    tile{0.095f, 0.14f, 0.24f}, hover{0.15f, 0.215f, 0.36f}, line{0.21f, 0.29f, 0.45f},
    muted{0.6f, 0.67f, 0.79f}, faint{0.36f, 0.42f, 0.54f}, white{0.95f, 0.96f, 0.98f},
    gold{0.96f, 0.72f, 0.1f}, red{0.92f, 0.25f, 0.2f}, green{0.25f, 0.8f, 0.45f};
}

enum class Type {
    body,
    muted,
    faint,
    accent,
    strong,
    strongAccent,
    strongFaint,
    onGold,
    heading,
    note,
    title,
    selected,
    marked,  // the body's letters, and the marks of the server list
    pips     // only the glyphs that tell of upgrades
};
std::string GetFontName(Type type);
int MeasureText(Type type, std::string_view text);
std::string WriteFonts();                   // the fonts as blocks of the script
std::vector<PackedFile> PaintFontSheets();  // the picture files from which the fonts are loaded

// An attribute set. Frames and offsets count by their position; what each means is the widget's affair.
struct Style {
    struct Offset {
        int x = 0, y = 0;
    };
    std::string name;
    int width = 0, height = 0;
    std::vector<Type> fonts = {};
    std::vector<Offset> offsets = {};
    std::vector<std::string> frames = {};  // "a.tga|b.tga|c.tga" is an animation
    bool clicks = false;
};

class Look {
  public:
    using Painter = std::function<void(Picture&)>;
    enum class Button { plain, primary, tab, overlay };  // an overlay shows only under the pointer

    // The functions below make a picture or a style when its name is first used. Pictures begin transparent,
    // and the file's name is returned.
    std::string Paint(const std::string& name, int width, int height, const Painter& painter);
    const Style& Define(Style style);
    std::string Tile(int width, int height, const ::Paint& paint);

    const Style& Text(Type type);
    const Style& Plate(const std::string& picture, int width, int height);
    const Style& RowLabel(int width);
    const Style& Push(Button kind, int width, int height);
    // The field is the row's right part, with the arrows; a second value may stand to its left.
    const Style& Spin(int width, int field, int second = 0);
    const Style& Slider(int width);
    const Style& CheckBox(int width);
    const Style& Toggle(int width);
    const Style& Input(int width);
    const Style& List(int width, int height);
    // Frames 6 and on, behind those of the box and its thumb, belong to the items.
    const Style& ScrollBox(const std::string& name, int width, int height,
                           std::vector<std::string> itemFrames, bool background = true);
    const Style& Tree(int width, int height);
    const Style& CheckList(int width, int height);

    std::string WriteStyles() const;
    std::vector<PackedFile> GetPictures() const;

    static constexpr int scrollBarWidth = 16, listRowHeight = 26, sliderValueWidth = 72;

  private:
    std::string Switch(int width, bool on, const ::Paint& background, bool enabled = true);
    std::string Well(int width, int height);
    std::string Thumb();

    std::map<std::string, Style> styles;
    std::map<std::string, std::string> pictures;  // encoded
    std::map<std::string, Style::Offset> sizes;
};

// A chevron whose tip points along (dx, dy), one of which is 0.
void PaintArrow(Picture& picture, float x, float y, float dx, float dy, const Paint& paint);
void PaintTick(Picture& picture, float x, float y, const Paint& paint);
void PaintCross(Picture& picture, float x, float y, const Paint& paint);
void PaintTile(Picture& picture, const Paint& paint);  // all of it, with round corners
