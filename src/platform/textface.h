// TrueType characters as pictures.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class TextFace {
  public:
    struct Style {
        int height = 12;  // pixels; above 0 the height of a line, below 0 that of the characters alone
        int weight = 400;
        bool italic = false;
    };
    struct Glyph {
        int width = 0, height = 0;
        int left = 0, top = 0;          // of the picture: right of the pen, and down from the line's top
        int advance = 0;                // of the pen
        std::vector<uint8_t> coverage;  // 0 to 255, row by row
    };

    // Opens the font whose file content is `file`. When that is empty, the host's font of that name, or one
    // that stands in for it. None when there is no font at all.
    [[nodiscard]] static std::unique_ptr<TextFace> Open(std::string_view name, std::string file,
                                                        const Style& style);
    ~TextFace();
    TextFace(const TextFace&) = delete;
    TextFace& operator=(const TextFace&) = delete;

    [[nodiscard]] std::string GetName() const;  // as the font calls itself: "Arial", "Arial Bold"
    [[nodiscard]] int GetLineHeight() const;
    [[nodiscard]] Glyph LoadGlyph(char32_t character) const;  // the "missing" box for one it lacks

  private:
    TextFace() = default;
    struct Library;
    std::string file;
    std::unique_ptr<Library> library;
    Style style;
    bool boldFile = false;
};

}  // namespace platform
