// Keys and clicks at random must not break the menu builder.
#include <gmock/gmock.h>

#include <filesystem>

#include "foundation/text.h"
#include "screens/widgettype.h"
#include "support/baremenus.h"
#include "support/paths.h"
#include "support/randomhands.h"
#include "support/tempfolder.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/widgets/clickbutton.h"

using namespace testing;

namespace {

constexpr uint16_t ctrl = TypedKey::ctrl, shift = TypedKey::shift;

// The builder works on the example's menus, with generic widgets in the place of the game's.
struct BuilderHands : Test, BareMenus {
    // Every type named in the example's scripts gets the same plain button, entered under its
    // upper-case name. Answer hangs on beforeOwnInput, so a question that runs its own input loop
    // inside a move is still given keys and clicks.
    BuilderHands() {
        std::filesystem::copy(BuildFolder() + "/content/Forgeyard/Options/UIDATA", Folder().folder);
        for (const std::string_view type : GetWidgetTypeNames())
            types[UpperCase(type)] = [] { return std::make_unique<Options_ClickButton>(); };
        beforeOwnInput = [this] { Answer(); };
    }
    // The body runs before BareMenus is destroyed, so the menus still exist when the mode is
    // switched off.
    ~BuilderHands() override { Screens().builderSettings.developmentMode = false; }

    // Three times in four this is the middle of a shown widget, so that clicks mostly hit
    // something: edges 10 and 50 give 30. With nothing shown it must not pick from the empty list,
    // so it takes a point of the design area.
    MenuPoint AnyPlace() {
        const std::vector<Options_BaseGizmo*> shown = Screens().GetShownGizmos();
        if (shown.empty() || hands.OneIn(4))
            return {hands.Below(designSize.width), hands.Below(designSize.height)};
        const MenuRect area = shown[size_t(hands.Below(int(shown.size())))]->GetRect();
        return {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    }
    // Answers a question of the builder at random. An answer may lead to more questions, so after many
    // answers it only tries to leave them.
    void Answer() {
        constexpr int patience = 100;
        // The first 100 answers within a move are free. From the 101st on, only keys that leave or
        // refuse are chosen, so that a chain of questions comes to an end.
        const bool leaving = ++answers > patience;
        mouse.right = false;
        if (Screens().host.IsTextEntry()) {
            for (const char letter : hands.Text())
                if (letter != '%') SendKey(FindKey(letter));
            return SendKey(uint16_t(hands.Pick({ScanCode::enter, ScanCode::enter, ScanCode::escape})));
        }
        // A button pressed by one answer is let go by the next, so a press never lasts over two
        // answers. No key goes with the press itself.
        mouse.left = !mouse.left && hands.OneIn(8);
        mouse.position = AnyPlace();
        if (mouse.left) return;
        SendKey(uint16_t(leaving
                             ? hands.Pick({ScanCode::escape, ScanCode::escape, ScanCode::n})
                             : hands.Pick({ScanCode::enter, ScanCode::enter, ScanCode::down, ScanCode::down,
                                           ScanCode::up, ScanCode::pageDown, ScanCode::space, ScanCode::tab,
                                           ScanCode::y, ScanCode::escape})));
    }
    void Move() {
        // Each move gets its full patience again, however many questions the last one raised.
        answers = 0;
        switch (hands.Below(4)) {
            case 0:
                return Drag(AnyPlace(), AnyPlace());
            case 1:
                return RightClick(AnyPlace());
            // Cases 2 and 3 both land here, so half of the moves are keys.
            default:
                MoveTo(AnyPlace());
                Key(uint16_t(
                    hands.Pick({ScanCode::escape, ScanCode::escape, ScanCode::del, ScanCode::padMinus,
                                ctrl | ScanCode::c, ctrl | ScanCode::v, ctrl | ScanCode::insert,
                                shift | ScanCode::insert, ctrl | ScanCode::p, ctrl | ScanCode::l,
                                ScanCode::f1, ScanCode::f2, ctrl | ScanCode::f5, ScanCode::f12,
                                ctrl | ScanCode::right, shift | ScanCode::up})));
        }
    }

    RandomHands hands{1};
    int answers = 0;
};

}  // namespace

TEST_F(BuilderHands, LeaveMenusThatAreReadAgainAsTheyWere) {
    ASSERT_TRUE(Read());
    Key(ctrl | ScanCode::d);
    // A move may end the menus, so the result is cleared after each one for the next to work on
    // running menus.
    for (int move = 0; move < 300; ++move, menuResult = MenuResult::none) Move();
    const auto write = [&] {
        EXPECT_TRUE(Screens().builder->WriteScripts(false, false));
        return Folder().Read("ui.osc");
    };
    // The reference is the first writing and not the example's own file, as the moves may have
    // changed the menus. Comparing inside EXPECT_TRUE keeps a failure from printing two whole
    // scripts.
    const std::string written = write();
    ASSERT_TRUE(Read());
    EXPECT_EQ(ReadErrors(), "");
    EXPECT_TRUE(write() == written);
}
