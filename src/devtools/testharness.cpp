/*
 * Runs a developer tool in place of the game. RunTestHarness readies keys, mouse, tool bars and an
 * empty scene; RunInScene adds a font and a view and repeats HarnessLoop::RunPass until it returns
 * false. A pass reads input, aims the camera, draws the tool and only then steps it, so the
 * picture shows the state before the step. The loop owns the tool but borrows scene, view and
 * font, which must outlive it.
 */
#include "devtools/testharness.h"

#include <array>
#include <memory>

#include "devtools/harness/contacttest.h"
#include "devtools/harness/orbitcamera.h"
#include "devtools/physicseditor/ptool.h"
#include "devtools/tyretool/tiretool.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/osman.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "platform/tweakbar.h"
#include "render/engine.h"
#include "render/font.h"
#include "scene/scene.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

std::unique_ptr<PhysicsTest> CreateHarness(TestHarness harness) {
    switch (harness) {
        case TestHarness::physicsEditor:
            return std::make_unique<pTool>();
        case TestHarness::tireTool:
            return std::make_unique<TireTool>();
        case TestHarness::contactTest:
            return std::make_unique<CCDTest>();
        default:
            return std::make_unique<PhysicsTest>();
    }
}

void SetKeyModes() {
    using Key = ScanCode;
    // The general mode comes first, because it would overwrite the exceptions below. Keys left on
    // OnPress, such as R and D, act once per press.
    hwInput->keyboard.SetAllKeyModes(TriggerMode::OnPress);
    for (const int key : {Key::leftCtrl, Key::rightCtrl, Key::leftAlt, Key::rightAlt, Key::pad1, Key::pad2,
                          Key::pad3, Key::pad4, Key::pad6, Key::pad7, Key::pad8, Key::pad9, Key::left,
                          Key::right, Key::up, Key::down, Key::s, Key::t, Key::p})
        hwInput->keyboard.SetKeyMode(key, TriggerMode::Held);
}

// How long the latest frames took, and the steps in them.
class Timings {
  public:
    // The ring starts full of 10 ms frames with 1 ms steps, so early averages lean towards 100 FPS
    // and 10% CPU.
    Timings() { entries.fill({0.01f, 0.001f}); }

    void Add(double frame, double step) {
        // Walks backwards, so that newest + count reaches ever older entries. Adding the size
        // first keeps the unsigned index from wrapping: 0 goes to 127.
        newest = (newest + entries.size() - 1) % entries.size();
        entries[newest] = {float(frame), float(step)};
    }
    // Averages the newest frames until they pass half a second, or all 128 at high rates. Frames
    // of 0.2 s stop after three and give 3 / 0.6 = 5 FPS. CPU is the share of that time spent in
    // the tool's step, without drawing.
    std::string Format(bool cut, double elapsed) const {
        constexpr float span = 0.5f;  // s
        Entry sum;
        size_t count = 0;
        for (; count < entries.size() && sum.frame <= span; ++count) {
            const Entry& entry = entries[(newest + count) % entries.size()];
            sum.frame += entry.frame, sum.step += entry.step;
        }
        return FormatText("FPS=%.1f CPU=%.1f%s ET=%.1f", float(count) / sum.frame, sum.step / sum.frame * 100,
                          cut ? " *" : "", std::floor(elapsed * 10) * 0.1);
    }

  private:
    struct Entry {
        float frame = 0, step = 0;  // s
    };
    std::array<Entry, 128> entries;
    size_t newest = 0;
};

class HarnessLoop {
  public:
    HarnessLoop(TestHarness kind, Scene& drawn, View& through, Font& statusFont, bool withBars)
        : harness(CreateHarness(kind)), scene(drawn), view(through), font(statusFont), hasBars(withBars) {
        // The handler captures this, so the destructor must remove it before the loop is gone.
        osMan->offerToToolBars = [this](const platform::WindowMessage& message) {
            return ShowsBars() && platform::OfferToToolBars(message);
        };
    }
    ~HarnessLoop() { osMan->offerToToolBars = nullptr; }

