// The host's editor of the starting order: drivers go from the left pane into the right one, by a double
// click or by dragging, until the order is complete and can be enacted.
#pragma once

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/scrollingselect.h"

class Options_SelBoxMPQualOrder : public Options_ScrollingSelect {
  public:
    enum Pane { unordered, ordered };
    explicit Options_SelBoxMPQualOrder(Pane shown) : pane(shown) { translateItems = false; }

    void OnPageEnter() override;
    void Update() override;
    void OnDoubleClick() override;
    void BeginDrag() override;
    bool CanAcceptDrop(std::string_view kind) override;
    bool AcceptDrop(std::string_view kind, std::string_view payload, int value) override;

  private:
    bool IsPointerOnRows() const { return GetPointer().x <= GetRowTextRange().x2; }  // not on the scroll bar

    const Pane pane;
};

class Options_ButtonMPEnactQualPositions : public Options_ClickButton {
  public:
    enum Purpose { goToEditor, enact };
    explicit Options_ButtonMPEnactQualPositions(Purpose what) : purpose(what) {}

    int OnClick() override;
    void UpdateButton() override;

  private:
    const Purpose purpose;
};
