// The widgets of boxes of settings, carousels of HUDs and menus, and plain lists of choices.
#include "screens/lists/gizmoscrollbox.h"
#include "screens/lists/skincarousels.h"
#include "screens/widgetfactory.h"

NewWidget CreateListWidget(WidgetType type) {
    switch (type) {
        case APP_Unique_ScrollBox_AdvDisplay:
        case APP_Unique_ScrollBox_AdvJoystickOne:
        case APP_Unique_ScrollBox_AdvJoystickTwo:
        case APP_Unique_ScrollBox_DifficultyGizmo:
        case APP_Unique_ScrollBox_MP_Difficulty:
        case APP_Unique_ScrollBox_RulesGizmo:
        case APP_Unique_ScrollBox_MP_ClientDifficulty:
        case APP_Unique_ScrollBox_MP_ClientRules:
            return std::make_unique<Options_SBGizmoScrollBox>();
        case APP_Unique_ScrollBox_Component:
            return std::make_unique<Options_ComponentScrollBox>();
        case APP_Selbox_HUDScalingScroll:
            return std::make_unique<Options_HUDScrollBox>();
        case APP_Selbox_OptionsScalingScroll:
            return std::make_unique<Options_OptionsScrollBox>();
        default:
            return nullptr;
    }
}
