// The example's menus as a whole. Each section is a layer, which shows the top bar and its tabs over all of
// its pages; dialogs have a modal layer.
#pragma once

#include "page.h"

enum class Section {
    home,
    race,
    career,
    multiplayer,
    replays,
    settings,
    monitor,
    garage,
    online,
    bare,
    dialogs
};

class Menus {
  public:
    Menus();

    // Adds a page with its way back. A page that no tab opens names the tab's page that it belongs to, and
    // leads back there. Pages of the section `bare` have neither bars nor a way back.
    Page& AddPage(Section section, std::string_view name, std::string_view purpose,
                  std::string_view under = {});
    // A page that no player needs: only the gallery leads there, and it leads back.
    static constexpr std::string_view gallery = "WIDGETS";
    Page& AddSparePage(std::string_view name, std::string_view purpose);
    // `rows` is how many stay free between the text and the buttons.
    DialogPage AddDialog(std::string_view name, std::string_view title, std::string_view text, int rows = 0,
                         std::string_view cancel = "Cancel");
    void AddNotice(std::string_view name, std::string_view title, std::string_view text);  // with "OK" alone

    std::string Write() const;

    Look look;

  private:
    struct Layer : Board {
        using Board::Board;
        using Board::WriteWidgets;
        std::deque<Page> pages;
    };
    void AddTopBar(Section section);
    void AddMainBar(Layer& layer, Section section);
    void AddSessionBar(Layer& layer, Section section);

    std::deque<Layer> layers;  // in the order of the sections
};

// Each of these functions adds the pages of one file.
void AddHomePages(Menus& menus);
void AddWidgetGallery(Menus& menus);
void AddRulesPages(Menus& menus);
void AddWeatherPages(Menus& menus);
void AddShowroomPages(Menus& menus);
void AddWeekendPages(Menus& menus);
void AddSeriesPages(Menus& menus);
void AddCarPages(Menus& menus);
void AddTrackPages(Menus& menus);
void AddCareerPages(Menus& menus);
void AddUpgradePages(Menus& menus);
void AddSettingsPages(Menus& menus);
void AddControlPages(Menus& menus);
void AddMonitorPages(Menus& menus);
void AddGaragePages(Menus& menus);
void AddReplayPages(Menus& menus);
void AddMultiplayerPages(Menus& menus);
void AddHostingPages(Menus& menus);
void AddOnlinePages(Menus& menus);

void AddTimingTable(Page& page, const Box& box, std::string_view type);
void AddSeriesStatistics(Page& page, const Box& box);  // of the highlighted series; two rows high
void PaintProgramPictures(Look& look);                 // pictures that the program asks for by name
void PaintFallbackPictures(Look& look);                // pictures for content that brings none of its own
std::string PaintBackdrop(Look& look);
