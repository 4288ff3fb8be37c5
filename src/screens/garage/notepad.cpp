#include "screens/garage/notepad.h"

#include <algorithm>
#include <cmath>

#include "input/scancodes.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

constexpr int margin = 5;
constexpr uint32_t markingColour = 0xFFFFFF;

std::string& Notes() { return PlayerGarageSetup.notes; }

std::string_view WithoutBreak(std::string_view line) {
    return line.substr(0, line.find(Options_GarageNotepad::lineBreak));
}

// Shift, Ctrl and Alt come as typed keys of their own, before the key that they change.
bool IsModifier(uint16_t key) {
    constexpr int modifiers[] = {ScanCode::leftShift, ScanCode::rightShift, ScanCode::leftCtrl,
                                 ScanCode::rightCtrl, ScanCode::leftAlt,    ScanCode::rightAlt,
                                 ScanCode::capsLock};
    return std::ranges::count(modifiers, key & TypedKey::scanCodeMask) > 0;
}

// Whether the key is typed with Ctrl, as for Ctrl+C. Alt Gr, with which characters are typed, comes as Ctrl
// and Alt on some hosts.
bool IsShortcut(uint16_t key) { return key & TypedKey::ctrl && !(key & TypedKey::alt); }

}  // namespace

void Options_GarageNotepad::Initialize() {
    caret = anchor = 0;
    firstLine = thumbPosition = 0;
    lineHeight = std::max(GetPen().Measure("Ttgjz").height, 1);
    visibleLines = std::max((Height() - 2 * margin) / lineHeight, 1);
}

void Options_GarageNotepad::OnPageEnter() {
    Wrap();
    anchor = caret;
    KeepCaretVisible();
}

// --- the lines ------------------------------------------------------------------------------------

// The text is measured between two dots, so that blanks at its end count.
int Options_GarageNotepad::Measure(std::string_view part) const {
    const MenuPen pen = GetPen();
    return pen.Measure('.' + std::string(WithoutBreak(part)) + '.').width - pen.Measure("..").width;
}

size_t Options_GarageNotepad::FindNextLineStart(size_t start) const {
    const int width = (GetX1() > left ? GetX1() : right) - 2 * margin - left;
    const std::string_view rest = std::string_view(Notes()).substr(start), line = WithoutBreak(rest);
    size_t length = 0;
    for (size_t step = 32; step > 0;) {
        if (length + step <= line.size() && Measure(line.substr(0, length + step)) <= width)
            length += step;
        else
            step /= 2;
    }
    if (length == line.size()) return start + std::min(length + 1, rest.size());
    const size_t blank = line.substr(0, length).rfind(' ');
    return start + (blank != line.npos ? blank + 1 : std::max<size_t>(length, 1));
}

// Divides the notes into lines. This is done before every use of the lines, since loading a setup changes the
// notes without telling this widget.
void Options_GarageNotepad::Wrap() {
    const std::string& notes = Notes();
    caret = std::min(caret, notes.size()), anchor = std::min(anchor, notes.size());
    lineStarts = {0};
    for (size_t start = 0; start < notes.size();) {
        start = FindNextLineStart(start);
        if (start < notes.size() || notes.back() == lineBreak) lineStarts.push_back(start);
    }
    firstLine = std::min(firstLine, CountLines() - 1);
}

std::string_view Options_GarageNotepad::GetLine(int line) const {
    const size_t start = lineStarts[size_t(line)];
    const size_t end = line + 1 < CountLines() ? lineStarts[size_t(line) + 1] : Notes().size();
    return std::string_view(Notes()).substr(start, end - start);
}

std::vector<std::string_view> Options_GarageNotepad::GetLines() const {
    std::vector<std::string_view> lines;
    for (int line = 0; line < CountLines(); ++line) lines.push_back(GetLine(line));
    return lines;
}

int Options_GarageNotepad::GetCaretLine() const {
    return int(std::ranges::upper_bound(lineStarts, caret) - lineStarts.begin()) - 1;
}

