// The list of the field by places, which a right click turns into the laps of one vehicle and back.
#pragma once

#include <optional>

#include "ui/widgets/scrollingselect.h"

// CAPTION1 chooses the columns: see `FormatStandingsRow`.
class Options_SelboxRaceGrid : public Options_ScrollingSelect {
  public:
    Options_SelboxRaceGrid() { translateItems = false; }

    void OnPageEnter() override;
    void Update() override;
    int OnMousePress() override;
    int OnRightPress() override;

    bool ShowsStandings() const { return !detailSlot; }
    std::optional<int> GetSelectedSlot() const;  // always none in the list of laps
    bool WasShownLast() const { return layer == lastLayer && (!page || page == lastPage); }

  private:
    void ListStandings();
    void ListLaps();
    void PutRow(std::string_view text, std::string_view data, uint32_t colour);
    void DropOtherRows();

    // Where a list of the field was shown last.
    static inline const Options_Layer* lastLayer = nullptr;
    static inline const Options_Page* lastPage = nullptr;

    std::optional<int> detailSlot;
    int rowsPut = 0;
};
