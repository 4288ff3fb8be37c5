// The skins that lie beside a vehicle file.
#include <set>

#include "content/catalogue/vehicleentry.h"
#include "foundation/configline.h"
#include "foundation/directoryscan.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"

namespace {

bool IsSkin(const VehicleEntry& entry, std::string_view path) {
    size_t extension = std::string_view::npos;
    for (const std::string_view kind : {".dds", ".tga", ".bmp"})
        extension = std::min(extension, FindTextNoCase(path, kind));
    if (extension == std::string_view::npos || extension + 4 != path.size()) return false;
    const std::string_view vehicle = StripExtension(GetPathFileName(entry.file));
    std::string_view folder = StripToFolder(path);
    if (!folder.empty()) folder = GetPathFileName(folder.substr(0, folder.size() - 1));
    return TextEqualNoCase(StripExtension(GetPathFileName(path)), vehicle) ||
           TextEqualNoCase(folder, "Skins") || TextEqualNoCase(folder, std::string(vehicle) + "Skins");
}

void ReadSkinText(const std::string& fileName, VehicleSkin& skin) {
    const std::unique_ptr<MasFile> file = MasOpenFile(fileName);
    if (!file) return;
    ConfigLine line;
    for (std::string text; MasGets(*file, text);) {
        if (line.Normalize(text) != ConfigLine::content) continue;
        if (!line.ReadQuoted("description", skin.name) && !line.ReadQuoted("painter", skin.painter))
            skin.extraLines.push_back(line.Text());
    }
}

}  // namespace

void LoadVehicleSkins(VehicleEntry& entry) {
    entry.skins.clear();
    DirectoryScan scan;
    scan.Scan("*", entry.GetFolder(), {.recursive = true, .relativeNames = true});
    for (const std::string& path : scan) {
        if (!IsSkin(entry, path)) continue;
        VehicleSkin skin;
        skin.name = CopyStringN(StripExtension(GetPathFileName(path)), 127);
        skin.texture = path;
        ReadSkinText(std::string(entry.GetFolder()).append(StripExtension(path)) + ".txt", skin);
        entry.skins.push_back(std::move(skin));
    }
    std::stable_sort(entry.skins.begin(), entry.skins.end(),
                     [](const auto& a, const auto& b) { return CompareNoCase(a.texture, b.texture) < 0; });
}
