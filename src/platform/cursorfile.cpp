// The pictures of the mouse pointer: those that cursor files hold, and the host's own.
#include <SDL.h>

#include <cstring>

#include "platform/videostart.h"
#include "platform/window.h"

namespace platform {

namespace {

// Bytes outside the file read as 0, so a file cut short fails the later checks instead of being
// read past its end. The offset is compared first, or the subtraction would wrap around.
template <class T>
T ReadAt(std::string_view bytes, size_t offset) {
    T value{};
    if (offset <= bytes.size() && sizeof value <= bytes.size() - offset)
        std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

struct FreeSurface {
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using SurfacePointer = std::unique_ptr<SDL_Surface, FreeSurface>;

// The picture of a cursor file is a bitmap without its file header; its height counts the mask too, which
// has one bit a pixel and follows the colours.
SurfacePointer ReadCursorPicture(std::string_view picture) {
    constexpr size_t fileHeaderSize = 14;
    const auto infoSize = ReadAt<uint32_t>(picture, 0);
    const auto width = ReadAt<int32_t>(picture, 4), height = ReadAt<int32_t>(picture, 8) / 2;
    const auto depth = ReadAt<uint16_t>(picture, 14);
    const auto coloursUsed = ReadAt<uint32_t>(picture, 32);
    constexpr int32_t largest = 256;
    if (infoSize < 40 || width <= 0 || height <= 0 || width > largest || height > largest || depth > 32 ||
        coloursUsed > 256)
        return nullptr;
    // A 32 by 32 picture of 16 colours has 40 + 64 bytes of header and palette, 512 of pixels in
    // rows of 16, then 128 of mask in rows of 4: 744 in all. Rows are padded to whole groups of 4
    // bytes.
    const uint32_t colours = depth > 8 ? 0 : coloursUsed ? coloursUsed : 1u << depth;
    const size_t pixels = infoSize + colours * 4;
    const size_t mask = pixels + size_t((width * depth + 31) / 32 * 4) * size_t(height);
    const size_t maskRow = size_t((width + 31) / 32 * 4);
    if (mask + maskRow * size_t(height) > picture.size()) return nullptr;

    std::string file = "BM";
    const auto append = [&](uint32_t value) { file.append(reinterpret_cast<const char*>(&value), 4); };
    append(uint32_t(fileHeaderSize + picture.size())), append(0), append(uint32_t(fileHeaderSize + pixels));
    file += picture;
    // The halved height replaces the one at byte 8 of the info header, or the loader would take
    // the mask for more rows of colours.
    std::memcpy(file.data() + fileHeaderSize + 8, &height, sizeof height);
    // The stream only points at the bytes of `file`, which must live until the load is done. The
    // last argument makes the loader close the stream.
    SurfacePointer bitmap(SDL_LoadBMP_RW(SDL_RWFromConstMem(file.data(), int(file.size())), 1));
    if (!bitmap) return nullptr;
    SurfacePointer surface(SDL_ConvertSurfaceFormat(bitmap.get(), SDL_PIXELFORMAT_ARGB8888, 0));
    if (!surface || depth == 32) return surface;
    for (int y = 0; y < height; ++y) {
        auto* row = reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(surface->pixels) + y * surface->pitch);
        // Rows are stored bottom up: with a height of 32, the top row of the surface takes mask
        // row 31. Pixel 10 is bit 5 of byte 1; a set bit makes it transparent, a clear one opaque.
        const char* bits = picture.data() + mask + maskRow * size_t(height - 1 - y);
        for (int x = 0; x < width; ++x) row[x] = bits[x / 8] >> (7 - x % 8) & 1 ? 0 : row[x] | 0xFF000000;
    }
    return surface;
}

}  // namespace

// Owns its SDL cursor. A copy would free the same handle twice, so sharing goes through
// shared_ptr.
class Cursor {
  public:
    explicit Cursor(SDL_Cursor* handle) : cursor(handle) {}
    ~Cursor() { SDL_FreeCursor(cursor); }
    Cursor(const Cursor&) = delete;
    Cursor& operator=(const Cursor&) = delete;
    SDL_Cursor* cursor;
};

void ShowCursor(bool visible) {
    if (StartVideo()) SDL_ShowCursor(visible ? SDL_ENABLE : SDL_DISABLE);
}

// Takes the first picture that the file lists, with its hot spot.
std::shared_ptr<Cursor> MakeCursor(std::string_view file) {
    constexpr uint16_t cursorKind = 2;
    if (!StartVideo() || ReadAt<uint16_t>(file, 2) != cursorKind) return nullptr;
    const auto hotX = ReadAt<uint16_t>(file, 10), hotY = ReadAt<uint16_t>(file, 12);
    const auto size = ReadAt<uint32_t>(file, 14), offset = ReadAt<uint32_t>(file, 18);
    // An offset beyond the end would make substr throw; a size that is too large is merely cut.
    if (offset >= file.size()) return nullptr;
    const SurfacePointer surface = ReadCursorPicture(file.substr(offset, size));
    if (!surface) return nullptr;
    SDL_Cursor* cursor = SDL_CreateColorCursor(surface.get(), hotX, hotY);
    return cursor ? std::make_shared<Cursor>(cursor) : nullptr;
}

std::shared_ptr<Cursor> GetStockCursor(int32_t shape) {
    constexpr SDL_SystemCursor shapes[] = {SDL_SYSTEM_CURSOR_ARROW, SDL_SYSTEM_CURSOR_HAND,
                                           SDL_SYSTEM_CURSOR_SIZEALL, SDL_SYSTEM_CURSOR_IBEAM};
    if (shape < 0 || shape >= int32_t(std::size(shapes)) || !StartVideo()) return nullptr;
    SDL_Cursor* cursor = SDL_CreateSystemCursor(shapes[shape]);
    return cursor ? std::make_shared<Cursor>(cursor) : nullptr;
}

// Keeps no reference, so the caller must hold the cursor for as long as it is shown. Without one,
// the default pointer returns.
void SetCursor(const std::shared_ptr<Cursor>& cursor) {
    if (StartVideo()) SDL_SetCursor(cursor ? cursor->cursor : SDL_GetDefaultCursor());
}

}  // namespace platform
