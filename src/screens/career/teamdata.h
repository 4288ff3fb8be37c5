// The items of the team picker: a team with its drivers.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ui/widgets/pictureitem.h"

struct VehicleEntry;

class Options_DriverData : public Options_MenuItemMultiSurface {
  public:
    using Options_MenuItemMultiSurface::Options_MenuItemMultiSurface;

    std::string_view GetText() const override { return name; }

    const VehicleEntry* vehicle = nullptr;
};

class Options_TeamData : public Options_MenuItemSurface {
  public:
    using Options_MenuItemSurface::Options_MenuItemSurface;

    std::string_view GetText() const override { return caption; }

    std::vector<std::unique_ptr<Options_DriverData>> drivers;
    std::string vehicleFile, manufacturer;
};
