// The widgets of profiles and controller files.
#include "screens/profile/addanddeleteprofile.h"
#include "screens/profile/profileandcontrollerchoice.h"
#include "screens/widgetfactory.h"

// Only the type decides the class: the unique and the plain add-profile type both make the same
// button, so a change to that class shows in both places. The table is a compile-time constant,
// not rebuilt per call.
NewWidget CreateProfileWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_DropDownSpinbox_PlayerProfile, MakeGizmo<Options_PlayerProfileSelect>},
        {APP_DropDownSpinbox_ControllerFile, MakeGizmo<Options_ControllerFileSelect>},
        {APP_Unique_Button_AddProfile, MakeGizmo<Options_AddProfileButton>},
        {APP_Button_AddProfile, MakeGizmo<Options_AddProfileButton>},
        {APP_Button_DeleteProfile, MakeGizmo<Options_DeleteProfileButton>},
        {APP_TextValue_ProfileName, MakeGizmo<Options_TextValueProfileName>}};
    return MakeFromTable(table, type);
}
