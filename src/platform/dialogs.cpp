// The dialogs' windows, on FLTK. Once the display is open, only their own thread touches the library.
#include "platform/dialogs.h"

#include <FL/Fl.H>
#include <FL/Fl_Box.H>
#include <FL/Fl_Check_Button.H>
#include <FL/Fl_Choice.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_Hold_Browser.H>
#include <FL/Fl_Hor_Nice_Slider.H>
#include <FL/Fl_Image.H>
#include <FL/Fl_Multi_Browser.H>
#include <FL/Fl_Return_Button.H>
#include <FL/Fl_Secret_Input.H>
#include <FL/Fl_Spinner.H>
#include <FL/fl_utf8.h>
#include <FL/x.H>

#include <atomic>
#include <map>
#include <mutex>
#include <thread>

namespace platform {

namespace {

constexpr int textSize = 12;
using Control = DialogControl;

// A text of the program in UTF-8. Characters that are in `marks` are doubled, since the library would take
// single ones for commands.
std::string ToUtf8(std::string_view text, std::string_view marks = {}) {
    std::string result;
    for (const char character : text) {
        char bytes[4];
        result.append(bytes, size_t(fl_utf8encode(uint8_t(character), bytes)));
        if (marks.find(character) != marks.npos) result += character;
    }
    return result;
}

std::string FromUtf8(std::string_view text) {
    std::string result(text.size() + 1, '\0');
    result.resize(fl_utf8toa(text.data(), unsigned(text.size()), result.data(), unsigned(result.size())));
    return result;
}

void SetChequeredIcons(Fl_Window& window) {
    constexpr int large = 32, small = 16, squares = 4;
    const auto draw = [](int size) {
        std::vector<uchar> pixels;
        for (int i = 0; i < size * size; ++i)
            pixels.insert(pixels.end(), 3, (i % size * squares / size + i * squares / size / size) % 2 * 255);
        return pixels;
    };
    const std::vector<uchar> largePixels = draw(large), smallPixels = draw(small);
    const Fl_RGB_Image largeIcon(largePixels.data(), large, large),
        smallIcon(smallPixels.data(), small, small);
    const Fl_RGB_Image* icons[] = {&largeIcon, &smallIcon};
    window.icons(icons, 2);
}

// A text field that reports every change, and again when the focus leaves it.
template <class Input>
class TextField : public Input {
  public:
    explicit TextField(const Control& control) : Input(0, 0, 1, 1) {
        Input::when(FL_WHEN_CHANGED);
        if (control.maximum > 0) Input::maximum_size(control.maximum);
    }
    int handle(int event) override {
        if (event == FL_UNFOCUS) Input::do_callback();
        return Input::handle(event);
    }
};

template <class Widget>
Widget* Make() {
    return new Widget(0, 0, 1, 1);  // owned by the window that is being filled
}

Fl_Widget* MakeBox(Fl_Boxtype border, Fl_Align align) {
    Fl_Widget* box = Make<Fl_Box>();
    box->box(border);
    box->align(align);
    return box;
}

template <class Browser>
Fl_Widget* MakeList() {
    Browser* list = Make<Browser>();
    list->when(FL_WHEN_RELEASE_ALWAYS);
    return list;
}

Fl_Widget* MakeWidget(const Control& control) {
    switch (control.kind) {
        case Control::label:
            return MakeBox(FL_FLAT_BOX, FL_ALIGN_LEFT | FL_ALIGN_INSIDE | FL_ALIGN_CLIP);
        case Control::frame:
            return MakeBox(FL_ENGRAVED_FRAME, FL_ALIGN_TOP_LEFT);
        case Control::button:
            return Make<Fl_Button>();
        case Control::defaultButton:
            return Make<Fl_Return_Button>();
        case Control::checkBox:
            return Make<Fl_Check_Button>();
        case Control::edit:
            return new TextField<Fl_Input>(control);
        case Control::secretEdit:
            return new TextField<Fl_Secret_Input>(control);
        case Control::numberEdit:
            return new Fl_Spinner(0, 0, control.place.width, control.place.height);
        case Control::choice:
            return Make<Fl_Choice>();
        case Control::list:
            return MakeList<Fl_Hold_Browser>();
        case Control::multipleList:
            return MakeList<Fl_Multi_Browser>();
        case Control::logList:
            return Make<Fl_Browser>();
        case Control::slider:
            return Make<Fl_Hor_Nice_Slider>();
    }
    return nullptr;
}

// Changes the list line by line, so that it neither flickers nor loses its place.
void UpdateList(Fl_Browser& list, const Control& now) {
    const bool atEnd = list.size() == 0 || list.displayed(list.size());
    const int count = int(now.items.size());
    while (list.size() > count) list.remove(list.size());
    for (int line = 1; line <= count; ++line) {
        const std::string text = "@." + ToUtf8(now.items[size_t(line - 1)]);  // "@." ends formatting
        if (line > list.size())
            list.add(text.c_str());
        else if (text != list.text(line))
            list.text(line, text.c_str());
        list.select(line, std::ranges::binary_search(now.selection, line - 1));
    }
    if (now.kind == Control::logList && atEnd) list.bottomline(count);
}

void UpdateChoice(Fl_Choice& choice, const Control& now) {
    choice.clear();
    for (size_t i = 0; i < now.items.size(); ++i)  // `add` would take a text for a menu path
        choice.replace(choice.add(std::to_string(i).insert(0, "\1").c_str(), 0, nullptr),
                       ToUtf8(now.items[i], "@&").c_str());
    choice.value(now.value < int(now.items.size()) ? now.value : -1);
}

void Update(Fl_Widget& widget, const Control& now) {
    now.enabled ? widget.activate() : widget.deactivate();
    if (auto* list = dynamic_cast<Fl_Browser*>(&widget)) {
        UpdateList(*list, now);
    } else if (auto* choice = dynamic_cast<Fl_Choice*>(&widget)) {
        UpdateChoice(*choice, now);
    } else if (auto* input = dynamic_cast<Fl_Input*>(&widget)) {
        input->value(ToUtf8(now.text).c_str());
    } else if (auto* number = dynamic_cast<Fl_Spinner*>(&widget)) {
        number->range(now.minimum, now.maximum);
        number->value(now.value);
    } else if (auto* slider = dynamic_cast<Fl_Slider*>(&widget)) {
        slider->bounds(now.minimum, now.maximum);
        slider->step(1);
        slider->value(now.value);
    } else {
        widget.copy_label(ToUtf8(now.text, dynamic_cast<Fl_Button*>(&widget) ? "@&" : "@").c_str());
        if (auto* box = dynamic_cast<Fl_Check_Button*>(&widget)) box->value(now.value);
    }
    widget.redraw();
}

// Copies what a person has changed in the widget to the control, and says what kind of change it was.
DialogEvent::Kind Read(Fl_Widget& widget, Control& control) {
    if (auto* list = dynamic_cast<Fl_Browser*>(&widget)) {
        control.selection.clear();
        for (int line = 1; line <= list->size(); ++line)
            if (list->selected(line)) control.selection.push_back(line - 1);
        if (Fl::event() == FL_RELEASE && Fl::event_clicks() > 0) return DialogEvent::doubleClicked;
    } else if (auto* input = dynamic_cast<Fl_Input*>(&widget)) {
        const std::string before = std::exchange(control.text, FromUtf8(input->value()));
        if (control.text != before && input->size() < input->maximum_size()) return DialogEvent::typed;
    } else if (auto* choice = dynamic_cast<Fl_Choice*>(&widget)) {
        control.value = choice->value();
    } else if (auto* number = dynamic_cast<Fl_Spinner*>(&widget)) {
        control.value = int(std::clamp<double>(number->value(), control.minimum, control.maximum));
    } else if (auto* slider = dynamic_cast<Fl_Slider*>(&widget)) {
        control.value = int(slider->value());
    } else if (auto* box = dynamic_cast<Fl_Check_Button*>(&widget)) {
        control.value = box->value();
    }
    return DialogEvent::changed;
}

}  // namespace

struct DialogWindows::Shared {
    struct Copy {
        Dialog dialog;
        size_t eventsAnswered = 0;
    };
    std::mutex lock;
    std::map<int, Copy> waiting;
    std::vector<DialogEvent> events;
    size_t eventsTaken = 0;

