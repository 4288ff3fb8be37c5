// What a frame of the menus costs the processor: input, update and drawing. The graphics driver does nothing
// here.
#include "support/allocations.h"
#include "support/baremenus.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "ui/widgets/scrollingselect.h"

namespace {

// All have a picture and a text.
std::string MakeWidgets(int count) {
    constexpr const char* types[] = {"Button_Normal", "Button_Toggle", "Slider", "Text_Align_Left",
                                     "CheckBox"};
    std::string widgets;
    // Ten widgets go in a row, 32 apart across and 18 apart down, and the five types take turns.
    // Widget 23 gets types[3], Text_Align_Left, at (96,36).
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
    // The brace closes the attribute set that was opened above.
    if (!menus.ReadPage(widgets, set + "}")) throw std::runtime_error(menus.ReadErrors());
}

// Its font is small, so that 25 rows show.
void ReadList(BareMenus& menus) {
    ReadPage(menus,
             "GIZMO=Generic_SelectBox { NAME=LIST ; POS-W-H=(0,0,320,178) ; ATTRIBUTESET=ROW ; CAPTION2=\"0 "
             "40 200R\" ; }");
    OptionsFont& font = *menus.Screens().FindFont("Mono");
    font.scaleX = font.scaleY = 0.5f;
    auto& list = menus.Find<Options_ScrollingSelect>("LIST");
    for (int i = 0; i < 10'000; ++i) list.AddItem(FormatText("%d\tSomebody Somewhere\t1:23.456", i));
    list.ScrollToEnd();
    // The first frame after the list is filled is drawn here, before any timed loop begins.
    menus.Frame();
}

}  // namespace

int main() {
    BareMenus menus;
    // The first two figures draw this page. The third reads a page of its own when it runs.
    ReadPage(menus, MakeWidgets(100));
    MakeDriverIdle();
    const auto runFrames = [&](benchmark::State& state) {
        for (auto _ : state) menus.Frame();
    };
    return RunFigures({
        {.room = "ui", .name = "a page of 100 widgets, a frame", .unit = "ms", .aim = 1, .run = runFrames},
        {.room = "ui",
         .name = "allocations in it",
         .unit = "",
         .aim = 0,
         .run =
             [&](benchmark::State& state) {
                 // Each pass overwrites the counter, so with three iterations the figure is that
                 // of the third frame. What the first two allocate once and keep does not count.
                 for (auto _ : state) {
                     const int64_t before = CountAllocations();
                     menus.Frame();
                     state.counters["value"] = double(CountAllocations() - before);
                 }
             },
         .iterations = 3},
        {.room = "ui",
         .name = "a list of 10,000 rows, a frame",
         .unit = "ms",
         .aim = 1,
         .run =
             [&](benchmark::State& state) {
                 // The time of a benchmark starts with its loop, which is in runFrames, so filling
                 // the 10,000 rows is not measured.
                 ReadList(menus);
                 runFrames(state);
             }},
    });
}
