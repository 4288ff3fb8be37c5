#include "screens/multiplayer/serverfilter.h"

#include <ranges>

#include "game/settings/mpfile.h"

Options_ServerFilterSpinBox::Options_ServerFilterSpinBox(PFString* entry, std::vector<Entry> choices)
    : setting(entry), entries(std::move(choices)) {
    if (!setting) return;
    const auto known = std::ranges::find(entries, setting->current, &Entry::key);
    Choose(known == entries.end() ? 0 : size_t(known - entries.begin()));
}

void Options_ServerFilterSpinBox::Step(bool up) {
    Choose(size_t(SpinRange{0, int32_t(entries.size()) - 1}.Next(int32_t(shown), up)));
}

void Options_ServerFilterSpinBox::Choose(size_t index) {
    shown = index;
    if (setting) setting->Set(entries[shown].key);
}

int Options_LocalGameCheckBox::OnPress() {
    mpFile->multiplayerEnumType.SetClamped(IsChecked() ? localServers : internetServers);
    return handled;
}

void Options_LocalGameCheckBox::UpdateCheckBox() { ShowChecked(mpFile->multiplayerEnumType == localServers); }
