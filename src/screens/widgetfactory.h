// Makes the game's widgets. Each topic makes its own, in the factory.cpp of its folder.
#pragma once

#include <memory>
#include <span>

#include "screens/widgettype.h"
#include "ui/widgets/generictypes.h"

using NewWidget = std::unique_ptr<Options_BaseGizmo>;

NewWidget CreateWidget(WidgetType type);

// The functions of the topics. Each gives null for a type of another topic.
NewWidget CreateGeneralWidget(WidgetType type);
NewWidget CreateListWidget(WidgetType type);
NewWidget CreateProfileWidget(WidgetType type);
NewWidget CreateSettingsWidget(WidgetType type);
NewWidget CreateRulesWidget(WidgetType type);
NewWidget CreateWeatherWidget(WidgetType type);
NewWidget CreateBrowserWidget(WidgetType type);
NewWidget CreateContentWidget(WidgetType type);
NewWidget CreateSelectionWidget(WidgetType type);
NewWidget CreateModWidget(WidgetType type);
NewWidget CreateShowroomWidget(WidgetType type);
NewWidget CreateUpgradeWidget(WidgetType type);
NewWidget CreateCareerWidget(WidgetType type);
NewWidget CreateSessionWidget(WidgetType type);
NewWidget CreateReplayWidget(WidgetType type);
NewWidget CreateGarageWidget(WidgetType type);
NewWidget CreateControlsWidget(WidgetType type);
NewWidget CreateMultiplayerWidget(WidgetType type);

// A row of a topic's table.
struct WidgetMaker {
    WidgetType type;
    NewWidget (*make)();
};
// Null when the table has no row for the type.
[[nodiscard]] NewWidget MakeFromTable(std::span<const WidgetMaker> table, WidgetType type);
