// The items of the application's lists: rows with columns and a state, files, and pictures that are loaded
// only while they are near the view.
#pragma once

#include <string>
#include <string_view>

#include "ui/widgets/pictureitem.h"

// A row of text. Tabs split it into columns, which begin at the numbers of the owner's CAPTION3. All columns
// but the first are in the owner's FONT4.
class Options_SelectableData : public Options_MenuItemText {
  public:
    void DrawAt(int left, int top) override;

    int state = 0;  // each list gives it a meaning of its own
    int leftMargin = 20;
    std::string data;

  protected:
    explicit Options_SelectableData(Options_BaseGizmo& list) : Options_MenuItemText(list) {}
};

class Options_SelectableTreeData : public Options_SelectableData {
  public:
    enum State { on = 0, off = 1 };       // on: an open header, or the selected leaf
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

// A picture that keeps its size, whatever size its files have. On the fallback picture the item's name is
// written.
class Options_DynamicLoadingMenuItem : public Options_MenuItemPictureFiles {
  public:
    explicit Options_DynamicLoadingMenuItem(Options_BaseGizmo& list);

    void DrawAt(int left, int top) override;
    void SetSurfaceAt(int index, OptionsSurface* surface) override { StoreSurface(index, surface); }
    void SelectSurface(int index) override { shownIndex = index; }

    int LoadPictures(std::string_view fallback) { return LoadSurfaces(fallback); }
    void UnloadPictures() { UnloadSurfaces(); }
};
