// The builder's menu for the tree of pages as a whole: how many parts it has, and its fonts.
#include <algorithm>

#include "foundation/text.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"

// Offers the actions that concern the whole tree of layers and pages, and carries out two of them
// here: showing the counts and adding a font. The other entries call the builder's methods for
// sets, layers, pages and the system font. A pick may come back null; EditAttributeSet then does
// nothing, and the entry for deleting a layer tests for it itself.
void OptionsBuilder::GeneralOptions() {
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Sub Menu - Tree");
        menu.Add("Edit Attribute Set", [&] { EditAttributeSet(PickAttributeSet()); });
        menu.Add("Add Attribute Set", [&] { AddAttributeSet(); });
        menu.Add("Delete Attribute Set", [&] { DeleteAttributeSet(); });
        menu.Add("Add Layer", [&] { AddLayer(); });
        menu.Add("Add Page", [&] { AddPage(); });
        menu.Add("Delete Layer", [&] {
            Options_Layer* const layer = PickLayer();
            // The layer is tested first, so a pick without a result brings up no question. The
            // layer is deleted only when the message returns true.
            if (layer && ShowSystemMessage("Delete this layer and its pages? (hit ESC to cancel)"))
                DeleteLayer(*layer);
        });
        // Null names no page in advance, whereas the builder's keys for deleting and moving pass
        // the current page.
        menu.Add("Delete Page", [&] { DeletePage(nullptr); });
        menu.Add("Move Page to different layer", [&] { MovePage(nullptr); });
        menu.Add("Add Font", [&] { AddFont(); });
        menu.Add("Change System Font", [&] { SelectSystemFont(); });
        menu.Add("View OSC Info", [&] { ShowTreeInfo(); });
        menu.AddLast("Back");
    });
}

void OptionsBuilder::ShowTreeInfo() {
    const std::vector<Options_BaseGizmo*> gizmos = screens.GetAllGizmos();
    size_t pages = 0;
    for (const auto& layer : screens.layers) pages += layer->pages.size();
    BuilderMenu menu;
    menu.AddHeaders({"-- OSC Information --", "", FormatText("Layers: %d", int(screens.layers.size())),
                     FormatText("Pages: %d", int(pages)), FormatText("Gizmos: %d", int(gizmos.size())),
                     FormatText("Gizmos w/no attribset: %d",
                                int(std::ranges::count(gizmos, nullptr, &Options_BaseGizmo::attributes))),
                     FormatText("Global Gizmos: %d", int(screens.screenGizmos.size()))});
    menu.Add("OK");
    menu.RunOnce();
}

void OptionsBuilder::AddFont() {
    constexpr size_t longest = 32;
    // atoi reads a blank or wordy answer as 0, and the clamp lifts that to the least value: such a
    // point size becomes 8, and 200 becomes 128.
    const auto askNumber = [](const char* initial, const char* prompt, int least, int most) {
        return std::clamp(std::atoi(PromptForText(initial, prompt, longest).c_str()), least, most);
    };
    auto font = std::make_unique<OptionsFont>();
    font->name = font->file = UpperCase(PromptForText({}, "Enter Font name", longest));
    font->pointSize = askNumber("12", "Enter Point Size (8 - 128)", 8, 128);
    font->weight = askNumber("400", "Enter Weight (0 - 1000)", 0, 1000);
    // The name is looked up before the loading, so a font already known is not loaded again. On
    // either failure the unique_ptr frees the new font, and screens.fonts stays unchanged.
    if (screens.FindFont(font->name) || !font->Load()) return void(ShowSystemMessage("Font was not loaded!"));
    screens.fonts.push_back(std::move(font));
    ShowIfVerbose("Font Added");
}
