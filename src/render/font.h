// Named fonts, shared by their users: pictures with a grid of glyphs, or TrueType faces.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class Shader;
class Texture;
class UtilityFont;
struct VertexBuffer;

class Font {
  public:
    enum Flags : uint32_t {
        deviceDrawn = 0x1,  // the glyphs get the font's colour, not that of their picture
        glyphSized = 0x2,   // quads as large as the glyph, not as its cell; text is 1 pixel a glyph wider
        italic = 0x100,
        outline = 0x4000,
        lowDepth = 0x100000,
    };
    // Options of one draw or measurement.
    enum DrawFlags : uint32_t {
        scaledAdvance = 0x40,  // the scale applies to each glyph's advance, not to positions
        unscaledSize = 0x80,
    };
    struct Extent {
        int width = 0, height = 0;
    };
    struct Glyph {
        int x = 0, y = 0, width = 0, height = 0;  // pixels in the picture
        float su = 0, sv = 0, eu = 0, ev = 0;
    };

    std::string name, face;  // the face in upper case, without folder and extension
    uint32_t flags = 0;
    uint32_t color = 0;     // ARGB
    uint32_t keyColor = 0;  // transparent in font pictures; the second colour of TrueType text
    int size = 0, weight = 0;
    uint32_t blendFlags = 0, textureFlags = 0;
    int drawMode = 65538;
    int alphaReference = 63;
    float scaleX = 1, scaleY = 1;
    int references = 0;

    Font();
    ~Font();
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    [[nodiscard]] int Load(std::string_view file, std::string_view newName, int newSize, int newWeight,
                           uint32_t newColor, uint32_t secondColor, uint32_t loadFlags);
    void SetColor(uint32_t argb);
    void SetDrawLevel(int mode, int level);
    Extent GetTextExtent(std::string_view text, uint32_t drawFlags = 0) const;
    // Gives 0, -1 when the font cannot draw, -2 for an empty text. The rotation, in radians, is for TrueType
    // text.
    int DrawText(std::string_view text, int x, int y, Texture* target, uint32_t drawFlags = 0,
                 float rotation = 0);
    void ReleaseDeviceObjects();
    bool IsTrueType() const { return utilityFont != nullptr; }
    UtilityFont* GetUtilityFont() const { return utilityFont.get(); }

  private:
    int LoadTrueType();
    int LoadPicture(std::string_view file, uint32_t newColor);
    bool ParseGrid(Texture& picture);
    int DrawQuads(std::string_view text, int x, int y, Texture& target, uint32_t drawFlags);
    const Glyph* FindGlyph(char32_t character) const;
    int GetAdvance(const Glyph& glyph, uint32_t drawFlags) const;

    static constexpr int firstCharacter = 32;
    int cellWidth = 0, cellHeight = 0, columns = 0, rows = 0;
    int characterLimit = 127;  // the first character code that the picture lacks
    std::array<Glyph, 256> glyphs;
    Texture* texture = nullptr;
    Shader* shader = nullptr;
    std::shared_ptr<UtilityFont> utilityFont;
};

// Gives a loaded font one more user, or loads it. None with the engine error set. An empty name takes the
// file's; a size or weight of 0 matches any.
[[nodiscard]] Font* LoadFont(std::string_view file, std::string_view name, int size, int weight,
                             uint32_t color, uint32_t secondColor, uint32_t flags);
[[nodiscard]] Font* LoadFontFile(std::string_view file, uint32_t flags);
void ReleaseFont(Font* font);
void ReleaseAllFonts();
void ReleaseFontObjects();  // what the device keeps of every font, before its reset
Font* FindFont(std::string_view name);
void SetFontScale(std::string_view name, float x, float y);
void SetFontDrawMode(std::string_view name, uint32_t blendFlags, uint32_t textureFlags, int mode, int level);
Font::Extent GetTextExtentByFontName(std::string_view name, std::string_view text);
int DrawTextByFontName(std::string_view name, std::string_view text, int x, int y, Texture* target,
                       float rotation = 0);
