// Text widgets: a line of text, the tooltip of the widget on which the pointer rests, and the text of a file
// that is dragged up and down.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/basegizmo.h"

// Shows CAPTION1, and grows when the text needs more room. If CAPTION2 begins with L, C or R, that is the
// alignment.
class Options_Text : public Options_BaseGizmo {
  public:
    explicit Options_Text(int textAlignment = Justify::left);

    void Draw() override;

    void SetText(std::string_view text);
    // The rectangle before the text made the widget grow, moved along if the widget has moved since.
    MenuRect GetRectBeforeGrowth() const;

    bool translate = true;

  private:
    void GrowTo(int width, int height);

    int alignment;
    MenuRect beforeGrowth, grown;
};

class Options_ToolTip : public Options_Text {
  public:
    Options_ToolTip() : Options_Text(Justify::centre) {}

    void Draw() override;
    void Update() override;

  private:
    bool hasTarget = false;
};

// Shows the text of a file of the UI folder, which CAPTION1 names. It is wrapped to fit between the first two
// offset pairs.
class Options_TextBox : public Options_Text {
  public:
    void Draw() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Initialize() override;
    void Update() override;

    const std::vector<std::string>& GetLines() const { return lines; }
    int GetFirstLine() const { return firstLine; }

  private:
    void Wrap(const MenuPen& pen, std::string_view text);

    std::vector<std::string> lines;
    int firstLine = 0, linesPerPage = 0, lineHeight = 0;
    int lastPointerY = 0;
    bool pressed = false;
    bool overflow = false;  // a line did not fit into the zone
};
