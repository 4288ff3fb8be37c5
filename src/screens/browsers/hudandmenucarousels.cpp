#include "screens/browsers/hudandmenucarousels.h"

#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "ui/optionsscreens.h"

namespace {

constexpr std::string_view installedOutOverlay = "DEFAULT_KVN_INSTALLED_OUT.TGA";

}  // namespace

// --- HUDs -----------------------------------------------------------------------------------------

void Options_HUDScrollBox::Rebuild() {
    BeginRebuild();
    const std::string folder = MakePath(Folder::hud);
    MasAddSearchPath(folder);
    const FolderArchives archives(folder);  // layouts may lie in the folder's archives
    DirectoryScan layouts;
    ScanWithCoreFolder(folder, "*.ini", layouts);
    for (const std::string& path : layouts) {
        const std::string_view file = GetPathFileName(path);
        AddPicture(file, std::string(StripExtension(path)) + ".tga", StripExtension(file),
                   installedOutOverlay);
    }
    MasRemoveSearchPath(folder);
    SelectCurrentHUD();
    LayoutItems();
}

void Options_HUDScrollBox::SelectCurrentHUD() {
    CentreOn(FindNamedItem(playerFile->hudFile.current, GetItemCount() / 2));
}

void Options_HUDScrollBox::Apply() {
    const Item* item = GetCurrentItem<Item>();
    if (item && menuState.PageOutAction != PageAction::cancel) playerFile->hudFile.Set(item->name);
}

// --- scripts of the menus -------------------------------------------------------------------------

void Options_OptionsScrollBox::Rebuild() {
    BeginRebuild();
    const std::string folder = MakePath(Folder::uiPackages);
    DirectoryScan scripts;
    scripts.Scan("*.osc", folder, {.recursive = true, .relativeNames = true});
    for (const std::string& script : scripts) {
        if (ContainsNoCase(script, "core")) continue;
        std::string_view package = StripToFolder(script);
        if (!package.empty()) package.remove_suffix(1);
        // Packages may use the same file names, so each picture gets a surface name of its own.
        AddPicture(script, folder + std::string(StripExtension(script)) + ".tga", GetPathFileName(package),
                   installedOutOverlay, FormatText("Options_SB%d", GetItemCount()));
    }
    SelectCurrentUIScript();
    LayoutItems();
}

void Options_OptionsScrollBox::SelectCurrentUIScript() {
    CentreOn(FindNamedItem(playerFile->GetUIFolder() + playerFile->optionsFile.current, GetUnmovedCentre()));
}

void Options_OptionsScrollBox::SetCurrentItem(int index) {
    Options_MouselessScrollBox::SetCurrentItem(index);
    if (const Item* item = GetCurrentItem<Item>()) menuState.SelectedUIScript = item->name;
}

// --- components -----------------------------------------------------------------------------------

namespace {

constexpr const char* sampleCategories[] = {"MOD", "LOCATIONS", "VEHICLES"};

std::string FindPreviewIcon() {
    for (const FoundFile& file : MasFindFiles("*previewicon.*"))
        if (!ContainsNoCase(file.name, "smicon")) return file.name;
    return {};
}

}  // namespace

// Shows three sample components, the second of them as an installed one.
void Options_ComponentScrollBox::Rebuild() {
    constexpr int sampleCount = int(std::size(sampleCategories)), installedSample = 1;
    constexpr float nameScale = 0.75f, categoryScale = 0.4f, margin = 0.02f, installedCategoryX = 0.8f;
    BeginRebuild();
    OptionsSurface* installed = screens->LoadSurface("DEFAULT_CMT_INSTALLED.TGA");
    constexpr std::string_view uninstalledFile = "DEFAULT_CMT_UNINSTALLED.TGA";
    const OptionsSurface* uninstalled = screens->LoadSurface(uninstalledFile);
    const bool hasUninstalled = uninstalled && (!installed || uninstalled->width == installed->width);
    const std::string icon = FindPreviewIcon();

    for (int number = 0; number < sampleCount; ++number) {
        Item& item = AddItem<Item>();
        item.name = FormatText("testing %d", number), item.title = "nothing here";
        item.files.push_back(icon.empty() ? item.name : icon);
        item.SelectSurface(0);
        if (dynamicLoading) continue;
        const bool isInstalled = number == installedSample;
        item.LoadSurfaces(isInstalled && hasUninstalled ? uninstalledFile : "default_CMT_Background.tga",
                          {.expectedWidth = installed ? installed->width : 0});
        if (isInstalled) item.overlay = installed;
        item.fontName = GetFontName(1);
        item.captions = {{{sampleCategories[number], isInstalled ? installedCategoryX : textX2, textY,
                           categoryScale, fullAlpha, true},
                          {item.name, 0, 1 - textY - margin, nameScale, opaqueWhite, false}}};
    }
    CentreOn(sampleCount / 2);
    LayoutItems();
}
