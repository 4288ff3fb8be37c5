// The HUD editor's life, what its buttons do, and how a change reaches the screen.
#include "hud/editor/hudeditor.h"

#include <utility>

#include "devtools/editormenu.h"
#include "hud/editor/hudpages.h"
#include "hud/editor/texturepicker.h"
#include "hud/editormessages.h"
#include "hud/hudstate.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "hud/race/racehudpage.h"
#include "input/devices/mouse.h"
#include "world/vidman.h"

namespace {

using Command = HudCommand;

// Each frame goes either to the picker or to the button pressed on the tool bar. Both write
// straight into the layout and leave marks in pages.changes, from which the end of the frame's
// update rebuilds the screen.
class HudEditor {
  public:
    void Open();
    void Close();
    void Update();
    void AskToSave();
    TexturePicker picker;
    // True while the save question stands, so that repeated calls of AskToSaveHud do not open the
    // editor anew.
    bool askingToSave = false;

  private:
    void Run(int32_t command);
    static bool Save();
    void Discard();
    void AddElement(int32_t command);
    void ShowElement(size_t number);
    template <class Element>
    void DeleteSelected(std::vector<Element> HudElements::*list);
    void PickRectangle(float& x, float& y, float& width, float& height, std::function<void()> changed);
    void PickBoxTexture(int32_t command);
    void PickLampTexture();
    void PickGaugeFrames();
    void ApplyHudEdit();

