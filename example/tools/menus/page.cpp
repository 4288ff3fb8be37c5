/*
 * Collects widgets for pages and dialogs and writes them as nested blocks of script text. The
 * functions of Board measure a text, take a style from the shared Look and append a Widget, whose
 * setters the caller then chains on the returned reference. Page adds the keys for Escape and
 * Enter, which find their widgets by name, and DialogPage places rows and buttons in a dialog's
 * free body. No script text for a widget's block is made until Page::Write goes through the
 * widgets in the order of their adding, so they can be changed up to then. A text that is too
 * wide, too high or not fit for the script throws std::runtime_error.
 */
#include "page.h"

#include <algorithm>

#include "foundation/text.h"

namespace {

// Serves Paragraph both as the height of each label and as the step to the next one.
constexpr int lineHeight = 22;

// Rows are split alike, so that the values of a column stand below each other.
int GetUsualField(int width) { return std::min(width * 47 / 100, 260); }

// A text exactly as wide as the room passes. The view is copied to a string for the message
// because %s needs a terminating null, which a view need not have.
void CheckFit(Type font, std::string_view text, int width) {
    if (MeasureText(font, text) > width)
        throw std::runtime_error(FormatText("\"%s\" is wider than %d", std::string(text).c_str(), width));
}

// Fills each line with words as long as they fit, and begins a new one at a line break. The list
// starts with one empty line, so back() is valid from the beginning and an empty text gives one
// empty line, not none. A word wider than the width is not split: it gets a line to itself, and in
// Paragraph the check in Label then throws.
std::vector<std::string> Wrap(Type font, std::string_view text, int width) {
    std::vector<std::string> lines(1);
    while (!text.empty()) {
        // Without a further blank or break, find_first_of gives npos, and min turns that into the
        // end of the text.
        const size_t end = std::min(text.find_first_of(" \n"), text.size());
        const std::string word(text.substr(0, end));
        std::string& line = lines.back();
        if (line.empty())
            line = word;
        else if (MeasureText(font, line + ' ' + word) <= width)
            line += ' ' + word;
        else
            lines.push_back(word);
        // The break opens an empty line that the next word fills. So "a\n\nb" gives three lines,
        // the middle one empty. The reference taken above is not used after this point, since
        // growing the vector may move its strings.
        if (end < text.size() && text[end] == '\n') lines.emplace_back();
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

// Quote("CAPTION1", "Say") gives CAPTION1="Say". There is no escaping, so a text with a quotation
// mark or a closing brace is refused, as is one of more than 127 bytes. The key is not checked.
std::string Quote(std::string_view key, std::string_view text) {
    constexpr size_t longestText = 127;
    if (text.size() > longestText || text.find_first_of("\"}") != std::string_view::npos)
        throw std::runtime_error("a script cannot hold this text: " + std::string(text));
    return std::string(key) + "=\"" + std::string(text) + '"';
}

std::string WriteBox(const Box& box) {
    return FormatText("POS-W-H=(%d, %d, %d, %d)", box.x, box.y, box.width, box.height);
}

// The lines are indented here by two more than the block. The inner text is put in as it is, so it
// must bring its own indentation and end with a line break, as the result of another WriteBlock
// does.
std::string WriteBlock(const std::string& indent, std::string_view head,
                       const std::vector<std::string>& lines, std::string_view inner = {}) {
    std::string block = indent + std::string(head) + '\n' + indent + "{\n";
    for (const std::string& line : lines) block += indent + "  " + line + '\n';
    return block + std::string(inner) + indent + "}\n";
}

}  // namespace

// --- a widget -----------------------------------------------------------------------------------------

Widget::Widget(std::string_view typeName, const Box& place, const Style& look)
    : type(typeName), box(place), style(look.name) {}

// Setting a key again replaces its old line, and an empty text removes it. The comparison includes
// the equals sign, so "TOOLTIP" does not also remove "TOOLTIP2". The new line goes to the end.
Widget& Widget::Key(std::string_view key, std::string_view text) {
    std::erase_if(lines, [&](const std::string& line) { return line.starts_with(std::string(key) + '='); });
    return text.empty() ? *this : Line(Quote(key, text));
}

Widget& Widget::Name(std::string_view name) { return Key("NAME", name); }

// An empty text drops the caption altogether. Callers that need the key to be there pass a single
// blank.
Widget& Widget::Caption(int number, std::string_view text) {
    return Key("CAPTION" + std::to_string(number), text);
}

// A text of three lines fills TOOLTIP, TOOLTIP2 and TOOLTIP3. An empty one is wrapped to a single
// empty line, for which Key writes nothing, and then returns before the colour and scale are
// added. That lets AddRow call this for each row, with a tip or without.
Widget& Widget::Tip(std::string_view text) {
    constexpr int tipWidth = 420;
    const std::vector<std::string> wrapped = Wrap(Type::body, text, tipWidth);
    if (wrapped.size() > 3) throw std::runtime_error("too long for a tooltip: " + std::string(text));
    for (size_t i = 0; i < wrapped.size(); ++i)
        Key(i == 0 ? "TOOLTIP" : "TOOLTIP" + std::to_string(i + 1), wrapped[i]);
    // The tooltip is drawn without a tint, and at half the size of its font's sheet.
    return text.empty() ? *this
                        : Line("ToolTipBGColorARGB=(255, 255, 255, 255)").Line("ToolTipFontScale=(0.5, 0.5)");
}

// Appends the line as given, without quoting, checking or replacing an earlier one. Captions,
// names and tips go through Key instead.
Widget& Widget::Line(std::string_view line) { return lines.emplace_back(line), *this; }
Widget& Widget::CustomData(const std::vector<std::string>& data) { return customData = data, *this; }
// Changes the type alone: box, style, lines and actions stay as they were.
Widget& Widget::Retype(std::string_view newType) { return type = newType, *this; }
Widget& Widget::Restyle(const Style& newStyle) { return style = newStyle.name, *this; }

Widget& Widget::GoTo(std::string_view page) { return actions.push_back(Quote("DO_PAGE", page)), *this; }
Widget& Widget::Run(std::string_view command) { return actions.push_back(Quote("RUN_CODE", command)), *this; }
Widget& Widget::Click(std::string_view name) {
    return actions.push_back(Quote("SIMULATECLICK", name)), *this;
}
Widget& Widget::GoBack() { return actions.push_back(Quote("DO_LAST_PAGE", "X")), *this; }
Widget& Widget::CloseDialog() { return actions.push_back(Quote("DROP_POPUPS", "X")), *this; }
// The trigger belongs to the widget, not to one action, so it covers all its actions, whether they
// are added before or after this call.
Widget& Widget::OnPress() { return trigger = "CLICK", *this; }
Widget& Widget::ForgetActions() { return actions.clear(), *this; }

// The position and the style's name come first, then the lines in their order, then the inner
// blocks. Custom data and actions get a block only when there are some.
std::string Widget::Write(const std::string& indent) const {
    std::vector<std::string> keys = {WriteBox(box), Quote("ATTRIBUTESET", style)};
    keys.insert(keys.end(), lines.begin(), lines.end());
    std::string inner;
    if (!customData.empty()) inner += WriteBlock(indent + "  ", "CUSTOMDATA", customData);
    if (!actions.empty()) inner += WriteBlock(indent + "  ", Quote("ACTIONS", trigger), actions);
    return WriteBlock(indent, Quote("GIZMO", type), keys, inner);
}

// --- texts and buttons ------------------------------------------------------------------------------

Widget& Board::Add(const Box& box, std::string_view type, const Style& style) {
    // The widgets are kept in a deque because adding at its end leaves references to the earlier
    // ones valid. Callers hold on to them, as Page::back does. A vector could move its widgets as
    // it grows and leave those pointers dangling.
    return widgets.emplace_back(type, box, style);
}

std::string Board::WriteWidgets(const std::string& indent) const {
    std::string script;
    for (const Widget& widget : widgets) script += widget.Write(indent);
    return script;
}

void Board::Plate(const Box& box, const Paint& paint) {
    Add(box, "Generic_Static_Picture",
        look.Plate(look.Tile(box.width, box.height, paint), box.width, box.height));
}

// The types stand in the order of the values of Align, which serves as the index, so the two must
// change together.
Widget& Board::Label(const Box& box, std::string_view text, Type font, Align align) {
    constexpr const char* types[] = {"Generic_Text_Align_Left", "Generic_Text_Align_Center",
                                     "Generic_Text_Align_Right"};
    CheckFit(font, text, box.width);
    return Add(box, types[int(align)], look.Text(font)).Caption(1, text);
}

// Adds one label for each line. An empty line adds height but no widget. Three lines take 66
// units, so a box 60 high throws, though only after the labels have been added.
int Board::Paragraph(const Box& box, std::string_view text, Type font) {
    int height = 0;
    for (const std::string& line : Wrap(font, text, box.width)) {
        if (!line.empty()) Label({box.x, box.y + height, box.width, lineHeight}, line, font);
        height += lineHeight;
    }
    if (height > box.height) throw std::runtime_error("too long for its place: " + std::string(text));
    return height;
}

// The box gives up on the left and top what the text is moved by, so its right and bottom edges
// stay put. The capitals are made before Label measures the text, since they may be wider.
void Board::Heading(const Box& box, std::string_view text) {
    Label({box.x + 2, box.y + 8, box.width - 2, box.height - 8}, UpperCase(text), Type::heading);
}

// The first caption is a blank, because Key would leave out an empty one. The second is the letter
// for the alignment, in the order of Align.
Widget& Board::Value(const Box& box, std::string_view type, Type font, Align align) {
    constexpr const char* letters[] = {"l", "c", "r"};
    return Add(box, type, look.Text(font)).Caption(1, " ").Caption(2, letters[int(align)]);
}

Widget& Board::Button(const Box& box, std::string_view caption, std::string_view type, Look::Button kind) {
    CheckFit(Type::strong, caption, box.width - padding);
    return Add(box, type, look.Push(kind, box.width, box.height)).Caption(1, caption);
}

// --- rows ---------------------------------------------------------------------------------------------

void Board::LabelRow(const Box& box, std::string_view label, int room) {
    // The label must fit the room left of the widget that shares the row, although its own style
    // below spans the whole row.
    CheckFit(Type::muted, label, room - padding);
    Add(box, "Generic_Text_Align_Left", look.RowLabel(box.width)).Caption(1, label.empty() ? " " : label);
}

Widget& Board::Spin(const Box& box, std::string_view type, std::string_view label, int field, int second) {
    // Without a label the field takes the row but for 4 units. With one, a row 400 wide gives a
    // field of 188, and the label has 212 less the padding and whatever the second width takes.
    if (field == 0) field = label.empty() ? box.width - 4 : GetUsualField(box.width);
    if (!label.empty()) CheckFit(Type::muted, label, box.width - field - second - padding);
    constexpr std::string_view labelLeft = "l", valueCentred = "dac";
    return Add(box, type, look.Spin(box.width, field, second))
        .Caption(1, label)
        .Caption(2, labelLeft)
        .Caption(3, valueCentred);
}

Box Board::GetSliderTrack(const Box& row) {
    // A row 400 wide has a field of 188 that begins at 212. From a width of 554 on, the field
    // stays at 260. The track gives up the room for the value at its right end.
    const int field = GetUsualField(row.width);
    return {row.Right() - field, row.y, field - Look::sliderValueWidth, row.height};
}

// The label is added first and covers the whole row, so the slider lies over it and gets the
// pointer on the track.
Widget& Board::Slider(const Box& box, std::string_view type, std::string_view label) {
    const Box track = GetSliderTrack(box);
    LabelRow(box, label, track.x - box.x);
    return Add(track, type, look.Slider(track.width));
}

Widget& Board::CheckBox(const Box& box, std::string_view type, std::string_view label) {
    CheckFit(Type::body, label, box.width - 5 * padding);
    return Add(box, type, look.CheckBox(box.width)).Caption(1, label);
}

// The same label goes into all three captions, so the text does not depend on which of them the
// type shows.
Widget& Board::Toggle(const Box& box, std::string_view type, std::string_view label) {
    CheckFit(Type::body, label, box.width - 5 * padding);
    Widget& toggle = Add(box, type, look.Toggle(box.width)).Line(Quote("JUSTIFICATION", "l"));
    return toggle.Caption(1, label).Caption(2, label).Caption(3, label);
}

// A label gets two fifths of the row but at most 160: of 300 units it takes 120 and leaves a field
// of 180, of 600 it takes 160 and leaves 440. Without a label the field is the whole box.
Widget& Board::Input(const Box& box, std::string_view type, std::string_view label) {
    const int field = label.empty() ? box.width : box.width - std::min(box.width * 2 / 5, 160);
    if (!label.empty()) LabelRow(box, label, box.width - field);
    return Add({box.Right() - field, box.y, field, box.height}, type, look.Input(field));
}

// The value lies over the label's row, aligned to the right. The label is measured against the
// full row, as the width of the value is not known here.
Widget& Board::Reading(const Box& box, std::string_view type, std::string_view label) {
    LabelRow(box, label, box.width);
    return Value(box.Inset(padding, 0), type, Type::body, Align::right);
}

// The first word that matches decides, so the order of the tests counts: a name with both "Input"
// and "Button" becomes an input. Case is ignored. A type with none of the words is shown as a
// reading. Note that any name with "_Spin" in it, whatever follows, is taken for a spin.
Widget& Board::AddRow(const Box& box, const Row& row) {
    const auto is = [&](std::string_view word) {
        return UpperCase(row.type).find(word) != std::string::npos;
    };
    Widget& widget = is("_SPIN") || is("DROPDOWNSPIN") ? Spin(box, row.type, row.label)
                     : is("SLIDER")                    ? Slider(box, row.type, row.label)
                     : is("CHECKBOX")                  ? CheckBox(box, row.type, row.label)
                     : is("_TOGGLE")                   ? Toggle(box, row.type, row.label)
                     : is("INPUT")                     ? Input(box, row.type, row.label)
                     : is("BUTTON")                    ? Button(box, row.label, row.type)
                                                       : Reading(box, row.type, row.label);
    return widget.Tip(row.tip);
}

// An empty heading uses no row. The column is the caller's own, which stands below the last row
// afterwards.
void Board::Group(Column& column, std::string_view heading, const std::vector<Row>& rows) {
    if (!heading.empty()) Heading(column.Next(), heading);
    for (const Row& row : rows) AddRow(column.Next(), row);
}

void Board::Group(Column& column, std::string_view heading, std::string_view boxType,
                  const std::vector<Row>& rows) {
    Heading(column.Next(), heading);
    // The copy gives the place of the first row without taking it, so the box and the first row
    // begin together. The rows then use the column itself.
    CollectingBox(Column(column).Next(), boxType, int(rows.size()));
    Group(column, "", rows);
}

// The box must come before its rows, for them to find it. It gives each row a unit more than the row's
// height.
void Board::CollectingBox(const Box& first, std::string_view boxType, int rows) {
    // The box is wider than its rows by the scroll bar, which so stands beside them and not over
    // them.
    const Box box{first.x, first.y, first.width + Look::scrollBarWidth, rows * rowPitch};
    // The row's height, the extra unit and this caption add up to rowPitch, so the collected rows
    // keep the spacing of the page.
    Add(box, boxType, look.ScrollBox("Rows", box.width, box.height, {}, false))
        .Caption(2, std::to_string(rowPitch - rowHeight - 1));
}

// --- lists --------------------------------------------------------------------------------------------

Widget& Board::List(const Box& box, std::string_view type, const std::vector<ListColumn>& columns) {
    // The layout lists, for each column, where its text begins, a letter for its alignment and the
    // margin. With an inset of t, columns at 0 to the right and at 44 to the left give "tR10 " and
    // then 44 + t with "L10". The default of one untitled column takes no room for titles.
    constexpr int rowInset = 4, textInset = padding - rowInset, margin = 10, textHeight = 18;
    const bool titled = std::ranges::any_of(columns, [](auto& column) { return !column.title.empty(); });
    const int titles = titled ? rowPitch : 0, rowWidth = box.width - Look::scrollBarWidth - rowInset;
    std::string layout;
    for (size_t i = 0; i < columns.size(); ++i) {
        const auto& [title, x, align] = columns[i];
        const int left = x + textInset;
        // A title ends 10 units before the next column's text, and the last one at the end of the
        // row. Label throws if the title is wider than that.
        const int right = i + 1 < columns.size() ? columns[i + 1].x + textInset - margin : rowWidth;
        constexpr const char* letters[] = {"L", "C", "R"};
        layout += FormatText("%s%d%s%d", i ? " " : "", left, letters[int(align)], margin);
        if (!title.empty())
            Label({box.x + rowInset + left, box.y + 8, right - left, rowHeight - 8}, UpperCase(title),
                  Type::heading, align);
    }
    // The titles are labels of their own above the list, which gets the rest of the box.
    const Box rows{box.x, box.y + titles, box.width, box.height - titles};
    return Add(rows, type, look.List(rows.width, rows.height))
        .Caption(2, layout)
        .Caption(3, std::to_string(Look::listRowHeight - textHeight));
}

Widget& Board::Tree(const Box& box, std::string_view type) {
    return Add(box, type, look.Tree(box.width, box.height));
}

Widget& Board::CheckList(const Box& box, std::string_view type) {
    return Add(box, type, look.CheckList(box.width, box.height));
}

// The line that shows the program's messages. Its states are hidden, coming, and shown.
void Board::MessageLine() {
    constexpr Box place{tabBar.x, 693, tabBar.width, 24};
    // A tile without size or colour serves all three states, so only the text is seen.
    const std::string clear = look.Tile(0, 0, {0, 0, 0, 0});
    const Style& style = look.Define(
        {"Message", place.width, place.height, {Type::accent}, {}, {clear, clear + '|' + clear, clear}});
    Add(place, "APP_TextValue_GameMessage", style).Caption(1, " ").Caption(2, "c");
}

// --- pages and dialogs ------------------------------------------------------------------------------

Page::Page(Look& sharedLook, std::string_view pageName, std::string_view pagePurpose, std::string backdrop)
    : Board(sharedLook), name(pageName), purpose(pagePurpose), background(backdrop) {}

// The key's line and the widget's name must hold the same text, "VOTES ESCAPE" on the page VOTES
// for example. The name replaces any that the widget had, and each call adds another line of keys.
Widget& Page::OnEscape(Widget& widget) {
    keys += "    " + Quote("ESCTARGET", name + " ESCAPE") + '\n';
    return widget.Name(name + " ESCAPE");
}

// A widget has only one name, so a second one would cut the closing button off from Escape.
// Page::back must be set before this call for the comparison to work.
Widget& Page::OnEnter(Widget& widget) {
    // The button that closes a dialog may answer to Enter as well as to Escape, whose name it has already.
    const std::string target = name + (&widget == back ? " ESCAPE" : " ENTER");
    keys += "    " + Quote("ENTERTARGET", target) + '\n';
    return widget.Name(target);
}

// Only gives the button its look and place. Enter presses it if the caller also passes it to
// OnEnter.
Widget& Page::Primary(std::string_view caption, std::string_view type) {
    return Button(Footer(10), caption, type, Look::Button::primary);
}

// The purpose becomes a comment of one line in the script, so it must not contain a line break.
// The keys come before the widgets and already carry the same indentation.
std::string Page::Write() const {
    return "\n  // " + purpose + '\n' +
           WriteBlock("  ", Quote("PAGE", "X"),
                      {Quote("NAME", name), WriteBox(wholeScreen), Quote("SURFACE", background)},
                      keys + WriteWidgets("    "));
}

Widget& DialogPage::Confirm(std::string_view caption, std::string_view type) const {
    // Only the size of a footer button is used. The button itself stands right below the body,
    // flush with its right edge.
    const Box place = Footer(0);
    return page.OnEnter(page.Button({body.Right() - place.width, body.Bottom(), place.width, place.height},
                                    caption, type, Look::Button::primary));
}

// Enter in the field clicks the widget of that name, which Confirm gives to its button through
// OnEnter. Either may be called first, but the dialog needs both.
Widget& DialogPage::Input(std::string_view type, std::string_view label) {
    return page.Input(NextRow(), type, label).CustomData({"Simulate Click=\"" + page.GetName() + " ENTER\""});
}

Box DialogPage::NextRow() {
    // The top moves down by as much as the height shrinks, so Bottom() stays the same and Confirm
    // puts its button in the same place before or after. Nothing here stops at an empty body: the
    // dialog must have been given enough rows.
    body.y += rowPitch, body.height -= rowPitch;
    return {body.x, body.y - rowPitch, body.width, rowHeight};
}
