// Texts: a line, the tooltip of what the pointer rests on, and a file that is dragged up and down.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/basegizmo.h"

// Shows CAPTION1. The first letter of CAPTION2, if it is L, C or R, overrules the alignment.
class Options_Text : public Options_BaseGizmo {
  public:
    explicit Options_Text(int textAlignment = Justify::left);

    void Draw() override;

    void SetText(std::string_view text);
    MenuRect GetRectBeforeGrowth() const;  // moved as the widget has been since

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

// CAPTION1 names a file of the UI folder, which is wrapped into the zone of the first two offset pairs.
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
    bool overflow = false;  // a line did not fit
};
