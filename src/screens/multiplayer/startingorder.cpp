#include "screens/multiplayer/startingorder.h"

#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "ui/optionsscreens.h"

namespace {

using Pane = Options_SelBoxMPQualOrder::Pane;

constexpr std::string_view dragKind = "Qual Order Object", dragPicture = "Q_Order0000.bmp";

std::vector<int> panes[2];  // slot indices, by `Pane`

bool IsListed(int slot) {
    return std::ranges::count(panes[0], slot) + std::ranges::count(panes[1], slot) > 0;
}

// Keeps the panes up to date, since drivers come and go while the host is at work.
void FollowField() {
    const auto hasDriver = [](int index) {
        const VehicleSlot* slot = field::Find(index);
        return slot && !slot->GetDriverName().empty();
    };
    for (std::vector<int>& slots : panes) std::erase_if(slots, std::not_fn(hasDriver));
    for (const VehicleSlot& slot : field::Slots())
        if (hasDriver(slot.index) && !IsListed(slot.index)) panes[Pane::unordered].push_back(slot.index);
}

// Moves a slot into a pane, to its end when the pane does not have that row.
void Move(int slot, Pane to, int row) {
    if (!IsListed(slot)) return;
    for (std::vector<int>& slots : panes) std::erase(slots, slot);
    std::vector<int>& slots = panes[to];
    slots.insert(size_t(row) < slots.size() ? slots.begin() + row : slots.end(), slot);
}

}  // namespace

// --- the panes ------------------------------------------------------------------------------------

void Options_SelBoxMPQualOrder::OnPageEnter() {
    for (std::vector<int>& slots : panes) slots.clear();
    FollowField();
    screens->LoadSurface(dragPicture);
}

void Options_SelBoxMPQualOrder::Update() {
    FollowField();
    ClearItems();
    for (const int slot : panes[pane]) AddItem(field::Find(slot)->GetDriverName());
    Options_ScrollingSelect::Update();
}

void Options_SelBoxMPQualOrder::OnDoubleClick() {
    const auto row = size_t(ItemIndexAt(GetPointer().y, true));
    if (IsPointerOnRows() && row < panes[pane].size())
        Move(panes[pane][row], pane == ordered ? unordered : ordered, -1);
}

// The drag carries the slot, since its row may change on the way.
void Options_SelBoxMPQualOrder::BeginDrag() {
    const std::vector<int>& slots = panes[pane];
    if (slots.empty() || !IsPointerOnRows()) return;
    const int row = std::clamp(ItemIndexAt(GetPointer().y, false), 0, int(slots.size()) - 1);
    screens->StartDrag(dragKind, {}, slots[size_t(row)], screens->LoadSurface(dragPicture));
}

bool Options_SelBoxMPQualOrder::CanAcceptDrop(std::string_view kind) { return kind == dragKind; }

bool Options_SelBoxMPQualOrder::AcceptDrop(std::string_view kind, std::string_view, int value) {
    if (!CanAcceptDrop(kind)) return false;
    Move(value, pane, ItemIndexAt(GetPointer().y, false));
    return true;
}

// --- the buttons ----------------------------------------------------------------------------------

void Options_ButtonMPEnactQualPositions::UpdateButton() {
    FollowField();  // the panes may stand on another page
    SetDisabled(purpose == goToEditor ? game->GetSession() != SessionNumber::warmup
                                      : !panes[Pane::unordered].empty());
}

int Options_ButtonMPEnactQualPositions::OnClick() {
    if (purpose == goToEditor || !panes[Pane::unordered].empty()) return handled;
    game->RunOnMainThread([] {
        netComm->opponents->MarkGridEdited();
        for (int place = 1; const int slot : panes[Pane::ordered])
            dynMan->slots[size_t(slot)].gridNumber = place++;
    });
    return handled;
}
