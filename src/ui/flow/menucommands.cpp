// The commands of the program that the widgets of a menu script may run.
#include "ui/menucommands.h"

#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/masmanager.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "platform/system.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/general/verticalnavbar.h"
#include "screens/menustate.h"
#include "screens/multiplayer/admincommands.h"
#include "screens/multiplayer/allowedclasses.h"
#include "screens/multiplayer/joining.h"
#include "screens/profile/addanddeleteprofile.h"
#include "screens/selection/starteventbutton.h"
#include "screens/settings/settingspinbox.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "ui/script/oscreader.h"

namespace {

using Caller = Options_BaseGizmo*;  // null when the program itself runs the command

// Gives false both when there are no screens and when GoToPage fails, so commands can call it
// without a test of their own. ShowMainPage relies on the result to go on to its next choice.
bool Show(std::string_view page) { return optionsScreens && optionsScreens->GoToPage(page); }
bool IsMultiplayer() { return game->GameMode() == multiplayerMode; }
void SetMode(ProfileMode mode) {
    playerFile->SetGameMode(mode, false);
    if (mode == grandPrixMode) LeaveSeason();  // so that the next pages do not go by the season's rules
}
// Keeps the command's name known to RunCode, which then returns 0 and not -1, but the player only
// hears the horn and stays on his page.
void Refuse(Caller) { PlayNotificationSound(Notification::horn); }
// For commands that scripts may still name though nothing happens here; without their rows in the
// table RunCode would return -1 for them.
void DoNothing(Caller) {}

// --- pages ----------------------------------------------------------------------------------------

enum Preference : int32_t { carList = 1, trackList = 2 };  // bits of the profile's setting "UI State"

// Two independent choices pick the page: the carList bit, which "Toggle perfered Car Selection"
// flips, and the game mode. With uiState 3 in multiplayer, 3 & 1 is not zero, so
// KV2_CLIENT_CAR_LIST is shown; with uiState 2 the result is 0 and CLIENT TEAM SELECT is shown.
void ShowPreferredCarPage(Caller) {
    if (playerFile->uiState & carList)
        Show(IsMultiplayer() ? "KV2_CLIENT_CAR_LIST" : "KV2_CAR_LIST");
    else
        Show(IsMultiplayer() ? "CLIENT TEAM SELECT" : "KV2_CAR");
}

void ShowBestWeatherPage(Caller) {
    const GameModeSettings& settings = GetChosenModeSettings();
    // Race sessions are tested before qualifying: 1 race and 2 qualifying sessions lead to the
    // race options, 0 and 2 to the qualifying options, 0 and 0 to the last page.
    Show(settings.numRaceSessions > 0   ? "KV2_RACE_OPTIONS"
         : settings.numQualSessions > 0 ? "KV2_QUAL_OPTIONS"
                                        : "KV2_MAINMODE_TEMP WEATHER");
}

// --- leaving a session ----------------------------------------------------------------------------

void RunDelayedAction(Caller) {
    AbandonSession();
    // Closes the session's pages. Otherwise the page that is shown next, which may be a dialog, would lie
    // over them.
    if (game->IsRunning()) ShowMainPage();
    // CheckThenExit stores this page when it shows its warning, so the command that asks has to
    // run before this one.
    Show(menuState.pageAfterSession);
}

// With a session loaded, leaving takes two steps: only the warning is shown here, and the session
// stays until RunDelayedAction abandons it and goes to the stored page. Without a session EXIT
// GAME opens at once and pageAfterSession keeps its old value.
void CheckThenExit(Caller) {
    const bool loaded = game->IsRunning();
    if (loaded) menuState.pageAfterSession = "EXIT GAME";
    Show(loaded ? "CHAMPIONSHIP START NEW SEASON WANING" : "EXIT GAME");
}

// Unlike CheckThenExit, this shows no warning: a running session is abandoned at once.
void CheckThenGoToMain(Caller) {
    if (game->IsRunning()) {
        // Replaces a page left by an earlier CheckThenExit, so a later RunDelayedAction does not
        // lead to EXIT GAME.
        menuState.pageAfterSession = "KV2_MAIN";
        AbandonSession();
    }
    Show("KV2_MAIN");
}

void BounceBackToMain(Caller) {
    AbandonSession();
    // ShowMainPage reads optionsScreens without a test, so it is called only when they exist.
    // Without them there is no page to return to, and the menus end with quit.
    if (optionsScreens)
        ShowMainPage();
    else
        menuResult = MenuResult::quit;
}

// --- other widgets --------------------------------------------------------------------------------

Options_AddProfileButton* GetAddProfileButton() {
    // The result can be null, so both SetNewProfileMode and the command "Add Profile Release" test
    // it before use.
    return GetUniqueWidget<Options_AddProfileButton>(APP_Unique_Button_AddProfile);
}

void SetNewProfileMode(bool on) {
    if (Options_AddProfileButton* button = GetAddProfileButton()) button->SetNewProfileMode(on);
}

// Looks only through the layer's own list, and takes a gizmo only if it has both the right type
// and the name NAVBAR. A null layer gives an empty list, so callers can loop without a test. The
// pointers are borrowed from the layer and must not outlive its gizmos.
std::vector<Options_Vertical_Nav_Bar*> FindNavBars(const Options_Layer* layer) {
    std::vector<Options_Vertical_Nav_Bar*> bars;
    if (!layer) return bars;
    for (const GizmoPointer& gizmo : layer->gizmos)
        if (auto* bar = dynamic_cast<Options_Vertical_Nav_Bar*>(gizmo.get()); bar && bar->HasName("NAVBAR"))
            bars.push_back(bar);
    return bars;
}

// Changes the bars on the layer of the widget that ran the command. When the program itself runs
// it, caller is null, no bar is found and nothing changes. Menus count from 0, so "Select Menu
// Two" passes 1.
void SelectMenu(Caller caller, int menu) {
    for (Options_Vertical_Nav_Bar* bar : FindNavBars(caller ? caller->layer : nullptr)) bar->SelectMenu(menu);
}

Options_Page* FindPage(std::string_view name) {
    return optionsScreens ? optionsScreens->FindPage(name) : nullptr;
}

void ResetMainNavMenu(Caller) {
    // Goes by the main page's layer and not by the caller's, so the bars are reset from whichever
    // page the command is run.
    if (const Options_Page* page = FindPage("KV2_MAIN"))
        for (Options_Vertical_Nav_Bar* bar : FindNavBars(page->parent)) bar->Reset();
}

// Shows or hides the buttons that lead from the controls' page to the rest of the menus. A player who has
// come from a session must not take those.
void OfferWaysFromControls(bool on) {
    const Options_Page* page = FindPage("ADVANCED CONTROLS MAPPING AND KEYBOARD");
    if (!page) return;
    const auto offer = [on](const GizmoList& gizmos, std::initializer_list<std::string_view> names) {
        for (const GizmoPointer& gizmo : gizmos)
            if (std::ranges::count(names, gizmo->GetName())) gizmo->SetDisabled(!on), gizmo->SetVisible(on);
    };
    // A gizmo must match a name exactly, and names that are not found are passed over. Disabling
    // goes together with hiding, and enabling with showing.
    offer(page->gizmos, {"AUDIO", "DISPLAY", "CONTROLS", "DIFFICULTY", "RULES"});
    // These are looked for among the gizmos of the page's parent, which the first pass does not
    // reach.
    offer(page->parent->gizmos, {"LVL1", "LVL2", "LVL3", "NAVBAR", "EXIT BUTTON"});
}

// --- the program ----------------------------------------------------------------------------------

void SaveProfile(Caller) {
    // The message is the only sign of a failure: RunCode returns 0 either way.
    if (!playerFile->Save()) ShowGameMessage(TranslateText("The profile cannot be saved"), false);
}

void DetectAndLoadDevice(Caller) {
    // LoadForDevice is called only if at least one joystick is in use, since the first true test
    // ends the chain; its result then picks between the other two pages.
    Show(hwInput->GetUsedJoystickCount() == 0 ? "NO CONTROLLER"
         : controller->LoadForDevice()        ? "DETECT CONTROLLER"
                                              : "NO DETECT CONTROLLER");
}

// Starts the development program, and ends this one.
void LaunchModDevelopment(Caller) {
    const std::string& program = config->ModDevProgram;
    // The menus quit only after the other program has started. With an empty path StartProcess is
    // not called, and the menus stay open as they do after a failed start.
    if (!program.empty() && platform::StartProcess(program, {}))
        menuResult = MenuResult::quit;
    else
        TRACE(1, "Could not run the mod development program \"%s\"", program.c_str());
}

// Shows skins anew that were painted over. Their file names stay the same, so only a showroom that is built
// anew drops the old pictures.
void ForceSkinReload(Caller) {
    // The mode outlasts this function, so the earlier one is kept and set again once the skins are
    // reloaded.
    const bool packageMode = MasIsPackageMode();
    MasSelectPackageMode(true);
    ReloadVehicleSkins();
    MasSelectPackageMode(packageMode);
    menuState.ShownVehicleFile.clear();
    menuState.skinReloadRequest = true;
}

// A row needs only one of its two functions. If click is set, run is not called and may be null,
// as for "Add Profile Release"; otherwise run must be set, because RunCode calls it without a
// test.
struct Command {
    std::string_view name;
    // A plain function pointer, so the lambdas in the table cannot capture anything; what they
    // need comes from the caller or from globals.
    void (*run)(Caller);
    int (*click)() = nullptr;  // run instead of `run`, for commands that give a button's answer
};

// Scripts depend on these names, so even misspelt ones must stay as they are.
constexpr Command commands[] = {
    {"Set Gamemode Quickrace", [](Caller) { playerFile->SetupQuickRace(); }},
    {"Set Gamemode Testday", [](Caller) { playerFile->SetupTestDay(); }},
    {"Set Gamemode Grandprix", [](Caller) { SetMode(grandPrixMode); }},
    {"Set Gamemode Championship", [](Caller) { SetMode(championshipMode); }},
    {"Set Gamemode Multiplayer", [](Caller) { SetMode(multiplayerMode); }},
    {"Cancel Mouseless SB Pageout Action", [](Caller) { menuState.PageOutAction = PageAction::cancel; }},
    {"Cancel Mouseless SB Pagein Action", [](Caller) { menuState.PageInAction = PageAction::cancel; }},
    {"Alternative Mouseless SB Pageout Action",
     [](Caller) { menuState.PageOutAction = PageAction::alternative; }},
    {"Alternative Mouseless SB Pagein Action",
     [](Caller) { menuState.PageInAction = PageAction::alternative; }},
    {"Toggle perfered Car Selection", [](Caller) { playerFile->uiState.current ^= carList; }},
    {"Toggle Perfered Track Selection", [](Caller) { playerFile->uiState.current ^= trackList; }},
    {"Goto Perfered Car Page", ShowPreferredCarPage},
    {"Goto Perfered Track Page",
     [](Caller) { Show(playerFile->uiState & trackList ? "KV2_TRACK_LIST" : "KV2_TRACK"); }},
    {"Check, then goto grandprix", Refuse},
    {"Check, then goto practice", [](Caller) { playerFile->SetupTestDay(), Show("SELECTCIRCUITPAGE"); }},
    {"Check, then goto championship", Refuse},
    {"Check, then goto multiplayer join", Refuse},
    {"Check, then goto multiplayer create", Refuse},
    {"Check, then goto multiplayer settings", [](Caller) { Show("MPSETTINGS"); }},
    {"Check, then goto replay", Refuse},
    {"Check, then exit game", CheckThenExit},
    {"Check, then goto Main", CheckThenGoToMain},
    {"Run delayed Action", RunDelayedAction},
    {"Setup for new player", [](Caller) { SetNewProfileMode(true); }},
    {"Setup for player edit", [](Caller) { SetNewProfileMode(false); }},
    {"Select Menu One", [](Caller caller) { SelectMenu(caller, 0); }},
    {"Select Menu Two", [](Caller caller) { SelectMenu(caller, 1); }},
    {"Select Menu Three", [](Caller caller) { SelectMenu(caller, 2); }},
    {"Reset Main Nav Menu", ResetMainNavMenu},
    {"Save Profile", SaveProfile},
    {"Move control to options", [](Caller) { OfferWaysFromControls(true); }},
    {"Move control to realtime", [](Caller) { OfferWaysFromControls(false); }},
    {"Go to realtime skip monitor", [](Caller) { HideMouseCursor(), menuResult = MenuResult::startDriving; }},
    {"Multi Filter add", AddToMultiplayerFilter},
    {"Multi Filter remove", RemoveFromMultiplayerFilter},
    {"Multi Filter add all", FillMultiplayerFilter},
    {"Multi Filter remove all", EmptyMultiplayerFilter},
    {"Multi Filter invert all", InvertMultiplayerFilter},
    {"Multi Filter default", DoNothing},
    {"Add Profile Release", nullptr,
     [] { return GetAddProfileButton() ? GetAddProfileButton()->OnClick() : 0; }},
    {"Add Server Release", DoNothing},
    {"Bounce Back to Main", BounceBackToMain},
    {"Initiate multiplayer Join", InitiateMultiplayerJoin},
    {"Toggle Credits", [](Caller) { ++menuState.CreditsMode; }},
    {"Detect and Load Default device", DetectAndLoadDevice},
    {"Launch Mod Development", LaunchModDevelopment},
    {"Send Network Instruction", SendNetworkInstruction},
    {"Set Windowed Mode", DoNothing},
    {"Go to Best Weather Page", ShowBestWeatherPage},
    {"Go to Best Main Page", [](Caller) { Show(IsMultiplayer() ? "KV2_MULTI_JOIN_MAIN" : "KV2_MAIN"); }},
    {"Force Skin Reload", ForceSkinReload},
    {"Try to Install New Mod", [](Caller) { Show("INSTALL MOD MULTI PAGE"); }},
    {"Cancel Download", DoNothing},  // this program downloads no mods
};

}  // namespace

