// The boxes that hold the settings of a page.
#include "screens/lists/boxofwidgets.h"
#include "screens/widgetfactory.h"

NewWidget CreateListWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_Unique_ScrollBox_AdvDisplay, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_AdvJoystickOne, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_AdvJoystickTwo, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_DifficultyGizmo, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_MP_Difficulty, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_RulesGizmo, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_MP_ClientDifficulty, MakeGizmo<Options_SBGizmoScrollBox>},
        {APP_Unique_ScrollBox_MP_ClientRules, MakeGizmo<Options_SBGizmoScrollBox>}};
    return MakeFromTable(table, type);
}
