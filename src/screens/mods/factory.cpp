// The widgets of installing and picking mods. What a button does is the script's affair; some only keep out
// of the way of a moving carousel.
#include "foundation/text.h"
#include "screens/boundwidgets.h"
#include "screens/menustate.h"
#include "screens/mods/modstatistics.h"
#include "screens/widgetfactory.h"

namespace {

class ModPackageButton : public Options_ClickButton {
  public:
    void UpdateButton() override { DisableWhileCarouselScrolls(); }

  protected:
    void DisableWhileCarouselScrolls() {
        if (IsDisabled() != menuState.CarouselScrolling) SetDisabled(menuState.CarouselScrolling);
    }
};

// Is disabled only when the carousel moves in the page's first frame.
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

std::string DescribeDownload() { return TranslateText("Name of Mod goes here"); }

}  // namespace

NewWidget CreateModWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_Button_DownloadMOD_Multiplayer, MakeGizmo<Options_ClickButton>},
        {APP_Button_PickMOD, MakeGizmo<Options_ClickButton>},
        {APP_Button_CancelPickMOD, MakeGizmo<Options_ClickButton>},
        {APP_Button_UpdateMOD, MakeGizmo<Options_UpdateMODButton>},
        {APP_Selbox_KVN_Info_Icons, MakeGizmo<Options_KVNInfoList>},
        {APP_TextValue_DownLoadedFile, MakeGizmo<Options_LiveText, DescribeDownload>}};
    if (IsBetween(type, APP_Button_InfoMOD, APP_Button_DownloadMOD))
        return std::make_unique<ModPackageButton>();
    if (IsBetween(type, APP_Button_InstallMOD_Action, APP_Button_UpdateMOD_Action))
        return std::make_unique<Options_ClickButton>();
    return MakeFromTable(table, type);
}
