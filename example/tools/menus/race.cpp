// A race weekend before it starts: its summary, sessions, rules and weather.
#include "menus.h"

void AddRacePages(Menus& menus) {
    Page& page = menus.AddPage(Section::race, "SELECTCIRCUITPAGE", "The weekend at a glance, and its start");
    page.OnEnter(page.Primary("Go to track", "APP_Button_CircuitSelect"));
}
