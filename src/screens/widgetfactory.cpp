/*
 * Makes a widget by asking the topics in turn until one of them gives something other than null. A
 * topic can answer from a table of types and makers, where a missing row gives null as well, so
 * the search goes on to the next topic.
 */
#include "screens/widgetfactory.h"

#include <algorithm>

NewWidget CreateWidget(WidgetType type) {
    for (const auto create :
         {CreateGeneralWidget, CreateListWidget, CreateProfileWidget, CreateSettingsWidget, CreateRulesWidget,
          CreateWeatherWidget, CreateBrowserWidget, CreateContentWidget, CreateSelectionWidget,
          CreateModWidget, CreateShowroomWidget, CreateUpgradeWidget, CreateCareerWidget, CreateSessionWidget,
          CreateReplayWidget, CreateGarageWidget, CreateControlsWidget, CreateMultiplayerWidget})
        if (NewWidget widget = create(type)) return widget;
    return nullptr;
}

NewWidget MakeFromTable(std::span<const WidgetMaker> table, WidgetType type) {
    const auto row = std::ranges::find(table, type, &WidgetMaker::type);
    return row == table.end() ? nullptr : row->make();
}
