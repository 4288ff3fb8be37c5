// A list of the liveries, series, teams, helmets or nationalities.
#pragma once

#include <string>

#include "ui/widgets/scrollingselect.h"

// Shows what the player has chosen of one kind; a click chooses another at once.
class Options_AttributeList : public Options_ScrollingSelect {
  public:
    enum Kind { skins, series, teams, helmets, nationalities };
    explicit Options_AttributeList(Kind listKind) : kind(listKind) {}

    void OnPageEnter() override;
    int OnMousePress() override;
    void Update() override;

    void Refill();
    int Count() const;
    std::string ItemText(int index) const;
    void ApplyChoice(int index);

  private:
    int FindChoice() const;
    void ShowChoice();

    Kind kind;
    int shownChoice = -1;
    float untilRefill = 0;  // s
};
