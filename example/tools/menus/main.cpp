// Writes the example's menus: the script, and one archive with its pictures and fonts.

#include "foundation/smartfile.h"
#include "kit/generator.h"
#include "menus.h"

namespace {

void Save(const std::string& path, const std::string& bytes) {
    if (!WriteBinaryFile(path, bytes)) throw std::runtime_error("cannot write " + path);
}

}  // namespace

void MakeContent(const std::string& root) {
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
