// The widgets of installing and picking mods. What a button does is the script's affair; some only keep out
// of the way of a moving carousel.
#include "screens/menustate.h"
#include "screens/mods/kvninfolist.h"
#include "screens/widgetfactory.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

namespace {

class ModPackageButton : public Options_ClickButton {
  public:
    void UpdateButton() override { DisableWhileCarouselScrolls(); }

  protected:
    void DisableWhileCarouselScrolls() {
        if (IsDisabled() != menuState.CarouselScrolling) SetDisabled(menuState.CarouselScrolling);
    }
};

// Looks at the carousel only once for each entry of its page.
class Options_UpdateMODButton : public ModPackageButton {
  public:
    void OnPageEnter() override {
        ModPackageButton::OnPageEnter();
        entered = true;
    }
    void UpdateButton() override {
        if (std::exchange(entered, false)) DisableWhileCarouselScrolls();
    }

  private:
    bool entered = false;
};

class Options_DownloadedFile : public Options_Text {
  public:
    void Draw() override {
        SetText("Name of Mod goes here");
        Options_Text::Draw();
    }
};

}  // namespace

NewWidget CreateModWidget(WidgetType type) {
    if (IsBetween(type, APP_Button_InfoMOD, APP_Button_DownloadMOD))
        return std::make_unique<ModPackageButton>();
    if (IsBetween(type, APP_Button_InstallMOD_Action, APP_Button_UpdateMOD_Action))
        return std::make_unique<Options_ClickButton>();
    switch (type) {
        case APP_Button_DownloadMOD_Multiplayer:
        case APP_Button_PickMOD:
        case APP_Button_CancelPickMOD:
            return std::make_unique<Options_ClickButton>();
        case APP_Button_UpdateMOD:
            return std::make_unique<Options_UpdateMODButton>();
        case APP_Selbox_KVN_Info_Icons:
            return std::make_unique<Options_KVNInfoList>();
        case APP_TextValue_DownLoadedFile:
            return std::make_unique<Options_DownloadedFile>();
        default:
            return nullptr;
    }
}
