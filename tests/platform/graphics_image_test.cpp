// Images in the processor's memory, and image files.
#include "platform/graphics.h"
#include "support/picture.h"

using namespace platform;

namespace {

// Gives an image in system memory whose pixels come from the generator. The checks below use it
// both as a source and as a target with known contents.
ImageRef Make(SurfaceFormat format, int width, int height, TexelGenerator generator) {
    const ImageRef image = CreateSystemImage({.format = format, .width = width, .height = height});
    FillPixels(image, generator, nullptr);
    return image;
}
// With places between 0 and 1, t also runs from 0 to 1. At (0.5, 0.5) it is 0.5 and the colour is
// (0.5, 0.25, 0.5, 1). The unequal weights of x and y make a picture with its axes swapped differ,
// and the constant alpha of 1 lets formats without alpha hold it too.
Color Slope(const float place[3], const float*, const void*) {
    const float t = (place[0] + 3 * place[1]) / 4;  // colours on one line, as compressed blocks can hold them
    return {t, t / 2, 1 - t, 1};
}
// Opaque red on the left and transparent black on the right, so that one bit of alpha is enough to
// hold it. In a picture 8 wide, columns 0 to 3 are red.
Color Halves(const float place[3], const float*, const void*) {
    return place[0] < 0.5f ? Color{1, 0, 0, 1} : Color{0, 0, 0, 0};
}

TEST(GraphicsImage, EveryFormatKeepsWhatItCanHold) {
    using enum SurfaceFormat;
    const ImageRef source = Make(a8r8g8b8, 16, 16, Slope);
    for (const SurfaceFormat format :
         {r8g8b8, x8r8g8b8, r5g6b5, x1r5g5b5, a1r5g5b5, a4r4g4b4, a2r10g10b10, a16b16g16r16, a16b16g16r16f,
          a32b32g32r32f, dxt1, dxt2, dxt3, dxt4, dxt5}) {
        const ImageRef other = CreateSystemImage({.format = format, .width = 16, .height = 16});
        ASSERT_TRUE(CopyPixels({other}, nullptr, {source}, nullptr, Filter::none)) << int(format);
        // Zero is asked even where five or six bits per channel have rounded the colours, so the
        // comparison has to forgive rounding of that size.
        EXPECT_EQ(CompareColors(source, other), 0) << int(format);
    }
    // These formats have alpha and can hold both of its ends exactly. The top byte alone is
    // compared, because a8l8 and a8 cannot keep the red.
    for (const SurfaceFormat format : {dxt1, dxt3, dxt5, a1r5g5b5, a8l8, a8}) {
        const ImageRef other = Make(format, 8, 8, Halves);
        EXPECT_EQ(GetPixel(other, 1, 1) >> 24, 255u) << int(format);
        EXPECT_EQ(GetPixel(other, 6, 6) >> 24, 0u) << int(format);
    }
    // A depth format cannot be the target of a copy of colours, so the copy must report failure.
    const ImageRef depth = CreateSystemImage({.format = d16, .width = 16, .height = 16});
    EXPECT_FALSE(CopyPixels({depth}, nullptr, {source}, nullptr, Filter::none));

    // The floating format holds these values as they are, and the copy to bytes must bring them
    // into range: NaN and -1 become 0, 2 becomes 255 and the alpha of 1 becomes 255, which gives
    // 0xFF00FF00. This overwrites the slope in source, so it has to come after the checks that
    // need it.
    const auto outOfRange = [](const float*, const float*, const void*) { return Color{NAN, 2, -1, 1}; };
    const ImageRef floating = Make(a32b32g32r32f, 16, 16, outOfRange);
    ASSERT_TRUE(CopyPixels({source}, nullptr, {floating}, nullptr, Filter::none));
    EXPECT_EQ(GetPixel(source, 0, 0), 0xFF00FF00);
}

// Each file holds a red pixel to the left of a blue or a transparent one.
TEST(GraphicsImage, ReadsTheRarerFormsOfFiles) {
    // Takes two digits for each byte, so the text must have an even number of them; with an odd
    // one, the last remove_prefix would go past the end.
    const auto fromHex = [](std::string_view hex) {
        std::vector<uint8_t> bytes;
        for (; !hex.empty(); hex.remove_prefix(2))
            bytes.push_back(uint8_t(std::stoi(std::string(hex.substr(0, 2)), nullptr, 16)));
        return bytes;
    };
    // The last member is the right pixel expected, with alpha in the top byte, then red, green and
    // blue. The transparent colour of the PNG loses its alpha but keeps its blue, hence
    // 0x000000FF.
    const struct {
        const char *form, *hex;
        uint32_t right;
    } cases[] = {
        {"PNG with a transparent colour",
         "89504e470d0a1a0a0000000d49484452000000020000000108020000007b40e8dd0000000674524e530000000000ff43a4e"
         "81c0000000d49444154789c63f8cf0004ff01070001ffe2239e590000000049454e44ae426082",
         0x000000FF},
        {"BMP of runs",
         "424d44000000000000003e00000028000000020000000100000001000800010000000600000000000000000000000200000"
         "0000000000000ff00ff000000010001010001",
         0xFF0000FF},
        {"BMP whose rows run downwards",
         "424d3e00000000000000360000002800000002000000ffffffff01001800000000000800000000000000000000000000000"
         "0000000000000ffff00000000",
         0xFF0000FF},
        {"TGA from right to left", "000002000000000000000000020001001810ff00000000ff", 0xFF0000FF},
    };
    for (const auto& one : cases) {
        const ImageRef image = ReadImageFile(fromHex(one.hex), 0, 0);
        ASSERT_TRUE(image) << one.form;
        EXPECT_EQ(GetPixel(image, 0, 0), 0xFFFF0000) << one.form;
        EXPECT_EQ(GetPixel(image, 1, 0), one.right) << one.form;
    }
    // The size claimed is 67,108,864 pixels, so the header has to be weighed against the length of
    // the file before a caller reserves memory by it.
    EXPECT_FALSE(ReadImageFileInfo(fromHex("000002000000000000000000002000201800ff0000")))
        << "8192 x 8192 in 3 bytes";
    // The 32 digits are 16 bytes of 255, and 16 x 255 makes the 4080 codes. A table whose symbols
    // are bytes has room for 256 at most.
    EXPECT_FALSE(ReadImageFileInfo(fromHex("ffd8ffc4001313" + std::string(32, 'f'))))
        << "JPG with a table of 4080 codes";
}

TEST(GraphicsImage, CopiesPartsScalesAndMakesTheKeyTransparent) {
    const ImageRef source = Make(SurfaceFormat::a8r8g8b8, 8, 8, Halves);
    const ImageRef target = Make(SurfaceFormat::x8r8g8b8, 8, 8, Slope);
    // Right and bottom edges are exclusive: left covers columns 0 to 3, all red, and right ends
    // exactly at the edge of the 8 x 8 target. The rectangle that reaches to 10 must be refused,
    // not clipped.
    const Rect left{0, 0, 4, 4}, right{4, 4, 8, 8}, outside{6, 6, 10, 10};
    ASSERT_TRUE(CopyPixels({target}, &right, {source}, &left, Filter::none));
    EXPECT_EQ(GetPixel(target, 7, 7), 0xFFFF0000);
    EXPECT_NE(GetPixel(target, 0, 0), 0xFFFF0000);
    EXPECT_FALSE(CopyPixels({target}, &outside, {source}, &left, Filter::none));

    // One pixel has to take in the whole source. Half of it is opaque red, so red and alpha both
    // average 0.5, which rounds to 0x80. Had alpha weighted the colours, red would have stayed
    // 0xFF.
    const ImageRef small = CreateSystemImage({.width = 1, .height = 1});
    ASSERT_TRUE(CopyPixels({small}, nullptr, {source}, nullptr, Filter::triangle));
    EXPECT_EQ(GetPixel(small, 0, 0), 0x80800000);
    // The last argument is the key: source pixels of exactly this red arrive as transparent black.
    // The target has no alpha, so the pixel reads back as 0xFF000000.
    ASSERT_TRUE(CopyPixels({target}, nullptr, {source}, nullptr, Filter::none, 0xFFFF0000));
    EXPECT_EQ(GetPixel(target, 0, 0), 0xFF000000);
}

// The same slope is halved once in bytes and once with 16 bits per channel, and the finer result
// is turned into bytes only afterwards. The two may differ by 1, because the byte source was
// already rounded before averaging.
TEST(GraphicsImage, HalvesPicturesOfBytesAsAllOthers) {
    const ImageRef source = Make(SurfaceFormat::a8r8g8b8, 12, 8, Slope);
    const ImageRef exact = Make(SurfaceFormat::a16b16g16r16, 12, 8, Slope);
    const ImageRef half = CreateSystemImage({.width = 6, .height = 4});
    const ImageRef exactHalf =
        CreateSystemImage({.format = SurfaceFormat::a16b16g16r16, .width = 6, .height = 4});
    const ImageRef expected = CreateSystemImage({.width = 6, .height = 4});
    ASSERT_TRUE(CopyPixels({half}, nullptr, {source}, nullptr, Filter::triangle));
    ASSERT_TRUE(CopyPixels({exactHalf}, nullptr, {exact}, nullptr, Filter::triangle));
    ASSERT_TRUE(CopyPixels({expected}, nullptr, {exactHalf}, nullptr, Filter::none));
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 6; ++x)
            for (int shift = 0; shift < 32; shift += 8)
                EXPECT_NEAR(GetPixel(half, x, y) >> shift & 255, GetPixel(expected, x, y) >> shift & 255, 1)
                    << x << ", " << y;
}