// The place between two characters that is nearest to x. The place after the character that ends the line is
// the next line's.
size_t Options_GarageNotepad::FindPosition(int line, int x) const {
    std::string_view characters = GetLine(line);
    if (line + 1 < CountLines()) characters.remove_suffix(1);
    size_t count = 0;
    while (count < characters.size() &&
           2 * x > Measure(characters.substr(0, count)) + Measure(characters.substr(0, count + 1)))
        ++count;
    return lineStarts[size_t(line)] + count;
}

size_t Options_GarageNotepad::FindPositionAtPointer() const {
    const auto [x, y] = GetPointer();
    const int line = firstLine + std::clamp((y - margin - top) / lineHeight, 0, visibleLines - 1);
    return line < CountLines() ? FindPosition(line, x - margin - left) : Notes().size();
}

// --- drawing --------------------------------------------------------------------------------------

void Options_GarageNotepad::Draw() {
    blinkClock += GetFrameTime();
    Wrap();
    for (int line = firstLine; line < std::min(firstLine + visibleLines, CountLines()); ++line)
        DrawTextLine(line, top + margin + (line - firstLine) * lineHeight);
    if (CountLines() > 1) DrawSprite(GetStateFrame(thumb), GetX1(), GetY1() + thumbPosition);
}

void Options_GarageNotepad::DrawTextLine(int line, int y) const {
    const std::string_view characters = WithoutBreak(GetLine(line));
    const size_t start = lineStarts[size_t(line)];
    const auto within = [&](size_t at) { return std::clamp(at, start, start + characters.size()) - start; };
    const auto place = [&](size_t count) { return left + margin + Measure(characters.substr(0, count)); };
    const size_t from = within(std::min(caret, anchor)), to = within(std::max(caret, anchor));

    GetPen(1).Draw(characters, place(0), y);
    if (from < to) {
        FillRect({place(from), y, place(to), y + lineHeight}, markingColour);
        GetPen(2).Draw(characters.substr(from, to - from), place(from), y);
    }
    if (HasKeyFocus() && std::fmod(blinkClock, 1.0f) < 0.5f && line == GetCaretLine())
        DrawLine({place(within(caret)), y}, {place(within(caret)), y + lineHeight}, markingColour);
}

// --- the keys -------------------------------------------------------------------------------------

bool Options_GarageNotepad::OnKeys(KeyCodes keys) {
    if (keys.empty()) return false;
    const std::string before = Notes();
    for (const uint16_t key : keys) {
        if (IsModifier(key)) continue;  // the selection is kept for the key that follows
        Wrap();
        HandleKey(key);
        anchor = caret;
    }
    Wrap();
    blinkClock = 0;
    KeepCaretVisible();
    PlayerGarageSetup.modified |= Notes() != before;
    return true;
}

void Options_GarageNotepad::HandleKey(uint16_t key) {
    constexpr uint16_t backTab = TypedKey::shift | ScanCode::tab;
    switch (key == backTab ? ScanCode::left : key & TypedKey::scanCodeMask) {
        case ScanCode::escape:
        case ScanCode::insert:
            return;
        case ScanCode::home:
            caret = 0;
            return;
        case ScanCode::end:
            caret = Notes().size();
            return;
        case ScanCode::left:
            caret -= caret > 0;
            return;
        case ScanCode::right:
            caret += caret < Notes().size();
            return;
        case ScanCode::up:
            return MoveCaretByLines(-1);
        case ScanCode::down:
            return MoveCaretByLines(1);
        case ScanCode::pageUp:
            return MoveCaretByLines(-visibleLines);
        case ScanCode::pageDown:
            return MoveCaretByLines(visibleLines);
        case ScanCode::tab:
            return Insert(' ');
        case ScanCode::enter:
            return Insert(lineBreak);
        case ScanCode::backspace:
            if (caret > 0) Notes().erase(--caret, 1);
            return;
        case ScanCode::del:
            if (!EraseSelection()) Notes().erase(caret, 1);
            return;
    }
    const char character = IsShortcut(key) ? '\0' : screens->host.ScanCodeToChar(key);
    if (uint8_t(character) >= ' ') Insert(character);
}

void Options_GarageNotepad::MoveCaretByLines(int count) {
    const int line = GetCaretLine(), x = Measure(GetLine(line).substr(0, caret - lineStarts[size_t(line)]));
    caret = line + count >= CountLines() ? Notes().size() : FindPosition(std::max(line + count, 0), x);
}

