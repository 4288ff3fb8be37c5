// The widgets of boxes of settings, carousels of HUDs and menus, and plain lists of choices.
#include "screens/lists/choicelists.h"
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
        case APP_Selbox_ChoiceList:
            return std::make_unique<Options_ChoiceList>();
        case APP_Selbox_SkinList:
        case APP_Selbox_SeriesList:
        case APP_Selbox_Teamlist:
        case APP_Selbox_Helmetlist:
        case APP_Selbox_NationalityList:
            return std::make_unique<Options_AttributeList>(
                Options_AttributeList::Kind(type - APP_Selbox_SkinList));
        default:
            return nullptr;
    }
}