TEST(GraphicsImage, ReadsWhatItWrites) {
    const ImageRef source = Make(SurfaceFormat::a8r8g8b8, 20, 12, Slope);
    for (const ImageFileKind kind :
         {ImageFileKind::bmp, ImageFileKind::jpg, ImageFileKind::png, ImageFileKind::dds, ImageFileKind::tga,
          ImageFileKind::hdr, ImageFileKind::pfm}) {
        const std::vector<uint8_t> file = WriteImageFile({source}, kind);
        const auto info = ReadImageFileInfo(file);
        ASSERT_TRUE(info) << int(kind);
        // The reader gets no hint of the kind, so it has to recognise it from the bytes
        // themselves.
        EXPECT_EQ(info->kind, kind);
        EXPECT_EQ(std::pair(info->width, info->height), std::pair(20, 12));
        const ImageRef read = ReadImageFile(file);
        ASSERT_TRUE(read) << int(kind);
        // The small allowance is for kinds that lose something, such as JPG.
        EXPECT_LE(CompareColors(source, read), 0.01) << int(kind);
        for (const size_t size :
             {size_t(0), size_t(3), file.size() / 2}) {  // nothing beyond a shortened file's end is read
            // The part gets storage of its own, so that a memory checker can notice a read past
            // the cut, which a view of the whole file would hide. Whether the reader accepts a
            // part is left open.
            const std::vector<uint8_t> part(file.begin(), file.begin() + std::ptrdiff_t(size));
            (void)ReadImageFile(part);
        }
    }
}

