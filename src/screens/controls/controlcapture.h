// Waiting for the key, button or movement that the player wants for a control. The page POPUP_CONTROL_SET
// shows meanwhile, and the menus' own keys are off.
#pragma once

#include <string>

#include "input/assignment.h"

class Options_BaseGizmo;
class Options_Page;

// Names the input as the player knows it; "-EMPTY-" for none.
[[nodiscard]] std::string DescribeInput(const ControlAssignment& input);

class ControlCapture {
  public:
    void Start(Options_BaseGizmo& list, int32_t forControl);
    void Step(Options_BaseGizmo& prompt);  // once a frame

    std::string firstLine, secondLine;

  private:
    enum class State { idle, waiting, conflictShown };

    void Ask();
    void TakeInput(Options_BaseGizmo& prompt, ControlAssignment input);
    bool ShowConflict();
    void Commit(Options_BaseGizmo& prompt);

    State state = State::idle;
    int32_t control = 0;
    ControlAssignment captured;
    bool firstPoll = false;
    std::string returnPage;
};

// What the widgets of the controls pages share.
struct ControlPages {
    static constexpr int allCategories = -1;

    int categoryFilter = allCategories;
    int changes = 0;  // goes up whenever the lists' rows are out of date
    ControlCapture capture;
};
inline ControlPages controlPages;
