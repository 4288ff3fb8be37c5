// What the menus cost the processor: reading a large script, and a frame of a full page and of a long list.
// The graphics driver does nothing here.
#include "support/baremenus.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "ui/widgets/scrollingselect.h"

namespace {

constexpr std::string_view look = R"(ATTRIBUTESET=KEY { FONT1=Mono ; FONT2=Mono
  FRAME=X { POS-W-H=(0,0,30,16) ; SURFACE=back.tga ; }
}
)";

std::string WriteButtons(int count) {
    std::string script;
    for (int i = 0; i < count; ++i)
        script += FormatText(
            "GIZMO=Generic_Button_Normal { NAME=\"B%d\" ; POS-W-H=(%d, %d, 30, 16) ; ATTRIBUTESET=KEY\n"
            "CAPTION1=\"Button %d\" ; TOOLTIP=\"What it does\" ; ACTIONS=RELEASE { DO_PAGE=P0 ; } ; }\n",
            i, i % 10 * 32, i / 10 * 18, i);
    return script;
}

void ReadScript(BareMenus& menus, benchmark::State& state) {
    std::string script = std::string(look) + "LAYER=NORMAL\n{\n";
    for (int page = 0; page < 100; ++page)
        script += FormatText("PAGE=X { NAME=P%d ; SURFACE=back.tga\n", page) + WriteButtons(30) + "}\n";
    menus.WriteScript("ui.osc", script + "}\nDOPAGE=P0\n");
    for (auto _ : state) menus.Read();
    if (menus.Screens().GetAllGizmos().size() != 3000) state.SkipWithError("widgets are missing");
}

void RunPage(BareMenus& menus, benchmark::State& state) {
    menus.ReadPage(WriteButtons(100), look);
    for (auto _ : state) menus.Frame();
}

void RunList(BareMenus& menus, benchmark::State& state) {
    menus.ReadPage(
        "GIZMO=Generic_SelectBox { NAME=LIST ; POS-W-H=(0,0,320,180) ; ATTRIBUTESET=KEY\n"
        "CAPTION2=\"0 120 240R\" ; OFFSET=(310,0) ; OFFSET=(320,180) ; OFFSET=(0,0) ; OFFSET=(310,180) ; }",
        look);
    auto& list = menus.Find<Options_ScrollingSelect>("LIST");
    for (int i = 0; i < 10000; ++i) list.AddItem(FormatText("Row %d\tDriver\t1:23.456", i));
    menus.MoveTo({100, 100});
    for (auto _ : state) menus.Frame();
}

}  // namespace

int main() {
    BareMenus menus;
    menus.ReadPage(WriteButtons(1), look);
    MakeDriverIdle();
    const auto figure = [&](const char* name, double aim, void (*run)(BareMenus&, benchmark::State&)) {
        return Figure{.room = "ui",
                      .name = name,
                      .unit = "ms",
                      .aim = aim,
                      .run = [&menus, run](benchmark::State& state) { run(menus, state); }};
    };
    return RunFigures({figure("reading 100 pages with 3,000 widgets", 200, ReadScript),
                       figure("a frame of a page with 100 widgets", 1, RunPage),
                       figure("a frame of a list with 10,000 rows", 1, RunList)});
}
