/*
 * Starts the game on a temporary folder and drives it from the calling test. A frame sends the
 * mouse, runs the simulation steps that fit its time, and then runs either the menus or a pass of
 * the session. When the menus are done, the session is loaded and begun within the same frame;
 * when it ends, it either begins again or gives way to the menus. The last functions put together
 * script texts for the constructor to write.
 */
#include "support/gamemenus.h"

#include <cmath>
#include <cstring>
#include <utility>

#include "foundation/random.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

// The search resumes at the replaced place, which ends because the new text no longer contains the
// separator. "A { B ; C" becomes the five lines A, {, B, C with the brace alone on its line.
std::string ExpandLines(std::string text) {
    for (const auto& [separator, lines] : {std::pair(" { ", "\n{\n"), {" ; ", "\n"}})
        for (size_t at = 0; (at = text.find(separator, at)) != std::string::npos;)
            text.replace(at, std::strlen(separator), lines);
    return text;
}

void SendMouseMessage(platform::WindowMessage::Kind kind, int index, int value, PixelPoint at = {}) {
    platform::WindowMessage message{};
    message.kind = kind, message.index = index, message.value = value;
    message.x = at.x, message.y = at.y;
    osMan->WindowProc(message);
}

}  // namespace

// The components exist already, made by `DataRoot`. The script is written before `prepare` runs,
// so that `prepare` can still change it, and the files and command lines are settled before the
// game is entered.
GameMenus::GameMenus(const MenusStart& start) {
    AddExampleContent();
    const std::string script = "Forgeyard/Options/UIDATA/ui.osc";
    if (!start.script.empty())
        Write(script, ExpandLines(start.script));
    else if (start.division != PageDivision::asWritten)
        Write(script, DividePages(Read(script), start.division));
    config->CustomVidRes = {1280, 720};
    if (start.prepare) start.prepare(*this);
    SeedRandomTables(1);
    vidMan->withoutScreen = !start.window;
    // From here on the steps come from `Frame` and `SendKey`, which keeps the simulation in time
    // with the test.
    physicsThread->steppedByCaller = true;
    menuResult = MenuResult::none;
    menuStartOptions = {};
    Options_Screens::ParseCommandLine(start.commandLine);
    options->ParseCommandLine(start.commandLine);
    playerFile->ParseCommandLine(start.commandLine);
    if (game->Enter() != 0) throw std::runtime_error("the game does not start:\n" + ReadTrace());
    playerFile->compressReplay.SetClamped(false);  // nobody keeps the tests' replays
    playerFile->oldTireModel.SetClamped(true);     // slip curves take a sixth of the time
    BeginMenus();
    Frame();
    Frame();
}

GameMenus::~GameMenus() {
    // A running session is closed in the same order as in `RunSessionFrame` before the game is
    // left.
    if (IsInSession()) {
        game->EndRun();
        game->Post();
    }
    game->Exit();
}

// --- time -----------------------------------------------------------------------------------------

bool GameMenus::IsInSession() const { return game->GetState() == GameState::Run; }

Options_Screens& GameMenus::Screens() const {
    if (!optionsScreens) throw std::runtime_error("there are no menus:\n" + ReadTrace());
    return *optionsScreens;
}

void GameMenus::Frame() {
    if (ended) return;
    SendMouse();
    // The mouse is sent first, so these steps come after the new input. If a frame were 0.02 s at
    // 400 steps a second, this would run 8. They run in the menus too.
    for (int64_t left = std::lround(frameTime * Game::stepsPerSecond); left > 0; --left)
        physicsThread->RunStepNow();
    IsInSession() ? RunSessionFrame() : RunMenuFrame();
}

bool GameMenus::WaitUntil(const std::function<bool()>& done, float seconds) {
    // Counts the time of frames, not of the clock. A condition that already holds costs no frame,
    // and it is tested once more after the last one: 1 s in frames of 0.25 s gives four frames and
    // five tests.
    for (float time = 0; !done(); time += frameTime) {
        if (time >= seconds || ended) return false;
        Frame();
    }
    return true;
}

void GameMenus::BeginMenus() {
    game->BeginSetup();
    ended = options->endProgram;
    options->BeginMenus();
}

void GameMenus::RunMenuFrame() {
    vidMan->frameTime = frameTime;
    const std::optional<int> result = options->RunMenuFrame();
    // No result means that the menus go on, 0 that a session follows, and another number that the
    // program ends.
    ended = result.value_or(0) != 0;
    if (!result || ended) return;
    game->FinishSetup();
    if (game->Init() != 0) throw std::runtime_error("the session is not loaded:\n" + ReadTrace());
    BeginSession();
}

void GameMenus::BeginSession() {
    // Serves both the first start and a restart, which does not repeat `Init`.
    if (game->Restart() != 0) throw std::runtime_error("the session does not begin:\n" + ReadTrace());
    game->BeginRun();
}

void GameMenus::RunSessionFrame() {
    game->RunPass();
    if (IsInSession()) return;
    game->EndRun();
    if (game->GetState() == GameState::Restart) return BeginSession();
    game->Post();
    BeginMenus();
}

