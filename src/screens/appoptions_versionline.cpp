// The line with the program's version and build date.
#include "game/commandline.h"
#include "screens/appoptions.h"

void AppOptions::DrawOverlay() {
    constexpr int reach = 100;  // of the pointer
    constexpr int margin = 4;   // scaled letters are drawn a little wider than they measure
    if (!showsVersion) return;
    static const std::string line =
        FormatText("Kelvane2Editor v%1.3f %s %s %s", ProgramVersion, "Dev Build", __DATE__, __TIME__);
    const int pointerY = GetMousePosition().y;
    versionAtBottom = versionAtBottom ? pointerY <= designSize.height - reach : pointerY < reach;

    UseDefaultFont();
    const MenuSize size = MeasureText(line);
    const int top = versionAtBottom ? designSize.height - size.height - 1 : 0;
    DrawRightAlignedText(line, designSize.width - margin, top, top + size.height);
}