    bool RunPass();  // false ends the loop

  private:
    // Counting display up runs these bits through their combinations: all ones wraps to 0, then 1
    // shows the world, 2 the status, 3 both. withoutTrails is a mask: clearing stops only while
    // the lowest three bits are all 0, as at 0 and 8.
    enum Display : uint32_t { showWorld = 1, showStatus = 2, withoutTrails = 7 };
    static constexpr int clearsBeforeTrails = 4;

    bool ShowsBars() const { return hasBars && display & showStatus; }
    bool WithCtrl(int key) const { return ctrl && IsKeyTriggeredInFrame(key); }
    void MoveCamera();
    double GetTimeFactor() const;
    void Clear();
    void DrawStatus(bool cut);

    const std::unique_ptr<PhysicsTest> harness;
    Scene& scene;
    View& view;
    Font& font;
    const bool hasBars;
    OrbitCamera camera{hwInput->mouse};
    Timings timings;
    uint32_t display = ~0u;  // bits of what is shown; Ctrl+D adds 1
    int clearsLeft = clearsBeforeTrails;
    bool ctrl = false, alt = false;
};

bool HarnessLoop::RunPass() {
    hwInput->TakeFrameInput();
    if (IsKeyTriggeredInFrame(ScanCode::escape) || options->endProgram) return false;
    ctrl = IsKeyTriggeredInFrame(ScanCode::leftCtrl) || IsKeyTriggeredInFrame(ScanCode::rightCtrl);
    alt = IsKeyTriggeredInFrame(ScanCode::leftAlt) || IsKeyTriggeredInFrame(ScanCode::rightAlt);
    // GetTimeFactor reads ctrl and alt, so they must be updated first.
    const double frameTime = vidMan->frameTime, seconds = frameTime * GetTimeFactor();

    MoveCamera();
    // A reset comes before the focus point is asked for, so the camera aims at the fresh state.
    if (WithCtrl(ScanCode::r)) harness->TearDown(), harness->SetUp();
    const Vec3 focus = harness->GetFocusPoint().value_or(Vec3()) - camera.offset;
    camera.Aim(view, focus);

    Clear();
    scene.Render(false);
    vidMan->AdvanceFrameClock();
    if (display & showWorld) {
        DrawLattice(focus);
        harness->UpdateAndDraw();
        FlushColorBatch(view, renderDevice->GetActiveColorTarget());
    }

    // Bounds the simulated time of a pass: a frame of 0.05 s sped up 16 times asks for 0.8 s, gets
    // 0.5 s, and the status line shows a star.
    constexpr double longestStep = 0.5;  // s
    const Stopwatch stepping;
    harness->Step(std::min(seconds, longestStep));
    timings.Add(frameTime, stepping.GetElapsed());
    if (display & showStatus) DrawStatus(seconds > longestStep);

    if (IsKeyTriggeredInFrame(ScanCode::f12)) {
        SetScreenshotFolder("");
        if (renderDevice->GetActiveColorTarget()->Save("", playerFile->screenshotFileType) != 0)
            TRACE(1, "The screenshot could not be saved: %s", GetEngineError().text.c_str());
    }
    vidMan->WaitFrame();
    // The program does not sleep in the background: long analyses go on.
    playerFile->inactiveSleepTime.SetClamped(0);
    osMan->PumpMessages();
    return true;
}

void HarnessLoop::MoveCamera() {
    const float rate = alt ? 0.05f : 1, amount = rate * float(vidMan->frameTime);
    if (ctrl) camera.TurnByKeys(amount);
    camera.FollowMouse(hwInput->mouse, rate);
    // The tool may correct the angles once both keys and mouse have changed them, and before the
    // camera is aimed.
    harness->AdjustCameraAngles(camera.pitch, camera.yaw);
    if (ctrl) camera.PanByKeys(amount);
}

