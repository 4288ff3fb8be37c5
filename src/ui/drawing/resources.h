// What widgets share, by name in any letter case: pictures, attribute sets, sounds, fonts and the archives
// that they come from. The screen manager is one.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text.h"
#include "ui/attributes.h"
#include "ui/drawing/menufont.h"
#include "ui/menuhost.h"

namespace beepSoundSystem {
class beepSound;
}

struct OptionsArchiveEntry {
    std::string file;
    MasArchive* archive = nullptr;
    ScriptFile script = ScriptFile::ui;
};

struct SurfaceRequest {
    bool loadNow = false;           // else at its first use: its archive must still be open then
    bool mustLoad = false;          // a failure to do so now ends the program
    bool ofContent = false;         // it may also lie in an archive of its folder, and is then loaded now
    std::string_view lookupName{};  // in place of the path
};

class MenuResources {
  public:
    explicit MenuResources(MenuHost& menuHost);
    ~MenuResources();

    MenuHost& host;

    // Its files, and those of its archives, are found by their names for as long as the menus live.
    void MountFolder(std::string_view folder);
    // Without a folder, of the UI folder.
    bool OpenUIArchive(std::string_view file, std::string_view folder = {},
                       ScriptFile script = ScriptFile::ui);

    // --- pictures: none when there is no such file ---
    OptionsSurface* LoadSurface(std::string_view path, const SurfaceRequest& request = {});
    OptionsSurface* AddRenderSurface(std::string_view name, int width, int height);
    OptionsSurface* FindSurface(std::string_view name) const;
    bool UnloadSurface(std::string_view name);  // forgets the name; pointers to it stay good
    bool ReleaseSurfaceTexture(std::string_view name);

    // --- attribute sets ---
    Options_GizmoBaseAttributes& AppendAttributeSet(std::string_view name);
    Options_GizmoBaseAttributes* FindAttributeSet(std::string_view name) const;
    void SortAttributeSets();

    // --- sounds ---
    bool RegisterSound(std::string_view name);
    beepSoundSystem::beepSound* FindSound(std::string_view name) const;
    void ReloadSounds();                                                             // for a new sound system
    void PlayOptionsSound(beepSoundSystem::beepSound* sound, float rate = 1) const;  // nothing for none

    // --- fonts ---
    bool LoadFont(std::string_view name);  // from the file of that name, unless there is one
    OptionsFont* FindFont(std::string_view name) const;
    void SetDefaultFont(std::string_view name);
    OptionsFont* GetDefaultFont() const { return defaultFont; }
    void UseDefaultFont();
    OptionsFont* SelectFont(std::string_view name);  // makes it current when there is one
    void UnloadFonts();
    MenuPen GetPen(std::string_view fontName = {}) const;  // of that font, else of the default font
    MenuPen GetCurrentPen() const;

    // --- text in a named font, else the default font ---
    MenuSize MeasureTextWithFont(std::string_view fontName, std::string_view text,
                                 bool translate = true) const;
    void DrawTextWithFont(std::string_view fontName, std::string_view text, int x, int y,
                          bool translate = true) const;
    // --- text in the current font: centred, from x on, and up to x; see `MenuPen::DrawIn` ---
    MenuSize MeasureText(std::string_view text, bool translate = true) const;
    void DrawTextInRect(std::string_view text, const MenuRect& box, bool translate = true) const;
    void DrawRightAlignedText(std::string_view text, int x, int y1, int y2, bool translate = true) const;

    // Before the device goes, and once there is a new one.
    void ReleaseDeviceObjects();
    void ReloadFonts();
    MenuPen GetToolTipPen();

    // In the order of the scripts.
    std::vector<OptionsArchiveEntry> archives;
    std::vector<std::unique_ptr<Options_GizmoBaseAttributes>> attributeSets;
    std::vector<std::unique_ptr<OptionsFont>> fonts;

  protected:
    void ReleaseResources();

  private:
    OptionsSurface& Register(OptionsSurface surface);

    std::map<std::string, std::unique_ptr<OptionsSurface>, LessNoCase> surfaces;
    std::map<std::string, std::unique_ptr<beepSoundSystem::beepSound>, LessNoCase> sounds;
    std::vector<std::string> mountedFolders;
    std::vector<MasArchive*> folderArchives;
    std::optional<OptionsFont> toolTipFont;  // loaded when it is first wanted
    OptionsFont *defaultFont = nullptr, *currentFont = nullptr;
};
