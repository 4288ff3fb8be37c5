// The questions whether to save what the builder has changed, and the saving.
#include <ctime>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "input/scancodes.h"
#include "platform/system.h"
#include "platform/window.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/prompts.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"

namespace {

// Draws the question on a black box of its own size and shows it at once, because WaitForYes only
// reads keys and draws nothing.
void DrawQuestion(Options_Screens& screens, std::string_view question) {
    const auto [width, height] = screens.MeasureTextWithFont({}, question);
    FillRect({0, 0, width, height}, 0);
    screens.DrawTextWithFont({}, question, 0, 0);
    PresentModalFrame();
}

// Waits until the user presses Y or N. While the program ends, the question is asked too, but only if
// somebody is there to answer it.
bool WaitForYes() {
    // Noted before the loop: once the program is ending, TakeModalFrame returns false at each
    // turn, and only this flag keeps the question open. If the end comes during the wait, the loop
    // stops and the answer is no.
    const bool ending = menuResult == MenuResult::quit;
    if (ending && platform::IsUnattended()) return false;
    // TakeModalFrame stands first so that the keys are read anew before they are tested. N is
    // tested before Y and wins if both come in one frame.
    while ((TakeModalFrame() || ending) && !WasTyped(ScanCode::n))
        if (WasTyped(ScanCode::y)) return true;
    return false;
}

// Copies the old dictionary to a file that is named after the date and hour, with the first number that is
// free.
bool KeepOldDictionary(const std::string& dictionary, const std::string& folder) {
    // With no old dictionary there is nothing to lose, so this counts as success and the caller
    // may go on.
    if (!platform::FileExists(dictionary)) return true;
    MakeDirectoryTree(folder + '\\');
    const std::time_t now = std::time(nullptr);
    char date[32] = "";
    // The hour is that of the twelve-hour clock, so half past two in the afternoon gives "02PM".
    std::strftime(date, sizeof date, "%y_%m_%d_%I%p", std::localtime(&now));
    // If the numbers 1 and 2 are taken for this hour, the copy gets 3. An existing copy is thus
    // not overwritten.
    for (int number = 1;; ++number)
        if (const std::string name = FormatText("%s\\%s-%d.osc", folder.c_str(), date, number);
            !platform::FileExists(name))
            return CopyFileContents(dictionary, name);
}

MenuRect GetDesignRect() { return {0, 0, designSize.width, designSize.height}; }

}  // namespace

// Escape makes RunOnce return false, and the question is shown again. Any chosen entry makes it
// return true, as none was added by AddLast, so the loop ends even if writing failed. The test of
// menuResult is needed because a menu answers like Escape while the program ends, which would
// otherwise loop forever.
void OptionsBuilder::ConfirmExit() {
    const auto exit = [&] {
        menuResult = MenuResult::quit;
        screens.builderSettings.developmentMode = false;
    };
    BuilderMenu menu;
    menu.AddTitle("Are you sure you want to exit?");
    menu.Add("Cancel");
    menu.Add("Exit and Write Current OSC (backup will be saved)", [&] {
        // Choosing the entry was the answer, so no Y is awaited. The program ends only if the
        // script was written.
        if (WriteScripts(false, true)) exit();
    });
    menu.Add("Exit without writing", exit);
    while (!menu.RunOnce() && menuResult != MenuResult::quit) continue;
}

// False means either that the user declined or that writing failed; only a failure shows a message
// box. Development mode is switched off only after a successful write.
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
    // The order protects the old dictionary: if the copy fails, the short circuit skips the
    // extraction, and the message appears in both cases.
    if (!KeepOldDictionary(dictionary, screens.host.GetOptionsFolder() + "oldoptionsdic") ||
        !screens.reader->ExtractDictionary(screens.reader->GetLastScriptPath(), dictionary))
        ShowSystemMessage("The dictionaries could not be written");
}

void Options_Screens::OfferToSave() {
    constexpr uint32_t darkGrey = 0x101010;
    ClearScreen(darkGrey);
    FillScreen(darkGrey);
    UseDefaultFont();
    DrawTextInRect("Development mode was activated, save OSC file now? (Y/N)", GetDesignRect());
    host.WaitMenuFrame();
    // The question is already on the screen, so WriteScripts must wait for the answer but not draw
    // its own text over it.
    builder->WriteScripts(true, false);
}
