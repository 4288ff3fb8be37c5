// What the menus cost the processor: reading a large script, and a frame of a full page and of a long list.
// The graphics driver does nothing here.
#include "support/allocations.h"
#include "support/baremenus.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "ui/widgets/scrollingselect.h"

namespace {

constexpr std::string_view look = R"(ATTRIBUTESET=KEY { FONT1=Mono ; FONT2=Mono
  FRAME=X { POS-W-H=(0,0,30,16) ; SURFACE=back.tga ; }
}
)";

// Lays the buttons out in ten columns, 32 apart, with rows 18 apart: button 29 gets x = 9 * 32 =
// 288 and y = 2 * 18 = 36.
std::string WriteButtons(int count) {
    std::string script;
    for (int i = 0; i < count; ++i)
        script += FormatText(
            "GIZMO=Generic_Button_Normal { NAME=\"B%d\" ; POS-W-H=(%d, %d, 30, 16) ; ATTRIBUTESET=KEY\n"
            "CAPTION1=\"Button %d\" ; TOOLTIP=\"What it does\" ; ACTIONS=RELEASE { DO_PAGE=P0 ; } ; }\n",
            i, i % 10 * 32, i / 10 * 18, i);
    return script;
}

// Builds one layer of 100 pages with 30 buttons each and times only the reading. The brace that
// opens the layer is closed after the last page.
void ReadScript(BareMenus& menus, benchmark::State& state) {
    std::string script = std::string(look) + "LAYER=NORMAL\n{\n";
    for (int page = 0; page < 100; ++page)
        script += FormatText("PAGE=X { NAME=P%d ; SURFACE=back.tga\n", page) + WriteButtons(30) + "}\n";
    menus.WriteScript("ui.osc", script + "}\nDOPAGE=P0\n");
    for (auto _ : state) menus.Read();
    // Compares for equality with 100 * 30, so the figure fails when widgets are lost, and also
    // when repeated readings pile up.
    if (menus.Screens().GetAllGizmos().size() != 3000) state.SkipWithError("widgets are missing");
}

// Widgets of several types, all with a picture and a text.
std::string MakeWidgets(int count) {
    // The types take turns: 100 widgets hold 20 of each, and since five divides the ten columns, a
    // column shows a single type.
    constexpr const char* types[] = {"Button_Normal", "Button_Toggle", "Slider", "Text_Align_Left",
                                     "CheckBox"};
    std::string widgets;
    for (int i = 0; i < count; ++i)
        widgets += FormatText(
            "GIZMO=Generic_%s { POS-W-H=(%d,%d,30,16) ; ATTRIBUTESET=ROW ; CAPTION1=\"Anti-lock brakes\" ; "
            "CAPTION3=Off ; }\n",
            types[size_t(i) % std::size(types)], i % 10 * 32, i / 10 * 18);
    return widgets;
}

void ReadPage(BareMenus& menus, const std::string& widgets) {
    std::string set = "ATTRIBUTESET=ROW { FONT=Mono ; FONT2=Mono\n";
    for (int i = 0; i < 5; ++i) set += "FRAME=X { POS-W-H=(0,0,30,16) ; SURFACE=back.tga ; }\n";
    if (!menus.ReadPage(widgets, set + "}")) throw std::runtime_error(menus.ReadErrors());
}

// Reads a page with a list. The font is small, so that 25 rows show.
void ReadList(BareMenus& menus) {
    ReadPage(menus,
             "GIZMO=Generic_SelectBox { NAME=LIST ; POS-W-H=(0,0,320,178) ; ATTRIBUTESET=ROW ; CAPTION2=\"0 "
             "40 200R\" ; }");
    OptionsFont& font = *menus.Screens().FindFont("Mono");
    font.scaleX = font.scaleY = 0.5f;
    auto& list = menus.Find<Options_ScrollingSelect>("LIST");
    for (int i = 0; i < 10'000; ++i) list.AddItem(FormatText("%d\tSomebody Somewhere\t1:23.456", i));
    // The frames are measured at the far end of the list, where a cost that grows with the row's
    // index would show.
    list.ScrollToEnd();
    menus.Frame();
}

// Times nothing but frames. The caller must have read its page before, outside the timed loop.
void RunFrames(BareMenus& menus, benchmark::State& state) {
    for (auto _ : state) menus.Frame();
}

double CountFrameAllocations(BareMenus& menus) {
    ReadPage(menus, MakeWidgets(100));
    // Lets the new page settle, so that what only its first frames allocate is not counted.
    for (int i = 0; i < 3; ++i) menus.Frame();
    return AllocationsOf([&] { menus.Frame(); });
}

}  // namespace

int main() {
    BareMenus menus;
    ReadPage(menus, MakeWidgets(1));
    // Nothing sets the driver's functions back, so whatever needs them to work has to come before
    // this call. The page above is read while they still do.
    MakeDriverIdle();
    // The library calls a loop's function anew for each repetition, so the page is read again each
    // time, but before the clock starts. The lambdas hold menus by reference; it lives until
    // RunFigures has returned.
    return RunFigures({
        {"ui", "reading 100 pages with 3,000 widgets", "ms", 200, false,
         [&](benchmark::State& state) { ReadScript(menus, state); }},
        {"ui", "a page of 100 widgets, a frame", "ms", 1, false,
         [&](benchmark::State& state) { ReadPage(menus, MakeWidgets(100)), RunFrames(menus, state); }},
        {"ui", "allocations in it", "", 0, false, [&] { return CountFrameAllocations(menus); }},
        {"ui", "a list of 10,000 rows, a frame", "ms", 1, false,
         [&](benchmark::State& state) { ReadList(menus), RunFrames(menus, state); }},
    });
}