// Returns -1 for an unknown name, the button's answer for a row with click, and 0 after any other
// command, even one that could not do its work. The answer of a click can be 0 too, when its
// button does not exist.
int RunCode(std::string_view name, Options_BaseGizmo* gizmo) {
    // The comparison is exact, including case and spaces, and the first match wins: a second row
    // with the same name would never run.
    const Command* command = std::ranges::find(commands, name, &Command::name);
    if (command == std::end(commands)) return -1;
    if (command->click) return command->click();
    command->run(gizmo);
    return 0;
}

// The names come in the table's order. They point to string literals, so they stay valid for as
// long as the program runs.
std::vector<std::string_view> GetRunCodeNames() {
    std::vector<std::string_view> names;
    for (const Command& command : commands) names.push_back(command.name);
    return names;
}

// Needs optionsScreens to exist. Returns false only if no start page and no spare page could be
// shown.
bool ShowMainPage() {
    const MenuStartPages& pages = optionsScreens->startPages;
    // The first page that opens ends the chain. In multiplayer, if multiplayerMainMenu fails and
    // mainMenu opens, start is not tried; in other modes the chain begins with mainMenu.
    if ((IsMultiplayer() && Show(pages.multiplayerMainMenu)) || Show(pages.mainMenu) || Show(pages.start))
        return true;
    // The last resort, when none of the named start pages opens; it may be null.
    const Options_Page* const spare = FindSpareStartPage(*optionsScreens);
    return spare && Show(spare->GetName());
}
