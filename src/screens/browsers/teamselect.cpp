#include "screens/browsers/teamselect.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "ui/optionsscreens.h"

// Leaves the current vehicle as it is, because the background pictures of other pages fill this box as well.
void Options_TeamSelectScrollBox::Initialize() {
    Options_ScrollBox::Initialize();
    filteredVehicles.Build(playerFile->mode[grandPrixMode].allowedVehicles.current, 0);
    ClearItems();
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i) {
        AddVehicle(*vehicle);
        if (TextEqualNoCase(vehicle->file, playerFile->vehicleFile.current))
            currentIndex = FindTeam(vehicle->team);
    }
    LayoutItems();
}

// Selects the player's team, else the first one of the same make.
void Options_TeamSelectScrollBox::OnPageEnter() {
    Initialize();
    const VehicleEntry* vehicle = FindVehicleEntry(playerFile->vehicleFile.current);
    if (!vehicle || vehicle->manufacturer.empty() || FindTeam(vehicle->team) >= 0) return;
    for (int i = GetItemCount() - 1; i >= 0; --i)
        if (TextEqualNoCase(GetItem<Options_TeamData>(i)->manufacturer, vehicle->manufacturer))
            currentIndex = i;
}

int Options_TeamSelectScrollBox::FindTeam(std::string_view team) const {
    for (int i = 0; i < GetItemCount(); ++i)
        if (TextEqualNoCase(GetItem(i)->GetText(), team)) return i;
    return -1;
}

OptionsSurface* Options_TeamSelectScrollBox::LoadIcon(const std::string& file) {
    OptionsSurface* icon = screens->LoadSurface(file);
    return icon ? icon : screens->LoadSurface(defaultIcon);
}

void Options_TeamSelectScrollBox::AddVehicle(const VehicleEntry& vehicle) {
    Options_TeamData* team = GetItem<Options_TeamData>(FindTeam(vehicle.team));
    if (!team) {
        team = &AddItem<Options_TeamData>();
        team->SetSurface(LoadIcon(std::string(vehicle.GetFolder()) + vehicle.team + "Icon.tga"));
        team->caption = vehicle.team;
        team->manufacturer = vehicle.manufacturer;
        team->vehicleFile = vehicle.physicsFile;
    }
    Options_DriverData& driver = *team->drivers.emplace_back(std::make_unique<Options_DriverData>(*this));
    driver.SetSurfaceAt(0, LoadIcon(std::string(StripExtension(vehicle.file)) + "Icon.bmp"));
    driver.name = vehicle.drivers[0];
    driver.vehicle = &vehicle;
}
