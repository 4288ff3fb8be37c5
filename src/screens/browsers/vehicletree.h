// The tree of teams by the categories of their vehicles.
#pragma once

#include <optional>
#include <string>

#include "screens/browsers/pathtree.h"
#include "ui/script/customfields.h"

struct VehicleEntry;

// A click hands the team to the vehicle list.
class Options_VehicleListTreeScrollBox : public Options_PathTreeScrollBox {
  public:
    explicit Options_VehicleListTreeScrollBox(bool forMultiplayer) : multiplayer(forMultiplayer) {}

    bool ReadCustomData(ScriptLines& lines) override;
    bool WriteCustomData(ScriptWriter& out) const override;
    bool EditCustomData() override;
    void OnPageEnter() override { FillTree(); }
    void Update() override;
    void Clear() override;

    void FillTree();
    void AddVehicle(const VehicleEntry& vehicle);

  private:
    void OnLeafSelected(const Row& leaf) override;
    void SelectTeam(bool profileFilter);
    void ShowFixedUpgrades();
    void IndentRows();
    std::array<CustomField, 1> GetFields();

    bool multiplayer;
    int32_t textOffset = 40;
    std::optional<std::string> lastCategory;
};
