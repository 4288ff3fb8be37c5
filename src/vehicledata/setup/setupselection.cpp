#include "vehicledata/setup/setupselection.h"

#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/sessiontypes.h"
#include "vehicledata/setup/setupfolders.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

VehicleDefinition GarageDefinition;

namespace {

double GetRuleNumber(std::string_view key, double otherwise) {
    const auto text = GetRuleText(key);
    return text ? std::strtod(std::string(*text).c_str(), nullptr) : otherwise;
}

bool TakeImposedSetup(const ImposedSetup& imposed, GarageSetup& setup) {
    if (setup.Unpack(imposed.packed) <= 0) return false;
    if (imposed.fuel && GetRuleNumber("ParcFermeFuel", 0) > 0) {
        GarageParameter& fuel = setup.general[GarageSetup::Fuel];
        fuel.Choose(fuel.FindNearest(*imposed.fuel * fuel.GetMaximum()));
    }
    return true;
}

}  // namespace

// From the third practice to the last qualifying session, cars are set up for qualifying.
int GetSetupSessionKind() {
    constexpr int32_t thirdPractice = SessionNumber::practice + 2;
    const int32_t session = game->GetSession();
    return session >= thirdPractice && session < SessionNumber::warmup ? AutoLoadEntry::qualifyingKind
                                                                       : AutoLoadEntry::raceKind;
}

bool HasDrivenVehicle(const VehicleSlot* slot) {
    return slot && slot->GetControlMode() != unloadedVehicle && slot->GetControlMode() != remoteVehicle;
}

bool IsSettingFree(int wheel, int k) {
    if (setupSelection.ImposedSetupFreeSettings == SetupSelection::everythingFree) return true;
    if (wheel != GarageSetup::anyWheel) return false;
    const auto group = [k]() -> int {
        using G = GarageSetup;
        switch (k) {
            case G::SteerLock:
                return 0;
            case G::BrakePressure:
            case G::HandfrontbrakePress:
            case G::HandbrakePress:
                return 1;
            case G::Fuel:
                return 2;
            case G::NumPitstops:
            case G::Pitstop1:
            case G::Pitstop2:
            case G::Pitstop3:
                return 3;
            case G::FrontTireCompound:
            case G::RearTireCompound:
                return 4;
            case G::RearBrake:
                return 5;
            case G::FW:
                return 6;
            case G::RevLimit:
            case G::EngineBoost:
            case G::EngineBrakingMap:
                return 7;
            default:
                return -1;
        }
    }();
    return group >= 0 && (setupSelection.ImposedSetupFreeSettings >> group & 1);
}

// --- selecting ------------------------------------------------------------------------------------

std::optional<std::string> GetAISetupFile(const VehicleSlot& slot) {
    const std::string_view folder = StripToFolder(slot.vehicleFile);
    const std::string track = GetTrackSettingsFolder();
    const bool qualifying = GetSetupSessionKind() == AutoLoadEntry::qualifyingKind;
    for (const char* kind : {qualifying ? ".qual.svm" : ".race.svm", ".svm"}) {
        std::string found = FindContentFileQuietly(folder, track + kind, ".SVM");
        if (!found.empty()) return found;
    }
    std::optional<std::string> named;
    for (const char* key : {"SettingsCopy", "SettingsAI", "SettingsAIQual"}) {
        if (!qualifying && key == std::string_view("SettingsAIQual")) continue;
        if (auto text = GetTrackProperty(key)) named = std::move(text);
    }
    if (named) return MakePath(Folder::replays, *named);
    return {};
}

