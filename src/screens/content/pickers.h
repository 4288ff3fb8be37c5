// Spin boxes that step through a catalogue. Unlike the browsers they write each step into the profile at
// once.
#pragma once

#include <string>

#include "ui/widgets/spinbox.h"

class GenericManager;
class PFString;

// Its up arrow goes back in the list, and both arrows wrap around.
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

class Options_SeriesSB : public Options_PickerSB {
    void TakeProfileValue() override;
    int GetCount() const override;
    int GetIndex() const override;
    std::string GetEntryName(int index) const override;
    void Choose(int index) override;
};

class Options_TeamSB : public Options_PickerSB {
  public:
    void Initialize() override;

  private:
    void TakeProfileValue() override;
    int GetCount() const override;
    int GetIndex() const override;
    std::string GetEntryName(int index) const override;
    void Choose(int index) override;
};

// Through the vehicles of the profile's team. What it shows is the player's vehicle.
class Options_VehicleSB : public Options_PickerSB {
  public:
    void Refresh() override;

  private:
    void TakeProfileValue() override;
    int GetCount() const override;
    int GetIndex() const override;
    std::string GetEntryName(int index) const override;
    void Choose(int index) override;
};

// Through a list whose manager writes the name of its choice into that setting.
class Options_NamePickerSB : public Options_PickerSB {
  protected:
    Options_NamePickerSB(GenericManager& names, const PFString& chosen) : manager(names), setting(chosen) {}

  private:
    void TakeProfileValue() override;
    int GetCount() const override;
    int GetIndex() const override;
    std::string GetEntryName(int index) const override;
    void Choose(int index) override;

    GenericManager& manager;
    const PFString& setting;
};

struct Options_HelmetSB : Options_NamePickerSB {
    Options_HelmetSB();
};

struct Options_NationalitySB : Options_NamePickerSB {
    Options_NationalitySB();
};

// Through the skins of the player's vehicle; its up arrow goes forward.
class Options_SkinSelect : public Options_SpinBox {
  public:
    Options_SkinSelect() : Options_SpinBox(rightPlace) {}

    void OnPageEnter() override;
    void UpdateInput() override;
    void Step(bool up) override;

  private:
    int index = 0;
    std::string shownLivery;
};
