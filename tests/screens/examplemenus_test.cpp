// The example's menus as a whole: nothing is missing from them, nothing leads nowhere, and no click or key
// breaks them.
#include <gmock/gmock.h>

#include <random>
#include <set>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "support/gamemenus.h"
#include "ui/menucommands.h"
#include "ui/options.h"
#include "ui/widgets/generictypes.h"
#include "ui/widgets/tabnavbar.h"
#include "ui/widgets/textinputbox.h"

using namespace testing;

namespace {

// clang-format off
constexpr std::string_view pagesOfTheProgram[] = {
    "KV2_MAIN", "SELECTCIRCUITPAGE", "MONITORPAGE", "EXIT GAME", "CHAMPIONSHIP START NEW SEASON WANING",
    "FIRST_PROFILE_PAGE", "PROFILE EXISTS PAGE", "SHOWROOM_FULLSCREEN", "NO_CARS_OR_TRACKS", "NO_OPPONENTS",
    "NO_PLAYER_CARS_PAGE", "KV2_CAR", "KV2_CAR_LIST", "KV2_TRACK", "KV2_TRACK_LIST", "KV2_RACE_OPTIONS",
    "KV2_QUAL_OPTIONS", "KV2_MAINMODE_TEMP WEATHER", "INSTALL MOD MULTI PAGE",
    "ADVANCED CONTROLS MAPPING AND KEYBOARD", "NO CONTROLLER", "DETECT CONTROLLER", "NO DETECT CONTROLLER",
    "CONTROLLER EXISTS PAGE", "POPUP_CONTROL_SET", "GARAGE_SAVE_FILE_OVERWRITE_CONFIRMATION",
    "REPLAY MINIMIZED", "MONITOR MAXIMIZED", "REPLAY_FULLSCREEN", "REPLAY OVERWRITE CONFIRM",
    "REPLAY RESTORE SESSION", "CAREER_PAGE_ONE", "CH_RESUME", "CH_POSTRACEDRIVERSTANDINGS",
    "CAREER_VEHICLE_IN_ACTIVE_SEASON", "CAREER_NO_VEHICLE_FOR_SEASON", "CAREER_OVERWRITE_SEASON_WARNING",
    "MPSETTINGS", "KV2_MULTI_JOIN_MAIN", "MULTIPLAYER_CREATEGAME", "AutoJoin Failure Page", "MPRULESSETTINGS",
    "CLIENT TEAM SELECT", "KV2_CLIENT_CAR_LIST", "MPHOSTGRID", "MPCLIENTGRID"};
// clang-format on

void CollectActions(const OptionsNavTab& tab, ActionList& all) {
    // Adds the tab's own actions before those of its children, and goes down through every level
    // of nested tabs.
    all.insert(all.end(), tab.actions.begin(), tab.actions.end());
    for (const auto& child : tab.children) CollectActions(*child, all);
}

// Gathers copies of the actions from the whole tree of screens. Text boxes and tab bars hold
// further actions in members of their own, which the loop over the base type cannot reach, so each
// gets a loop of its own. An action used twice appears twice.
ActionList CollectActions(const Options_Screens& screens) {
    ActionList all;
    const auto add = [&](const ActionList& actions) {
        all.insert(all.end(), actions.begin(), actions.end());
    };
    for (const Options_BaseGizmo* gizmo : screens.GetAllGizmos())
        add(gizmo->clickActions), add(gizmo->releaseActions);
    for (const Options_TextInputBox* input : screens.FindGizmos<Options_TextInputBox>())
        add(input->enterActions);
    for (const Options_TabNavBar* bar : screens.FindGizmos<Options_TabNavBar>())
        CollectActions(*bar->root, all);
    return all;
}

// Clicks, drags and types at random, mostly where there are widgets. Another --gtest_random_seed makes it do
// other things.
class Monkey {
  public:
    explicit Monkey(bool inSession) : needsSession(inSession) {}

