// The setup page of the vehicles that may race on the server.
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"

VehiclePage::VehiclePage(DedicatedServer& server)
    : ServerPage("Select Vehicle Filters", 620, 500, [&] { server.RequestExit(); }) {
    constexpr size_t longestFilter = 399;
    available = &AddList(Control::multipleList, "Available Vehicle Filters:", {margin, 8, 240, 190});
    selected = &AddList(Control::multipleList, "Selected Vehicle Filters:", {368, 8, 240, 190});
    AddButton("Add >>", {262, 70, 96, buttonHeight}, [this, &server] {
        // Measures the filter as it would be with the word added; MakeFilter reads the selected
        // list anew at each call. With 390 characters in use, a word of 8 still fits, as 390 + 1 +
        // 8 = 399, and one of 9 does not.
        const auto fits = [&](const std::string& word) {
            return (MakeFilter() + '|' + word).size() <= longestFilter;
        };
        if (!MoveListItems(*available, *selected, fits))
            server.frontEnd->Warn("Could not add vehicle filter(s): maximum length reached");
        // Done after a warning too, since some of the chosen words may have been moved before the
        // limit was met.
        SortListItems(*selected);
        RebuildVehicleFilter();
    });
    AddButton("<< Remove", {262, 110, 96, buttonHeight}, [this] {
        MoveListItems(*selected, *available);
        SortListItems(*available);
        RebuildVehicleFilter();
    });
    opponents = &AddList(Control::list, "Available Opponents:", {margin, 208, 280, 240});
    AddRestrictions(230);

    AddButton("Exit", {margin, 462, 110, buttonHeight}, [&] { server.RequestExit(); });
    AddButton(
        "Config >>", {478, 462, 130, buttonHeight},
        [&] { server.frontEnd->GoOnTo(server.frontEnd->pages->events); }, true);
}

void VehiclePage::AddRestrictions(int top) {
    // Hands out the current row and moves top on to the next, so the order of the calls is the
    // order on the page.
    const auto nextRow = [&] {
        return Control::Place{308, std::exchange(top, top + rowStep), 300, rowHeight};
    };
    const auto addField = [&](Control::Kind kind, std::string_view caption) -> Control& {
        return AddField(kind, caption, nextRow(), 140);
    };
    addField(Control::edit, "Upgrade Credits").enabled = false;

    Control& view = addField(Control::choice, "Forced Driving View");
    SetItems(view, {"None", "No Swingman", "Nose", "Cockpit", "Tracking Cameras"});
    // Appended once the items are set, so the third choice names two views while the position of
    // each item, to which the setting is bound, stays the same.
    view.items[2] += ", " + view.items[3];
    Bind(view, mpFile->forcedDrivingView);
    Bind(Add(Control::checkBox, "Fixed Setups", nextRow()), playerFile->fixedSetups);
    Bind(Add(Control::checkBox, "Fixed Upgrades", nextRow()), playerFile->fixedUpgrades);

    Control& rankType = addField(Control::choice, "RC Rank Type");
    SetItems(rankType, {"None", "Overall", "Series", "Vehicle"});
    Bind(rankType, mpFile->rcRankType);
    // The setting is a fraction and the field shows whole percent: 0.25 appears as 25 and is
    // stored as 25 / 100. The handlers keep a reference to the setting, so it must outlive the
    // page.
    const auto addRank = [&](std::string_view caption, PFFloat& rank) {
        const auto toPercent = [](float share) { return int(std::lround(share * 100)); };
        Control& field = addField(Control::numberEdit, caption);
        field.minimum = toPercent(rank.minimum), field.maximum = toPercent(rank.maximum);
        Bind(
            field, [&rank, toPercent] { return toPercent(rank); },
            [&rank](int percent) { rank.SetClamped(float(percent) / 100); });
    };
    addRank("Min Rank x100", mpFile->rcRankMinimum);
    addRank("Max Rank x100", mpFile->rcRankMaximum);
}

void VehiclePage::Init() {
    ServerPage::Init();
    SetItems(*available, {});
    SetItems(*selected, {});
    // Has to be evaluated before RebuildVehicleFilter overwrites the setting from the selected
    // list. Words that are in neither list, such as the AI classes skipped below, are not written
    // back.
    const std::string& filter = playerFile->mode[multiplayerMode].allowedVehicles;
    for (const std::string& word : filteredVehicles.classNames) {
        if (IsAIClassWord(word) || TextEqualNoCase(word, "PaceCar")) continue;
        (ParseFilterExpression(word, filter) ? selected : available)->items.push_back(word);
    }
    SortListItems(*available);
    RebuildVehicleFilter();
}

// Puts a separator before each word, the first included: GT3 and LMP give "|GT3|LMP". No selection
// gives an empty text, which RebuildVehicleFilter replaces with a lone separator.
std::string VehiclePage::MakeFilter() const {
    std::string filter;
    for (const std::string& word : selected->items) filter += '|' + word;
    return filter;
}

void VehiclePage::RebuildVehicleFilter() {
    const std::string filter = selected->items.empty() ? "|" : MakeFilter();
    playerFile->mode[multiplayerMode].allowedVehicles.Set(filter);
    // The opponents below are read from this rebuilt list, so it must come first. The loop ends at
    // the first null entry.
    filteredVehicles.Build(filter, FilteredVehicleList::excludeNoAI);
    SetItems(*opponents, {});
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i)
        opponents->items.push_back(vehicle->description);
}
