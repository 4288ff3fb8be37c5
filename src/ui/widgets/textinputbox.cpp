#include "ui/widgets/textinputbox.h"

#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"
#include "ui/script/actionlines.h"
#include "ui/script/customfields.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptwriter.h"
#include "ui/widgets/tabnavbar.h"
#include "ui/widgets/widgettext.h"

// --- the text -------------------------------------------------------------------------------------

bool Options_TextInputBox::Accepts(unsigned char character, bool first) const {
    constexpr unsigned char lowest = 32, beyondAscii = 128;
    if (character < lowest) return false;
    const auto isOneOf = [&](std::string_view set) { return set.find(char(character)) != set.npos; };
    switch (inputMode) {
        case InputMode::fileName:
            return !isOneOf("\\/:.") && !(first && character == ' ');
        case InputMode::address:
            return (character < beyondAscii && std::isalnum(character)) || isOneOf(".:");
        case InputMode::anyCharacter:
            break;
    }
    return true;
}

bool Options_TextInputBox::SetText(std::string_view newText) {
    if (newText == *text) return false;
    size_t length = 0;
    while (length < newText.size() && int(length) + 1 < maxLength &&
           Accepts(static_cast<unsigned char>(newText[length]), length == 0))
        ++length;
    text->assign(newText.data(), length);
    caret = length;
    return true;
}

void Options_TextInputBox::SetNumber(int number) {
    if (SetText(std::to_string(number))) OnCommit();
}

void Options_TextInputBox::SetTextAndDefault(std::string_view newText) {
    if (int(newText.size()) >= maxLength) return;
    defaultText = std::string(newText);
    *text = defaultText;
    caret = text->size();
}

void Options_TextInputBox::SetBuffer(std::string& buffer, int size) {
    text = &buffer;
    maxLength = size;
    StartEditing(true);
}

void Options_TextInputBox::StartEditing(bool reset) {
    if (reset && clearOnEdit) {
        text->clear();
        SetText(defaultText);
    }
    caret = text->size();
}

// --- the keyboard's focus -------------------------------------------------------------------------

void Options_TextInputBox::EndEditing() {
    editing = false;
    OnCommit();
}

void Options_TextInputBox::FollowKeyFocus() {
    if (HasKeyFocus())
        editing = true;
    else if (editing && showCaret)
        EndEditing();
}

void Options_TextInputBox::TakeKeyboardFocus() {
    screens->SetKeyFocus(this);
    FollowKeyFocus();
}

int Options_TextInputBox::OnMousePress() {
    if (IsDisabled()) return refused;
    // The press has taken the keyboard from the box, but the text is still being edited.
    const bool goesOn = editing;
    TakeKeyboardFocus();
    return goesOn ? refused : OnPress();
}

int Options_TextInputBox::OnPress() {
    StartEditing(true);
    return text->empty() ? handled : refused;
}

void Options_TextInputBox::Update() {
    FollowKeyFocus();
    UpdateInput();
}

// Gives the keyboard to the next widget of the page that takes keys. After the page's last widget comes its
// first.
void Options_TextInputBox::PassFocusOn() {
    const GizmoList& siblings = page ? page->gizmos : layer ? layer->gizmos : screens->screenGizmos;
    const size_t own = size_t(std::ranges::find(siblings, this, &GizmoPointer::get) - siblings.begin());
    for (size_t i = 1; i < siblings.size(); ++i) {
        Options_BaseGizmo& sibling = *siblings[(own + i) % siblings.size()];
        if (sibling.AcceptsKeyboardFocus()) return sibling.TakeKeyboardFocus();
    }
}

// --- keys -----------------------------------------------------------------------------------------

bool Options_TextInputBox::OnKeys(KeyCodes keys) {
    if (!editable) return false;
    bool used = false;
    for (size_t i = 0; i < keys.size(); ++i) {
        used |= HandleKey(keys[i]);
        if (HasKeyFocus()) continue;
        // After a Tab or Enter, keys of the same frame are for the widget that has the keyboard now.
        Options_BaseGizmo* const next = screens->GetKeyFocus();
        return (next && next->OnKeys(keys.subspan(i + 1))) || used;
    }
    return used;
}

bool Options_TextInputBox::HandleKey(uint16_t key) {
    caret = std::min(caret, text->size());  // the text may be a buffer whose owner has shortened it
    switch (key & TypedKey::scanCodeMask) {
        case ScanCode::escape:
            text->clear();
            caret = 0;
            givenUp = true;
            Enter();
            givenUp = false;
            return true;
        case ScanCode::enter:
            Enter();
            return true;
        case ScanCode::backspace:
            if (caret > 0) --caret;
            text->resize(caret);
            return true;
        case ScanCode::left:
            if (caret > 0) --caret;
            return false;
        case ScanCode::tab:
            PassFocusOn();
            return false;
        case ScanCode::padStar:
        case ScanCode::padMinus:
        case ScanCode::padPlus:
            return false;
        default:
            return Type(static_cast<unsigned char>(screens->host.ScanCodeToChar(key)));
    }
}

bool Options_TextInputBox::Type(unsigned char character) {
    if (!Accepts(character, caret == 0) || int(caret) + 1 >= maxLength) return false;
    text->resize(caret);
    text->push_back(char(character));
    const MenuPen pen = GetPen();
    if (!fitText.empty() && attributes && pen.Measure(*text).width > pen.Measure(fitText).width)
        text->pop_back();
    caret = text->size();
    return true;
}

void Options_TextInputBox::Enter() {
    // The actions need a name, which is still missing. So the box keeps the keyboard, without which nobody
    // could type it.
    if (stopOnActionResult && text->empty() && !givenUp) return;
    if (!keepFocus) {
        EndEditing();
        screens->ReleaseKeyFocus();
    }
    OnCommit();
    for (const OptionsAction& action : enterActions)
        if (action.Execute(*this) != 0 && stopOnActionResult) break;
}

// --- drawing and the script -----------------------------------------------------------------------

void Options_TextInputBox::Draw() {
    constexpr size_t longest = 255;
    constexpr float blinksPerSecond = 2;
    const MenuPen pen = GetPen();
    DrawSprite(GetStateFrame(0), left, top);

    char line[longest + 1];
    size_t length = text->copy(line, longest);
    if (password) std::fill_n(line, length, '*');
    const bool withCaret = editing && showCaret;
    if (withCaret) line[length++] = '_';
    std::string_view shown(line, length);
    while (!shown.empty() && pen.Measure(shown).width > GetX2() - GetX1()) shown.remove_prefix(1);
    const bool caretOff = std::lround(screens->GetTotalTime() * blinksPerSecond) % 2 == 1;
    if (withCaret && caretOff && !shown.empty()) shown.remove_suffix(1);
    pen.DrawIn(shown, GetZone(*this, 0));  // never translated
}

bool Options_TextInputBox::ReadCustomData(ScriptLines& lines) {
    while (lines.NextInBlock()) ReadCustomAction(lines, enterActions);
    return true;
}

bool Options_TextInputBox::WriteCustomData(ScriptWriter& out) const {
    if (enterActions.empty()) return false;
    out.BeginCustomData();
    WriteCustomActions(out, enterActions);
    out.EndBlock();
    return true;
}

bool Options_TextInputBox::EditCustomData() {
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({"Options Editor - Text Input Custom Data"});
        menu.Add("Edit Enter Actions", [&] { EditActions(enterActions, "enter"); });
    });
    return true;
}
