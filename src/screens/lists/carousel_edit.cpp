// The builder's menu for a carousel's custom data.
#include "screens/lists/carousel.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/script/customfields.h"
#include "ui/widgets/widgettext.h"

bool Options_MouselessScrollBox::EditCustomData() {
    constexpr size_t longestSizes = 127;
    const CustomField labelFields[] = {{{}, &textX1, "Adjust Text 1 X  ", "Enter a number for X 1"},
                                       {{}, &textX2, "Adjust Text 2 X  ", "Enter a number for X 2"},
                                       {{}, &textY, "Adjust Text Y  ", "Enter a number for Y"},
                                       {{}, &textScale, "Adjust Text Scale  ", "Enter a number for scale"}};
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({"Options Editor - Text Input Custom Data"});
        menu.Add("Edit Enter Actions", [&] { EditActions(entryActions, "enter"); });
        menu.Add(std::string(PickName({"Dynamic Oldschool tabs", "Static Oldschool tabs",
                                       "Arrow on Static tabs", "Scrolling Scaling tabs"},
                                      tabStyle)),
                 [&] {
                     tabStyle =
                         tabStyle >= dynamicOldschool && tabStyle < scrollingScaling ? tabStyle + 1 : 0;
                 });
        menu.Add("pick relative icon sizes -" + FormatItemSizes(), [&] {
            ParseItemSizes(PromptForText({}, "Enter % sizes for each icon at rest", longestSizes));
        });
        menu.Add(overLap ? "OverLaping Icons ON" : "OverLaping Icons OFF", [&] { overLap = !overLap; });
        menu.Add(dynamicLoading ? "DynamicLoading Icons ON" : "DynamicLoading Icons OFF",
                 [&] { dynamicLoading ^= true; });
        AddCustomFields(menu, labelFields);
    });
    OnPageEnter();
    return true;
}
