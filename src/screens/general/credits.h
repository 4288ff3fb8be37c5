// The credits of the program or of the mod: they roll upwards, and can be dragged.
#pragma once

#include "ui/widgets/picture.h"

// The fonts are those of a line, a title and a subtitle. The widget's strings are the titles.
class Options_Credits : public Options_Animation_Gizmo {
  public:
    struct Line {
        enum Kind { plain = 1, title, subtitle, picture, marker } kind;  // 1 to 3 are also the font's number
        std::string text;
    };

    void OnPageEnter() override;
    void UpdateAnimation() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Draw() override;

    const std::vector<Line>& GetLines() const { return lines; }
    int GetFirstLineTop() const { return firstTop; }

  private:
    void LoadCredits();
    void CollectTitles();
    void Roll();
    int DrawLine(const Line& line, int y);  // returns the line's height

    std::vector<Line> lines;
    int firstTop = 0, lastPointerY = 0;
    bool held = false;
    float rollTime = 0;  // s since it last moved
};
