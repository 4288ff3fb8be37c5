// TrueType text in pixels, as `RenderDevice::DrawFontText` draws it: characters from a texture that fills as
// they are needed.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace platform {
class TextFace;
}
class Texture;

struct UtilityFontDescription {
    int height = 0;  // pixels; above 0 the height of a line, below 0 that of the characters alone
    int weight = 400;
    int levels = 1;
    bool italic = false;
    std::string face;  // "ARIAL"
};

class UtilityFont {
  public:
    struct Extent {
        int width = 0, height = 0;
    };
    struct Glyph {
        int x = 0, y = 0, width = 0, height = 0;  // in the texture
        int left = 0, top = 0, advance = 0;       // from the pen
    };

    // None when there is no font file to draw with.
    [[nodiscard]] static std::shared_ptr<UtilityFont> Create(const UtilityFontDescription& description);
    ~UtilityFont();
    UtilityFont(const UtilityFont&) = delete;
    UtilityFont& operator=(const UtilityFont&) = delete;

    const UtilityFontDescription& GetDescription() const { return description; }
    [[nodiscard]] Extent Measure(std::string_view text);
    const Glyph& GetGlyph(char32_t character);
    int GetLineHeight() const;
    int GetTextureSize() const;  // pixels a side: room for some hundred characters
    Texture* GetTexture();       // of the characters; none without a device

  private:
    UtilityFont() = default;
    UtilityFontDescription description;
    std::unique_ptr<platform::TextFace> face;
    std::map<char32_t, Glyph> glyphs;
    Texture* texture = nullptr;
    int nextX = 0, nextY = 0, rowHeight = 0;  // where the next character goes
};

// Takes the next character off a text in UTF-8. A byte that is no valid UTF-8 stands for itself.
char32_t TakeCharacter(std::string_view& text);
