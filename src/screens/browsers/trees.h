// The trees of teams by their categories, and of tracks by their venues.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "screens/lists/rowlists.h"
#include "ui/script/customfields.h"

struct VehicleEntry;

// Is filled leaf by leaf, each with the path of its headers: "Cars, Open".
class Options_PathTreeScrollBox : public Options_TreeScrollBox {
  public:
    int OnMousePress() override;
    virtual void Clear();

    const Row* GetSelectedLeaf() const;

  protected:
    virtual void OnLeafSelected(const Row& leaf) = 0;  // by a click
    virtual void OnHeaderPressed(int) {}               // it has just opened or closed

    int AddHeaders(std::string_view path);  // those that the last path lacked; gives the depth below them
    int FindLeaf(bool (*equal)(std::string_view, std::string_view), std::string_view data) const;  // or -1
    void Reveal(int index);  // selects the row, opens the headers above it and scrolls to it

  private:
    std::vector<std::string> lastPath;
};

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

// A click makes the track current; it is the player's when the page is left.
class Options_TrackListTreeScrollBox : public Options_PathTreeScrollBox {
  public:
    void OnPageEnter() override;
    void Apply() override;

    void FillTree();

  private:
    void OnLeafSelected(const Row& leaf) override;
    void OnHeaderPressed(int index) override;
};
