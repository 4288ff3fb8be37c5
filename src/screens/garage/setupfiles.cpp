#include "screens/garage/setupfiles.h"

#include <algorithm>
#include <bit>

#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/configline.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "platform/system.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/garage/garagestate.h"
#include "ui/widgets/scrollingselect.h"
#include "vehicledata/setup/setupfolders.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

constexpr std::string_view extension = ".svm";

// A file that has been put there by hand may have a name that the garage would not give.
std::string GetFileName(std::string_view name) {
    constexpr int longestName = 127;
    const std::string listed = std::string(name).append(extension);
    const auto same = [&](const std::string& file) { return TextEqualNoCase(file, listed); };
    if (std::ranges::any_of(setupBrowser.GetFiles(), same)) return EscapeFileName(listed);
    return EscapeFileName(SanitizeFileName(CopyStringN(name, longestName)).append(extension));
}

bool ReportUnless(bool succeeded, std::string_view failure, std::string_view name) {
    if (!succeeded) ShowGameMessage(TranslateText(failure).append(" ").append(name), false);
    return succeeded;
}

// Counts the upgrades in which the two lists differ, but only those that change how the car drives or that
// the car does not know.
int CountDifferingUpgrades(const VehicleUpgrades& upgrades, const UpgradeList& ours,
                           const UpgradeList& theirs) {
    return int(std::ranges::count_if(upgrades.types, [&](const UpgradeType& type) {
        const auto matters = [&](int level) {
            return size_t(level) >= type.levels.size() || !type.levels[size_t(level)].hdvLines.empty();
        };
        const int our = ours.GetLevel(type.name), their = theirs.GetLevel(type.name);
        return our != their && (matters(our) || matters(their));
    }));
}

std::string WithoutNoAI(std::string classes) {
    constexpr std::string_view word = "NO_AI";
    if (const size_t at = FindTextNoCase(classes, word); at != std::string::npos)
        classes.erase(at, word.size() + (classes[at + word.size()] == ' '));
    return std::string(TrimBlanks(classes));
}

bool LoadInto(GarageSetup& setup, std::string_view name, bool remember) {
    GarageSetup loaded = setup;
    const bool read = LoadSetupForSlot(nullptr, GetSetupFilePath(name), remember, nullptr, false, loaded);
    if (read) {
        loaded.readouts = setup.readouts;  // they are of the last run, whatever setup comes next
        setup = std::move(loaded);
        setup.ApplyRules();  // only the player's setup is held to the compounds that the session allows
        setup.FormatAllValues();
    }
    return ReportUnless(read, "Could not load the setup", name);
}

// The name of the selected file; "" for none.
std::string GetSelectedSetupFile() {
    const auto* list =
        GetUniqueWidget<Options_ScrollingSelect>(APP_Unique_Selbox_GarageSettingsFolderContentDisplay);
    return list ? std::string(list->GetSelectedData()) : "";
}

}  // namespace

std::string GetSetupFilePath(std::string_view name) { return setupBrowser.GetPath() + GetFileName(name); }

std::optional<std::string> RemarkOnSetupFile(std::string_view name) {
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    const VehicleEntry* car = player ? FindVehicleEntry(player->vehicleFile) : nullptr;
    SmartFile file;
    ConfigLine line;
    const auto readLine = [&] {
        std::string text;
        return file.Gets(text) && (line.Normalize(text), true);
    };
    std::string classes;
    if (!car || !file.OpenRead(GetSetupFilePath(name)) || !readLine()) return "";
    if (line.ReadQuoted("VehicleClassSetting", classes) &&
        !TextEqualNoCase(WithoutNoAI(classes), WithoutNoAI(GetVehicleClasses(*car, nullptr, true)))) {
        if (playerFile->relevantSetupsOnly) return std::nullopt;
        return "\t " + TranslateText("N/A");
    }

    std::array<int32_t, 2> code{};
    if (!car->upgrades || !readLine() || !line.ReadInts("UpgradeSetting", code[0], code[1])) return "";
    UpgradeList saved;
    car->upgrades->UnpackInstalled(std::bit_cast<UpgradeCode>(code), saved);
    const int count = CountDifferingUpgrades(*car->upgrades, *player->upgrades, saved);
    return count == 0 ? "" : FormatText("\t [%c]", count > 9 ? '+' : '0' + count);
}

