// A tab bar whose first level stands in a column. One of those tabs is open, with its children below it; the
// others slide out of their way.
#pragma once

#include "ui/widgets/tabnavbar.h"

class Options_Vertical_Nav_Bar : public Options_TabNavBar {
  public:
    void Draw() override;
    void Update() override;
    void OnPageEnter() override {}  // entering a page leaves the open menu as it is
    int OnMouseRelease() override;
    void LayoutTabs(OptionsNavTab& tab, int x, int y, bool isChild) override;
    void DrawRow(OptionsNavTab& parent) override;

    bool SelectMenu(int index);  // opens the menu; one that is open is closed, and the main page shows
    void Reset();
    int GetOpenMenu() const { return openMenu; }  // -1 for none

  private:
    void PlaceChildren(OptionsNavTab& tab, int x, int y, bool load);
    void PlaceFriend(OptionsNavTab& tab);
    int GetMenuOffset(int index, int open) const;
    void Slide();
    void Open(OptionsNavTab& tab, bool runActions);
    void Close(OptionsNavTab& menu);
    void FindOpenMenu();

    int openMenu = -1, previousMenu = -1;
    float timeLeft = 0;    // s of the slide
    float fraction = 0;    // how much of the slide is left, from 1 to 0
    bool settled = false;  // the bar has been laid out since the whole script was read
};