    // Works on every `step`th page that can be reached.
    void VisitPages(size_t first, size_t step) {
        // The pages are dealt out in turn: with a step of 4, first = 1 takes pages 1, 5, 9 and so
        // on. Having more pages than the step makes sure that every share gets at least one, so no
        // share passes without having done anything.
        constexpr int movesOnAPage = 25;
        const std::vector<std::string> pages = ListPages();
        ASSERT_THAT(pages, SizeIs(Gt(step)));
        // Recover stands first in the condition below so that it runs before every move. The move
        // before may have ended the menus, and GoTo needs menus that are running and in the right
        // state.
        for (size_t index = first; index < pages.size(); index += step)
            for (int move = 0; move < movesOnAPage; ++move) {
                // The monkey comes back to the page every few moves, and in between goes wherever they lead.
                if (Recover() || move % 5 == 0) menus->GoTo(pages[index]);
                Move();
            }
    }

  private:
    // Gives 0 to limit - 1. A limit of 0 or less counts as 1 and gives 0, so an empty list or a
    // widget without width needs no special case and never causes a division by zero.
    int Below(int limit) { return int(random() % uint32_t(std::max(limit, 1))); }

    // The names of the layers tell which pages are for a session, but only while the example's menus are
    // divided as they were written.
    std::vector<std::string> ListPages() {
        // These menus serve only to read the names. They are dropped before Recover builds the
        // ones under test, which use the default division of pages.
        menus.emplace(MenusStart{.division = PageDivision::asWritten});
        std::vector<std::string> names;
        for (const auto& layer : menus->Screens().layers)
            if (layer->GetName().starts_with("SESSION") == needsSession)
                for (const auto& page : layer->pages) names.push_back(page->GetName());
        menus.reset();
        Recover();
        // The count is taken once and runs down to 0, so the names appended on the way are not
        // visited themselves. An index is used because push_back may move the strings and would
        // invalidate iterators. A page that was divided thus adds its second half as a page of its
        // own.
        for (size_t i = names.size(); i-- > 0;)
            if (const std::string half = names[i] + std::string(secondHalf); menus->Screens().FindPage(half))
                names.push_back(half);
        return names;
    }

    // Brings back the menus that are to be tested, when a move has led into a session, out of one or out of
    // the program. True when that was needed.
    bool Recover() {
        // Looks into the menus, so it may only be called once they exist. The checks for missing
        // and ended menus come before it for that reason.
        const auto isRight = [&] { return menus->IsInSession() == needsSession; };
        if (menus && !menus->HasEnded() && isRight() && (!needsSession || options->monitorMode)) return false;
        if (!menus || menus->HasEnded()) menus.emplace();
        if (!isRight() && !needsSession) menus->LeaveSession();
        // A session is started from new menus rather than from wherever the last move led. emplace
        // destroys the old menus before it builds the new ones, so the two never exist side by
        // side.
        if (!isRight() && needsSession) menus.emplace().StartSession();
        // A session can be at the wheel instead of in its menus. The pages can be tested only in
        // the monitor, so driving is left last, once the session is certain to be there.
        if (needsSession && !options->monitorMode) menus->LeaveDriving();
        return true;
    }

    // Draws a widget and then a point inside it. The larger of two draws favours late entries: of
    // ten widgets the last is picked 19 times in 100 and the first only once.
    MenuPoint PickPlace() {
        const std::vector<Options_BaseGizmo*> shown = menus->Screens().GetShownGizmos();
        // The layer's own widgets come first in the list and mostly lead to other pages, so the later ones
        // are preferred.
        const int count = int(shown.size()), index = std::max(Below(count), Below(count));
        // With no widget shown, the point may be anywhere in an area of 1280 by 720. The index,
        // which is 0 then, is not used.
        const MenuRect area = shown.empty() ? MenuRect{0, 0, 1280, 720} : shown[size_t(index)]->GetRect();
        return {area.left + Below(area.Width()), area.top + Below(area.Height())};
    }

    void Move() {
        using Key = ScanCode;
        constexpr uint16_t keys[] = {Key::enter, Key::escape, Key::tab,      Key::up,
                                     Key::down,  Key::left,   Key::right,    Key::del,
                                     Key::space, Key::end,    Key::pageDown, Key::backspace};
        // Drawn before the kind of move is known, so the key moves use up these random numbers
        // too. Moving this line would change what a given seed does.
        const MenuPoint place = PickPlace();
        switch (Below(10)) {
            case 0:
                return menus->Key(keys[Below(int(std::size(keys)))]);
            case 1:
                // Types a code from escape + 1 up to escape + space, with shift half of the time.
                // Escape itself is left to the list of special keys above.
                return menus->Key(uint16_t(Key::escape + 1 + Below(Key::space)) |
                                  (Below(2) ? TypedKey::shift : 0));
            case 2:
                return menus->Drag(place, PickPlace());
            case 3:
                // Moves there first, since the wheel acts at the pointer. The notches run from -3
                // to 3, and 0 is possible.
                return menus->MoveTo(place), menus->Wheel(Below(7) - 3);
            case 4:
                return Below(2) ? menus->DoubleClick(place) : menus->RightClick(place);
            // Half of all moves, the draws 5 to 9, are plain clicks.
            default:
                return menus->Click(place);
        }
    }

