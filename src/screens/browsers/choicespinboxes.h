// Spin boxes that step through a catalogue. Unlike the browsers they write each step into the profile at
// once.
#pragma once

#include <string>

#include "content/catalogue/filteredvehiclelist.h"
#include "ui/widgets/spinbox.h"

class GenericManager;
class PFString;

// The base of the spin boxes whose up arrow goes back in the list. Both arrows wrap around.
class Options_PickerSB : public Options_SpinBox {
  public:
    Options_PickerSB() : Options_SpinBox(rightPlace) {}

    void OnPageEnter() override;
    void Step(bool up) override;
    void UpdateInput() override { Refresh(); }
    virtual void Refresh();

  protected:
    virtual void TakeProfileValue() = 0;
    virtual int GetCount() const = 0;
    virtual int GetIndex() const = 0;
    virtual std::string GetEntryName(int index) const = 0;
    virtual void Choose(int index) = 0;
};

// Steps through the list of a manager.
class Options_ListPickerSB : public Options_PickerSB {
  protected:
    explicit Options_ListPickerSB(GenericManager& list) : manager(list) {}

    int GetCount() const override;
    int GetIndex() const override;
    std::string GetEntryName(int index) const override;

    GenericManager& manager;
};

class Options_SeriesSB : public Options_ListPickerSB {
  public:
    Options_SeriesSB();

  private:
    void TakeProfileValue() override;
    void Choose(int index) override;
};

class Options_TeamSB : public Options_ListPickerSB {
  public:
    Options_TeamSB();

    void Initialize() override;

  private:
    int GetIndex() const override;
    void TakeProfileValue() override;
    void Choose(int index) override;
};

// Steps through the vehicles of the profile's team, and shows the player's vehicle.
class Options_VehicleSB : public Options_PickerSB {
  public:
    void Refresh() override;

  private:
    void TakeProfileValue() override;
    int GetCount() const override;
    int GetIndex() const override;
    std::string GetEntryName(int index) const override;
    void Choose(int index) override;

    FilteredVehicleList vehicles;  // a list of its own: other widgets fill the shared one with other vehicles
    std::string shownVehicle;
};

// Steps through names. The manager writes the chosen name into the setting.
class Options_NamePickerSB : public Options_ListPickerSB {
  public:
    Options_NamePickerSB(GenericManager& names, const PFString& chosen)
        : Options_ListPickerSB(names), setting(chosen) {}

    void Refresh() override;

  private:
    void TakeProfileValue() override;
    void Choose(int index) override;

    const PFString& setting;
};

// Steps through the skins of the player's vehicle. The up arrow goes forward.
class Options_SkinSelect : public Options_SpinBox {
  public:
    Options_SkinSelect() : Options_SpinBox(rightPlace) {}

    void OnPageEnter() override;
    void UpdateInput() override;
    void Step(bool up) override;

  private:
    int index = 0;
    std::string shownVehicle, shownLivery;
};
