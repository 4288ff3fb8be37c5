// Which of the installed packages of menus is opened.
#include <ranges>

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "screens/appoptions.h"
#include "ui/options.h"

// Opens the package that the profile names, else the last of the program's own packages.
void Options::SelectUIPackage() {
    constexpr std::string_view ownPackages = "Kelvane2 UI";
    FolderRegistry& registry = FolderRegistry::Get();
    registry.ScanComponents();
    // The first menus of a run are the program's own, whatever the profile says.
    const std::string folder = playerFile->useBuildFolder
                                   ? std::string(StripToFolder(AppOptions::GetDefaultScriptPath()))
                                   : playerFile->optionsDir.current;
    std::string_view wanted = folder;
    if (wanted.ends_with('\\')) wanted.remove_suffix(1);
    wanted = GetPathFileName(wanted);

    std::vector<const InstalledComponent*> choices;  // the best one is at the end
    for (const InstalledComponent& component : registry.GetComponents()) {
        if (!component.IsUIPackage()) continue;
        const bool isOwn = component.name.find(ownPackages) != std::string::npos;
        const bool isWanted =
            isOwn ? TextEqualNoCase(component.name, wanted) : ContainsNoCase(component.name, wanted);
        if (isOwn || isWanted) choices.push_back(&component);
        if (isWanted) break;
    }
    uiPackagePath.clear();
    // When a package is damaged, the one before it is tried.
    for (const InstalledComponent* choice : choices | std::views::reverse) {
        // The package is opened by its path, since a mod may have the same name.
        if (registry.OpenComponentArchive({}, {}, choice->packagePath) == 0) {
            uiPackagePath = choice->packagePath;
            return;
        }
        TRACE(1, "Cannot open the menus' package \"%s\"", choice->name.c_str());
    }
}
