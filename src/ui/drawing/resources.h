// What widgets share: pictures, attribute sets, sounds and fonts, each found by its name in any letter case,
// and the archives that they come from. The screen manager derives from this class.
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
    bool loadNow = false;    // else the file is read at its first use, when its archive must still be open
    bool mustLoad = false;   // with `loadNow`: ends the program when the file cannot be read
    bool ofContent = false;  // the picture may also lie in an archive of its folder; then it is loaded now
    std::string_view lookupName{};  // the name to register the picture by, in place of its path
};

class MenuResources {
  public:
    explicit MenuResources(MenuHost& menuHost);
    ~MenuResources();

    MenuHost& host;

    // Files of the folder and of its archives are found by their names for as long as the menus live.
    void MountFolder(std::string_view folder);
    // Without a folder, the archive is opened in the UI folder.
    bool OpenUIArchive(std::string_view file, std::string_view folder = {},
                       ScriptFile script = ScriptFile::ui);

    // --- pictures: null when there is no such file ---
    OptionsSurface* LoadSurface(std::string_view path, const SurfaceRequest& request = {});
    OptionsSurface* AddRenderSurface(std::string_view name, int width, int height);
    OptionsSurface* FindSurface(std::string_view name) const;
    bool UnloadSurface(std::string_view name);  // forgets the name; pointers to the picture stay good
    bool ReleaseSurfaceTexture(std::string_view name);

    // --- attribute sets ---
    Options_GizmoBaseAttributes& AppendAttributeSet(std::string_view name);
    Options_GizmoBaseAttributes* FindAttributeSet(std::string_view name) const;
    void SortAttributeSets();

    // --- sounds ---
    bool RegisterSound(std::string_view name);
    beepSoundSystem::beepSound* FindSound(std::string_view name) const;
    void ReloadSounds();  // after the sound system has been created anew
    // A null pointer plays nothing.
    void PlayOptionsSound(beepSoundSystem::beepSound* sound, float rate = 1) const;

    // --- fonts ---
    bool LoadFont(std::string_view name);  // from the file of that name, unless the font is loaded already
    OptionsFont* FindFont(std::string_view name) const;
    void SetDefaultFont(std::string_view name);
    OptionsFont* GetDefaultFont() const { return defaultFont; }
    void UseDefaultFont();
    OptionsFont* SelectFont(std::string_view name);  // makes the font current if it exists
    void UnloadFonts();
    MenuPen GetPen(std::string_view fontName = {}) const;  // a pen for that font, else for the default font
    MenuPen GetCurrentPen() const;

    // --- text in the font of the given name, else in the default font ---
    MenuSize MeasureTextWithFont(std::string_view fontName, std::string_view text,
                                 bool translate = true) const;
    void DrawTextWithFont(std::string_view fontName, std::string_view text, int x, int y,
                          bool translate = true) const;
    // --- text in the current font; see `MenuPen::DrawIn` ---
    MenuSize MeasureText(std::string_view text, bool translate = true) const;
    void DrawTextInRect(std::string_view text, const MenuRect& box, bool translate = true) const;
    void DrawRightAlignedText(std::string_view text, int x, int y1, int y2, bool translate = true) const;

    void ReleaseDeviceObjects();  // called before the graphics device goes
    void ReloadFonts();           // called when there is a new graphics device
    MenuPen GetToolTipPen();

    // The archives, attribute sets and fonts are in the order of the scripts.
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