bool LoadPlayerSetup(std::string_view name) {
    return !IsSetupRestricted() && LoadInto(PlayerGarageSetup, name, true);
}

bool LoadComparisonSetup(std::string_view name) {
    if (IsSetupRestricted() || !LoadInto(garageState.comparison, name, false)) return false;
    garageState.comparedCar = GarageDefinition.fileName;
    return true;
}

bool SavePlayerSetup(std::string_view name) {
    const bool saved = SavePlayerSetupAs(GetSetupFilePath(name));
    setupBrowser.Scan();
    return ReportUnless(saved, "Could not save the setup", name);
}

bool DeleteSetupFile(std::string_view name) {
    const std::string path = GetSetupFilePath(name);
    if (!ReportUnless(DeleteFileForced(path), "Could not delete the setup", name)) return false;
    RemoveFavoriteSetup(path);
    setupBrowser.Scan();
    return true;
}

bool MakeSetupFileDefault(std::string_view name) {
    return ReportUnless(SetFavoriteSetup(GetSetupFilePath(name)), "Could not keep as the default setup",
                        name);
}

bool CopySetupFile(std::string_view name, std::string_view toFolder) {
    const std::string source = GetSetupFilePath(name);
    const std::string target = setupBrowser.GetRoot() + EscapeFileName(toFolder) + '\\' + GetFileName(name);
    if (TextEqualNoCase(source, target)) return false;
    platform::MakeWritable(target);
    return ReportUnless(CopyFileContents(source, target), "Could not copy the setup", name);
}

void OptionsGarageSaveFileTextInput::Initialize() {
    clearOnEdit = false;
    SetBuffer(garageState.saveName, longestSaveName + 1);
    fitText = "WWWWWWWWWWWWWWWWWWW";
}

int Options_ButtonGarageLoadDefault::OnClick() {
    if (IsSetupRestricted()) return refused;
    DiscardPlayerSetupChanges();
    ShowGameMessage(TranslateText("Factory Defaults Loaded"), false);
    return handled;
}

void Options_ButtonGarageLoadDefault::UpdateButton() { SetDisabled(IsSetupRestricted()); }

int Options_ButtonGarageSaveSetup::OnClick() {
    if (garageState.saveName.empty()) return refused;  // Escape has emptied it in this frame
    if (!platform::FileExists(GetSetupFilePath(garageState.saveName)))
        return SavePlayerSetup(garageState.saveName) ? handled : refused;
    AskAbout(garageState.saveName, "GARAGE_SAVE_FILE_OVERWRITE_CONFIRMATION");
    return refused;
}

void Options_ButtonGarageSaveSetup::UpdateButton() { SetDisabled(garageState.saveName.empty()); }

int Options_ButtonGarageSaveSetupConfirm::OnClick() {
    platform::MakeWritable(GetSetupFilePath(garageState.saveName));
    return SavePlayerSetup(garageState.saveName) ? handled : refused;
}

int SetupFileButton::OnClick() {
    const std::string file = GetSelectedSetupFile();
    return !file.empty() && (!work.onClick || work.onClick(file)) ? handled : refused;
}

void SetupFileButton::UpdateButton() {
    SetDisabled(GetSelectedSetupFile().empty() || (work.changesSetup && IsSetupRestricted()));
}

bool SetupFileButton::CanAcceptDrop(std::string_view kind) {
    return work.onDrop && kind == setupFileDrag && !(work.changesSetup && IsSetupRestricted());
}

bool SetupFileButton::AcceptDrop(std::string_view, std::string_view payload, int) {
    return work.onDrop(payload);
}
