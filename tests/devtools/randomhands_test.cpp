// Random hands in the editors of a session and in the workbenches.
#include <gmock/gmock.h>

#include "ai/path/aidatabase.h"
#include "devtools/editormenu.h"
#include "devtools/harness/contacttest.h"
#include "devtools/physicseditor/ptool.h"
#include "devtools/tyretool/tiretool.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "input/hwinput.h"
#include "render/colorbatch.h"
#include "support/barhand.h"
#include "support/dataroot.h"
#include "support/paths.h"
#include "support/randomhands.h"
#include "support/session.h"
#include "support/testinput.h"
#include "world/vidman.h"

namespace {

// Fixture that puts random input into the editors of a running session. Type, Drag and the tool
// bar moves draw from one seeded generator, and Frame lets the session take each of them in.
// SaveAll then has the editors write their files.
struct EditorHands : testing::Test {
    // Also serves to reload. A failed load throws with the trace as its message, which ends the
    // test there.
    void Load() {
        session.Unload();
        if (!session.Load()) throw std::runtime_error(session.ReadTrace());
        vidMan->uiWidth = vidMan->uiHeight * 4 / 3;  // the HUD's editor needs a 4:3 screen
        platform::DefineToolBar("db_bar visible=true");
    }
    void Frame() { session.Run(session.stepsPerFrame * 0.0025); }
    void Type() {
        const int modifier = hands.Pick({0, ScanCode::leftCtrl, ScanCode::leftShift, ScanCode::leftAlt});
        const int key = hands.Pick({ScanCode::left, ScanCode::up, ScanCode::del, ScanCode::escape,
                                    ScanCode::enter, ScanCode::pageUp, ScanCode::a});
        // Press and release get a frame of their own, so the session sees the key held and then
        // let go.
        for (const bool down : {true, false}) {
            if (modifier) HoldKey(modifier, down);
            HoldKey(key, down);
            Frame();
        }
    }
    void Drag() {
        MouseState& mouse = hwInput->mouse;
        // The button goes down at one random point and up at another, which makes the pair a drag.
        for (const bool down : {true, false}) {
            mouse.x = hands.Below(vidMan->screenWidth), mouse.y = hands.Below(vidMan->screenHeight);
            mouse.leftButton = down;
            Frame();
        }
    }
    std::vector<std::string> SaveAll() {
        const BarHand bar{[this] { Frame(); }};
        for (const auto& [editor, button] : {std::pair(PuppetMaster::waypoints, "save waypoints"),
                                             {PuppetMaster::cameras, "Save"},
                                             {PuppetMaster::hud, "Save"}}) {
            // Two editors label their button "Save" and the hand names no bar, so the others are
            // closed before each press.
            puppetMaster->CloseAllEditors();
            puppetMaster->SelectEditor(editor);
            bar.Press(button);
        }
        return {session.Read(aiDatabase->aiwPath),
                session.Read("Forgeyard\\Locations\\Larkfield\\Larkfield.cam"),
                session.Read(GetHudLayoutPath())};
    }

    Session session;
    // A fixed seed repeats the same moves, so a failure can be run again.
    RandomHands hands{1};
};

}  // namespace

TEST_F(EditorHands, LeaveFilesThatLoad) {
    playerFile->oldTireModel.SetClamped(true);
    Load();
    for (int move = 0; move < 150; ++move) {
        if (hands.OneIn(12)) Type();
        if (hands.OneIn(12)) Drag();
        hands.WorkToolBars();
        Frame();
    }
    // Compares line counts rather than text: a number may be written slightly differently after a
    // reload, but no line may be lost or added.
    const auto countLines = [&] {
        std::vector<ptrdiff_t> counts;
        for (const std::string& text : SaveAll()) counts.push_back(std::ranges::count(text, '\n'));
        return counts;
    };
    // The files must be written before Load, which throws away the edited session.
    const std::vector<ptrdiff_t> written = countLines();
    Load();
    EXPECT_EQ(countLines(), written);
}

// --- the workbenches ------------------------------------------------------------------------------

namespace {

template <class Tool>
struct ToolHands : testing::Test {
    // The files have to be in place before the tool is constructed, hence the optional that is
    // filled last. The substring from the last slash turns a full path into pTool/default.ini and
    // the like.
    ToolHands() {
        for (const std::string& file : {BuildFolder() + "/content/pTool/something.tgm",
                                        SourceFolder() + "/example/content/pTool/default.ini"})
            root.Write("pTool" + file.substr(file.rfind('/')), root.Read(file));
        tool.emplace();
    }
    void Work() {
        RandomHands hands{1};
        for (int move = 0; move < 400; ++move) {
            hands.WorkToolBars();
            // About one move in three is followed by a step and a drawing, so several edits can
            // pile up before the tool acts on them.
            if (!hands.OneIn(3)) continue;
            // Nothing else here empties the batches, which would otherwise grow with each drawing.
            colorBatch.clear(), colorBatchTriangles.clear();
            tool->Step(0.02);
            tool->UpdateAndDraw();
        }
    }

    // Must outlive the tool, so it is declared first.
    DataRoot root;
    std::optional<Tool> tool;
};
using PhysicsEditorHands = ToolHands<pTool>;
using TireToolHands = ToolHands<TireTool>;

}  // namespace

TEST_F(PhysicsEditorHands, LeaveAModelThatIsReadAgainAsItWas) {
    Work();
    const BarHand main{{}, "MainBar"};
    // The random moves may have left the physics running or another file name entered. Both are
    // set here so that the two saves describe the same model at rest.
    main.Set("Run Physics", false);
    main.Set("System Name", std::string("check.ini"));
    const auto save = [&] {
        main.Press("Save System");
        return root.Read("pTool\\check.ini");
    };
    const std::string written = save();
    main.Press("Load System");
    EXPECT_EQ(save(), written);
}

TEST_F(TireToolHands, LeaveATyreThatLoads) {
    Work();
    const BarHand bar{{}, "TireToolBar"};
    // The hands may have changed this entry, so the name is typed again. They may also have saved
    // over the file, which must still load with its nodes.
    bar.Set("File Name", std::string("something.tgm"));
    bar.Press("Load File");
    EXPECT_FALSE(tool->model.nodes.empty());
}