// T and S together cancel out. S alone gives 1/4, or 1/16 with Alt; P wins over both, and the tool
// is then stepped by 0 s.
double HarnessLoop::GetTimeFactor() const {
    if (WithCtrl(ScanCode::p)) return 0;
    const double factor = alt ? 16 : 4;
    return (WithCtrl(ScanCode::t) ? factor : 1) / (WithCtrl(ScanCode::s) ? factor : 1);
}

void HarnessLoop::Clear() {
    if (WithCtrl(ScanCode::d)) ++display, clearsLeft = clearsBeforeTrails;
    // When trails begin, four more passes still clear the target; after that each picture is drawn
    // over the last.
    if (!(display & withoutTrails)) {
        if (clearsLeft == 0) return;
        --clearsLeft;
    }
    renderDevice->GetActiveColorTarget()->FillRect({}, 0);
}

void HarnessLoop::DrawStatus(bool cut) {
    font.DrawText(timings.Format(cut, harness->GetElapsedTime()), 0, 0, renderDevice->GetActiveColorTarget());
    if (!hasBars) return;
    if (renderDevice->WasDeviceReset()) platform::SetToolBarArea(vidMan->screenWidth, vidMan->screenHeight);
    if (renderDevice->IsDeviceLost()) return;
    platform::WorkToolBars();
    renderDevice->SetRenderTarget(nullptr);
    platform::DrawToolBars(*renderDevice->GetD3DDevice());
}

bool RunInScene(TestHarness harness, Scene& scene, bool hasBars) {
    constexpr int points = 12, weight = 800;
    constexpr uint32_t white = 0xFFFFFFFF, black = 0xFF000000, fontFlags = Font::deviceDrawn | 0x8;
    Font* const font = LoadFont("ARIAL.TTF", "ARIAL", points, weight, white, black, fontFlags);
    if (!font) return false;
    font->scaleX = float(vidMan->screenWidth) / 1024, font->scaleY = float(vidMan->screenHeight) / 760;

    View* const view = scene.CreateView("MAINVIEW");
    if (view) {
        view->SetClearColor(0);
        view->SetClipPlanes(0.05f, 100);
        view->SetRenderTarget(renderDevice->GetActiveColorTarget());
        view->SetEnabled(true);
        HarnessLoop loop(harness, scene, *view, *font, hasBars);
        TRACE(1, "The test tool begins");
        while (loop.RunPass()) continue;
    }
    // The loop has ended with the block above, so nothing refers to the font any more. It is
    // released even when no view could be made.
    ReleaseFont(font);
    return view != nullptr;
}

}  // namespace

std::optional<TestHarness> FindTestHarness(std::string_view commandLine) {
    // The order here decides, not the order on the command line: "+testbed +pTool" starts the
    // physics editor.
    constexpr std::pair<std::string_view, TestHarness> optionsByRank[] = {
        {"+cTool", TestHarness::contactTest},
        {"+tTool", TestHarness::tireTool},
        {"+pTool", TestHarness::physicsEditor},
        {"+testbed", TestHarness::bare}};
    for (const auto& [option, harness] : optionsByRank)
        if (ContainsNoCase(commandLine, option)) return harness;
    return {};
}

bool RunTestHarness(TestHarness harness) {
    if (!osMan->GetMainWindow() || !renderDevice->GetD3DDevice()) {
        SetEngineError(1, "The test tools need a screen");
        return false;
    }
    SetKeyModes();
    hwInput->mouse.SetRangeToScreen();
    // Tool bars are optional: without them the tool still runs and draws its status text.
    const bool hasBars = platform::StartToolBars(osMan->GetMainWindow()->GetLibraryWindow());
    if (hasBars) platform::SetToolBarArea(vidMan->screenWidth, vidMan->screenHeight);
    RequestMouseCursor(true);

    Scene* const scene = CreateEmptyScene();
    const bool ran = scene && RunInScene(harness, *scene, hasBars);
    if (scene) DestroyScene(scene);
    // By now RunInScene has destroyed the loop and its tool, so the bars end after the tool that
    // may have built them.
    platform::EndToolBars();
    return ran;
}
