/*
 * Builds a small AVI film as one string in memory and writes it in a single call. The helpers
 * nest: `Chunk` puts a name and a length before its content, and `List` is a chunk whose content
 * begins with a kind. Lengths are taken from finished content, so the inner parts are made before
 * the outer ones.
 */
#include "support/moviefile.h"

#include <gtest/gtest.h>

#include "foundation/smartfile.h"

namespace {

std::string Little(uint32_t value, int bytes = 4) {
    std::string text;
    // Lowest byte first: 0x1234 in two bytes gives 34 12, and higher bytes are dropped.
    for (int i = 0; i < bytes; ++i) text += char(value >> 8 * i);
    return text;
}
std::string Chunk(std::string_view id, const std::string& content) {
    // RIFF wants chunks to begin at even offsets and no padding is added here, so content must
    // have an even size, as the 1536 bytes of a picture have.
    return std::string(id) + Little(uint32_t(content.size())) + content;
}
std::string List(std::string_view kind, const std::string& content) {
    return Chunk("LIST", std::string(kind) + content);
}

}  // namespace

void WriteMovie(const std::string& name, int frames) {
    constexpr int width = 32, height = 16, rate = 10, rowBytes = width * 3;
    std::string pictures, index;
    for (int frame = 0; frame < frames; ++frame) {
        std::string picture;
        // Rows 0 to 7 are the lower, red half. From frame 32 on there is no bar, as x never gets
        // that far.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)  // blue, green, red; the lowest row first
                picture += x == frame       ? "\xFF\xFF\xFF"
                           : y < height / 2 ? std::string("\0\0\xC0", 3)
                                            : std::string("\xC0\0\0", 3);
        // Must come before the picture is appended: the offset counts from the word "movi", so the
        // first entry has 4 and the second 4 + 8 + 1536 = 1548.
        index +=
            "00db" + Little(0x10) + Little(uint32_t(pictures.size()) + 4) + Little(uint32_t(picture.size()));
        pictures += Chunk("00db", picture);
    }
    const std::string size = Little(width) + Little(height);
    const std::string header = Little(1000000 / rate) + Little(rowBytes * height * rate) + Little(0) +
                               Little(0x10) + Little(uint32_t(frames)) + Little(0) + Little(1) + Little(0) +
                               size + std::string(16, '\0');
    const std::string stream = "vidsDIB " + Little(0) + Little(0) + Little(0) + Little(1) + Little(rate) +
                               Little(0) + Little(uint32_t(frames)) + Little(0) + Little(0) + Little(0) +
                               Little(0) + Little(width, 2) + Little(height, 2);
    const std::string format = Little(40) + size + Little(1, 2) + Little(24, 2) + Little(0) +
                               Little(rowBytes * height) + std::string(16, '\0');
    const std::string movie =
        "AVI " +
        List("hdrl", Chunk("avih", header) + List("strl", Chunk("strh", stream) + Chunk("strf", format))) +
        List("movi", pictures) + Chunk("idx1", index);
    ASSERT_TRUE(WriteBinaryFile(name, Chunk("RIFF", movie)));
}
