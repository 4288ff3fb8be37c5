// The builder's preferences: its colours, its font and how much it tells.
#include <algorithm>

#include "foundation/text.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"

// Run calls the lambda again before every showing, so the labels and the captured counts are those
// of the moment, also right after an entry has changed them.
void OptionsBuilder::Preferences() {
    BuilderSettings& settings = screens.builderSettings;
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Sub Menu - Tree");
        // The count is copied when the menu is built, because the list is already empty when the
        // message is made. The loop ends only because each call takes the last layer out of the
        // list.
        menu.Add("Delete all layers", [&, count = int(screens.layers.size())] {
            if (!ShowSystemMessage("Delete all layers? (hit ESC to cancel)")) return;
            while (!screens.layers.empty()) DeleteLayer(*screens.layers.back());
            ShowIfVerbose(FormatText("%d layers deleted", count));
        });
        menu.Add("Delete all attributesets", [&, count = int(screens.attributeSets.size())] {
            if (!ShowSystemMessage("Delete all attributesets? (hit ESC to cancel)")) return;
            while (!screens.attributeSets.empty()) RemoveAttributeSet(screens.attributeSets.back().get());
            ShowIfVerbose(FormatText("%d sets deleted", count));
        });
        menu.Add("Change Menu Colors", [&] { EditMenuColours(); });
        menu.Add(FormatText("Set max number of options displayed in each menu (%d)", settings.maxMenuItems),
                 [&] {
                     constexpr int fewest = 8;
                     const std::string prompt =
                         FormatText("Set number of options per page (current:%d)", settings.maxMenuItems);
                     // An answer has two characters at most, and atoi makes 0 of an empty one, so
                     // the clamp decides at the low end: "5" and "" both give 8.
                     settings.maxMenuItems = std::clamp(std::atoi(PromptForText({}, prompt, 2).c_str()),
                                                        fewest, BuilderSettings::mostMenuItems);
                     ShowIfVerbose(FormatText("New max options per page: %d", settings.maxMenuItems));
                 });
        menu.Add(FormatText("Toggle Verbose Mode (%s)", settings.verbose ? "On" : "Off"),
                 [&] { settings.verbose ^= true; });
        menu.AddLast("Back");
    });
}

// A colour set is replaced as a whole, after its last question has been answered.
void OptionsBuilder::EditMenuColours() {
    BuilderSettings& settings = screens.builderSettings;
    // The braces of the initializer fix the order of evaluation from left to right, so the
    // questions come as fill, header, selection. As function arguments they could come in a
    // different order.
    const auto askForSet = [] {
        return BuilderSettings::MenuColours{PromptForColour("Enter RGB value for fill color"),
                                            PromptForColour("Enter RGB value for header color"),
                                            PromptForColour("Enter RGB value for selection area color")};
    };
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({"Set Builder Menu Colors", ""});
        menu.Add("Change color set A", [&] { settings.coloursA = askForSet(); });
        menu.Add("Change color set B", [&] { settings.coloursB = askForSet(); });
        menu.Add("Change selection color",
                 [&] { settings.highlightedSection = PromptForColour("Enter RGB value for selected line"); });
        menu.AddLast("Back");
    });
}

// The answer to the message is not looked at, so the font list follows after Escape too. If no
// font is picked, the default font stays.
void OptionsBuilder::SelectSystemFont() {
    ShowSystemMessage("Select system font");
    if (const auto font = PickFont()) screens.SetDefaultFont(*font);
}