    const bool needsSession;
    // Optional because the menus are thrown away and built anew during a run, while the random
    // numbers carry on.
    std::optional<GameMenus> menus;
    // Every Monkey starts from the same seed, so the shares differ by their pages and not by their
    // numbers. A failure can be repeated by giving the same seed again.
    std::mt19937 random{uint32_t(GTEST_FLAG_GET(random_seed))};
};

// The parameter is the index of the first page, and shares is the step between pages. Both tests
// and the range below rely on the same constant, so that together the shares cover every page
// once.
struct RandomHands : TestWithParam<size_t> {
    static constexpr size_t shares = 4;
};

}  // namespace

TEST(ExampleMenus, HoldEveryKindOfWidgetAndEveryPageThatTheProgramAsksFor) {
    const GameMenus menus;
    EXPECT_EQ(menus.Read("Forgeyard/UserData/Log/osc.err"), "");
    for (const std::string_view page : pagesOfTheProgram) EXPECT_TRUE(menus.Screens().FindPage(page)) << page;

    std::set<std::string> placed{"", "GENERIC_DROPDOWNMENU"};  // these make no widget
    // Both sides are put in upper case, so the spelling in the menus need not match that of the
    // registered type names.
    for (const Options_BaseGizmo* gizmo : menus.Screens().GetAllGizmos())
        placed.insert(UpperCase(gizmo->typeName));
    for (const auto types : {GetWidgetTypeNames(), GetGenericTypeNames()})
        for (const std::string_view type : types) EXPECT_TRUE(placed.contains(UpperCase(type))) << type;
}

TEST(ExampleMenus, NameOnlyWhatExists) {
    const GameMenus menus;
    const Options_Screens& screens = menus.Screens();
    // An empty name passes, because a page may do without an enter or escape target.
    const auto expectWidget = [&](const std::string& name) {
        EXPECT_TRUE(name.empty() || screens.FindGizmo(name)) << name;
    };
    // Each check reads as "if it is of this kind, the name must exist": for other kinds the first
    // half is already true and no lookup is made.
    for (const auto& [kind, name] : CollectActions(screens)) {
        if (kind == ActionKind::simulateClick) expectWidget(name);
        EXPECT_TRUE(kind != ActionKind::doPage || screens.FindPage(name)) << name;
        EXPECT_TRUE(kind != ActionKind::runCode || std::ranges::count(GetRunCodeNames(), name)) << name;
    }
    for (const auto& layer : screens.layers)
        for (const auto& page : layer->pages) {
            expectWidget(page->enterTarget);
            expectWidget(page->escapeTarget);
            EXPECT_TRUE(page->pagePointer.empty() || screens.FindPage(page->pagePointer))
                << page->pagePointer;
        }
}

TEST(ExampleMenus, LeadToBothTracksWithoutAWarningInTheLog) {
    GameMenus menus;
    for (const std::string_view track : {"Larkfield", "Rookmoor"}) {
        SelectTrackByName(track);
        menus.StartSession();
        menus.Drive();
        // Leaves the session so that the next track is again chosen from outside one. The log is
        // read once, after both tracks, and so covers both.
        menus.LeaveSession();
    }
    EXPECT_THAT(menus.ReadTrace(),
                Not(ContainsRegex("[Ee]rror|[Ww]arning|[Ff]ail|[Mm]issing|n't| [Nn]ot? ")));
}

TEST_P(RandomHands, BreakNothingBeforeASession) { Monkey(false).VisitPages(GetParam(), shares); }
TEST_P(RandomHands, BreakNothingInASession) { Monkey(true).VisitPages(GetParam(), shares); }
// The end of Range is not included, so the parameters are 0 to 3, one for each share.
INSTANTIATE_TEST_SUITE_P(ExampleMenus, RandomHands, Range<size_t>(0, RandomHands::shares));
