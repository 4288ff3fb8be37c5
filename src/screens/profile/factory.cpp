// The widgets of profiles and controller files.
#include "screens/profile/fileselect.h"
#include "screens/profile/profilebuttons.h"
#include "screens/widgetfactory.h"

NewWidget CreateProfileWidget(WidgetType type) {
    switch (type) {
        case APP_DropDownSpinbox_PlayerProfile:
            return std::make_unique<Options_PlayerProfileSelect>();
        case APP_DropDownSpinbox_ControllerFile:
            return std::make_unique<Options_ControllerFileSelect>();
        case APP_Unique_Button_AddProfile:
        case APP_Button_AddProfile:
            return std::make_unique<Options_AddProfileButton>();
        case APP_Button_DeleteProfile:
            return std::make_unique<Options_DeleteProfileButton>();
        case APP_TextValue_ProfileName:
            return std::make_unique<Options_TextValueProfileName>();
        default:
            return nullptr;
    }
}
