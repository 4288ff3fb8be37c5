#include "screens/widgetfactory.h"

NewWidget CreateWidget(WidgetType type) {
    for (const auto create :
         {CreateGeneralWidget, CreateListWidget, CreateProfileWidget, CreateSettingsWidget, CreateRulesWidget,
          CreateWeatherWidget, CreateBrowserWidget, CreateContentWidget, CreateSelectionWidget,
          CreateModWidget, CreateShowroomWidget, CreateUpgradeWidget, CreateCareerWidget, CreateSessionWidget,
          CreateReplayWidget, CreateGarageWidget, CreateControlsWidget, CreateMultiplayerWidget})
        if (NewWidget widget = create(type)) return widget;
    return nullptr;
}
