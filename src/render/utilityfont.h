// TrueType text in pixels, as `RenderDevice::DrawFontText` draws it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace platform {
class TextFace;
}
class Texture;

struct UtilityFontDescription {
    int height = 0;  // pixels; negative: of the characters without their inner leading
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
    // None when there is no font file to draw with.
    [[nodiscard]] static std::shared_ptr<UtilityFont> Create(const UtilityFontDescription& description);
    ~UtilityFont();
    UtilityFont(const UtilityFont&) = delete;
    UtilityFont& operator=(const UtilityFont&) = delete;

    const UtilityFontDescription& GetDescription() const { return description; }
    [[nodiscard]] Extent Measure(std::string_view text) const;
    void ReleaseDeviceObjects();  // before a device reset; the next draw makes them again

  private:
    UtilityFont() = default;
    friend class RenderDevice;
    UtilityFontDescription description;
    std::unique_ptr<platform::TextFace> face;
    Texture* glyphs = nullptr;
};
