// Image files, in memory: read into system images and written from them.
#include "platform/opengl/private.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_NO_STDIO
#define STBI_ONLY_JPEG
#define STBI_ONLY_PNG
#define STBI_ONLY_BMP
#define STBI_ONLY_TGA
#define STBI_ONLY_HDR
#define STBI_MAX_DIMENSIONS 16384
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

namespace platform {
namespace {

constexpr int maxSize = 16384;  // pixels of a side

// --- DDS ------------------------------------------------------------------------------------------
struct DdsPixelFormat {
    uint32_t size = 32, flags = 0, code = 0, bits = 0, red = 0, green = 0, blue = 0, alpha = 0;
};
struct DdsHeader {
    uint32_t magic = 0x20534444;  // "DDS "
    uint32_t size = 124, flags = 0x1007, height = 0, width = 0, linearSize = 0, depth = 0, levels = 0;
    uint32_t reserved[11] = {};
    DdsPixelFormat format;
    uint32_t caps = 0x1000, caps2 = 0, unused[3] = {};
};
static_assert(sizeof(DdsHeader) == 128);
constexpr uint32_t ddsCode = 0x4;
constexpr uint32_t ddsCube = 0x200, ddsVolume = 0x200000;

constexpr uint32_t FourCC(const char (&text)[5]) {
    return uint32_t(uint8_t(text[0])) | uint32_t(uint8_t(text[1])) << 8 | uint32_t(uint8_t(text[2])) << 16 |
           uint32_t(uint8_t(text[3])) << 24;
}

// How each format stands in a header.
struct DdsFormat {
    SurfaceFormat format;
    DdsPixelFormat pixels;
};
constexpr uint32_t rgb = 0x40, rgba = 0x41, alphaOnly = 0x2, luminance = 0x20000, luminanceAlpha = 0x20001,
                   bump = 0x80000;
const DdsFormat ddsFormats[] = {
    {SurfaceFormat::dxt1, {32, ddsCode, FourCC("DXT1")}},
    {SurfaceFormat::dxt2, {32, ddsCode, FourCC("DXT2")}},
    {SurfaceFormat::dxt3, {32, ddsCode, FourCC("DXT3")}},
    {SurfaceFormat::dxt4, {32, ddsCode, FourCC("DXT4")}},
    {SurfaceFormat::dxt5, {32, ddsCode, FourCC("DXT5")}},
    {SurfaceFormat::a16b16g16r16, {32, ddsCode, 36}},
    {SurfaceFormat::r16f, {32, ddsCode, 111}},
    {SurfaceFormat::g16r16f, {32, ddsCode, 112}},
    {SurfaceFormat::a16b16g16r16f, {32, ddsCode, 113}},
    {SurfaceFormat::r32f, {32, ddsCode, 114}},
    {SurfaceFormat::g32r32f, {32, ddsCode, 115}},
    {SurfaceFormat::a32b32g32r32f, {32, ddsCode, 116}},
    {SurfaceFormat::r8g8b8, {32, rgb, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0}},
    {SurfaceFormat::a8r8g8b8, {32, rgba, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
    {SurfaceFormat::x8r8g8b8, {32, rgb, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0}},
    {SurfaceFormat::r5g6b5, {32, rgb, 0, 16, 0xF800, 0x7E0, 0x1F, 0}},
    {SurfaceFormat::a1r5g5b5, {32, rgba, 0, 16, 0x7C00, 0x3E0, 0x1F, 0x8000}},
    {SurfaceFormat::x1r5g5b5, {32, rgb, 0, 16, 0x7C00, 0x3E0, 0x1F, 0}},
    {SurfaceFormat::a4r4g4b4, {32, rgba, 0, 16, 0xF00, 0xF0, 0xF, 0xF000}},
    {SurfaceFormat::a2r10g10b10, {32, rgba, 0, 32, 0x3FF00000, 0xFFC00, 0x3FF, 0xC0000000}},
    {SurfaceFormat::a8, {32, alphaOnly, 0, 8, 0, 0, 0, 0xFF}},
    {SurfaceFormat::l8, {32, luminance, 0, 8, 0xFF, 0, 0, 0}},
    {SurfaceFormat::l16, {32, luminance, 0, 16, 0xFFFF, 0, 0, 0}},
    {SurfaceFormat::a8l8, {32, luminanceAlpha, 0, 16, 0xFF, 0, 0, 0xFF00}},
    {SurfaceFormat::a4l4, {32, luminanceAlpha, 0, 8, 0xF, 0, 0, 0xF0}},
    {SurfaceFormat::v8u8, {32, bump, 0, 16, 0xFF, 0xFF00, 0, 0}},
    {SurfaceFormat::v16u16, {32, bump, 0, 32, 0xFFFF, 0xFFFF0000, 0, 0}},
};

std::optional<DdsHeader> ReadDdsHeader(std::span<const uint8_t> file) {
    DdsHeader header;
    if (file.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, file.data(), sizeof header);
    if (header.magic != DdsHeader().magic || header.size != 124) return std::nullopt;
    return header;
}

std::optional<ImageFileInfo> ReadDdsInfo(std::span<const uint8_t> file) {
    const auto header = ReadDdsHeader(file);
    if (!header) return std::nullopt;
    const DdsPixelFormat& given = header->format;
    ImageFileInfo info;
    info.kind = ImageFileKind::dds;
    for (const DdsFormat& known : ddsFormats) {
        const DdsPixelFormat& pixels = known.pixels;
        const bool coded = (pixels.flags & ddsCode) != 0;
        if (coded != ((given.flags & ddsCode) != 0)) continue;
        // Some tools repeat the mask of a grey for green and blue.
        const bool grey = (pixels.flags & given.flags & luminance) != 0;
        if (coded ? pixels.code == given.code
                  : pixels.bits == given.bits && pixels.red == given.red &&
                        (grey || (pixels.green == given.green && pixels.blue == given.blue)) &&
                        pixels.alpha == (given.flags & (alphaOnly | 1) ? given.alpha : 0)) {
            info.format = known.format;
            break;
        }
    }
    if (info.format == SurfaceFormat::none) return std::nullopt;
    const bool volume = (header->caps2 & ddsVolume) != 0;
    if (header->width < 1 || header->height < 1 || header->width > maxSize || header->height > maxSize ||
        (volume && header->depth > 2048))
        return std::nullopt;
    info.shape = header->caps2 & ddsCube ? ImageShape::cube : volume ? ImageShape::volume : ImageShape::plain;
    info.width = int(header->width), info.height = int(header->height);
    info.depth = volume ? std::max(int(header->depth), 1) : 1;
    info.levels = std::clamp(int(header->levels), 1, 15);
    info.size = sizeof(DdsHeader);
    for (int level = 0; level < info.levels; ++level)
        info.size +=
            GetLevelBytes(info.format, std::max(info.width >> level, 1), std::max(info.height >> level, 1)) *
            std::max(info.depth >> level, 1) * (info.shape == ImageShape::cube ? 6 : 1);
    return info;
}

ImageRef ReadDds(std::span<const uint8_t> file, const ImageFileInfo& info, int level, int face) {
    const bool cube = info.shape == ImageShape::cube;
    if (level < 0 || level >= info.levels || face < 0 || face >= (cube ? 6 : 1)) return nullptr;
    const auto bytesOf = [&](int n) {
        return size_t(
                   GetLevelBytes(info.format, std::max(info.width >> n, 1), std::max(info.height >> n, 1))) *
               size_t(std::max(info.depth >> n, 1));
    };
    size_t offset = sizeof(DdsHeader);
    for (int f = 0; f <= face; ++f)
        for (int n = 0; n < (f < face ? info.levels : level); ++n) offset += bytesOf(n);
    if (offset + bytesOf(level) > file.size()) return nullptr;
    const ImageRef image = CreateSystemImage({.shape = cube ? ImageShape::plain : info.shape,
                                              .format = info.format,
                                              .width = std::max(info.width >> level, 1),
                                              .height = std::max(info.height >> level, 1),
                                              .depth = std::max(info.depth >> level, 1)});
    if (image) std::memcpy(Get(image).Pixels(0, 0), file.data() + offset, bytesOf(level));
    return image;
}

std::vector<uint8_t> WriteDds(DeviceImage& image) {
    const ImageDescription& description = image.GetDescription();
    DdsHeader header;
    header.width = uint32_t(description.width), header.height = uint32_t(description.height);
    for (const DdsFormat& known : ddsFormats)
        if (known.format == description.format) header.format = known.pixels;
    if (!header.format.flags) return {};
    header.linearSize = uint32_t(image.LevelBytes(0));
    header.flags |= GetFormatInfo(description.format).block ? 0x80000u : 0x8u;
    if (!GetFormatInfo(description.format).block) header.linearSize = uint32_t(image.Pitch(0));
    std::vector<uint8_t> file(sizeof header + image.LevelBytes(0));
    std::memcpy(file.data(), &header, sizeof header);
    std::memcpy(file.data() + sizeof header, image.Pixels(0, 0), image.LevelBytes(0));
    return file;
}

// --- PFM: "PF" or "Pf", width, height, and a scale whose sign tells the order of the bytes ----------------
struct PfmHeader {
    int width = 0, height = 0, channels = 0;
    bool bigEndian = false;
    size_t start = 0;  // of the pixels, the lowest row first
};
std::optional<PfmHeader> ReadPfmHeader(std::span<const uint8_t> file) {
    if (file.size() < 8 || file[0] != 'P' || (file[1] != 'F' && file[1] != 'f')) return std::nullopt;
    PfmHeader header;
    header.channels = file[1] == 'F' ? 3 : 1;
    const std::string text(reinterpret_cast<const char*>(file.data()) + 2,
                           std::min<size_t>(file.size() - 2, 80));
    float scale = 0;
    int length = 0;
    if (std::sscanf(text.c_str(), "%d %d %f%n", &header.width, &header.height, &scale, &length) != 3)
        return std::nullopt;
    header.bigEndian = scale > 0;
    header.start = size_t(length) + 3;  // one blank follows
    if (header.width < 1 || header.height < 1 || header.width > maxSize || header.height > maxSize ||
        file.size() <
            header.start + size_t(header.width) * size_t(header.height) * size_t(header.channels) * 4)
        return std::nullopt;
    return header;
}
ImageRef ReadPfm(std::span<const uint8_t> file, const PfmHeader& header) {
    const ImageRef image = CreateSystemImage(
        {.format = SurfaceFormat::a32b32g32r32f, .width = header.width, .height = header.height});
    float* out = reinterpret_cast<float*>(Get(image).Pixels(0, 0));
    const uint8_t* in = file.data() + header.start;
    for (int y = header.height - 1; y >= 0; --y)
        for (int x = 0; x < header.width; ++x) {
            float* pixel = out + (size_t(y) * size_t(header.width) + size_t(x)) * 4;
            for (int k = 0; k < header.channels; ++k, in += 4) {
                uint8_t bytes[4] = {in[0], in[1], in[2], in[3]};
                if (header.bigEndian) std::reverse(bytes, bytes + 4);
                std::memcpy(pixel + k, bytes, 4);
            }
            if (header.channels == 1) pixel[1] = pixel[2] = pixel[0];
            pixel[3] = 1;
        }
    return image;
}

// --- the others -----------------------------------------------------------------------------------
constexpr size_t mostPixelsPerByte = 128;  // of a bitmap or TGA that is nothing but runs

ImageFileKind KindOf(std::span<const uint8_t> file) {
    const std::string_view start(reinterpret_cast<const char*>(file.data()),
                                 std::min<size_t>(file.size(), 8));
    if (start.starts_with("BM")) return ImageFileKind::bmp;
    if (start.starts_with("\xFF\xD8")) return ImageFileKind::jpg;
    if (start.starts_with("\x89PNG")) return ImageFileKind::png;
    if (start.starts_with("#?")) return ImageFileKind::hdr;
    return ImageFileKind::tga;  // the one kind without a mark
}

// Whether a PNG file names a colour that stands for transparent pixels. The library does not count that as an
// alpha channel when it reads the header alone.
bool HasTransparentColor(std::span<const uint8_t> png) {
    const std::string_view chunks(reinterpret_cast<const char*>(png.data()), png.size());
    return chunks.substr(0, chunks.find("IDAT")).find("tRNS") != std::string_view::npos;
}

// The library reads no run-length coded bitmaps. Gives the file with plain rows; nothing for other files.
std::vector<uint8_t> ExpandBitmapRuns(std::span<const uint8_t> file) {
    constexpr size_t startField = 10, sizeField = 18, codingField = 30, headers = 54;
    if (file.size() < headers || KindOf(file) != ImageFileKind::bmp || file[codingField] != 1) return {};
    uint32_t start, size[2];
    std::memcpy(&start, &file[startField], sizeof start);
    std::memcpy(size, &file[sizeField], sizeof size);
    const size_t width = size[0], height = size[1], pitch = (width + 3) & ~size_t(3);
    if (start < headers || start > file.size() || width > size_t(maxSize) || height > size_t(maxSize) ||
        width * height > file.size() * mostPixelsPerByte)
        return {};
    std::vector<uint8_t> plain(file.begin(), file.begin() + start);
    plain[codingField] = 0;
    plain.resize(start + pitch * height);

    size_t at = start, x = 0, y = 0;
    const auto next = [&] { return at < file.size() ? file[at++] : uint8_t(0); };
    const auto put = [&](uint8_t color) {
        if (x < width) plain[start + y * pitch + x++] = color;
    };
    enum { endOfRow, endOfPicture, move };
    while (at < file.size() && y < height) {
        const uint8_t count = next(), value = next();
        for (int i = 0; i < count; ++i) put(value);
        if (count > 0) continue;
        if (value == endOfPicture) break;
        if (value == endOfRow) {
            x = 0, ++y;
        } else if (value == move) {
            x += next(), y += next();
        } else {  // `value` single pixels, and a filling byte after an odd number
            for (int i = 0; i < value; ++i) put(next());
            at += value % 2;
        }
    }
    return plain;
}

// The library takes every TGA to run from left to right.
void OrientTarga(std::span<const uint8_t> file, uint8_t* pixels, size_t width, size_t height, size_t bytes) {
    constexpr size_t descriptor = 17;
    constexpr uint8_t rightToLeft = 0x10;
    if (file.size() <= descriptor || !(file[descriptor] & rightToLeft)) return;
    for (uint8_t* row = pixels; row < pixels + width * height * bytes; row += width * bytes)
        for (size_t x = 0; x < width / 2; ++x)
            std::swap_ranges(row + x * bytes, row + (x + 1) * bytes, row + (width - 1 - x) * bytes);
}

// The library writes beyond its tables when a JPG file announces more codes than bytes have values.
bool HasOverlongCodeTable(std::span<const uint8_t> file) {
    constexpr size_t markerStart = 0xFF, codeTables = 0xC4, codeLengths = 16, mostCodes = 256;
    const auto at = [&](size_t place) { return place < file.size() ? size_t(file[place]) : 0; };
    const auto hasLength = [](size_t marker) {
        return marker >= 0xC0 && marker < 0xFF && (marker < 0xD0 || marker > 0xD9);
    };
    if (at(0) != markerStart) return false;
    for (size_t place = 0; place < file.size(); ++place) {
        if (at(place) != markerStart || !hasLength(at(place + 1))) continue;
        const size_t end = place + 2 + at(place + 2) * 256 + at(place + 3);
        for (size_t table = place + 4, codes = 0; at(place + 1) == codeTables && table < end;
             table += 1 + codeLengths + codes) {
            codes = 0;
            for (size_t length = 1; length <= codeLengths; ++length) codes += at(table + length);
            if (codes > mostCodes) return true;
        }
        place = end - 1;
    }
    return false;
}

void Append(void* context, void* data, int size) {
    auto& out = *static_cast<std::vector<uint8_t>*>(context);
    out.insert(out.end(), static_cast<uint8_t*>(data), static_cast<uint8_t*>(data) + size);
}

}  // namespace

std::optional<ImageFileInfo> ReadImageFileInfo(std::span<const uint8_t> file) {
    if (auto dds = ReadDdsInfo(file)) return dds;
    if (const auto plain = ExpandBitmapRuns(file); !plain.empty()) return ReadImageFileInfo(plain);
    ImageFileInfo info;
    if (const auto pfm = ReadPfmHeader(file)) {
        info.kind = ImageFileKind::pfm, info.format = SurfaceFormat::a32b32g32r32f;
        info.width = pfm->width, info.height = pfm->height;
        return info;
    }
    int channels = 0;
    if (file.size() > size_t(INT32_MAX) || HasOverlongCodeTable(file) ||
        !stbi_info_from_memory(file.data(), int(file.size()), &info.width, &info.height, &channels))
        return std::nullopt;
    // The height is negative in a bitmap whose rows run downwards.
    info.height = std::abs(std::max(info.height, -INT32_MAX));
    if (info.width > maxSize || info.height > maxSize || info.width < 1 || info.height < 1)
        return std::nullopt;
    info.kind = KindOf(file);
    const bool simple = info.kind == ImageFileKind::bmp || info.kind == ImageFileKind::tga;
    if (simple && size_t(info.width) * size_t(info.height) > file.size() * mostPixelsPerByte)
        return std::nullopt;
    if (info.kind == ImageFileKind::png && channels % 2 == 1 && HasTransparentColor(file)) ++channels;
    constexpr SurfaceFormat formats[] = {SurfaceFormat::l8, SurfaceFormat::a8l8, SurfaceFormat::r8g8b8,
                                         SurfaceFormat::a8r8g8b8};
    info.format = info.kind == ImageFileKind::hdr ? SurfaceFormat::a32b32g32r32f
                                                  : formats[std::clamp(channels, 1, 4) - 1];
    return info;
}

ImageRef ReadImageFile(std::span<const uint8_t> file, int level, int face) {
    if (const auto plain = ExpandBitmapRuns(file); !plain.empty()) return ReadImageFile(plain, level, face);
    const auto info = ReadImageFileInfo(file);
    if (!info) return nullptr;
    if (info->kind == ImageFileKind::dds) return ReadDds(file, *info, level, face);
    if (level != 0 || face != 0) return nullptr;
    if (info->kind == ImageFileKind::pfm) return ReadPfm(file, *ReadPfmHeader(file));

    const bool floating = GetFormatInfo(info->format).floating;
    int width = 0, height = 0, channels = 0;
    void* pixels = nullptr;
    if (floating) {
        // Past the end of a file that was cut short the library reads zeroes, and waits for ever for a run of
        // pixels to end. Bytes that end the row keep it from that.
        const size_t rowEnd = size_t(info->width) * 4 / 32 + 64;
        if (size_t(info->width) * size_t(info->height) / 16 > file.size())
            return nullptr;  // the file is too short for its size in pixels, even with runs
        std::vector<uint8_t> padded(file.begin(), file.end());
        padded.resize(file.size() + rowEnd, 0xFF);
        pixels = stbi_loadf_from_memory(padded.data(), int(padded.size()), &width, &height, &channels, 4);
    } else {
        pixels = stbi_load_from_memory(file.data(), int(file.size()), &width, &height, &channels,
                                       GetFormatInfo(info->format).bytes);
    }
    const std::unique_ptr<void, void (*)(void*)> owner(pixels, stbi_image_free);
    if (!pixels || width != info->width || height != info->height) return nullptr;
    const ImageRef image = CreateSystemImage({.format = info->format, .width = width, .height = height});
    const size_t count = size_t(width) * size_t(height), bytes = size_t(GetFormatInfo(info->format).bytes);
    uint8_t* out = Get(image).Pixels(0, 0);
    std::memcpy(out, pixels, count * bytes);
    if (info->kind == ImageFileKind::tga) OrientTarga(file, out, size_t(width), size_t(height), bytes);
    if (!floating && bytes >= 3)  // red first in the library, blue first here
        for (size_t i = 0; i < count; ++i) std::swap(out[i * bytes], out[i * bytes + 2]);
    return image;
}

std::vector<uint8_t> WriteImageFile(const Surface& source, ImageFileKind kind, const Rect* part) {
    if (!source) return {};
    const Rect whole{0, 0, source.image->GetWidth(source.level), source.image->GetHeight(source.level)};
    const Rect rect = part ? *part : whole;
    const SurfaceFormat original = source.image->GetDescription().format;
    const bool floating = kind == ImageFileKind::hdr || kind == ImageFileKind::pfm;
    const SurfaceFormat format = kind == ImageFileKind::dds ? original
                                 : floating                 ? SurfaceFormat::a32b32g32r32f
                                                            : SurfaceFormat::a8r8g8b8;
    const ImageRef copy =
        CreateSystemImage({.format = format, .width = rect.Width(), .height = rect.Height()});
    if (!copy || !CopyPixels({copy}, nullptr, source, &rect, Filter::none)) return {};
    DeviceImage& image = Get(copy);
    if (kind == ImageFileKind::dds) return WriteDds(image);

    const int width = rect.Width(), height = rect.Height();
    std::vector<uint8_t> file;
    if (kind == ImageFileKind::hdr) {
        stbi_write_hdr_to_func(Append, &file, width, height, 4, reinterpret_cast<float*>(image.Pixels(0, 0)));
        return file;
    }
    if (kind == ImageFileKind::pfm) {
        const std::string header = "PF\n" + std::to_string(width) + " " + std::to_string(height) + "\n-1.0\n";
        file.assign(header.begin(), header.end());
        for (int y = height - 1; y >= 0; --y)
            for (int x = 0; x < width; ++x) {
                const uint8_t* pixel = image.Pixels(0, 0) + (size_t(y) * size_t(width) + size_t(x)) * 16;
                file.insert(file.end(), pixel, pixel + 12);
            }
        return file;
    }
    // The pixels are written red first, and with alpha only where the source has it and the file can hold it.
    const bool alpha =
        GetFormatInfo(original).alpha && (kind == ImageFileKind::png || kind == ImageFileKind::tga);
    const int channels = alpha ? 4 : 3;
    std::vector<uint8_t> pixels;
    pixels.reserve(size_t(width) * size_t(height) * size_t(channels));
    for (const uint8_t* p = image.Pixels(0, 0); p < image.pixels.data() + image.pixels.size(); p += 4) {
        pixels.insert(pixels.end(), {p[2], p[1], p[0]});
        if (alpha) pixels.push_back(p[3]);
    }
    switch (kind) {
        case ImageFileKind::bmp:
            stbi_write_bmp_to_func(Append, &file, width, height, channels, pixels.data());
            break;
        case ImageFileKind::png:
            stbi_write_png_to_func(Append, &file, width, height, channels, pixels.data(), width * channels);
            break;
        case ImageFileKind::tga:
            stbi_write_tga_to_func(Append, &file, width, height, channels, pixels.data());
            break;
        case ImageFileKind::jpg:
            stbi_write_jpg_to_func(Append, &file, width, height, channels, pixels.data(), 90);
            break;
        default:
            break;
    }
    return file;
}

}  // namespace platform