    std::atomic<bool> closing{false};
    std::thread thread;

    void Run();
};

// One dialog's window.
class DialogWindows::View {
  public:
    View(Shared& link, int dialogNumber, const Dialog& dialog)
        : shared(link), number(dialogNumber), shown(dialog), window(dialog.width, dialog.height) {
        shown.state = Dialog::hidden;
        window.copy_label(ToUtf8(dialog.caption).c_str());
        window.position((Fl::w() - dialog.width) / 2, (Fl::h() - dialog.height) / 2);
        window.callback(OnClose, this);
        SetChequeredIcons(window);
        if (dialog.modal) window.set_modal();
        for (const Control& control : dialog.controls) {
            Fl_Widget* widget = MakeWidget(control);
            widget->resize(control.place.x, control.place.y, control.place.width, control.place.height);
            widget->callback(OnControl, this);
            Update(*widget, control);
        }
        window.end();
    }
    ~View() { window.hide(); }  // while the members exist: a text field reports that it loses the focus

    void Show(const Dialog& dialog) {
        for (size_t i = 0; i < shown.controls.size(); ++i)
            if (shown.controls[i] != dialog.controls[i])
                Update(*window.child(int(i)), shown.controls[i] = dialog.controls[i]);
        if (std::exchange(shown.state, dialog.state) == dialog.state) return;
        if (dialog.state == Dialog::hidden)
            window.hide();
        else if (dialog.state == Dialog::shown)
            window.show();
        else
            window.iconize();
    }

