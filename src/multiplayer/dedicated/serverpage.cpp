#include "multiplayer/dedicated/serverpage.h"

#include "foundation/text.h"

using platform::DialogControl;
using platform::DialogEvent;

namespace {

bool ShowsItsName(DialogControl::Kind kind) {
    return kind == DialogControl::label || kind == DialogControl::frame || kind == DialogControl::button ||
           kind == DialogControl::defaultButton || kind == DialogControl::checkBox;
}

void TakeInput(DialogControl& control, const DialogEvent& event) {
    control.value = event.value;
    control.selection = event.selection;
    // The list may have become shorter since the operator saw it.
    std::erase_if(control.selection, [&](int item) { return size_t(item) >= control.items.size(); });
    if (control.kind == DialogControl::edit || control.kind == DialogControl::secretEdit)
        control.text = CopyStringN(event.text.substr(0, event.text.find_first_of("\r\n")), control.maximum);
}

}  // namespace

ServerPage::ServerPage(std::string_view caption, int width, int height, Action closeAction)
    : onClose(std::move(closeAction)) {
    dialog.caption = TranslateText(caption);
    dialog.width = width, dialog.height = height;
}

void ServerPage::Init() {
    for (const Behaviour& behaviour : behaviours)
        if (behaviour.show) behaviour.show();
}

void ServerPage::StoreSettings() const {
    for (const Behaviour& behaviour : behaviours)
        if (behaviour.store) behaviour.store();
}

void ServerPage::Handle(const DialogEvent& event) {
    if (event.kind == DialogEvent::closed) return onClose ? onClose() : void();
    Control& control = dialog.controls[size_t(event.control)];
    if (!control.enabled) return;
    TakeInput(control, event);
    const Behaviour& behaviour = behaviours[size_t(event.control)];
    if (event.kind == DialogEvent::changed && behaviour.store) behaviour.store(), behaviour.show();
    for (const auto& [kind, action] : behaviour.actions)
        if (kind == event.kind) action();
}

int ServerPage::FindControl(std::string_view name) const {
    // Searches from the end, since a field comes after its caption, which has the same name.
    for (int i = int(behaviours.size()) - 1; i >= 0; --i)
        if (behaviours[size_t(i)].name == name) return i;
    return -1;
}

// --- building -------------------------------------------------------------------------------------

DialogControl& ServerPage::Add(Control::Kind kind, std::string_view name, Control::Place place) {
    behaviours.push_back({std::string(name)});
    return dialog.controls.emplace_back(Control{kind, place, ShowsItsName(kind) ? TranslateText(name) : ""});
}

DialogControl& ServerPage::AddText(std::string_view name, Control::Place place) {
    Control& label = Add(Control::label, name, place);
    label.text.clear();
    return label;
}

DialogControl& ServerPage::AddButton(std::string_view text, Control::Place place, Action action,
                                     bool isDefault) {
    Control& button = Add(isDefault ? Control::defaultButton : Control::button, text, place);
    OnChange(button, std::move(action));
    return button;
}

DialogControl& ServerPage::AddField(Control::Kind kind, std::string_view caption, Control::Place place,
                                    int captionWidth) {
    Add(Control::label, caption, {place.x, place.y, captionWidth, place.height});
    place.x += captionWidth, place.width -= captionWidth;
    return kind == Control::label ? AddText(caption, place) : Add(kind, caption, place);
}

DialogControl& ServerPage::AddList(Control::Kind kind, std::string_view caption, Control::Place place) {
    Add(Control::label, caption, {place.x, place.y, place.width, rowHeight});
    place.y += rowHeight, place.height -= rowHeight;
    return Add(kind, caption, place);
}

ServerPage::Behaviour& ServerPage::GetBehaviour(const Control& control) {
    const auto found = std::ranges::find(dialog.controls, &control, [](const Control& own) { return &own; });
    return behaviours[size_t(found - dialog.controls.begin())];
}

void ServerPage::On(DialogEvent::Kind kind, const Control& control, Action action) {
    GetBehaviour(control).actions.emplace_back(kind, std::move(action));
}

// --- settings -------------------------------------------------------------------------------------

void ServerPage::Bind(Control& control, std::function<int()> get, std::function<void(int)> set) {
    Behaviour& behaviour = GetBehaviour(control);
    behaviour.show = [&control, get] {
        control.value = get();
        if (control.kind == Control::slider || control.kind == Control::numberEdit)
            control.value = std::clamp(control.value, control.minimum, control.maximum);
        if (control.kind == Control::choice && size_t(control.value) >= control.items.size())
            control.value = -1;
    };
    // A setting for which a choice has no item stays as it is.
    behaviour.store = [&control, set] {
        if (control.kind != Control::choice || size_t(control.value) < control.items.size())
            set(control.value);
    };
}

void ServerPage::Bind(Control& control, PFLong& setting, int offset) {
    Bind(
        control, [&setting, offset] { return setting + offset; },
        [&setting, offset](int value) { setting.SetClamped(value - offset); });
}

void ServerPage::Bind(Control& control, PFBool& setting) {
    Bind(
        control, [&setting] { return setting.current; }, [&setting](int on) { setting.SetClamped(on != 0); });
}

void ServerPage::Bind(Control& control, PFString& setting, int longest) {
    control.maximum = longest;
    Behaviour& behaviour = GetBehaviour(control);
    behaviour.show = [&] { control.text = setting; };
    behaviour.store = [&] { setting.Set(control.text); };
}

// --- lists ----------------------------------------------------------------------------------------

void ServerPage::SetItems(Control& control, std::initializer_list<std::string_view> texts) {
    control.items.clear();
    control.selection.clear();
    for (const std::string_view text : texts) control.items.push_back(TranslateText(text));
}

const std::string* ServerPage::GetSingleSelection(const Control& list) {
    return list.selection.size() == 1 ? &list.items[size_t(list.selection.front())] : nullptr;
}

bool ServerPage::MoveListItems(Control& from, Control& to,
                               const std::function<bool(const std::string&)>& admits) {
    int moved = 0;
    for (const int index : std::exchange(from.selection, {})) {
        const auto item = from.items.begin() + (index - moved++);
        if (admits && !admits(*item)) return false;
        to.items.push_back(*item);
        from.items.erase(item);
    }
    return true;
}

void ServerPage::SortListItems(Control& list) {
    std::ranges::stable_sort(list.items, LessNoCase());
    list.selection.clear();
}
