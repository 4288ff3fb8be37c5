// Writes the example's menus: the script, and one archive with its pictures and fonts.
#include <cstdio>

#include "foundation/smartfile.h"
#include "menus.h"

namespace {

void Save(const std::string& path, const std::string& bytes) {
    if (!WriteBinaryFile(path, bytes)) throw std::runtime_error("cannot write " + path);
}

void WriteMenus(const std::string& root) {
    Menus menus;
    for (const auto addPages :
         {AddHomePages, AddWidgetGallery, AddWeekendPages, AddRulesPages, AddWeatherPages, AddCarPages,
          AddTrackPages, AddSeriesPages, AddCareerPages, AddUpgradePages, AddSettingsPages, AddControlPages,
          AddMonitorPages, AddGaragePages, AddReplayPages, AddShowroomPages, AddMultiplayerPages,
          AddHostingPages, AddOnlinePages})
        addPages(menus);
    PaintProgramPictures(menus.look);
    PaintFallbackPictures(menus.look);

    std::vector<PackedFile> files = menus.look.GetPictures();
    for (PackedFile& sheet : PaintFontSheets()) files.push_back(std::move(sheet));
    const std::string folder = root + "\\Forgeyard\\Options\\UIDATA\\";
    MakeDirectoryTree(folder);
    Save(folder + "uibttn.mas", PackArchive(files));
    Save(folder + "ui.osc", menus.Write());
}

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        std::puts("make_menus FOLDER: writes the script and the pictures of the menus below the folder");
        return 2;
    }
    try {
        WriteMenus(arguments[1]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "make_menus: error: %s\n", error.what());
        return 1;
    }
    return 0;
}
