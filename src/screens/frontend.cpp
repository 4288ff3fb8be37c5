#include "screens/frontend.h"

#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/gamedictionary.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "screens/appoptions.h"
#include "screens/menustate.h"
#include "screens/multiplayer/joining.h"
#include "screens/selection/starteventbutton.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "ui/script/oscreader.h"

namespace {

constexpr std::string_view firstProfilePage = "FIRST_PROFILE_PAGE";

std::unique_ptr<AppOptions> menus;  // `optionsScreens` points to them
// The archive that the menus came in, if any. It stays open as long as the menus exist: packages are closed
// whenever a car or a track has been read, and pictures load later.
MasArchive* menusPackage = nullptr;
bool networkStartIsDue = false;  // the hosting or joining that the command line may ask for

// Finds the button that starts the event, and shows its page. Menus other than the program's may have it on
// another page than the event's.
Options_BaseGizmo* ShowStartButton() {
    if (Options_BaseGizmo* start = FindOnShownPage(APP_Button_CircuitSelect)) return start;
    for (Options_CircuitSelectButton* start : menus->FindGizmos<Options_CircuitSelectButton>()) {
        Options_Page* const any = start->layer ? start->layer->GetCurrentPage() : nullptr;
        if (!menus->ShowPage(start->page ? start->page : any)) continue;
        menus->EnterShownPage();
        return start;
    }
    return nullptr;
}

// What the command line asks of the menus, once a run.
void StartAsCommanded() {
    networkStartIsDue = true;
    if (options->quickStart != Options::QuickStart::none) {
        options->ApplyQuickStart();
        if (menus->GoToPage("SelectCircuitPage")) menus->EnterShownPage();
        if (Options_BaseGizmo* start = ShowStartButton()) start->OnClick();
    }
}

// Joins or hosts as the command line asks. A new player gives his name first, because the other players see
// it, and because giving it leads to the main page.
void StartNetworkAsCommanded() {
    if (playerFile->GetProfileName().empty() && menus->FindPage(firstProfilePage)) return;
    networkStartIsDue = false;
    netComm->AutoJoin();
    netComm->AutoHost();
    if (menuResult == MenuResult::quit) TRACE(2, "Quit called from autojoin");
}

// `menuResult` becomes `quit` when the menus cannot be read.
void CreateOptionsScreens() {
    TRACE(2, "Initiate options object creation");
    menuState = {};
    hwInput->mouse.SetRangeToScreen();
    if (!options->uiPackagePath.empty()) MasOpenArchive(menusPackage, options->uiPackagePath);
    menus = std::make_unique<AppOptions>();
    optionsScreens = menus.get();
    const bool read = menus->reader->ReadOSC(AppOptions::GetDefaultScriptPath());
    playerFile->useBuildFolder = false;
    if (!read) {
        options->menusFailed = true;
        menuResult = MenuResult::quit;
        return;
    }
    StartMusic();
    RefreshCareerStatistics();
    ShowMouseCursor();
    if (std::exchange(options->firstStart, false)) StartAsCommanded();
    if (menuResult != MenuResult::quit) TRACE(2, "Options object creation successful");
}

void EnterAgain() {
    if (menuResult != MenuResult::returnToSession) ShowMouseCursor();
    game->IsRunning() ? ReturnToMonitorMenus() : ResumeOptions();
}

void AskForFirstProfile() {
    menuState.ShowOnlyOwned = true;
    if (!gameDictionary->Load(MakePath(Folder::options, config->LanguagesFile)))
        (void)gameDictionary->Load(playerFile->GetUIFolder() + config->LanguagesFile);  // may be missing
    if (!menus->GoToPage(firstProfilePage)) return;
    menus->EnterShownPage();
    menus->ActivateGizmoByName("ADD PROFILE TEXT BOX");
}

void RunFrame(int pass, MenuDrawing drawing) {
    if (pass == 0) {
        if (!menus->GetKeyFocus()) menus->ReleaseKeyFocus(true);
        hwInput->mouse.ForgetClicks();
        menus->MarkChanged();
    }
    const bool idle = menuResult == MenuResult::stay && !game->IsRunning();
    // A session that the command line asks for comes first.
    if (idle && std::exchange(playerFile->firstProfile, false)) AskForFirstProfile();
    menus->ProcessInput();
    if (menuResult == MenuResult::stay && !game->IsRunning()) FollowJoin();
    if (menuResult == MenuResult::stay && drawing == MenuDrawing::here) menus->Draw();
    if (menuResult == MenuResult::stay) menuResult = MenuResult::none;
    UpdateMusic(0);
}

}  // namespace

MenuResult RunOptionsScreens(int pass, bool quit, MenuDrawing drawing) {
    if (menuResult != MenuResult::quit)
        menuResult = menuResult == MenuResult::startDriving ? MenuResult::returnToSession : MenuResult::stay;
    if (!menus)
        CreateOptionsScreens();
    else if (pass == 0)
        EnterAgain();
    if (menuResult != MenuResult::quit && networkStartIsDue) StartNetworkAsCommanded();
    if (menuResult != MenuResult::quit) RunFrame(pass, drawing);
    if (quit) menuResult = MenuResult::quit;

    const MenuResult result = menuResult;
    if (result == MenuResult::startSession || result == MenuResult::startDriving) {
        LeaveOptionsScreens();
        EnterMonitor(result == MenuResult::startSession);
    }
    if (result == MenuResult::returnToSession) PostReturnToSession();
    if (result == MenuResult::quit) CloseOptionsScreens();
    return result;
}

void LeaveOptionsScreens() {
    menus->ReleaseSceneDisplays();
    menus->ReleaseKeyFocus();
    HideMouseCursor();
    if (game->IsRunning()) return;  // the session keeps its vehicles and its track
    ReleaseUnlistedVehicleSlots();
    SelectListedTrack();
}

void CloseOptionsScreens() {
    if (!menus) return;
    menus->ReleaseKeyFocus();
    menus->Shutdown();
    menus.reset();
    optionsScreens = nullptr;
    MasReleaseArchive(std::exchange(menusPackage, nullptr));
    ClearEngineError();
    if (playerFile->Save()) return;
    const std::string unreadable = GetEngineError().text;
    ShowMessage((unreadable.empty() ? "The player profile cannot be written: " +
                                          playerFile->GetProfileFolder() + "\n\nIs the disk full?"
                                    : unreadable + "\n\nSave it as UTF-8, or delete it.") +
                    " When you close this message, it is tried once more.",
                "Error");
    if (!playerFile->Save()) TRACE(1, "What was changed in the profile is lost");
}

Options_BaseGizmo* FindOnShownPage(WidgetType type) {
    if (!optionsScreens) return nullptr;
    for (Options_BaseGizmo* gizmo : optionsScreens->GetShownGizmos())
        if (TextEqualNoCase(gizmo->typeName, GetWidgetTypeNames()[type])) return gizmo;
    return nullptr;
}

void AskAbout(std::string& typedName, std::string_view questionPage) {
    const std::string typed = typedName;
    optionsScreens->GoToPage(questionPage);
    typedName = typed;
}

void RefreshCareerStatistics() {
    if (Options_BaseGizmo* list = GetUniqueWidget(APP_Unique_SelBox_DisplayCareerStats)) list->Initialize();
}
