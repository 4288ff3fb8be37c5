// Plain lists of what the catalogues hold.
#pragma once

#include <optional>
#include <string>

#include "ui/widgets/scrollingselect.h"

// The vehicles of the shared list that a person may drive.
class Options_ChoiceList : public Options_ScrollingSelect {
  public:
    void Initialize() override;
    void OnPageEnter() override { shownFilter.reset(); }
    void Update() override;

  private:
    std::optional<std::string> shownFilter;
};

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
