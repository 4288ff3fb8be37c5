// The example's menus as another maker would have divided them, with the same pages and widgets. What works
// in one division must work in all: no layer's name has a meaning, and what a widget needs of another widget
// must not depend on whether that one has been shown.
#pragma once

#include <string>
#include <string_view>

enum class PageDivision {
    asWritten,
    apart,     // each page in a layer of its own
    together,  // all pages in one layer, but for the dialogs
    halves,    // the buttons of a page on a second one beside it, to which `MenuUser` turns by itself
};

inline constexpr std::string_view secondHalf = " BUTTONS";  // follows the page's name

// The division that the environment variable KELVANE_MENU_PAGES names, for whole rooms of tests.
PageDivision GetUsualPageDivision();
std::string DividePages(std::string_view script, PageDivision division);
