// What all flat drawing over the scene shares: rectangles, the device's objects with their owners, and the
// archives that they are loaded from. Main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class Font;
class MasArchive;
class Polygon;
class Texture;

struct FlatPoint {
    float x = 0, y = 0;
};
struct PixelPoint {
    int x = 0, y = 0;
    bool operator==(const PixelPoint&) const = default;
};

struct FlatRect {
    float x = 0, y = 0, width = 0, height = 0;

    // A part of this rectangle, given in fractions of it.
    FlatRect Part(const FlatRect& part) const {
        return {x + part.x * width, y + part.y * height, part.width * width, part.height * height};
    }
};
inline constexpr FlatRect wholeRect{0, 0, 1, 1};

inline constexpr uint32_t fullAlpha = 0xFF000000, opaqueWhite = 0xFFFFFFFF;

// `ToPixel` rounds towards zero, `RoundToPixel` to the nearest number. Whatever value a file gives, the
// result is small enough to be added to.
[[nodiscard]] int ToPixel(float value);
[[nodiscard]] int RoundToPixel(float value);

[[nodiscard]] FlatRect GetHudArea();  // pixels of the screen
[[nodiscard]] Texture* GetScreenTarget();
// Turns pixels of a texture into its coordinates. Without a texture they stay as they are.
[[nodiscard]] FlatRect ToTextureCoordinates(const FlatRect& pixels, const Texture* texture);

struct ReleaseToDevice {
    void operator()(Font* font) const;
    void operator()(Polygon* polygon) const;
    void operator()(Texture* texture) const;
};
using OwnedFont = std::unique_ptr<Font, ReleaseToDevice>;
using OwnedPolygon = std::unique_ptr<Polygon, ReleaseToDevice>;
using OwnedTexture = std::unique_ptr<Texture, ReleaseToDevice>;

// `LoadFlatFont` and `LoadFlatTexture` give null when loading fails, and on a device that draws nothing.
[[nodiscard]] OwnedFont LoadFlatFont(std::string_view file);
[[nodiscard]] OwnedTexture LoadFlatTexture(std::string_view file, bool drawnInto = false);
void RestoreTexture(Texture& target);  // brings back the file's picture, after drawing into it

inline constexpr int verticesOfQuad = 6;
// A blended polygon of `count` rectangles.
[[nodiscard]] OwnedPolygon CreateQuads(Texture* texture, int count = 1);
[[nodiscard]] OwnedPolygon CreateQuad(Texture* texture, const FlatRect& pixels, const FlatRect& coordinates,
                                      uint32_t color);
void SetQuad(Polygon& polygon, int quad, const FlatRect& pixels, const FlatRect& coordinates, uint32_t color,
             float z = 0);
void SetQuadColor(Polygon& polygon, int quad, uint32_t color);          // does nothing without such a quad
void DrawFlat(const OwnedPolygon& polygon, Texture* target = nullptr);  // null: onto the screen
void ReturnToScreen();                                                  // after drawing into a texture

// While an object of this class lives, the files of an archive and of a folder are found by their names,
// before those of any package.
class ScopedArchive {
  public:
    explicit ScopedArchive(std::string_view path, std::string searchFolder = {});
    ~ScopedArchive();
    ScopedArchive(const ScopedArchive&) = delete;
    ScopedArchive& operator=(const ScopedArchive&) = delete;

    bool IsOpen() const { return archive != nullptr; }

  private:
    std::string folder;
    MasArchive* archive = nullptr;
    bool packageMode;
};

// The fonts and small pictures that go with the menus.
class InterfaceFiles : public ScopedArchive {
  public:
    InterfaceFiles();
};

// Mixes two colours: `b` when `t` is 0, `a` when it is 1.
[[nodiscard]] uint32_t LerpColor(uint32_t a, uint32_t b, float t);
// Goes from one colour to the other and back in each second.
[[nodiscard]] uint32_t PulseColor(uint32_t from, uint32_t to);