  private:
    static void OnClose(Fl_Widget*, void* self) {
        View& view = *static_cast<View*>(self);
        view.Report({DialogEvent::closed, view.number});
    }

    static void OnControl(Fl_Widget* widget, void* self) {
        View& view = *static_cast<View*>(self);
        const int index = view.window.find(widget);
        Control& control = view.shown.controls[size_t(index)];
        // Takes the focus from a field that is being edited, so that its text is reported before the press.
        if (dynamic_cast<Fl_Button*>(widget) && Fl::event() != FL_SHORTCUT) Fl::focus(widget);
        const DialogEvent::Kind kind = Read(*widget, control);
        view.Report({kind, view.number, index, control.value, control.text, control.selection});
    }

    void Report(DialogEvent event) {
        const std::lock_guard guard(shared.lock);
        shared.events.push_back(std::move(event));
    }

    Shared& shared;
    const int number;
    Dialog shown;
    Fl_Double_Window window;
};

void DialogWindows::Shared::Run() {
    constexpr double pause = 0.03;  // s
    FL_NORMAL_SIZE = textSize;
    Fl::scheme("gtk+");
    Fl::background(0xEC, 0xEC, 0xEC);
    std::map<int, View> views;
    while (!closing) {
        std::map<int, Copy> copies;
        {
            const std::lock_guard guard(lock);
            copies.swap(waiting);
            // Copies from before the last reported key are dropped: showing one would take that key back.
            std::erase_if(copies, [&](const auto& entry) {
                return entry.second.eventsAnswered != eventsTaken + events.size();
            });
        }
        for (const auto& [number, copy] : copies)
            views.try_emplace(number, *this, number, copy.dialog).first->second.Show(copy.dialog);
        Fl::wait(pause);
    }
    views.clear();
    Fl::flush();
}

// The display is opened here because the library, when it cannot open one, ends the process.
bool OpenDialogDisplay() {
    if (Display* display = fl_display ? nullptr : XOpenDisplay(nullptr)) fl_open_display(display);
    return fl_display != nullptr;
}

std::unique_ptr<DialogWindows> DialogWindows::Open() {
    return std::unique_ptr<DialogWindows>(OpenDialogDisplay() ? new DialogWindows : nullptr);
}

DialogWindows::DialogWindows() : shared(std::make_unique<Shared>()) {
    shared->thread = std::thread(&Shared::Run, shared.get());
}

DialogWindows::~DialogWindows() {
    shared->closing = true;
    shared->thread.join();
}

void DialogWindows::Show(int number, const Dialog& dialog) {
    const std::lock_guard guard(shared->lock);
    shared->waiting[number] = {dialog, shared->eventsTaken};
}

std::vector<DialogEvent> DialogWindows::TakeEvents() {
    const std::lock_guard guard(shared->lock);
    shared->eventsTaken += shared->events.size();
    return std::exchange(shared->events, {});
}

}  // namespace platform
