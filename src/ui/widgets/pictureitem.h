// Menu items that show one of several pictures: at its own size, or stretched and with captions.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "ui/widgets/menuitem.h"

class Shader;

class Options_MenuItemMultiSurface : public Options_BaseMenuItem {
  public:
    using Options_BaseMenuItem::Options_BaseMenuItem;

    void DrawAt(int left, int top) override;

    // Setting or selecting a picture gives the item that picture's size. The table grows as needed.
    virtual void SetSurfaceAt(int index, OptionsSurface* surface);
    virtual void SelectSurface(int index);        // -1: nothing is shown
    OptionsSurface* GetSurface(int index) const;  // null for an index outside the table
    OptionsSurface* GetShownSurface() const { return GetSurface(shownIndex); }
    void BindFirstSurfaceShader(Shader* shader) { firstShader = shader; }

    std::string name, title;  // for the owner's use

  protected:
    int GetSurfaceCount() const { return int(surfaces.size()); }
    void StoreSurface(int index, OptionsSurface* surface);
    void DrawStretched(int left, int top);  // stretches the shown picture over the whole item

    int shownIndex = -1;

  private:
    void TakeSizeOf(const OptionsSurface* surface);

    std::vector<OptionsSurface*> surfaces{nullptr, nullptr};
    Shader* firstShader = nullptr;
};

// An item that loads its pictures from files and can unload them again.
class Options_MenuItemPictureFiles : public Options_MenuItemMultiSurface {
  public:
    using Options_MenuItemMultiSurface::Options_MenuItemMultiSurface;

    struct LoadOptions {
        std::string_view lookupName = {};  // empty: the file's name
        int expectedWidth = 0;  // if above 0, a picture of another width is replaced by the default picture
    };
    // Gives the number of files, or 0 when they are loaded already. In place of a file that cannot be loaded,
    // the default picture is shown.
    int LoadSurfaces(std::string_view defaultPicture, const LoadOptions& options);
    int LoadSurfaces(std::string_view defaultPicture) { return LoadSurfaces(defaultPicture, {}); }
    void UnloadSurfaces();  // the default picture stays loaded

    std::vector<std::string> files;
    bool showsDefault = false;

  private:
    OptionsSurface* LoadFile(const std::string& file, std::string_view defaultPicture,
                             const LoadOptions& options);

    std::vector<OptionsSurface*> ownSurfaces;  // all but the default picture
    bool loaded = false;
};

// The cell of a carousel. Its owner sets its size.
class Options_ScalingSurface : public Options_MenuItemPictureFiles {
  public:
    struct Caption {
        std::string text;
        float x = -1, y = 0;  // fractions of the item; a negative x hides the caption
        float scale = 1;      // the largest scale of the font
        uint32_t colour = 0xFFFFFFFF;
        bool fit = false;  // true: the caption is turned and runs down the item; false: it is centred
    };

    using Options_MenuItemPictureFiles::Options_MenuItemPictureFiles;

    int GetWidth() const override { return HasShownIndex() ? width : 0; }
    int GetHeight() const override { return HasShownIndex() ? height : 0; }
    void DrawAt(int left, int top) override;
    void SetSurfaceAt(int index, OptionsSurface* surface) override { StoreSurface(index, surface); }
    void SelectSurface(int index) override;

    std::array<Caption, 2> captions;
    std::string fontName;
    float scale = 1;                    // also scales the captions, as the item shrinks
    OptionsSurface* overlay = nullptr;  // drawn over the picture

  private:
    bool HasShownIndex() const { return shownIndex >= 0 && shownIndex < GetSurfaceCount(); }
    void DrawCaptions(int left, int top) const;
};