void GarageSetup::SelectSetupFile(VehicleSlot& slot, bool keepDefinition, bool force) {
    const bool fixedSetups = playerFile->fixedSetups;
    if (!slot.IsPlayer() && !force) {
        const bool own = !fixedSetups || (slot.GetControlMode() == aiKinematic && !playerFile->fixedAISetups);
        slot.setupFile = (own ? GetAISetupFile(slot) : FindFavoriteSetup(slot)).value_or("");
        return;
    }
    SetupSelection& selection = setupSelection;
    selection.wetTyres.reset();
    selection.TempGarageFile = playerFile->GetProfileFolder() + "tempGarage.svm";
    DeleteFileForced(selection.TempGarageFile);
    selection.FavoriteSetupFile = FindFavoriteSetup(slot).value_or("");
    slot.setupFile = selection.TempGarageFile;
    if (!selection.FavoriteSetupFile.empty() &&
        !CopyFileContents(selection.FavoriteSetupFile, selection.TempGarageFile)) {
        TRACE(1, "Cannot write \"%s\"", selection.TempGarageFile.c_str());
        slot.setupFile = selection.FavoriteSetupFile;
    }

    const int32_t ownRule = playerFile->Current().freeSettings;
    const int32_t freeSettings = ownRule < 0 ? GetFreeSettings() : ownRule;
    selection.ImposedSetupFreeSettings =
        netComm->IsHosting() && fixedSetups ? freeSettings : SetupSelection::everythingFree;

    // A setup that was received from another player comes before the favourite.
    const auto fixed = netComm->GetReceivedFixedSetup();
    const auto parcFerme = netComm->GetReceivedParcFermeSetup();
    ImposedSetup imposed;
    if (fixed)
        imposed.packed = *fixed;
    else if (parcFerme && GetRuleNumber("ParcFermeSetup", 1) != 0)
        imposed = {parcFerme->packedSetup, parcFerme->fuel};
    const bool isImposed = !imposed.packed.empty();
    if (isImposed) selection.ImposedSetupFreeSettings = freeSettings;
    selection.CurrentSetupFile = isImposed ? "" : selection.FavoriteSetupFile;
    if (!LoadSetupForSlot(&slot, slot.setupFile, false, isImposed ? &imposed : nullptr, keepDefinition,
                          PlayerGarageSetup)) {
        TRACE(2, "The player's car has its own setup");
        if (keepDefinition) PlayerGarageSetup.modified = true;  // it keeps choices that no file may have
        selection.CurrentSetupFile.clear();
    }
}

std::string GarageSetup::GetReceivedSetupsPath() {
    return playerFile->GetProfileFolder() + "Settings\\" + EscapeFileName(TranslateText("Received"));
}

bool ReadSlotCar(const VehicleSlot& slot, VehicleDefinition& definition, GarageSetup& setup) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) return false;
    const VehicleArchives archives(entry->GetFolder());  // opened again, since loading the car closed them
    // The slot may have a physics file with its upgrades. Otherwise one is written here, and deleted once it
    // is read.
    std::string file = slot.upgradedPhysicsFile;
    const std::string copy = FormatText("?|TEMP%03d_H_D_V", slot.index + 345);
    if (file.empty() && entry->upgrades &&
        entry->upgrades->WriteUpgradedFile(copy, *slot.upgrades, entry->physicsFile))
        file = copy;
    definition = VehicleDefinition();
    const bool read = definition.Read(file.empty() ? entry->physicsFile : file, setup,
                                      VehicleDefinition::vehicleFile, entry->physicsFile);
    if (read) setup.MakeCurrentDefault();
    DeleteMemoryFile(copy);
    return read;
}

bool LoadSetupForSlot(const VehicleSlot* slot, std::string_view file, bool remember,
                      const ImposedSetup* imposed, bool keepDefinition, GarageSetup& setup) {
    if (!slot && HasDrivenVehicle(dynMan->GetPlayerSlot())) slot = dynMan->GetPlayerSlot();
    if (!slot && !keepDefinition) return false;
    if (!keepDefinition && !ReadSlotCar(*slot, GarageDefinition, setup)) return false;
    setup.imperialUnits = playerFile->UsesImperialUnits();
    setup.SetUnitTexts();

    const bool loaded = imposed ? TakeImposedSetup(*imposed, setup) : setup.ReadFile(file);
    if (loaded) {
        setup.modified = false;
        if (remember) {
            setupSelection.CurrentSetupFile = file;
            if (!CopyFileContents(file, setupSelection.TempGarageFile))
                TRACE(1, "Cannot write \"%s\"", setupSelection.TempGarageFile.c_str());
        }
    }
    setup.UpdateEstimates();
    return loaded;
}

// --- the player's setup ---------------------------------------------------------------------------

std::string GetSetupDisplayName(std::string_view file) {
    if (file.empty()) return TranslateText("<Factory Defaults>");
    const std::string& root = setupBrowser.GetRoot();
    const bool inSettings = !root.empty() && StartsWithNoCase(file, root);
    const std::string_view name = inSettings ? file.substr(root.size()) : GetPathFileName(file);
    return std::string(StripExtension(UnescapeFileName(name)));
}

SetupName GetCurrentSetupDisplayName() {
    SetupName name{GetSetupDisplayName(setupSelection.CurrentSetupFile), PlayerGarageSetup.modified};
    if (setupSelection.ImposedSetupFreeSettings != SetupSelection::everythingFree) {
        const int ownRule = playerFile->Current().parcFerme;
        constexpr int asTheTrackSays = 3;
        const int mode = ownRule == asTheTrackSays ? GetRuleInt("ParcFerme", 0) : ownRule;
        name.text =
            TranslateText(mode != 0 && !netComm->GetReceivedFixedSetup() ? "<Parc Ferme>" : "<Fixed Setup>");
    }
    if (name.modified) name.text += "*";
    return name;
}