    HudPages pages;
    // Set once a sample text has opened the chat box, so that Close shuts the chat only if the
    // editor has opened it.
    bool chatShown = false;
} editor;

void HudEditor::Open() {
    ShowMouseCursor();
    DevToolBox::CreateBar();
    pages.toolBox.Define(" size='340 380' valueswidth=130 ");
    RequestMouseCursor(true);
    pages.ShowMainHudHub();
}

void HudEditor::Close() {
    // Gives the keyboard back if points were being asked for, and drops the questions, which hold
    // references into the layout.
    picker.End();
    askingToSave = false;
    pages.selected = {};
    pages.changes = {};
    if (std::exchange(chatShown, false)) DeactivateChatInput();
    HideMouseCursor();
    RequestMouseCursor(false);
    DevToolBox::DeleteBar();
}

void HudEditor::AskToSave() {
    pages.ShowSaveQuestion();
    askingToSave = true;
}

void HudEditor::Update() {
    // The state from before the step is compared with the one after it, so the bar is hidden once
    // when the picking starts and shown once when it ends.
    const bool asked = picker.IsAsking();
    asked ? picker.Update() : Run(pages.toolBox.Poll());
    if (picker.IsAsking() != asked) pages.toolBox.Define(asked ? " visible=true " : " visible=false ");
    // Also runs when the command has just closed the editor; this is how a discarded layout gets
    // back to the screen.
    ApplyHudEdit();
}

// Lamps, gauges and needles are placed relative to their boxes, so all of them are built anew together.
void HudEditor::ApplyHudEdit() {
    // Taking the marks clears them, so one change leads to one rebuild and not to one in each
    // later frame.
    const HudPages::Changes changes = std::exchange(pages.changes, {});
    if (changes.boxes) {
        hudState.BuildHudElements();
        if (auto* page = dynamic_cast<TvOverlayPageRaceHUD*>(hudState.overlay.raceHudPage.get()))
            page->RefreshLayoutPositions();
    }
    if (changes.messageBox) ReinitMessageCenter();
    if (changes.chatBox) ActivateChatInput("test"), chatShown = true;
}

bool HudEditor::Save() {
    const bool saved = WriteHudLayout(hudLayout);
    ShowEditorMessage((saved ? "Saved HUD to " : "Could not write ") + GetHudLayoutPath());
    return saved;
}

void HudEditor::Discard() {
    ReadHudLayout();
    // Only marks what the reread layout affects; ApplyHudEdit does the building later in the same
    // update. The chat box is left out, since its mark would open the chat.
    pages.changes.boxes = pages.changes.messageBox = true;
}

void HudEditor::Run(int32_t command) {
    switch (command) {
        case Command::save:
            Save();
            return;
        case Command::saveAndLeave:  // after a failed save the question stays
            if (Save()) CloseHudEditor();
            return;
        case Command::discardAndLeave:
            // Closing has to come first: it clears the marks that Discard sets, and it removes the
            // bar, whose controls refer to values that are about to be read anew.
            CloseHudEditor();
            return Discard();
        case Command::deleteText:
            return DeleteSelected(&HudElements::texts);
        case Command::deleteLamp:
            return DeleteSelected(&HudElements::images);
        case Command::deleteGauge:
            return DeleteSelected(&HudElements::gauges);
        case Command::hub:
            return pages.ShowMainHudHub();
        case Command::globalVariables:
            return pages.ShowGlobalHudVariables();
        case Command::attachVariables:
            return pages.ShowAttachBar();
        case Command::closeEditor:
            return CloseHudEditor();
        case Command::lampTexture:
            return PickLampTexture();
        case Command::gaugeTexture:
            return PickGaugeFrames();
    }
    // The ranges are tested from the top down, so each test needs only its lower bound: 42 is the
    // third element, 33 adds a lamp to the stat bar, 20 opens the third section and 5 picks the
    // fifth rectangle. Numbers below 1 without a case do nothing.
    if (command >= Command::firstElement)
        ShowElement(size_t(command - Command::firstElement));
    else if (command >= Command::addLamp)
        AddElement(command);
    else if (command >= Command::statBarSection)
        pages.ShowHudSectionBar(command);
    else if (command >= Command::firstBoxTexture)
        PickBoxTexture(command);
}

// --- elements -------------------------------------------------------------------------------------

void HudEditor::AddElement(int32_t command) {
    // Even distances from addLamp mean the tachometer, odd ones the stat bar: 37 is 5 away, so it
    // adds a gauge to the stat bar.
    const bool toStatBar = (command - Command::addLamp) % 2;
    HudElements& elements = toStatBar ? hudLayout.statBar : hudLayout.tach;
    if (command >= Command::addGauge)
        elements.gauges.emplace_back();
    else if (command >= Command::addText)
        elements.texts.emplace_back();
    else
        elements.images.emplace_back().screen = {0, 0, 0.1f, 0.1f};  // large enough to be seen at once
    pages.changes.boxes = true;
    // The new element may have moved the others in memory and shifts later places in the list.
    // Building the page anew renews the button numbers and clears the selection.
    pages.ShowHudSectionBar(toStatBar ? Command::statBarSection : Command::tachSection);
}

void HudEditor::ShowElement(size_t number) {
    // Listed afresh, in the order from which the button's number was made. The number is valid
    // only as long as no element has been added or removed in between.
    const std::vector<HudElementPointer> all = ListHudElements();
    if (number >= all.size()) return;
    if (const auto lamp = std::get_if<HudImage*>(&all[number])) pages.ShowLedEditBar(**lamp);
    if (const auto text = std::get_if<HudText*>(&all[number])) pages.ShowTextEditBar(**text);
    if (const auto gauge = std::get_if<HudGauge*>(&all[number])) pages.ShowGaugeEditBar(**gauge);
}

template <class Element>
void HudEditor::DeleteSelected(std::vector<Element> HudElements::*list) {
    // Gives null when the page shows no element or one of another kind; then nothing is deleted.
    const auto selected = std::get_if<Element*>(&pages.selected);
    if (!selected) return;
    for (std::vector<Element>* elements : {&(hudLayout.statBar.*list), &(hudLayout.tach.*list)}) {
        // Compares addresses, not contents, so that of two equal elements the one selected goes.
        // It can be in only one of the two lists.
        const auto found = std::ranges::find(*elements, *selected, [](Element& element) { return &element; });
        if (found != elements->end()) elements->erase(found);
    }
    pages.changes.boxes = true;
    // Erasing moves the elements behind it and leaves the selected pointer stale, so a page
    // without an element has to follow.
    pages.ShowMainHudHub();
}

// --- parts of the texture -------------------------------------------------------------------------

void HudEditor::PickRectangle(float& x, float& y, float& width, float& height,
                              std::function<void()> changed) {
    // The second point is the opposite corner, not a size: a start at 100, 40 and then 164, 72
    // give a size of 64 by 32. If the first question is skipped, the size is measured from the old
    // start. The four floats have to stay in place until the picking ends, as the callbacks refer
    // to them.
    picker.Ask(
        {{"Texture start", [&, changed](FlatPoint at) { x = at.x, y = at.y, changed(); }},
         {"texture size", [&, changed](FlatPoint at) { width = at.x - x, height = at.y - y, changed(); }}});
}

void HudEditor::PickBoxTexture(int32_t command) {
    // Each rectangle takes four consecutive parameters: x, y, width and height. Command 3
    // therefore starts 8 parameters after the first one. TextureCommand in the pages is the
    // inverse.
    const int first = HudParam::HUDSTATSBAR_TEXXPOS + 4 * (command - Command::firstBoxTexture);
    float* const values = &hudLayout.params[size_t(first)];
    PickRectangle(values[0], values[1], values[2], values[3],
                  [this, first] { pages.changes.NoteParameter(first); });
}

void HudEditor::PickLampTexture() {
    const auto lamp = std::get_if<HudImage*>(&pages.selected);
    if (!lamp) return;
    FlatRect& part = (*lamp)->texture;
    PickRectangle(part.x, part.y, part.width, part.height, [this] { pages.changes.boxes = true; });
}

void HudEditor::PickGaugeFrames() {
    const auto gauge = std::get_if<HudGauge*>(&pages.selected);
    if (!gauge) return;
    std::vector<FlatPoint>& frames = (*gauge)->frames;
    // Without a point there would be no question, and the picker would not start.
    if (frames.empty()) frames.emplace_back();
    std::deque<TexturePicker::Question> questions;
    // Each question writes to its own point by address, so the list must not change its length
    // while they are open.
    for (FlatPoint& frame : frames)
        questions.push_back(
            {"point", [this, &frame](FlatPoint at) { frame = at, pages.changes.boxes = true; }});
    picker.Ask(std::move(questions));
}

}  // namespace

