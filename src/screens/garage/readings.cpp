#include "screens/garage/readings.h"

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "vehicledata/setup/setupselection.h"

std::vector<std::string> Options_GarageDataDisplay::FormatRows() const {
    constexpr int frontRight = 1;
    const GarageSetup& setup = PlayerGarageSetup;
    if (reading == pressure) return {setup.FormatTyrePressureReadout(wheel)};
    if (reading != wholeTread || playerFile->horizontalTireTemps)
        return {setup.FormatTreadTemperatures(wheel, reading)};
    std::vector<std::string> lines;
    if (wheel == frontRight) lines.push_back(setup.GetTemperatureUnitText());
    for (const Reading part : {rightTread, middleTread, leftTread})
        lines.push_back(setup.FormatTreadTemperatures(wheel, part));
    return lines;
}

void Options_GarageDataDisplay::Update() {
    const std::vector<std::string> lines = FormatRows();
    if (GetItemCount() != int(lines.size())) ClearItems();
    for (int row = 0; const std::string& line : lines)
        if (!SetItem(row++, line)) AddItem(line);
}

std::string DescribeFavoriteSetup() {
    return TranslateText("Default:") + ' ' + GetSetupDisplayName(setupSelection.FavoriteSetupFile);
}

std::string DescribeCurrentSetup() {
    return TranslateText("Current:") + ' ' + GetCurrentSetupDisplayName().text;
}
