// Saved replays, and watching one: from a file, or that of the session which is running.
#include "menus.h"

namespace {

// Builds the pages that list, rename, delete and play replays. The list page opens its dialogs by
// name, and a name passed to GoTo must be the one under which that page or dialog is added. The
// two pages that play a replay share AddPlayer, which lays out picture, slider and keys at the
// left and returns the column at the side, so that each page goes on below what is already there.
// Widget types are mostly put together from the two prefixes below and a short ending.
constexpr std::string_view listPage = "REPLAY MINIMIZED", display = "APP_Picture_ReplayDisplay";
// Prefixes that take an ending: button + "RenameSelect" gives APP_Button_ReplayRenameSelect. They
// are strings and not views because they are joined with +.
const std::string button = "APP_Button_Replay", reading = "APP_TextValue_Replay";

// --- the files --------------------------------------------------------------------------------------

void AddListPage(Menus& menus) {
    Page& page = menus.AddPage(Section::replays, listPage, "The replays that have been saved");
    Column left{0, 7}, right{7, 5};
    page.Heading(left.Next(), "Replays");
    page.List(left.Rest(), "APP_Unique_Selbox_ReplayFileList");
    page.Heading(right.Next(), "Selected replay");
    page.List(right.Next(8), "APP_Selbox_ReplayDescription");
    // One row is taken once and halved, Part(0, 2) and Part(1, 2), so that the two buttons stand
    // side by side. A second call of Next would put the other button a row lower.
    const Box buttons = right.Next();
    // The name in Click is the one that AddFileDialogs gives to the input of the dialog, so the
    // two must change together.
    page.Button(buttons.Part(0, 2), "Rename", button + "RenameSelect")
        .GoTo("RENAME_REPLAY")
        .Click("REPLAY NAME");
    page.Button(buttons.Part(1, 2), "Delete", "APP_Button_ToDeleteReplay").GoTo("DELETE_REPLAY");
    page.Paragraph(
        right.Rest().Inset(0, padding),
        "A replay is saved when you leave the track. Each track keeps only its last few, so rename "
        "one that you want to keep. Recording is set under Settings, Other.");
    // Unlike the two buttons above, this one names no page to go to; it has only its type and the
    // Enter key.
    page.OnEnter(page.Primary("Watch", "APP_Button_PlayReplay"));
}

void AddFileDialogs(Menus& menus) {
    // The last argument counts the rows of the dialog: one for the single input. The dialog is
    // kept in a variable because both the input and the confirming button are added to it.
    DialogPage rename =
        menus.AddDialog("RENAME_REPLAY", "Rename replay", "Give it a name that you will know again.", 1);
    rename.Input("TextInput_RenameReplay", "New name").Name("REPLAY NAME");
    rename.Confirm("Rename", button + "RenameConfirm").CloseDialog();
    // Its button has the same type as that of the rename dialog, so going on here sends the same
    // command again.
    menus
        .AddDialog("REPLAY OVERWRITE CONFIRM", "Replace that replay?",
                   "Another replay has this name. It is lost if you go on.")
        .Confirm("Replace", button + "RenameConfirm")
        .CloseDialog();
    menus.AddNotice("REPLAY RESTORE SESSION", "This is a replay",
                    "Nobody can drive in it. Leave it, and begin a session of your own.");
    menus.AddDialog("DELETE_REPLAY", "Delete this replay?", "It is lost for good.")
        .Confirm("Delete", "APP_Button_DeleteReplay")
        .CloseDialog();
}

// --- the tool bar -----------------------------------------------------------------------------------

struct Key {
    // The ending for both the widget type and the pictures: "Play" gives APP_Button_ReplayPlay and
    // KeyPlay. Two keys with the same ending would share their picture names.
    const char* type;
    std::string_view signs;  // side by side: < and > are triangles, | is a bar
    const char* tip;
};
// The order here is the order on the tool bar from left to right, as AddToolBar places each key by
// its position.
constexpr Key keys[] = {{"ToBeginning", "|<", "To the beginning."},
                        {"Rewind", "<<", "Rewind. Click again to go faster."},
                        {"Backward", "<", "Play backwards."},
                        {"Stop", "||", "Pause."},
                        {"Play", ">", "Play. Hold the down arrow key for slow motion."},
                        {"FastForward", ">>", "Fast forward. Click again to go faster."},
                        {"ToEnd", ">|", "To the end."}};

// Paints the signs in a row, centred in the picture. x is the middle of a sign, and the middles
// lie 11 apart: in a picture 56 wide, two signs stand at 22.5 and 33.5, and a single one at 28.
// There must be at least one sign, since size() - 1 is unsigned and wraps round for an empty text.
void PaintSigns(Picture& picture, std::string_view signs, const Paint& paint) {
    constexpr float pitch = 11, half = 8;
    const float y = float(picture.Height()) / 2;
    float x = (float(picture.Width()) - pitch * float(signs.size() - 1)) / 2;
    for (const char sign : signs) {
        // The way from the middle to the point of a triangle, 5.5 to the right for > and as much
        // to the left for <. The back edge lies equally far on the other side, so the sign of this
        // number alone turns the triangle round.
        const float tip = sign == '>' ? pitch / 2 : -pitch / 2;
        // A bar is a box 5 wide and 16 high around the middle. A triangle is a fan of 15 strokes,
        // from heights -7 to 7 on its back edge to the one point; they start 1 apart and are drawn
        // with 2, so no gaps show.
        if (sign == '|')
            PaintBox(picture, {x - 2.5f, y - half, 5, 2 * half}, 1, paint);
        else
            for (float up = -half + 1; up < half; ++up)
                PaintStroke(picture, {{x - tip, y + up}, {x + tip, y}}, 2, paint);
        x += pitch;
    }
}

// Adds a button to the replay's tool bar. The program draws it translucent, so it stands on a picture of its
// own.
void AddKey(Page& page, const Box& box, const Key& key) {
    // The picture names do not hold the size. Both players ask for the same names, which agrees
    // because their keys are all 56 by 36; keys of another size would need names of their own.
    const std::string name = std::string("Key") + key.type;
    const auto paint = [&](const char* state, const Paint& paper, const Paint& ink) {
        return page.look.Paint(name + state, box.width, box.height, [&](Picture& picture) {
            PaintTile(picture, paper);
            PaintSigns(picture, key.signs, ink);
        });
    };
    const std::string rest = paint("", colour::hover, colour::white),
                      over = paint("_over", colour::line, colour::gold),
                      down = paint("_down", colour::gold, colour::night);
    // The plate has the resting picture in the same box, so a translucent key at rest mixes with
    // its own image and keeps its colours.
    page.Add(box, "Generic_Static_Picture", page.look.Plate(rest, box.width, box.height));
    page.Add(box, button + key.type,
             page.look.Define({name, box.width, box.height, {}, {}, {rest, down, over, down, rest}, true}))
        .Tip(key.tip);
}

// Takes only the ending of the type, as the prefix is put before it here. The button is returned
// so that the caller can add a tip.
Widget& AddTool(Page& page, const Box& box, std::string_view caption, std::string_view type) {
    page.Plate(box, colour::hover);
    return page.Button(box, caption, button + std::string(type));
}

// The keys stand at the left of the row, and the cameras at its right.
void AddToolBar(Page& page, const Box& slider, const Box& row) {
    // Seven keys with six gaps take 7 * 56 + 6 * 4 = 416, and the two tools with their gap 252.
    // The row must therefore be at least 668 wide, or the two sets overlap.
    constexpr int keyWidth = 56, toolWidth = 124, gap = 4;
    page.Add(slider, "APP_Slider_Replay", page.look.Slider(slider.width));
    for (int i = 0; const Key& key : keys)
        AddKey(page, {row.x + i++ * (keyWidth + gap), row.y, keyWidth, row.height}, key);
    // Measured back from the right edge of the row, so the tools stay there whatever the number of
    // keys.
    const Box tools{row.Right() - 2 * toolWidth - gap, row.y, 2 * toolWidth + gap, row.height};
    AddTool(page, tools.Part(0, 2), "Next car", "ChangeVehicle");
    AddTool(page, tools.Part(1, 2), "Camera", "ChangeCamera")
        .Tip("The next set of cameras beside the track.");
}

// --- watching ---------------------------------------------------------------------------------------

void AddReadings(Page& page, Column& side) {
    // Takes one row of the column. Two values share the same box, one aligned left and the other
    // right, so long texts could meet in the middle. With an empty second name the first stands
    // alone in strong type.
    const auto addRow = [&](std::string_view left, std::string_view right) {
        const Box row = side.Next(), text = row.Inset(padding, 0);
        page.Plate(row, colour::tile);
        page.Value(text, reading + std::string(left), right.empty() ? Type::strong : Type::body);
        if (!right.empty()) page.Value(text, reading + std::string(right), Type::body, Align::right);
    };
    page.Heading(side.Next(), "On screen");
    addRow("CurrentDriver", "");
    addRow("LapNumber", "LapTime");
    addRow("SectorNumber", "SectorTime");
    addRow("Speed", "");
    addRow("Gear", "RPM");
}

// Adds the replay's picture with its controls, and returns what is left of the column at the side. `enlarges`
// adds a button that spreads the picture behind all that the page shows, where it makes bare texts and tabs
// hard to read.
Column AddPlayer(Page& page, int top, bool enlarges) {
    // The slider fixes the layout: the keys hang from its lower edge, and the picture reaches from
    // `top` down to its upper edge. `top` moves only the upper edge of the picture and must lie
    // above the slider.
    constexpr Box slider = Grid(0, 9, 12), keysRow{slider.x, slider.Bottom(), slider.width, 36};
    const Box view{slider.x, top, slider.width, slider.y - top};
    page.Plate(view);
    // The full-screen page adds the same widget type with MAX. Apart from the box, this caption is
    // what differs between the two.
    page.Add(view, display).Caption(1, "MIN");
    AddToolBar(page, slider, keysRow);
    Column side{9, 3};
    AddReadings(page, side);
    page.Heading(side.Next(), "Picture");
    // The row is taken before the choice below, so the returned column stands equally far down in
    // both cases. Without the button to enlarge, the other one gets the whole row.
    const Box sizes = side.Next();
    if (enlarges)
        AddTool(page, sizes.Part(0, 2), "Enlarge", "Minimize").Tip("Behind the controls, and back again.");
    page.Button(enlarges ? sizes.Part(1, 2) : sizes, "Full screen")
        .Tip("Enter leads there and back.")
        .GoTo("REPLAY_FULLSCREEN");
    return side;
}

void AddFilePage(Menus& menus) {
    Page& page = menus.AddPage(Section::bare, "MONITOR MAXIMIZED", "A saved replay is watched");
    constexpr int top = 64;
    AddPlayer(page, top, true);
    // Only the left edge and the width come from the grid. The height follows `top`: the title
    // begins at 64 - 6 = 58, a little above the upper edge of the picture.
    page.Label({Grid(9, 3, 0).x, top - 6, Grid(9, 3, 0).width, 40}, "Replay", Type::title);
    page.OnEscape(page.Button(Footer(0), "Back", "APP_Button_BackToMain")).GoTo(listPage);

    page.MessageLine();

    // The 3 counts the rows taken below: one reading and two rows of buttons. Another row of
    // buttons needs it raised by one.
    DialogPage more = menus.AddDialog("REPLAY_MORE", "For makers of menus",
                                      "Replays keep no bookmarks, so these buttons do nothing.", 3, "Close");
    more.page.Reading(more.NextRow(), reading + "UpgradeCode", "Upgrade code");
    const std::pair<const char*, const char*> bookmarks[][3] = {
        {{"Set", "DropBookmark"}, {"Previous", "GotoPrevBookmark"}, {"Next", "GotoNextBookmark"}},
        {{"Remove", "RemoveBookmark"}, {"Remove all", "RemoveAllBookmarks"}, {"Save", "SaveBookmarks"}}};
    // Each inner list fills one row, and its three buttons are placed by Part(0, 3) to Part(2, 3).
    // The array's type holds the lists to three entries.
    for (const auto& three : bookmarks) {
        const Box row = more.NextRow();
        for (int i = 0; const auto& [caption, type] : three)
            AddTool(more.page, row.Part(i++, 3), caption, type);
    }
}

void AddSessionPage(Menus& menus) {
    Page& page = menus.AddPage(Section::monitor, "SESSION_REPLAY", "What has happened in this session");
    Column side = AddPlayer(page, firstRowTop, false);
    page.Reading(side.Next(), "APP_TextValue_InstantReplayStatus", "Shown");
    page.Paragraph(side.Rest().Inset(0, padding), "The key for the instant replay (R) leads back to now.");
}

void AddFullScreenPage(Menus& menus) {
    Page& page = menus.AddPage(Section::bare, "REPLAY_FULLSCREEN", "The replay alone");
    page.Add(wholeScreen, display).Caption(1, "MAX");
    // The button is 80 wide and starts 100 from the right edge, which leaves a margin of 20. It
    // goes back rather than to a named page, because both players lead here.
    page.OnEscape(page.Button({wholeScreen.width - 100, 20, 80, rowHeight}, "Back", Board::plainButton,
                              Look::Button::tab))
        .Tip("The arrow keys wind the replay. Delete hides the pointer.")
        .GoBack();
}

}  // namespace

// The pages refer to one another by name, so the list page can lead to dialogs that are added
// after it.
void AddReplayPages(Menus& menus) {
    AddListPage(menus);
    AddFileDialogs(menus);
    AddFilePage(menus);
    AddSessionPage(menus);
    AddFullScreenPage(menus);
}
