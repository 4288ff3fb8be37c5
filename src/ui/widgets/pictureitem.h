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

    // The item takes the size of the picture that is set or selected. The table grows as needed.
    virtual void SetSurfaceAt(int index, OptionsSurface* surface);
    virtual void SelectSurface(int index);        // -1: nothing is shown
    OptionsSurface* GetSurface(int index) const;  // none outside the table
    OptionsSurface* GetShownSurface() const { return GetSurface(shownIndex); }
    void BindFirstSurfaceShader(Shader* shader) { firstShader = shader; }

    std::string name, title;  // the owner's

  protected:
    int GetSurfaceCount() const { return int(surfaces.size()); }
    void StoreSurface(int index, OptionsSurface* surface);
    void DrawStretched(int left, int top);  // the shown picture, over the whole item

    int shownIndex = -1;

  private:
    void TakeSizeOf(const OptionsSurface* surface);

    std::vector<OptionsSurface*> surfaces{nullptr, nullptr};
    Shader* firstShader = nullptr;
};

// An item that loads its pictures from files, and lets go of them.
class Options_MenuItemPictureFiles : public Options_MenuItemMultiSurface {
  public:
    using Options_MenuItemMultiSurface::Options_MenuItemMultiSurface;

    struct LoadOptions {
        std::string_view lookupName = {};  // none: the file's name
        int expectedWidth = 0;             // above 0, a picture of another width gives way to the default
    };
    // Gives the number of files; 0 when they are loaded already. A file that fails shows the default picture.
    int LoadSurfaces(std::string_view defaultPicture, const LoadOptions& options);
    int LoadSurfaces(std::string_view defaultPicture) { return LoadSurfaces(defaultPicture, {}); }
    void UnloadSurfaces();  // a default picture stays

    std::vector<std::string> files;
    bool showsDefault = false;

  private:
    OptionsSurface* LoadFile(const std::string& file, std::string_view defaultPicture,
                             const LoadOptions& options);

    std::vector<OptionsSurface*> ownSurfaces;  // all but the default picture
    bool loaded = false;
};

// The cell of a carousel, whose size its owner sets.
class Options_ScalingSurface : public Options_MenuItemPictureFiles {
  public:
    struct Caption {
        std::string text;
        float x = -1, y = 0;  // fractions of the item; a negative x hides it
        float scale = 1;      // of the font, at most
        uint32_t colour = 0xFFFFFFFF;
        bool fit = false;  // turned to run down the item; else it is centred
    };

    using Options_MenuItemPictureFiles::Options_MenuItemPictureFiles;

    int GetWidth() const override { return HasShownIndex() ? width : 0; }
    int GetHeight() const override { return HasShownIndex() ? height : 0; }
    void DrawAt(int left, int top) override;
    void SetSurfaceAt(int index, OptionsSurface* surface) override { StoreSurface(index, surface); }
    void SelectSurface(int index) override;

    std::array<Caption, 2> captions;
    std::string fontName;
    float scale = 1;                    // of the captions, as the item shrinks
    OptionsSurface* overlay = nullptr;  // drawn over the picture

  private:
    bool HasShownIndex() const { return shownIndex >= 0 && shownIndex < GetSurfaceCount(); }
    void DrawCaptions(int left, int top) const;
};