TEST(GraphicsImage, ReadsGreysWhoseMaskStandsForAllColours) {
    const ImageRef grey = Make(SurfaceFormat::a8l8, 8, 4, Slope);
    std::vector<uint8_t> file = WriteImageFile({grey}, ImageFileKind::dds);
    // Setting the lowest byte makes both masks 0xFF, the byte that holds the grey, so that all
    // three colours are read from it.
    for (const size_t mask : {96, 100}) file[mask] = 0xFF;  // where the file has the masks of green and blue
    const ImageRef read = ReadImageFile(file);
    ASSERT_TRUE(read);
    EXPECT_EQ(CompareColors(grey, read), 0);
}

TEST(GraphicsImage, FindsLevelsAndFacesOfDdsFiles) {
    // A cube of 4 x 4 with three levels, each pixel holding its face and level.
    std::vector<uint8_t> file =
        WriteImageFile({Make(SurfaceFormat::a8r8g8b8, 4, 4, Slope)}, ImageFileKind::dds);
    // Keeps the 128 bytes of signature and header and drops the pixels of the flat picture, so
    // that the levels of the cube can follow.
    file.resize(128);
    file[28] = 3;                     // levels
    file[112] = 0, file[113] = 0xFE;  // a cube with all faces
    // The file stores all levels of one face before the next face. The bytes are blue, green, red
    // and alpha, so blue holds the side and green the face. The whole comes to 128 + 6 x (16 + 4 +
    // 1) x 4 = 632 bytes.
    for (uint8_t face = 0; face < 6; ++face)
        for (const int side : {4, 2, 1})
            for (int i = 0; i < side * side; ++i) file.insert(file.end(), {uint8_t(side), face, 0, 255});
    const auto info = ReadImageFileInfo(file);
    ASSERT_TRUE(info);
    EXPECT_EQ(info->shape, ImageShape::cube);
    EXPECT_EQ(info->size, int64_t(file.size()));
    // Level 1 of face 5 is 2 x 2, and its pixels have green 5 and blue 2, hence 0xFF000502. Levels
    // count from 0, so level 3 of three does not exist.
    const ImageRef image = ReadImageFile(file, 1, 5);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetWidth(), 2);
    EXPECT_EQ(GetPixel(image, 1, 1), 0xFF000502);
    EXPECT_FALSE(ReadImageFile(file, 3, 0));
    // The last byte belongs to level 2 of face 5, the last picture stored, so reading exactly that
    // one must now fail.
    file.pop_back();
    EXPECT_FALSE(ReadImageFile(file, 2, 5));
}

}  // namespace
