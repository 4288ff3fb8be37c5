// Forms with buttons, lists and fields. Their owner keeps them as plain data and hands over copies. Windows
// on a thread of their own show the copies, and report what a person does there. Texts are Latin-1.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

namespace platform {

struct DialogControl {
    enum Kind {
        label,
        frame,
        button,
        defaultButton,  // Enter presses it
        checkBox,
        edit,
        secretEdit,
        numberEdit,  // with arrows
        choice,
        list,
        multipleList,
        logList,  // stays at its end when lines are added
        slider,
    };
    struct Place {
        int x = 0, y = 0, width = 0, height = 0;  // pixels
        bool operator==(const Place&) const = default;
    };

    Kind kind = label;
    Place place;
    std::string text{};
    bool enabled = true;
    int value = 0;                 // checked, the chosen item or -1, a slider's position, the number
    int minimum = 0, maximum = 0;  // limits of the value; `maximum` of an edit: how many characters fit in
    std::vector<std::string> items{};
    std::vector<int> selection{};  // of a list, ascending

    bool operator==(const DialogControl&) const = default;
};

struct Dialog {
    enum State { hidden, shown, minimised };

    std::string caption;
    int width = 0, height = 0;
    bool modal = false;
    State state = hidden;
    std::deque<DialogControl> controls;  // their number, kinds and places stay as they were first shown

    bool operator==(const Dialog&) const = default;
};

struct DialogEvent {
    enum Kind {
        changed,  // pressed, chosen, moved; an edit: the focus has left it, or it is full
        typed,
        doubleClicked,
        closed,  // by its title bar; the window stays until its owner hides it
    };
    Kind kind = changed;
    int dialog = 0, control = 0;
    // The value, text and selection are those of the control at the time of the event.
    int value = 0;
    std::string text{};
    std::vector<int> selection{};
};

[[nodiscard]] bool OpenDialogDisplay();  // false when there is none

// The windows of all dialogs. At most one such object exists at a time, and one thread uses it.
class DialogWindows {
  public:
    [[nodiscard]] static std::unique_ptr<DialogWindows> Open();  // none without a display
    ~DialogWindows();

    void Show(int number, const Dialog& dialog);
    // The owner answers events by showing every dialog again: until then the windows keep what the person
    // did.
    [[nodiscard]] std::vector<DialogEvent> TakeEvents();

  private:
    DialogWindows();
    struct Shared;
    class View;
    std::unique_ptr<Shared> shared;
};

}  // namespace platform
