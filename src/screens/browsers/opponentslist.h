// The list of the opponents who may race, a row of text for each.
#pragma once

#include <optional>
#include <string>

#include "ui/widgets/scrollingselect.h"

// The opponents who may race in the game mode that is being set up.
class Options_OpponentsList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override { shownFilter.reset(); }
    void Initialize() override;
    void Update() override;

  private:
    std::optional<std::string> shownFilter;
};