void OpenHudEditor() {
    // One pixel of width changes the difference below by 3: 1024 by 768 gives 0, and 1025 by 768
    // gives -3, which still passes.
    constexpr int cutOff = 3;  // pixels: the area's width is rounded to whole ones
    if (std::abs(vidMan->uiHeight * 4 - vidMan->uiWidth * 3) > cutOff)
        return ShowEditorMessage("The HUD editor needs a 4:3 screen, or WidescreenUI=0 in Config.ini");
    if (!std::exchange(hudState.editorOpen, true)) editor.Open();
}

void CloseHudEditor() {
    // The flag is cleared before the work, and a second call finds it false and does nothing.
    if (std::exchange(hudState.editorOpen, false)) editor.Close();
}

void UpdateHudEditor() {
    if (hudState.editorOpen) editor.Update();
}

// The tool bar is not drawn here; the picker draws nothing unless it has a question.
void DrawHudEditor() { editor.picker.Draw(); }

bool AskToSaveHud() {
    if (IsHudLayoutSaved()) return true;
    if (editor.askingToSave) return false;
    puppetMaster->CloseAllEditors();
    // Opens the editor even on a screen that is no longer 4:3, since its bar asks the question.
    hudState.editorOpen = true;
    editor.Open();
    // Opening shows the main page, so the question has to come after it to replace that page.
    editor.AskToSave();
    return false;
}