// --- hands ----------------------------------------------------------------------------------------

void GameMenus::SendMouse() {
    using Message = platform::WindowMessage;
    // Rounds up, so that dividing back with rounding down returns the same place if there are at
    // least as many pixels as units. Place 101 of 1280 on 1920 pixels is 151.5, thus 152, which
    // leads back to 101; 151 would lead to 100.
    const auto toPixel = [](int place, int pixels, int units) {
        return (place * pixels + units - 1) / units;
    };
    SendMouseMessage(Message::mouseMove, 0, 0,
                     {vidMan->uiLeft + toPixel(mouse.position.x, vidMan->uiWidth, designSize.width),
                      vidMan->uiTop + toPixel(mouse.position.y, vidMan->uiHeight, designSize.height)});
    // The state of the three buttons goes out at each frame, changed or not.
    for (int button = 0; const bool down : {mouse.left, mouse.middle, mouse.right})
        SendMouseMessage(Message::mouseButton, button++, down);
    // Taking the wheel's value resets it, so a turn counts for one frame.
    SendMouseMessage(Message::mouseWheel, 0, std::exchange(mouse.wheel, 0));
}

void GameMenus::SendKey(uint16_t code) {
    const auto holdModifiers = [code](bool down) {
        if (code & TypedKey::shift) HoldKey(ScanCode::leftShift, down);
        if (code & TypedKey::ctrl) HoldKey(ScanCode::leftCtrl, down);
        if (code & TypedKey::alt) HoldKey(ScanCode::leftAlt, down);
        physicsThread->RunStepNow();
    };
    // Modifiers go down before the key and up after it. A step follows each change, so that down
    // and up do not fall between the same two steps. In all this takes four steps and no frame.
    holdModifiers(true);
    for (const bool down : {true, false}) {
        HoldKey(code & TypedKey::scanCodeMask, down);
        physicsThread->RunStepNow();
    }
    holdModifiers(false);
}

void GameMenus::Spin(WidgetType type, int steps) {
    constexpr int downZone = 4, upZone = 6;  // places of the two arrows among the spin box's offset pairs
    // Looked up once, before the clicks; a widget without this zone makes value() throw.
    const MenuRect arrow = Find(type).GetOffsetRect(steps > 0 ? upZone : downZone).value();
    for (int i = 0; i < std::abs(steps); ++i)
        Click(MenuPoint{(arrow.left + arrow.right) / 2, (arrow.top + arrow.bottom) / 2});
}

// --- short ways -----------------------------------------------------------------------------------

void GameMenus::StartSession() {
    GoTo("SELECTCIRCUITPAGE");
    Click(APP_Button_CircuitSelect);
    if (!IsInSession()) throw std::runtime_error("no session has begun: the page is " + Page());
}

void GameMenus::Drive() {
    // The wait gives the request up to a second of frames. Its result is dropped, so a test that
    // depends on driving should check `monitorMode`.
    PostReturnToSession();
    WaitUntil([] { return !options->monitorMode; }, 1);
}

void GameMenus::LeaveDriving() {
    options->RealtimeExitRequest = RealtimeExit::leaveNow;
    WaitUntil([] { return options->monitorMode; }, 1);
    Frame();
}

void GameMenus::LeaveSession() {
    options->endSessionRequested = true;
    // If the first frame ends the run, it also begins the menus, and the second runs their first
    // frame.
    Frame();
    Frame();
}

// --- small scripts --------------------------------------------------------------------------------

std::string Gizmo(std::string_view type, std::string_view keys, MenuPoint at) {
    // The keys come after the default place, so a POS-W-H among them is the later one.
    return FormatText("GIZMO=\"%s\"\n{\nPOS-W-H=(%d,%d,200,40)\n%s\n}\n", std::string(type).c_str(), at.x,
                      at.y, std::string(keys).c_str());
}

std::string PageBlock(std::string_view name, std::string_view gizmos) {
    // The closing brace follows directly, so `gizmos` must end with a line break, as the text of
    // `Gizmo` does.
    return "PAGE=\"X\"\n{\nNAME=\"" + std::string(name) + "\"\nSURFACE=\"backdrop.tga\"\n" +
           std::string(gizmos) + "}\n";
}

std::string LayerBlock(std::string_view name, std::string_view content, bool modal) {
    return std::string("LAYER=\"") + (modal ? "MODAL" : "NORMAL") + "\"\n{\nNAME=\"" + std::string(name) +
           "\"\n" + std::string(content) + "}\n";
}

std::string ScriptOf(std::string_view blocks) {
    // The blocks must contain a page KV2_MAIN, since both closing lines name it; `PageOf` provides
    // it.
    return "Screen_Rez_X=1280\nScreen_Rez_Y=720\nSOURCE_MAS=\"uibttn.mas\"\n" + std::string(blocks) +
           "DOPAGE=\"KV2_MAIN\"\nMAINMENU=\"KV2_MAIN\"\n";
}

std::string PageOf(std::string_view gizmos) {
    return ScriptOf(LayerBlock("MAIN", PageBlock("KV2_MAIN", gizmos)));
}
