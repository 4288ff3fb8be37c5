// The player's car on its turntable, with nothing else to look at.
#include "menus.h"

namespace {

// Two pages share this widget type: one frames the car with its class, a hint and buttons, and its
// primary button leads to the other, which gives the car the whole screen.
constexpr std::string_view display = "APP_Picture_VehicleDisplay";

}  // namespace

void AddShowroomPages(Menus& menus) {
    Page& page = menus.AddPage(Section::race, "SHOWROOM", "The player's car from all sides", "KV2_CAR_LIST");
    page.Add(Grid(0, 12, 0, 13), display).Caption(1, "MIN");
    page.Value(Grid(0, 4, 13), "APP_TextValue_CarClass", Type::strong);
    page.Label(Grid(4, 8, 13), "Drag to turn and tilt. Drag with the right button to come closer.",
               Type::muted, Align::right);
    page.Button(Footer(6), "Livery").GoTo("LIVERY");
    page.Button(Footer(8), "Room").Tip("Choose another showroom.").GoTo("SHOWROOM_CHOICE");
    page.Primary("Full screen").GoTo("SHOWROOM_FULLSCREEN");

    Page& full = menus.AddPage(Section::bare, "SHOWROOM_FULLSCREEN", "The showroom alone");
    full.Add(wholeScreen, display).Caption(1, "MAX");
    // The button is made first and handed to OnEscape, so the key and the click share one way
    // back. GoBack names no page.
    full.OnEscape(full.Button(Footer(0), "Back")).GoBack();
}
