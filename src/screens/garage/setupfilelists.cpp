#include "screens/garage/setupfilelists.h"

#include <algorithm>

#include "foundation/text.h"
#include "platform/system.h"
#include "screens/garage/garagestate.h"
#include "screens/garage/setupfiles.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "vehicledata/setup/setupfolders.h"

namespace {

std::string RemarkOnFolder(std::string_view folder) {
    if (TextEqualNoCase(folder, UnescapeFileName(GetCurrentTrackSetupFolder()))) return "*";
    if (!TextEqualNoCase(folder, TranslateText("Received"))) return "";
    const auto count =
        std::ranges::count_if(platform::ListFolder(GarageSetup::GetReceivedSetupsPath()),
                              [](const auto& entry) { return EndsWithNoCase(entry.name, ".svm"); });
    return FormatText(" [%d]", int(count));
}

}  // namespace

// --- both lists -----------------------------------------------------------------------------------

void SetupBrowserList::Refresh(bool entering) {
    constexpr float interval = 2;  // s
    refreshTimer = interval;
    Rebuild(entering);
}

void SetupBrowserList::Update() {
    if ((refreshTimer -= GetFrameTime()) < 0) Refresh(false);
    Options_ScrollingSelect::Update();
}

void SetupBrowserList::Draw() {
    Options_ScrollingSelect::Draw();
    for (int row = topRow; row < std::min(topRow + visibleRows, GetItemCount()); ++row)
        DrawSprite(screens->LoadSurface(pictures[row == selectedRow]), left, GetRowTop(row - topRow));
}

void SetupBrowserList::AddRow(std::string_view rowName, std::string_view remark) {
    AddItem(std::string(rowName).append(remark), {.data2 = rowName});
}

int SetupBrowserList::FindRow(std::string_view rowName) const {
    for (int row = 0; row < GetItemCount(); ++row)
        if (TextEqualNoCase(GetItem(row)->data2, rowName)) return row;
    return -1;
}

// --- folders --------------------------------------------------------------------------------------

void Options_GarageSettingsFolderList::Rebuild(bool entering) {
    std::string shown = UnescapeFileName(setupBrowser.GetSubfolder());
    if (shown.ends_with('\\')) shown.pop_back();
    setupBrowser.OpenSettingsRoot();
    setupBrowser.Scan();
    ClearItems();
    AddRow(".", "");
    for (const std::string& folder : setupBrowser.GetFolders()) AddRow(folder, RemarkOnFolder(folder));
    SelectIndex(std::max(FindRow(shown), 0), entering);
    OnPress();
}

int Options_GarageSettingsFolderList::OnPress() {
    setupBrowser.OpenSettingsRoot();
    setupBrowser.Scan();
    if (selectedRow > 0 && setupBrowser.EnterFolder(GetSelectedData())) setupBrowser.Scan();
    return handled;
}

void Options_GarageSettingsFolderList::Draw() {
    SetupBrowserList::Draw();
    const int row = ItemIndexAt(GetPointer().y, true);
    if (std::exchange(dropHovers, false) && row >= 0) DrawDropMarker(row);
}

// Blue at the left edge, fading to white along the row.
void Options_GarageSettingsFolderList::DrawDropMarker(int row) const {
    constexpr uint32_t blue = 0x0000FF, white = 0xFFFFFF;
    constexpr int piece = 3;
    const int upper = GetRowTop(row - topRow), lower = upper + rowHeight, length = Width() * 3 / 4;
    for (int x = 0; x < length; x += piece)
        for (const int y : {upper, lower})
            DrawLine({left + x, y}, {left + x + piece, y}, LerpColor(white, blue, float(x) / float(length)));
    DrawLine({left, upper}, {left, lower}, blue);
}

bool Options_GarageSettingsFolderList::CanAcceptDrop(std::string_view kind) {
    return dropHovers = kind == setupFileDrag;
}

bool Options_GarageSettingsFolderList::AcceptDrop(std::string_view, std::string_view payload, int) {
    const int row = ItemIndexAt(GetPointer().y, false);
    return row > 0 && GetItem(row) && CopySetupFile(payload, GetItem(row)->data2);
}

// --- files ----------------------------------------------------------------------------------------

void Options_GarageSettingsFileList::Rebuild(bool entering) {
    const std::string selected(entering ? "" : GetSelectedData());
    scanSeen = setupBrowser.GetScanCount();
    ClearItems();
    for (const std::string& file : setupBrowser.GetFiles())
        if (const auto remark = RemarkOnSetupFile(StripExtension(file)))
            AddRow(StripExtension(file), *remark);
    SelectIndex(FindRow(selected));
}

void Options_GarageSettingsFileList::Update() {
    if (scanSeen != setupBrowser.GetScanCount()) Refresh(false);
    SetupBrowserList::Update();
}

void Options_GarageSettingsFileList::BeginDrag() {
    if (GetPointer().x < GetX1() && GetSelectedItem())
        screens->StartDrag(setupFileDrag, GetSelectedData(), 0, screens->LoadSurface("G_File0000.bmp"));
}

void Options_GarageSettingsFileList::Apply() {
    const std::string current = UnescapeFileName(GetPathFileName(setupSelection.CurrentSetupFile));
    garageState.saveName =
        CopyStringN(GetSelectedItem() ? GetSelectedData() : StripExtension(current), longestSaveName);
}
