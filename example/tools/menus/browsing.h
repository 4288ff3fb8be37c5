// What the pages of series, cars and tracks are made of.
#pragma once

#include <span>

#include "kit/cards.h"
#include "menus.h"

// A spin box of a catalogue.
Widget& AddPicker(Page& page, const Box& box, std::string_view type, std::string_view label = {});
// A description in lines; what follows a tab stands on the right. `file` may name its template in the menus'
// folder.
Widget& AddFacts(Page& page, const Box& box, std::string_view type, std::string_view file = {});
// A carousel across all columns, nine rows high, with a hint in the row below.
Widget& AddCarousel(Page& page, int row, std::string_view type, bool labelled = true);
// A list of pictures in rows; the chosen one is underlined.
Widget& AddPictureList(Page& page, const Box& box, std::string_view type, CardSize item);

// One of several pages that make the same choice in different ways. The first row of each leads to the
// others.
struct BrowserView {
    std::string_view page, title, purpose;
};
Page& AddView(Menus& menus, Section section, std::span<const BrowserView> views, std::string_view name,
              std::string_view under);