bool Options_GarageNotepad::EraseSelection() {
    const size_t from = std::min(caret, anchor), to = std::max(caret, anchor);
    Notes().erase(from, to - from);
    caret = anchor = from;
    return from < to;
}

void Options_GarageNotepad::Insert(char character) {
    EraseSelection();
    Notes().insert(caret++, 1, character);
}

// --- the view -------------------------------------------------------------------------------------

int Options_GarageNotepad::GetThumbSize() const { return GetStateFrame(thumb) ? 20 : 0; }
int Options_GarageNotepad::GetThumbRange() const { return std::max(GetY2() - GetThumbSize() - GetY1(), 0); }

void Options_GarageNotepad::ScrollTo(int line) {
    const int last = CountLines() - 1;
    firstLine = std::clamp(line, 0, last);
    thumbPosition = last > 0 ? (GetThumbRange() * firstLine + last / 2) / last : 0;
}

// With fewer lines than the track has steps, the thumb jumps from line to line.
void Options_GarageNotepad::MoveThumbTo(int position) {
    const int range = GetThumbRange(), last = CountLines() - 1, wanted = std::clamp(position, 0, range);
    ScrollTo(range > 0 ? (last * wanted + range / 2) / range : 0);
    if (last >= range) thumbPosition = wanted;
}

void Options_GarageNotepad::PageTowardsPointer() {
    const int target = GetPointer().y - GetY1() - GetThumbSize() / 2;
    const bool down = target > thumbPosition;
    ScrollTo(firstLine + (down ? visibleLines : -visibleLines));
    if (down ? thumbPosition > target : thumbPosition < target) MoveThumbTo(target);
}

void Options_GarageNotepad::KeepCaretVisible() {
    const int line = GetCaretLine();
    if (line < firstLine - 1) return ScrollTo(std::min(line, firstLine - visibleLines));
    ScrollTo(std::clamp(firstLine, line - visibleLines + 1, line));
}

// --- the mouse ------------------------------------------------------------------------------------

int Options_GarageNotepad::OnMousePress() {
    constexpr float firstRepeatDelay = 0.5f;  // s
    screens->SetKeyFocus(this);
    repeatTimer = -firstRepeatDelay, blinkClock = 0;
    Wrap();
    const auto [x, y] = GetPointer();
    const int thumbTop = GetY1() + thumbPosition;
    if (!GetOffsetPoint(1) || x < GetX1()) {
        press = Press::text;
        caret = anchor = FindPositionAtPointer();
    } else if (y < GetY1() || y > GetY2()) {
        press = y < GetY1() ? Press::up : Press::down;
        SetState(press == Press::up ? upPressed : downPressed);
        ScrollTo(firstLine + (press == Press::up ? -1 : 1));
    } else if (y >= thumbTop && y <= thumbTop + GetThumbSize()) {
        press = Press::thumb;
        grabOffset = y - thumbPosition;
    } else {
        press = Press::track;
        PageTowardsPointer();
    }
    return handled;
}

bool Options_GarageNotepad::IsRepeatDue(float interval) {
    return repeatTimer > interval && (repeatTimer -= interval, true);
}

void Options_GarageNotepad::OnMouseMove() {
    constexpr float lineInterval = 0.125f, pageInterval = 0.25f;  // s
    repeatTimer += GetFrameTime();
    Wrap();
    const int y = GetPointer().y;
    switch (press) {
        case Press::text:
            caret = FindPositionAtPointer();
            if (IsRepeatDue(lineInterval)) ScrollTo(firstLine + (y >= bottom - margin) - (y <= top + margin));
            break;
        case Press::up:
        case Press::down:
            if (IsRepeatDue(lineInterval)) ScrollTo(firstLine + (press == Press::up ? -1 : 1));
            break;
        case Press::thumb:
            MoveThumbTo(y - grabOffset);
            break;
        case Press::track:
            if (IsRepeatDue(pageInterval)) PageTowardsPointer();
            break;
        case Press::none:
            break;
    }
}

int Options_GarageNotepad::OnMouseRelease() {
    press = Press::none;
    SetState(atRest);
    return handled;
}
