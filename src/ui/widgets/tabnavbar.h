// A tree of named tabs, shown as rows of coloured boxes; selecting a tab shows its children and performs its
// actions. The tree and the looks are the widget's custom data.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "hud/drawing/alignedtext.h"
#include "ui/basegizmo.h"

struct OptionsNavTab {
    enum State { selected, notSelected, disabled };
    enum Visibility { visibleOnUnselect = 1, visibleOnSelect = 2 };

    OptionsNavTab& AddChild(std::string_view childName);
    OptionsNavTab* FindChild(std::string_view childName) const;
    void UnselectChildren();

    std::string name;  // also the text that the tab shows
    ActionList actions;
    std::string autoSelectChild;
    std::string toolTip;  // not kept in the script
    OptionsNavTab* parent = nullptr;
    std::vector<std::unique_ptr<OptionsNavTab>> children;
    State state = notSelected;
    int x = 0, y = 0;                   // corner of the tab's box, in design units
    OptionsSurface* picture = nullptr;  // null: a plain box

    // This bar only keeps these values; bars of the application use them.
    int visibility = visibleOnUnselect;
    std::string friendName;
    int friendX = 0, friendY = 0;
    Options_BaseGizmo* follower = nullptr;
};

struct TabLook {
    struct Colours {
        uint32_t notSelected, selected, rollover, disabled;
    };

    int width = 100, height = 40, spaceHorizontal = 5, spaceVertical = 5;
    Colours box{0x80000000, 0x80FFFF00, 0x80000000, 0x80808080};
    Colours font{0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF};
    float rolloverPulseTime = 0.75f;  // s
    float fontScale = 1;
    std::string texture;
};

class Options_TabNavBar : public Options_BaseGizmo {
  public:
    enum LayoutMode { rowsLayout = 0, dropDownLayout = 1 };

    void Draw() override;
    bool ReadCustomData(ScriptLines& lines) override;
    bool WriteCustomData(ScriptWriter& out) const override;
    bool EditCustomData() override;
    void OnPageEnter() override;
    void OnLoaded() override;
    int OnMouseRelease() override;
    void Update() override;

    virtual void LayoutTabs(OptionsNavTab& tab, int x, int y, bool isChild);
    virtual void DrawRow(OptionsNavTab& parent);  // draws the children of that tab
    virtual void FitBounds();

    void ShowRow(OptionsNavTab& parent);  // does nothing when the tab has no children
    void ResetRows();
    void SelectTab(OptionsNavTab& tab, bool selectAncestors, bool autoSelect, bool runActions);
    OptionsNavTab* TabAtPointer() const;

    std::unique_ptr<OptionsNavTab> root;
    TabLook look;
    int layoutMode = dropDownLayout;
    bool collapse = true;  // the open tab closes when the pointer goes far from it

  protected:
    struct TabColours {
        uint32_t box, text;
    };
    MenuRect GetTabZone(const OptionsNavTab& tab) const;
    void SetUpTab(OptionsNavTab& tab, int x, int y);  // places it and finds its picture
    float GetPulse() const;                           // rises from 0 to 1 and falls again, over and over
    TabColours GetTabColours(const OptionsNavTab& tab) const;
    // The text is anchored at `place`, which is in fractions of the box. `scale` multiplies the font scale of
    // the look.
    void DrawTab(const OptionsNavTab& tab, TabColours colours, FlatPoint place, int anchor,
                 float scale = 1) const;

    std::vector<OptionsNavTab*> shownRows;  // the tabs whose children are shown
    OptionsNavTab* openTab = nullptr;       // the tab that was clicked last

  private:
    int GetRowStart(const OptionsNavTab& tab, int x, bool centred) const;
    void FollowPointer();

    int laidOutLeft = -1, laidOutTop = -1;
};
