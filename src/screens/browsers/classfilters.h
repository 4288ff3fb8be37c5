// What narrows the browsers down: check-lists of vehicle classes, and two toggles.
#pragma once

#include "screens/lists/checklist.h"
#include "ui/widgets/clickbutton.h"

// The classes whose vehicles the vehicle list shows.
class Options_VehicleFilterSB : public Options_FilterScrollBox {
  public:
    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    int OnMousePress() override;
};

// The classes that the AI drives, in the game mode that is being set up.
class Options_OpponentsFilterSB : public Options_FilterScrollBox {
  public:
    void Initialize() override;
    void OnPageEnter() override;
    int OnMousePress() override;
    void AfterUpdate() override;

  private:
    size_t shownMode = 0;
    std::string shownFilter;
};

class Options_ToggleShowOnlyOwned : public Options_ToggleButton {
  public:
    int OnClick() override;
    int32_t* GetValuePointer() override;
};

// Is down while the server list is not limited to servers with a password.
class Options_ToggleFiltersRelevent : public Options_ToggleButton {
  public:
    void SyncState() override;
};
