// The carousel: a strip of pictures, large in the middle and smaller to the sides, that glides from item to
// item while the pointer is held on one half of it or drags an item. The item in the middle is the current
// one; a click on it performs the entry actions.
//
// A carousel of the application overrides `Rebuild`: `BeginRebuild`, `AddPicture` for each item, `CentreOn`
// the chosen one, `LayoutItems`.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/widgets/pictureitem.h"
#include "ui/widgets/scrollbox.h"

class Shader;

// The shaders of the current picture and of the others. Each is null on a device that lacks it.
struct CarouselShaders {
    Shader *colour = nullptr, *grey = nullptr;
};
[[nodiscard]] CarouselShaders LoadCarouselShaders();

class Options_MouselessScrollBox : public Options_ScrollBox {
  public:
    using Item = Options_ScalingSurface;
    // With `scrollingScaling` the strip glides on to the next item. The other styles are all alike.
    enum TabStyle { dynamicOldschool, staticOldschool, arrowOnStatic, scrollingScaling };
    static constexpr int steps = 65;  // substeps from one item to the next

    Options_MouselessScrollBox();

    bool ReadCustomData(ScriptLines& lines) override;
    bool WriteCustomData(ScriptWriter& out) const override;
    bool EditCustomData() override;
    void OnPageEnter() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void DrawItems() override;
    void AfterUpdate() override;
    void SetCurrentItem(int index) override;
    void PositionItems() override;

    virtual void UnloadItemPictures();
    virtual void Rebuild();  // called on every entry of the page; this one keeps the items

    void BeginRebuild();  // the base's `Rebuild`; it also empties the carousel and sets `speedMode`
    // Adds an item with both captions, the look of the custom data and an overlay. Its picture is loaded at
    // once, while the caller has its archives open, unless `dynamicLoading` is on.
    Item& AddPicture(std::string_view name, std::string_view file, std::string_view label,
                     std::string_view overlay, std::string_view lookupName = {});
    void CentreOn(int index);  // puts the item in the middle and makes it the current one
    int GetVisibleCount() const { return int(slots.size()); }
    int GetUnmovedCentre() const;  // the item in the middle as long as nothing has been chosen
    // The item whose name is the setting, or what follows the setting's last folder; else the last item whose
    // name contains the setting or is contained in it.
    int FindNamedItem(std::string_view setting, int otherwise) const;

    void ParseItemSizes(std::string_view sizes);  // percentages, from the left
    std::string FormatItemSizes() const;
    float PointerSpeed() const;  // from -1 to 1

    // --- the custom data ---------------------------------------------------------------------------------
    bool dynamicLoading = false;
    int overLap = 0;  // not 0: items keep a smallest size, and overlap
    int tabStyle = staticOldschool;
    float textX1 = 0.05f, textX2 = 0.79f, textY = 0.02f, textScale = 1;
    ActionList entryActions;

    bool speedMode = false;  // the carousel is moved by holding the pointer, and glides; else it is dragged
    int firstVisible = 0;    // the item in the first slot; may be negative
    int substep = 0;         // how far the strip is on the way to the next item, up to `steps`

  protected:
    int GetCentreAtPointer() const;

  private:
    struct Slot {  // percentages
        int leftSize, size;
    };

    int GetTotalSize() const;
    int GetUnitWidth() const;
    int GetLowestFirst() const { return 1 - GetVisibleCount() / 2; }
    float GetSmallestScale() const;
    bool ScrollBackward(float time);
    bool ScrollOnward(float time);
    bool Drag();
    bool Glide();
    void LoadNearPictures();
    void FollowCentre(float haste);

    std::vector<Slot> slots;
    float deadZone = 0;                                      // slower pointer speeds do not move the carousel
    float step = 0.01f;                                      // s that a substep takes at the lowest speed
    float backwardTime = 0, forwardTime = 0, glideTime = 0;  // s of scrolling that are owed
    int direction = 0;
    int pressedItem = -1, dragOffset = 0;  // an item's number; from the pointer to its left edge
    int pressedCentre = -1;
};
