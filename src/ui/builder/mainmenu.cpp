// The builder's main menu and preferences, and the writing of what it has changed.
#include <algorithm>
#include <ctime>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "input/scancodes.h"
#include "platform/system.h"
#include "platform/window.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"

namespace {

void DrawQuestion(Options_Screens& screens, std::string_view question) {
    const auto [width, height] = screens.MeasureTextWithFont({}, question);
    FillRect({0, 0, width, height}, 0);
    screens.DrawTextWithFont({}, question, 0, 0);
    PresentModalFrame();
}

// It is also asked while the program ends, when it waits only for a person.
bool WaitForYes() {
    const bool ending = menuResult == MenuResult::quit;
    if (ending && platform::IsUnattended()) return false;
    while ((TakeModalFrame() || ending) && !WasTyped(ScanCode::n))
        if (WasTyped(ScanCode::y)) return true;
    return false;
}

// Under the hour's first free name.
bool KeepOldDictionary(const std::string& dictionary, const std::string& folder) {
    if (!platform::FileExists(dictionary)) return true;
    MakeDirectoryTree(folder + '\\');
    const std::time_t now = std::time(nullptr);
    char date[32] = "";
    std::strftime(date, sizeof date, "%y_%m_%d_%I%p", std::localtime(&now));
    for (int number = 1;; ++number)
        if (const std::string name = FormatText("%s\\%s-%d.osc", folder.c_str(), date, number);
            !platform::FileExists(name))
            return CopyFileContents(dictionary, name);
}

}  // namespace

void OptionsBuilder::MainMenu() {
    if (!screens.GetDefaultFont()) SelectSystemFont();
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Main Menu");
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
        menu.Add("Go to a page", [&] {
            if (Options_Page* page = PickPage()) screens.ShowPage(page);
        });
        menu.Add("Write Options Dic", [&] { WriteDictionaries(); });
        menu.Add("Write OSC (backup of current will be made)", [&] { WriteScripts(false, true); });
        menu.Add("Set page for loading screen", [&] { screens.SetLoadingScreenPage(PickPage()); });
        menu.AddLast("Exit Options", [&] { ConfirmExit(); });
        menu.AddLast("OK");
    });
}

void OptionsBuilder::ConfirmExit() {
    const auto exit = [&] {
        menuResult = MenuResult::quit;
        screens.builderSettings.developmentMode = false;
    };
    BuilderMenu menu;
    menu.AddTitle("Are you sure you want to exit?");
    menu.Add("Cancel");
    menu.Add("Exit and Write Current OSC (backup will be saved)", [&] {
        if (WriteScripts(false, true)) exit();
    });
    menu.Add("Exit without writing", exit);
    while (!menu.RunOnce() && menuResult != MenuResult::quit) continue;
}

// --- writing --------------------------------------------------------------------------------------

bool OptionsBuilder::WriteScripts(bool waitForAnswer, bool drawQuestion) {
    screens.MarkChanged();
    if (drawQuestion) DrawQuestion(screens, "Write Current OSC Configuration? (y/n)");
    if (waitForAnswer && !WaitForYes()) return false;
    const std::string& path = screens.reader->GetLastScriptPath();
    if (!screens.reader->WriteOSC()) {
        screens.host.ShowMessageBox("Options Error",
                                    FormatText("The menu script \"%s\" could not be written.", path.c_str()));
        return false;
    }
    TRACE(1, "The menu script \"%s\" is written", path.c_str());
    screens.builderSettings.developmentMode = false;
    return true;
}

void OptionsBuilder::WriteDictionaries() {
    DrawQuestion(screens, "Write Current From OSC Configuration? (y/n)");
    if (!WaitForYes()) return;
    const std::string dictionary = screens.GetDictionaryPath();
    if (!KeepOldDictionary(dictionary, screens.host.GetOptionsFolder() + "oldoptionsdic") ||
        !screens.reader->ExtractDictionary(screens.reader->GetLastScriptPath(), dictionary))
        ShowSystemMessage("The dictionaries could not be written");
}

// --- preferences ----------------------------------------------------------------------------------

void OptionsBuilder::Preferences() {
    BuilderSettings& settings = screens.builderSettings;
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Sub Menu - Tree");
        menu.Add("Delete all layers", [&, count = int(screens.layers.size())] {
            if (!ShowSystemMessage("Delete all layers? (hit ESC to cancel)")) return;
            while (!screens.layers.empty()) DeleteLayer(*screens.layers.back());
            ShowIfVerbose(FormatText("%d layers deleted", count));
        });
        menu.Add("Delete all attributesets", [&, count = int(screens.attributeSets.size())] {
            if (!ShowSystemMessage("Delete all attributesets? (hit ESC to cancel)")) return;
            while (!screens.attributeSets.empty()) RemoveAttributeSet(screens.attributeSets.back().get());
            ShowIfVerbose(FormatText("%d sets deleted", count));
        });
        menu.Add("Change Menu Colors", [&] { EditMenuColours(); });
        menu.Add(FormatText("Set max number of options displayed in each menu (%d)", settings.maxMenuItems),
                 [&] {
                     constexpr int fewest = 8;
                     const std::string prompt =
                         FormatText("Set number of options per page (current:%d)", settings.maxMenuItems);
                     settings.maxMenuItems = std::clamp(std::atoi(PromptForText({}, prompt, 2).c_str()),
                                                        fewest, BuilderSettings::mostMenuItems);
                     ShowIfVerbose(FormatText("New max options per page: %d", settings.maxMenuItems));
                 });
        menu.Add(FormatText("Toggle Verbose Mode (%s)", settings.verbose ? "On" : "Off"),
                 [&] { settings.verbose ^= true; });
        menu.AddLast("Back");
    });
}

void OptionsBuilder::EditMenuColours() {
    BuilderSettings& settings = screens.builderSettings;
    const auto askForSet = [] {
        return BuilderSettings::MenuColours{PromptForColour("Enter RGB value for fill color"),
                                            PromptForColour("Enter RGB value for header color"),
                                            PromptForColour("Enter RGB value for selection area color")};
    };
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({"Set Builder Menu Colors", ""});
        menu.Add("Change color set A", [&] { settings.coloursA = askForSet(); });
        menu.Add("Change color set B", [&] { settings.coloursB = askForSet(); });
        menu.Add("Change selection color",
                 [&] { settings.highlightedSection = PromptForColour("Enter RGB value for selected line"); });
        menu.AddLast("Back");
    });
}

void OptionsBuilder::SelectSystemFont() {
    ShowSystemMessage("Select system font");
    if (const auto font = PickFont()) screens.SetDefaultFont(*font);
}
