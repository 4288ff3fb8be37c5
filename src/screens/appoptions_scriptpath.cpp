// Which script and which dictionary the menus are read from.
#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"
#include "screens/appoptions.h"
#include "ui/options.h"

namespace {

constexpr std::string_view buildFolder = "UIDATA\\", defaultScript = "ui.osc";

}  // namespace

std::string AppOptions::GetDefaultScriptPath() {
    return MakePath(Folder::options, buildFolder).append(defaultScript);
}

// Every run begins with the program's own menus.
std::string AppOptions::GetScriptPath() {
    if (playerFile->useBuildFolder) {
        playerFile->optionsDir.Set(buildFolder);
        playerFile->optionsFile.Set(defaultScript);
        return GetDefaultScriptPath();
    }
    return playerFile->GetUIFolder() + (options->altScript ? "ui_dev.osc" : playerFile->optionsFile.current);
}

std::string AppOptions::GetDictionaryPath() {
    return playerFile->GetUIFolder() + (options->altScript ? "options_dev.osc" : "ui.dic");
}
