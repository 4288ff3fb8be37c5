// The pictures of the menus. A surface is one image, a frame shows it for one state of a widget, a sprite
// puts it at a place.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hud/drawing/flat.h"
#include "ui/location.h"

class MenuResources;
class Shader;

// An image that belongs to the screen manager. A pointer to it is good as long as the screen manager lives.
class OptionsSurface {
  public:
    // A ".DDS" file of the same name is preferred. False when neither can be read.
    bool SetFile(std::string_view path);
    // Makes an empty picture for the program to draw into.
    [[nodiscard]] bool CreateBlank(std::string_view newName, int newWidth, int newHeight);
    bool Load();
    void Unload();
    Texture* GetTexture();  // loads the texture at the first call; null when that fails

    // Draws the whole image, or a part that is given in its own pixels, stretched over `pixels` of the
    // screen.
    bool Draw(const FlatRect& pixels, const std::optional<FlatRect>& part = {}, uint32_t tint = opaqueWhite,
              Shader* shader = nullptr);
    // Draws the image with a tint for each corner: top left, bottom left, bottom right, top right.
    bool DrawShaded(const FlatRect& pixels, const std::array<uint32_t, 4>& tints);

    std::string file, name;
    int width = 0, height = 0;  // pixels of the image, which count as design units
    bool registered = true;     // the surface can be found by its name
    bool blank = false;

  private:
    bool PreparePolygon(Shader* shader);

    OwnedTexture texture;
    OwnedPolygon polygon;
    const Shader* polygonShader = nullptr;  // null: the usual shader
    bool unreadable = false;  // a file that could not be read is not tried again before `Unload`
};

// The picture of one state: the whole surface, at the size of the rectangle. Only the fill of a slider shows
// the part of the surface that the rectangle marks, in its pixels.
struct OptionsFrame : MenuRect {
    enum AnimationRule : int { playOnce, loop, playOnPageEnter };
    static constexpr float defaultStep = 0.1f;

    void SetSurface(OptionsSurface* whole);
    // 0 is the frame itself, n its n-th sub-frame. Null for an index past the end.
    const OptionsFrame* GetAnimationFrame(int index) const;

    OptionsSurface* surface = nullptr;
    float animationStep = defaultStep;  // s
    int animationRule = playOnce;
    std::vector<OptionsFrame> subFrames;
};

struct OptionsSprite {
    // A sprite with a dynamic base name and no surface gets a blank one of the dynamic size.
    OptionsSurface* ResolveSurface(MenuResources& resources);
    bool Draw() const;

    OptionsSurface* surface = nullptr;
    MenuRect place;
    std::string dynamicBaseName{};
    MenuSize dynamicSize{};
};
