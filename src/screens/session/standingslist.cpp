/*
 * Fills a list with one row for each placed vehicle or, while `detailSlot` is set, with the laps
 * of that one vehicle, and puts the rows again at each update until a session is being started.
 * Both listings write through `PutRow`, which counts in `rowsPut`, and have to end with
 * `DropOtherRows`, which cuts surplus rows and resets the count. The selection lives in the data
 * text of the selected row, from which `GetSelectedSlot` finds the vehicle for the camera and for
 * the right click.
 */
#include "screens/session/standingslist.h"

#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "screens/frontend.h"
#include "screens/session/standingscolumns.h"
#include "ui/menuresult.h"
#include "vehicle/vehicle.h"

namespace {

constexpr std::string_view separator = " \t------------------------", noVehicle = "-2";

// Slots without a place (below 1) are left out. The stable sort keeps vehicles of equal place in
// slot order, so that their rows do not change about between updates.
std::vector<const VehicleSlot*> ListByPlace() {
    std::vector<const VehicleSlot*> order;
    for (const VehicleSlot& slot : field::Slots())
        if (slot.scoring->place >= 1) order.push_back(&slot);
    std::ranges::stable_sort(order, {}, [](const VehicleSlot* slot) { return slot->scoring->place; });
    return order;
}

// The players who take part in a network game without a vehicle.
std::vector<std::string> ListOnlookers() {
    std::vector<std::string> names;
    if (!IsNetworkGame()) return names;
    for (const NetPlayer& player : netComm->players->CopyEntries())
        if (!player.info.IsDriver() || !player.info.HasSlot()) names.push_back(player.info.name);
    return names;
}

// The data of a row has the driver's name, so that a selection lapses when somebody else comes into the slot,
// also while the list's page is not shown.
std::string GetRowData(const VehicleSlot& slot) {
    return std::to_string(slot.index) + ' ' + slot.drivers[0].name;
}

}  // namespace

void Options_SelboxRaceGrid::OnPageEnter() {
    lastLayer = layer;
    lastPage = screens->GetCurrentPage();
    ClearItems();
    detailSlot.reset();
    // The first update overwrites this row, as `rowsPut` starts at 0. Its data "-2" has no blank
    // and name, so it never equals a `GetRowData` text and stands for no vehicle.
    if (game->GameMode() == multiplayerMode) AddItem(TranslateText("Loading Grid..."), {.data2 = noVehicle});
}

void Options_SelboxRaceGrid::Update() {
    if (menuResult == MenuResult::startSession) return;
    // `ListLaps` uses the found vehicle without a test, so a vehicle that has gone must be dropped
    // here; the standings then come back.
    if (detailSlot && !field::Find(*detailSlot)) detailSlot.reset();
    {
        const StepLock held;  // all rows are of one moment
        detailSlot ? ListLaps() : ListStandings();
    }
    Options_ScrollingSelect::Update();
}

int Options_SelboxRaceGrid::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    if (const std::optional<int> slot = GetSelectedSlot()) cameraManager->SetViewedSlot(*slot);
    return answer;
}

int Options_SelboxRaceGrid::OnRightPress() {
    // The row under the pointer is selected first because `GetSelectedSlot` goes by the selection.
    // In the list of laps it gives none, which empties `detailSlot` and so leads back to the
    // standings.
    if (ShowsStandings()) SelectIndex(ItemIndexAt(GetPointer().y, false));
    const std::optional<int> slot = GetSelectedSlot();
    detailSlot = slot && field::Find(*slot) ? slot : std::nullopt;
    SelectIndex(-1);
    return handled;
}

std::optional<int> Options_SelboxRaceGrid::GetSelectedSlot() const {
    if (!ShowsStandings() || GetSelectedData().empty()) return std::nullopt;
    const VehicleSlot* slot = field::Find(LeadingInt(GetSelectedData()));
    // The whole text is compared, since the number alone would also fit a new driver in the same
    // slot.
    return slot && GetRowData(*slot) == GetSelectedData() ? std::optional(slot->index) : std::nullopt;
}

// --- rows: they are replaced where they stand, so that the view keeps its place --------------------

void Options_SelboxRaceGrid::PutRow(std::string_view text, std::string_view data, uint32_t colour) {
    if (!SetItem(rowsPut++, text, {}, data, colour)) AddItem(text, {.data2 = data, .value = colour});
}

void Options_SelboxRaceGrid::DropOtherRows() {
    // With 20 rows from before and 18 put now, rows 19 and 18 go, from the end.
    for (const int kept = std::exchange(rowsPut, 0); GetItemCount() > kept;) RemoveItemAt(GetItemCount() - 1);
}

void Options_SelboxRaceGrid::ListStandings() {
    // Must be read before the first `PutRow`, which overwrites the data that the answer comes
    // from.
    const std::optional<int> selectedSlot = GetSelectedSlot();
    selectedRow = -1;
    for (const VehicleSlot* slot : ListByPlace()) {
        // With 20 participants the line comes before the 21st vehicle, and not at all if there is
        // none. It counts as a row itself, so the next test sees 21.
        if (rowsPut == steward->standings.participants) PutRow(separator, noVehicle, fontColour);
        if (slot->index == selectedSlot) selectedRow = rowsPut;
        PutRow(FormatStandingsRow(*slot, caption1), GetRowData(*slot), GetRowColour(*slot));
    }
    for (bool first = true; const std::string& name : ListOnlookers()) {
        if (std::exchange(first, false)) PutRow(separator, noVehicle, fontColour);
        PutRow(" \t" + name, noVehicle, fontColour);
    }
    DropOtherRows();
}

void Options_SelboxRaceGrid::ListLaps() {
    const VehicleSlot& slot = *field::Find(*detailSlot);
    const VehicleScoring& score = *slot.scoring;
    selectedRow = -1;
    for (int lap = 0; lap <= score.laps && score.FindLapRecord(lap); ++lap) {
        // The lap under way is listed only once it has a first sector time; lap 0 is exempt.
        if (lap == score.laps && lap > 0 && score.FindLapRecord(lap)->sector1 <= 0) break;
        // Laps start at 0 and each puts one row, so the lap number is also the row number.
        if (score.bestLap > 0 && score.GetLapTime(lap) == score.bestLap) selectedRow = lap;
        PutRow(FormatLapRow(slot, lap), noVehicle, fontColour);
    }
    DropOtherRows();
}
