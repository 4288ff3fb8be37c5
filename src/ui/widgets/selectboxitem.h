// A row of a list box.
//
// CAPTION1 is its text, with tabs between the columns. CAPTION2 has a word for each column: its x, then
// optionally C or R for its alignment and the margin at its right, as in "0 150C10 300R".
#pragma once

#include <string>

#include "ui/basegizmo.h"
#include "ui/widgets/widgettext.h"

class Options_SelectBoxItem : public Options_BaseGizmo {
  public:
    static constexpr size_t longestText = 255;  // the rest of a longer text is not drawn

    void Draw() override;
    void DrawWith(const MenuPen& pen) const;

    bool translate = true;
    OptionsSurface* icon = nullptr;
    uint32_t value = fontColour;  // the text's colour
    std::string data1, data2;     // for the owner's use; if `data1` names a font, the row is drawn in it
};

inline void AppendTab(std::string& rowText) { rowText += '\t'; }
