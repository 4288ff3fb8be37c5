// The buttons that buy, sell and fit: the profile's vehicle, or the upgrade that the tree has selected.
#pragma once

#include "screens/widgettype.h"
#include "ui/widgets/clickbutton.h"

class Options_CareerButton : public Options_ClickButton {
  public:
    explicit Options_CareerButton(WidgetType buttonType);

    int OnClick() override;
    void UpdateButton() override;

  private:
    bool TradesUpgrades() const { return type <= APP_Button_Career_InstallUpgrade; }
    bool TradeUpgrade(bool checkOnly) const;
    int SellVehicle();

    WidgetType type;
};
