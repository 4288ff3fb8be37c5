// A page of the dedicated server: its controls as plain data, what each shows, and what happens when the
// operator works it. Pages know nothing of windows, and run on the server's main thread.
#pragma once

#include <functional>
#include <string_view>

#include "game/settings/settings.h"
#include "platform/dialogs.h"

class ServerPage {
  public:
    using Control = platform::DialogControl;
    using Action = std::function<void()>;

    ServerPage(std::string_view caption, int width, int height, Action closeAction = {});
    virtual ~ServerPage() = default;
    ServerPage(const ServerPage&) = delete;
    ServerPage& operator=(const ServerPage&) = delete;

    platform::Dialog dialog;

    virtual void Init();  // fills the controls from the settings
    void Handle(const platform::DialogEvent& event);
    [[nodiscard]] int FindControl(std::string_view name) const;  // by its untranslated caption; -1 none
    bool IsShown() const { return dialog.state != platform::Dialog::hidden; }

  protected:
    static constexpr int margin = 12, rowHeight = 22, rowStep = 26, buttonHeight = 26;  // pixels

    Control& Add(Control::Kind kind, std::string_view name, Control::Place place);
    Control& AddText(std::string_view name, Control::Place place);  // a label that begins empty
    Control& AddButton(std::string_view text, Control::Place place, Action action, bool isDefault = false);
    // Adds a control with its caption: in the first pixels of the place, or above a list.
    Control& AddField(Control::Kind kind, std::string_view caption, Control::Place place, int captionWidth);
    Control& AddList(Control::Kind kind, std::string_view caption, Control::Place place);
    void On(platform::DialogEvent::Kind kind, const Control& control, Action action);
    void OnChange(const Control& control, Action action) {
        On(platform::DialogEvent::changed, control, action);
    }

    // `Init` shows a bound control's setting; a change stores it, and shows what the setting made of it.
    void Bind(Control& control, std::function<int()> get, std::function<void(int)> set);
    void Bind(Control& control, PFLong& setting, int offset = 0);  // shows the setting plus the offset
    void Bind(Control& control, PFBool& setting);
    void Bind(Control& control, PFString& setting, int longest);
    void StoreSettings() const;  // of all bound controls

    static void SetItems(Control& control, std::initializer_list<std::string_view> texts);  // translates them
    [[nodiscard]] static const std::string* GetSingleSelection(const Control& list);
    // Moves the selected items to the end of the other list, until `admits` refuses one. False when it did.
    static bool MoveListItems(Control& from, Control& to,
                              const std::function<bool(const std::string&)>& admits = {});
    static void SortListItems(Control& list);

  private:
    struct Behaviour {
        std::string name;
        Action show{}, store{};
        std::vector<std::pair<platform::DialogEvent::Kind, Action>> actions{};
    };
    Behaviour& GetBehaviour(const Control& control);

    std::vector<Behaviour> behaviours;  // of each control
    Action onClose;
};
