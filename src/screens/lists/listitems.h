// The items of the application's lists: rows with columns and a state, files, and pictures that are loaded
// only while they are near the view.
#pragma once

#include <string>
#include <string_view>

#include "ui/widgets/pictureitem.h"

// Tabs split its text into columns, which begin at the numbers of the owner's CAPTION3. All but the first are
// in the owner's FONT4.
class Options_SelectableData : public Options_MenuItemText {
  public:
    void DrawAt(int left, int top) override;

    int state = 0;  // its meaning is the list's
    int leftMargin = 20;
    std::string data;

  protected:
    explicit Options_SelectableData(Options_BaseGizmo& list) : Options_MenuItemText(list) {}
};

class Options_SelectableTreeData : public Options_SelectableData {
  public:
    enum State { on = 0, off = 1 };       // a header that is open, a leaf that is selected
    static constexpr int leafLevel = 16;  // added to the depth of a leaf

    Options_SelectableTreeData(Options_BaseGizmo& list, int treeLevel)
        : Options_SelectableData(list), level(treeLevel) {}

    int GetDepth() const { return level % leafLevel; }
    bool IsLeaf() const { return !data.empty() || level >= leafLevel; }

    int level;
};

class Options_SelectableBoolData : public Options_SelectableData {
  public:
    enum State { wanted = 1, demanded = 2, excluded = 4, unused = 8 };  // in a filter: |, &, ! and nothing

    explicit Options_SelectableBoolData(Options_BaseGizmo& list) : Options_SelectableData(list) {
        state = wanted;
    }

    int PeekNextState() const;
    int NextState() { return state = PeekNextState(); }

    int cycleMask = wanted | unused;  // the states that clicks go through
};

// Keeps its size whatever its pictures have. Over the fallback picture it writes its name.
class Options_DynamicLoadingMenuItem : public Options_MenuItemPictureFiles {
  public:
    explicit Options_DynamicLoadingMenuItem(Options_BaseGizmo& list);

    void DrawAt(int left, int top) override;
    void SetSurfaceAt(int index, OptionsSurface* surface) override { StoreSurface(index, surface); }
    void SelectSurface(int index) override { shownIndex = index; }

    int LoadPictures(std::string_view fallback) { return LoadSurfaces(fallback); }
    void UnloadPictures() { UnloadSurfaces(); }
};
