// What happens before a session is loaded: the menus run until one is to begin, or the command line stands in
// for them.
#include "content/catalogue/trackcatalogue.h"
#include "devtools/testharness.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "screens/frontend.h"
#include "ui/flow/batchrun.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

constexpr int loadSession = 0, endTheProgram = 1;

}  // namespace

int Options::Setup() {
    TRACE(2, "Entered Options::Setup()");
    if (const std::optional<TestHarness> harness = FindTestHarness(GetCommandLineText())) {
        if (!RunTestHarness(*harness)) ShowMessage(GetEngineError().text, "Error");
        return endTheProgram;
    }
    if (endProgram) return endTheProgram;
    if (networkSessionEnded) {
        dynMan->keepCurrentField = true;
        return loadSession;
    }
    if (batch) return SetupBatch();
    if (skipOptions) return SetupWithoutMenus();

    BeginMenus();
    for (;;)
        if (const std::optional<int> result = RunMenuFrame()) return *result;
}

// --- without a person -----------------------------------------------------------------------------

int Options::SetupWithoutMenus() {
    SetCurrentTrackFiles(*playerFile);
    ApplyQuickStart();
    if (quickStart != QuickStart::none) game->SetRaceGridPlaces(SessionNumber::practice);
    if (std::exchange(firstStart, false) && !netComm->AutoHost()) netComm->AutoJoin();
    // The automatic mode usually waits until nobody has touched the menus for a while. Without menus it
    // starts at once.
    if (quickStart == QuickStart::none && config->Mode != Config::Off) autoMode->Start();
    return endProgram ? endTheProgram : loadSession;  // the window may have been closed during the join
}

int Options::SetupBatch() {
    if (!batch->RunBatchStep()) return endTheProgram;
    playerFile->SetGameMode(grandPrixMode);
    ApplyQuickStart();
    game->SetRaceGridPlaces(SessionNumber::practice);
    SetMonitorFlag(false);
    return loadSession;
}

// --- the menus ------------------------------------------------------------------------------------

void Options::BeginMenus() {
    Expect(!physicsThread->IsCurrentThread());
    autoMode->Reset();
    MasAddSearchPath(MakePath(Folder::uiSearch));
    ClosePackageArchives();
    SelectUIPackage();
}

std::optional<int> Options::RunMenuFrame() {
    Expect(!physicsThread->IsCurrentThread());
    hwInput->CheckDeviceChange();  // any page may show the connected controllers, or assign them
    hwInput->TakeFrameInput();
    MenuResult result = RunOptionsScreens(menuFrame++, endProgram);
    if (result == MenuResult::reloadUI) {
        if (!ReloadMenus()) {
            menusFailed = true;
            return endTheProgram;
        }
        result = RunOptionsScreens(0, false);
    }
    vidMan->AdvanceFrameClock();
    if (result == MenuResult::quit) return endTheProgram;
    if (result == MenuResult::startSession || result == MenuResult::startDriving) return loadSession;

    autoMode->Update();
    if (std::exchange(startSession, false)) {
        LeaveOptionsScreens();
        return loadSession;
    }
    osMan->PumpMessages();
    return std::nullopt;
}

// Closes the menus. The next pass builds them anew, perhaps from another script and for another display.
bool Options::ReloadMenus() {
    hwInput->TakeFrameInput();
    CloseOptionsScreens();
    ClosePackageArchives();
    SelectUIPackage();
    menuResult = MenuResult::stay;
    return vidMan->ChangeVideoMode(config->VideoMode, config->WindowedMode) == 0;
}
