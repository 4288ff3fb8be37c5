/*
 * Brings images into one pixel form with `ToArgb`, reads the pixels as 32-bit numbers and counts
 * those that lie far apart. `ExpectPicture` judges a drawn image by that share against a file
 * among the sources, and on failure leaves the drawn one in the build folder.
 * `GetScreenBrightness` reads the front buffer the same way, but only at the points of a grid.
 */
#include "support/picture.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "render/renderdevice.h"
#include "support/paths.h"

namespace {

platform::ImageRef ToArgb(const platform::ImageRef& image) {
    const auto copy = platform::CreateSystemImage({.width = image->GetWidth(), .height = image->GetHeight()});
    platform::CopyPixels({copy}, nullptr, {image}, nullptr, platform::Filter::none);
    return copy;
}

uint32_t ReadPixel(const platform::ImageRef& argb, int x, int y) {
    platform::GraphicsDevice none;
    const platform::LockedPixels rows = none.Lock({argb}, nullptr, true);
    // The pitch is in bytes and may exceed the width: with a pitch of 256, the pixel at x 3, y 2
    // has the index 2 * 256 / 4 + 3 = 131.
    return static_cast<const uint32_t*>(rows.pixels)[y * rows.pitch / 4 + x];
}

}  // namespace

// Converts the whole image for a single pixel, which is why `CompareColors` converts once and
// calls `ReadPixel` itself.
uint32_t GetPixel(const platform::ImageRef& image, int x, int y) { return ReadPixel(ToArgb(image), x, y); }

double CompareColors(const platform::ImageRef& first, const platform::ImageRef& second) {
    const auto a = ToArgb(first), b = ToArgb(second);
    const int width = a->GetWidth(), height = a->GetHeight();
    if (b->GetWidth() != width || b->GetHeight() != height) return 1;
    int different = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const uint32_t p = ReadPixel(a, x, y), q = ReadPixel(b, x, y);
            bool far = false;
            // Takes blue, green and red and leaves out alpha. A difference of 16 still passes, 17
            // does not, and a pixel counts once however many channels differ.
            for (int shift = 0; shift < 24; shift += 8)
                far |= std::abs(int(p >> shift & 255) - int(q >> shift & 255)) > 16;
            different += far;
        }
    return double(different) / (double(width) * height);
}

void ExpectPicture(const platform::ImageRef& actual, std::string_view name) {
    ASSERT_TRUE(actual);
    const std::filesystem::path source =
        std::filesystem::path(SourceFolder()) / "tests" / (std::string(name) + ".png");
    const std::string fileName = source.filename().string();
    std::ifstream stream(source, std::ios::binary);
    const std::vector<uint8_t> file(std::istreambuf_iterator<char>(stream), {});
    const platform::ImageRef expected = platform::ReadImageFile(file);
    // An expected picture that cannot be read counts as wholly different, so the drawn one is
    // still written and can be looked at.
    const double difference = expected ? CompareColors(actual, expected) : 1;
    if (difference <= 0.01) return;
    const std::filesystem::path folder = std::filesystem::path(BuildFolder()) / "pictures";
    std::filesystem::create_directories(folder);
    const std::vector<uint8_t> drawn = platform::WriteImageFile({actual}, platform::ImageFileKind::png);
    std::ofstream(folder / fileName, std::ios::binary)
        .write(reinterpret_cast<const char*>(drawn.data()), std::streamsize(drawn.size()));
    ADD_FAILURE() << (expected ? "differs in " + std::to_string(difference * 100) + " % of its pixels from "
                               : "cannot read ")
                  << fileName << "; what was drawn: " << folder / fileName;
}

float GetScreenBrightness() {
    constexpr int columns = 32, rows = 24, spacing = 10;
    const platform::ImageRef screen = renderDevice->GetD3DDevice()->GetFrontBuffer();
    float sum = 0;
    // The points run from (0, 0) to (310, 230), so the screen must be at least that large;
    // `Session` asks for 320 x 240.
    for (int i = 0; i < columns * rows; ++i)
        sum += float(GetPixel(screen, i % columns * spacing, i / columns * spacing) >> 8 & 0xFF);
    return sum / (columns * rows);
}
