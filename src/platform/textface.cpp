#include "platform/textface.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_SYNTHESIS_H

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace platform {

struct TextFace::Library {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    ~Library() {
        if (face) FT_Done_Face(face);
        if (library) FT_Done_FreeType(library);
    }
};

namespace {

constexpr int boldWeight = 600;

// The letters and digits alone, so that the file "DejaVuSans-Bold" is found as "DejaVu Sans Bold".
std::string Simplify(std::string_view name) {
    std::string plain;
    for (const char c : name)
        if (std::isalnum(static_cast<unsigned char>(c)))
            plain += char(std::tolower(static_cast<unsigned char>(c)));
    return plain;
}

const std::vector<std::filesystem::path>& GetHostFonts() {
    static const auto fonts = [] {
        std::vector<std::filesystem::path> found;
        std::vector<std::filesystem::path> folders = {"/usr/share/fonts", "/usr/local/share/fonts"};
        if (const char* home = std::getenv("HOME"))
            folders.push_back(std::filesystem::path(home) / ".local/share/fonts");
        std::error_code ignored;
        for (const auto& folder : folders)
            for (std::filesystem::recursive_directory_iterator i(folder, ignored), end; i != end;
                 i.increment(ignored)) {
                const std::string extension = Simplify(i->path().extension().string());
                if (extension == "ttf" || extension == "otf") found.push_back(i->path());
            }
        std::sort(found.begin(), found.end());
        return found;
    }();
    return fonts;
}

std::filesystem::path FindHostFont(std::string_view name, bool bold, bool& foundBold) {
    const std::string wanted = Simplify(name);
    constexpr std::string_view styles[] = {"bold", "", "regular"};
    for (const std::string& family : {wanted, std::string("liberationsans"), std::string("dejavusans")})
        for (size_t style = bold ? 0 : 1; style < std::size(styles); ++style)
            for (const auto& path : GetHostFonts())
                if (Simplify(path.stem().string()) == family + std::string(styles[style])) {
                    foundBold = style == 0;
                    return path;
                }
    return GetHostFonts().empty() ? std::filesystem::path() : GetHostFonts().front();
}

}  // namespace

std::unique_ptr<TextFace> TextFace::Open(std::string_view name, std::string file, const Style& style) {
    std::unique_ptr<TextFace> text(new TextFace);
    if (file.empty()) {
        std::ifstream stream(FindHostFont(name, style.weight >= boldWeight, text->boldFile),
                             std::ios::binary | std::ios::ate);
        file.resize(size_t(std::max<std::streamoff>(stream.tellg(), 0)));
        stream.seekg(0).read(file.data(), std::streamsize(file.size()));
    }
    text->file = std::move(file);
    text->style = style;
    text->library = std::make_unique<Library>();
    Library& l = *text->library;
    if (FT_Init_FreeType(&l.library) != 0 ||
        FT_New_Memory_Face(l.library, reinterpret_cast<const FT_Byte*>(text->file.data()),
                           FT_Long(text->file.size()), 0, &l.face) != 0 ||
        !FT_IS_SCALABLE(l.face))
        return nullptr;
    FT_Size_RequestRec size = {};
    size.type = style.height < 0 ? FT_SIZE_REQUEST_TYPE_NOMINAL : FT_SIZE_REQUEST_TYPE_REAL_DIM;
    size.height = std::max(std::abs(style.height), 1) * 64;
    return FT_Request_Size(l.face, &size) == 0 ? std::move(text) : nullptr;
}

TextFace::~TextFace() = default;

std::string TextFace::GetName() const {
    const FT_Face face = library->face;
    std::string name = face->family_name ? face->family_name : "";
    if (face->style_name && (face->style_flags & (FT_STYLE_FLAG_BOLD | FT_STYLE_FLAG_ITALIC)))
        name.append(" ").append(face->style_name);
    return name;
}

int TextFace::GetLineHeight() const {
    const FT_Size_Metrics& metrics = library->face->size->metrics;
    return int((metrics.ascender - metrics.descender + 63) / 64);
}

TextFace::Glyph TextFace::LoadGlyph(char32_t character) const {
    Glyph glyph;
    const FT_Face face = library->face;
    // The flag refuses the ready pictures that some fonts have for small sizes: they have only one bit a
    // pixel.
    if (FT_Load_Char(face, character, FT_LOAD_NO_BITMAP) != 0) return glyph;
    if (style.weight >= boldWeight && !boldFile) FT_GlyphSlot_Embolden(face->glyph);
    if (style.italic && !(face->style_flags & FT_STYLE_FLAG_ITALIC)) FT_GlyphSlot_Oblique(face->glyph);
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0) return glyph;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    glyph.width = int(bitmap.width), glyph.height = int(bitmap.rows);
    glyph.left = face->glyph->bitmap_left;
    glyph.top = int(face->size->metrics.ascender / 64) - face->glyph->bitmap_top;
    glyph.advance = int((face->glyph->advance.x + 32) / 64);
    for (int y = 0; y < glyph.height; ++y) {
        const uint8_t* row = bitmap.buffer + y * bitmap.pitch;
        glyph.coverage.insert(glyph.coverage.end(), row, row + glyph.width);
    }
    return glyph;
}

}  // namespace platform
