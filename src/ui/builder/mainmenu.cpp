// The builder's main menu.
#include "foundation/text.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"

// Shows the top menu of the builder and passes each pick on to the method that does the work. If
// there is no default font, one is asked for before the menu opens.
void OptionsBuilder::MainMenu() {
    if (!screens.GetDefaultFont()) SelectSystemFont();
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Main Menu");
        // Both branches add two header lines, so the entries keep their places whether or not a
        // widget is hovered.
        if (const Options_BaseGizmo* gizmo = screens.GetHoveredGizmo())
            menu.AddHeaders({FormatText("Cursor Gizmo: \"%s\" ", gizmo->GetName().c_str()),
                             FormatText("  of type \"%s\"", gizmo->typeName.c_str())});
        else
            menu.AddHeaders({"Cursor Gizmo: NONE", ""});
        menu.Add("Edit Gizmo", [&] { EditGizmo(SelectGizmo()); });
        menu.Add("Edit Page", [&] { EditPage(); });
        menu.Add("Edit Layer", [&] { EditLayer(); });
        menu.Add("General Options", [&] { GeneralOptions(); });
        menu.Add("Preferences", [&] { Preferences(); });
        // A pick without a page leaves the current one showing.
        menu.Add("Go to a page", [&] {
            if (Options_Page* page = PickPage()) screens.ShowPage(page);
        });
        menu.Add("Write Options Dic", [&] { WriteDictionaries(); });
        menu.Add("Write OSC (backup of current will be made)", [&] { WriteScripts(false, true); });
        // Here the picker's answer is handed on even when it is null, unlike in the entry for
        // going to a page.
        menu.Add("Set page for loading screen", [&] { screens.SetLoadingScreenPage(PickPage()); });
        menu.AddLast("Exit Options", [&] { ConfirmExit(); });
        menu.AddLast("OK");
    });
}
