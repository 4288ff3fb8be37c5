// The widgets of boxes of settings, carousels of HUDs and menus, and plain lists of choices.
#include "screens/lists/choicelists.h"
#include "screens/lists/gizmoscrollbox.h"
#include "screens/lists/skincarousels.h"
#include "screens/widgetfactory.h"

NewWidget CreateListWidget(WidgetType type) {
    using List = Options_AttributeList;
    static constexpr WidgetMaker table[] = {
        {APP_Unique_ScrollBox_AdvDisplay, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_AdvJoystickOne, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_AdvJoystickTwo, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_DifficultyGizmo, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_MP_Difficulty, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_RulesGizmo, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_MP_ClientDifficulty, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_MP_ClientRules, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_Component, MakeGizmo<Options_ComponentScrollBox>},
        {APP_Selbox_HUDScalingScroll, MakeGizmo<Options_HUDScrollBox>},
        {APP_Selbox_OptionsScalingScroll, MakeGizmo<Options_OptionsScrollBox>},
        {APP_Selbox_ChoiceList, MakeGizmo<Options_ChoiceList>},
        {APP_Selbox_SkinList, MakeGizmo<List, List::skins>},
        {APP_Selbox_SeriesList, MakeGizmo<List, List::series>},
        {APP_Selbox_Teamlist, MakeGizmo<List, List::teams>},
        {APP_Selbox_Helmetlist, MakeGizmo<List, List::helmets>},
        {APP_Selbox_NationalityList, MakeGizmo<List, List::nationalities>}};
    return MakeFromTable(table, type);
}
