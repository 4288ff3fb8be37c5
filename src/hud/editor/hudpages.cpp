/*
 * Fills the shared tool bar with one page at a time and ties its controls to values in the layout.
 * A page starts by clearing the bar and noting the element it shows; controls that call for a
 * rebuild then leave marks in the changes, which the editor collects. Buttons carry only a number,
 * so the section table, the element list and the editor's dispatch have to agree on the numbering.
 * Controls refer to layout values by address, so a page must be replaced once the element lists
 * change.
 */
#include "hud/editor/hudpages.h"

#include <algorithm>

#include "foundation/text.h"
#include "hud/hudstate.h"
#include "hud/onscreen.h"
#include "world/cockpit/cockpitinfo.h"

using platform::BarVariable;

namespace {

using P = HudParam;
using Command = HudCommand;

struct Block {  // parameters with consecutive numbers
    // The default is an empty block: it contains no index, and a loop from first to last makes no
    // round. Sections with fewer than two blocks rely on this.
    int first = 0, last = -1;
    bool Has(int index) const { return index >= first && index <= last; }
};
// Four parameters in a row, both ends included: a first of 10 gives 10 to 13.
constexpr Block Rectangle(int first) { return {first, first + 3}; }

// The argument has to be the first parameter of a rectangle. One that lies 8 after the first
// rectangle's start gives command 3, from which PickBoxTexture gets back to the same 8.
constexpr int32_t TextureCommand(int firstParameter) {
    return Command::firstBoxTexture + (firstParameter - P::HUDSTATSBAR_TEXXPOS) / 4;
}

// Stands for a section without a page of the MFD as well as for one without a texture.
constexpr int none = -1;
// One row for each section page. A row's place is its command's distance from statBarSection, so a
// new row needs a new number in HudCommand at the same place.
struct Section {
    const char *button, *title;
    Block blocks[2];
    int texture;  // first parameter of the texture's rectangle
    int32_t mfdPage = none;
    // Only a section tied to a box lists lamps, texts and gauges, and the parameters attached to
    // that box.
    HudAttachment box = noAttachment;
};
// Several MFD sections share this rectangle, so moving it on one of their pages moves it for the
// others.
constexpr Block smallMfd = Rectangle(P::HUDMFDA_SCREENXPOS);
// clang-format off
constexpr Section sections[] = {
    {"Edit Statbar", "Statbar", {Rectangle(P::HUDSTATSBAR_SCREENXPOS), {P::AUTOMAP_XSTART, P::AUTOMAP_YCENTER}},
     P::HUDSTATSBAR_TEXXPOS, none, onStatBar},
    {"Tach bar", "tach", {Rectangle(P::HUDTACH_SCREENXPOS)}, P::HUDTACH_TEXXPOS, none, onTach},
    {"MFD standard", "standard mfd", {smallMfd, {P::TVOP_timeXOffset, P::TVOP_timeEPosY}},
     P::HUDMFDA_TEXXPOS, MfdPage::timing},
    {"MFD standings", "standings mfd", {smallMfd, {P::TVOP_standingsXOffset, P::TVOP_standingsIncrY}},
     P::HUDMFDA_TEXXPOS, MfdPage::standings},
    {"MFD pit", "pit mfd", {Rectangle(P::HUDMFDB_SCREENXPOS), {P::TVOP_pitPosX, P::TVOP_pitPosY}},
     P::HUDMFDB_TEXXPOS, MfdPage::pit},
    {"MFD vehicle status", "vehicle status mfd",
     {{P::HUDMFDC_SCREENXPOS, P::HUDMFDD_SCREENYSIZE}, {P::TVOP_vehXtireText1, P::TVOP_vehBPosY}},
     P::HUDMFDC_TEXXPOS, MfdPage::vehicleStatus},
    {"MFD driving aids", "driving aids mfd",
     {Rectangle(P::HUDMFDE_SCREENXPOS), {P::TVOP_aidsScreenXOffset, P::TVOP_aidsTexH}},
     P::HUDMFDE_TEXXPOS, MfdPage::drivingAids},
    {"MFD extra info", "extra info mfd", {smallMfd, {P::TVOP_xtraPosX, P::TVOP_xtraBPosX}},
     P::HUDMFDA_TEXXPOS, MfdPage::extraInfo},
    {"MFD race info", "race info mfd", {smallMfd, {P::TVOP_infoPosY, P::TVOP_infoBPosX}},
     P::HUDMFDA_TEXXPOS, MfdPage::raceInfo},
    {"message box", "message box", {{P::MSG_MAXIMUM_WIDTH, P::MSGCTR_SCREENYTEXT}}, P::MSGCTR_TEXXPOS},
    {"chat box", "Chatbox", {{P::CHATBOX_SCREENXPOS, P::CHAT_MAXIMUM_WIDTH}}, P::CHATBOX_TEXXPOS},
    {"exit box", "exit box", {}, P::EXITCONF_TEXXPOS},
    {"flags", "edit flag position", {{P::HUDFLAGS_SCREENXPOS, P::HUDFLAGS_SCREENYPOS}}, none}};
// clang-format on
static_assert(std::ssize(sections) == Command::lastSection - Command::statBarSection + 1);

// A control for one channel of a colour: the byte that begins at `bit`.
BarVariable BindChannel(uint32_t& colour, int bit) {
    // Reading shifts the byte down and masks it; writing clears the byte and puts the new one in.
    // With bit 8, 0xFF102030 reads as 32, and setting 255 makes it 0xFF10FF30. The value has to be
    // 0 to 255, or it would spill into the neighbouring bits, so the control needs that range. The
    // colour has to outlive the control.
    return BarVariable::With<int32_t>(
        [&colour, bit] { return int32_t(colour >> bit & 0xFF); },
        [&colour, bit](int32_t value) { colour = (colour & ~(0xFFu << bit)) | uint32_t(value) << bit; });
}

}  // namespace

// An element's place here is its button number less firstElement. The kinds come one after the
// other, and within a kind those of the stat bar precede those of the tachometer, so one more stat
// bar lamp shifts all that follows it.
std::vector<HudElementPointer> ListHudElements() {
    std::vector<HudElementPointer> list;
    const auto add = [&](auto HudElements::*kind) {
        for (HudElements* box : {&hudLayout.statBar, &hudLayout.tach})
            for (auto& element : box->*kind) list.emplace_back(&element);
    };
    add(&HudElements::images), add(&HudElements::texts), add(&HudElements::gauges);
    return list;
}

void HudPages::Changes::NoteParameter(int index) {
    // The message box and the chat box have rebuilds of their own. A chat parameter marks both,
    // and an index outside these ranges counts as a change of the boxes.
    if (Rectangle(P::MSGCTR_SCREENXPOS).Has(index) || Rectangle(P::MSGCTR_TEXXPOS).Has(index))
        messageBox = true;
    else if (Block{P::CHATBOX_SCREENXPOS, P::CHATBOX_SCREENXTEXT}.Has(index) ||
             Rectangle(P::CHATBOX_TEXXPOS).Has(index))
        messageBox = chatBox = true;
    else
        boxes = true;
}

// --- controls -------------------------------------------------------------------------------------

void HudPages::BeginPage(std::string_view title, HudElementPointer element) {
    // Set on each page, so a page without an element clears the selection, and the commands for
    // deleting and picking then find nothing to work on.
    selected = element;
    toolBox.Reset(title);
}

void HudPages::EndPage() { toolBox.AddItem("", Command::hub, "main menu"); }

void HudPages::AddNumber(std::string_view name, BarVariable variable, const Range& range) {
    // The limits go to the bar as text; the default range becomes "min=0 max=1 step=0.001".
    toolBox.AddCallbackVar(name, std::move(variable),
                           FormatText("min=%g max=%g step=%g", range.minimum, range.maximum, range.step));
}

void HudPages::AddParameter(int index, const Range& range) {
    // The index is captured by value, since the callback runs long after this call has returned.
    // Writing the parameter alone would not show, so the change is noted with it.
    const auto set = [this, index](float value) {
        hudLayout.params[size_t(index)] = value;
        changes.NoteParameter(index);
    };
    AddNumber(GetParameterName(index),
              BarVariable::With<float>([index] { return GetHudParameter(index); }, set), range);
}

// Adds a control for a place or size of a lamp or gauge. Its polygon has to be built anew after a change.
void HudPages::AddPlace(std::string_view name, float& value, const Range& range) {
    // Holds a reference to the value, so the element must not move while its page is on the bar.
    const auto set = [this, &value](float next) { value = next, changes.boxes = true; };
    AddNumber(name, BarVariable::With<float>([&value] { return value; }, set), range);
}

void HudPages::AddChoice(std::string_view name, int32_t& value, std::string_view list, int count,
                         const std::function<std::string_view(int)>& getLabel) {
    // The value stored for a choice is its index, so the order of the labels must match the
    // numbering of the kinds. The labels are copied, as getLabel returns only views.
    std::vector<platform::BarChoice> choices;
    for (int n = 0; n < count; ++n) choices.push_back({n, std::string(getLabel(n))});
    platform::DefineBarChoices(list, std::move(choices));
    // Bound directly to the value, so a new choice marks nothing for a rebuild.
    toolBox.AddCallbackVar(name, BarVariable::Of(value).From(list));
}

// --- pages of parameters --------------------------------------------------------------------------

void HudPages::ShowMainHudHub() {
    BeginPage("Main HUD Hub");
    toolBox.AddItem("", Command::globalVariables, "global Variables");
    toolBox.AddItem("", Command::attachVariables, "Attach Variables");
    // The buttons are numbered along the table: the first row gets 18 and the thirteenth 30.
    for (int32_t command = Command::statBarSection; const Section& section : sections)
        toolBox.AddItem("", command++, section.button);
    toolBox.AddItem("", Command::save, "Save");
    toolBox.AddItem("", Command::closeEditor, "Return To Editor Hub");
}

void HudPages::ShowSaveQuestion() {
    // This page has no button to the main menu, so its two answers are the only buttons on it.
    BeginPage("save HUD 1st?");
    toolBox.AddItem("", Command::saveAndLeave, "yes");
    toolBox.AddItem("", Command::discardAndLeave, "no");
}

void HudPages::ShowAttachBar() {
    BeginPage("Attach Variable To Menu");
    for (int index = 0; index < P::attachable; ++index) {
        int32_t& box = hudLayout.attachment[size_t(index)];
        // The attachment decides which section page lists the parameter. That list is made when
        // the page is opened, so a change here shows there the next time.
        const auto set = [this, &box](int32_t next) { box = next, changes.boxes = true; };
        toolBox.AddCallbackVar(GetParameterName(index),
                               BarVariable::With<int32_t>([&box] { return box; }, set),
                               GetAttachmentChoices());
    }
    EndPage();
}

void HudPages::ShowGlobalHudVariables() {
    constexpr Range angle{-360, 360, 0.2f};
    BeginPage("global HUD variables");
    AddParameter(P::TVOP_SpeedNeedleBegin, angle);
    AddParameter(P::TVOP_SpeedNeedleEnd, angle);
    AddParameter(P::TVOP_SpeedNeedleMax, {0, 500, 1});
    AddParameter(P::TVOP_RPMNeedleBegin, angle);
    AddParameter(P::TVOP_RPMNeedleEnd, angle);
    AddParameter(P::TVOP_RPMNeedleMax, {0, 30000, 0.2f});
    // The highest choice is the last index: four fonts give 0 to 3. The size becomes a float
    // before 1 is taken off, so an empty list gives -1, which is raised to 0, and no huge unsigned
    // number.
    AddParameter(P::TVOP_MCfont, {0, std::max(float(hudLayout.fontNames.size()) - 1, 0.0f), 1});
    // This loop and the next rely on the parameters between the two names having consecutive
    // numbers.
    for (int index = P::TVOP_MCfontScale; index <= P::TVOP_flagfontScale; ++index) AddParameter(index, {});
    for (int index = P::TVOP_largePosX; index <= P::TVOP_smallPosY; ++index) AddParameter(index, {});
    EndPage();
}

void HudPages::ShowHudSectionBar(int32_t command) {
    constexpr Range stayTime{0.2f, 999, 0.2f}, highestRpm{-1, 30000, 1}, scale{0, 25, 0.01f};
    // The command has to lie between statBarSection and lastSection, since the table is indexed
    // without a check.
    const Section& section = sections[command - Command::statBarSection];
    // Brings the page being edited onto the MFD, so that its changes can be watched.
    if (section.mfdPage != none) SetMFDMode(section.mfdPage);
    BeginPage(section.title);
    if (section.box != noAttachment)
        AddElementButtons(section.box == onStatBar ? hudLayout.statBar : hudLayout.tach,
                          section.box == onStatBar);
    for (const Block& block : section.blocks)
        for (int index = block.first; index <= block.last; ++index)
            AddParameter(index, index == P::MSG_STAY_TIME ? stayTime : Range());
    // Goes through the attachable parameters and takes those now assigned to this section's box.
    // For sections without a box the condition is false at once.
    for (int index = 0; index < P::attachable && section.box != noAttachment; ++index)
        if (hudLayout.attachment[size_t(index)] == section.box)
            AddParameter(index, index == P::TVOP_tachNeedleAbsoluteMax ? highestRpm
                                : index == P::TVOP_tachNeedleScale || index == P::TVOP_spdNeedleScale
                                    ? scale
                                    : Range());

    // This section covers two rectangles on the screen and has two in the texture, while the table
    // has room for one; hence its own buttons.
    if (section.mfdPage == MfdPage::vehicleStatus) {
        toolBox.AddItem("", TextureCommand(P::HUDMFDC_TEXXPOS), "partition damage texture");
        toolBox.AddItem("", TextureCommand(P::HUDMFDD_TEXXPOS), "partition background texture");
    } else if (section.texture != none) {
        toolBox.AddItem("", TextureCommand(section.texture), "partition texture");
    }
    EndPage();
}

void HudPages::AddElementButtons(HudElements& elements, bool ofStatBar) {
    // The whole list is needed even for one box, because the button number counts through both.
    // With two lamps on the stat bar and one on the tachometer, the latter has place 2 and so
    // command 42.
    const std::vector<HudElementPointer> all = ListHudElements();
    const auto addButton = [&](HudElementPointer element, const std::string& label) {
        toolBox.AddItem("", Command::firstElement + int32_t(std::ranges::find(all, element) - all.begin()),
                        label);
    };
    // The flag adds 1 for the stat bar, which matches the parity test in AddElement. It has to fit
    // the elements passed in.
    toolBox.AddItem("", Command::addLamp + ofStatBar, "Add new LED");
    // The number in the label counts from 1 within this box and differs from the button's number.
    // The name is copied to a string because the format needs a terminated one.
    for (int n = 0; HudImage & lamp : elements.images)
        addButton(&lamp, FormatText("edit LED #%d (%s)", ++n, std::string(GetLampName(lamp.kind)).c_str()));
    toolBox.AddItem("", Command::addText + ofStatBar, "Add new Text");
    for (int n = 0; HudText & text : elements.texts) addButton(&text, FormatText("edit TEXT menu #%d", ++n));
    toolBox.AddItem("", Command::addGauge + ofStatBar, "Add new digital gauge");
    for (int n = 0; HudGauge & gauge : elements.gauges)
        addButton(&gauge, FormatText("edit gauge menu #%d", ++n));
}

// --- pages of elements ----------------------------------------------------------------------------

void HudPages::ShowLedEditBar(HudImage& lamp) {
    // Selects the lamp, which the buttons for its texture and for deleting it depend on.
    BeginPage("LED edit", &lamp);
    toolBox.AddItem("", Command::lampTexture, "partition texture");
    AddChoice("Trigger", lamp.kind, "Trigger Names", LampKind::count, GetLampName);
    AddPlace("ScreenPosX", lamp.screen.x, {});
    AddPlace("ScreenPosY", lamp.screen.y, {});
    AddPlace("ScreenSizeW", lamp.screen.width, {});
    AddPlace("ScreenSizeH", lamp.screen.height, {});
    toolBox.AddItem("", Command::deleteLamp, "delete LED Object");
    EndPage();
}

void HudPages::ShowTextEditBar(HudText& text) {
    constexpr Range scale{0, 25, 0.01f}, byte{0, 255, 1};
    // The lowest bit of each channel. The top byte of the colour has no control and stays as it
    // is.
    constexpr int red = 16, green = 8, blue = 0;
    BeginPage("Text edit", &text);
    AddChoice("Function", text.kind, "text Names", TextKind::count, GetTextName);
    // Unlike the places of lamps and gauges, these values are bound without a callback and mark no
    // rebuild.
    AddNumber("ScreenPosX", BarVariable::Of(text.screenPos.x), {});
    AddNumber("ScreenPosY", BarVariable::Of(text.screenPos.y), {});
    AddNumber("ScaleX", BarVariable::Of(text.scale.x), scale);
    AddNumber("ScaleY", BarVariable::Of(text.scale.y), scale);
    AddNumber("Color1 red", BindChannel(text.colour1, red), byte);
    AddNumber("Color1 green", BindChannel(text.colour1, green), byte);
    AddNumber("Color1 blue", BindChannel(text.colour1, blue), byte);
    AddNumber("Color2 red", BindChannel(text.colour2, red), byte);
    AddNumber("Color2 greed", BindChannel(text.colour2, green), byte);
    AddNumber("Color2 blue", BindChannel(text.colour2, blue), byte);
    // Choice 0 is the default and choice n is the font at n - 1, so three names give four choices.
    AddChoice("Font", text.font, "Font Names", int(hudLayout.fontNames.size()) + 1, [](int n) {
        return n == 0 ? "default" : std::string_view(hudLayout.fontNames[size_t(n - 1)]);
    });
    toolBox.AddItem("", Command::deleteText, "delete Text Object");
    EndPage();
}

// The number of points is passed on with each digit that is typed. Points that the first digit takes away
// come back with the next one.
void HudPages::SetPointCount(std::vector<FlatPoint>& points, size_t count) {
    // Say a gauge has 13 points, shown as 12, and 15 is typed over it. The 1 leaves two points and
    // drops eleven; the 15 asks for sixteen, so the eleven return in their old order and three new
    // ones follow.
    for (; points.size() > count; points.pop_back()) droppedPoints.push_back(points.back());
    for (; points.size() < count && !droppedPoints.empty(); droppedPoints.pop_back())
        points.push_back(droppedPoints.back());
    // Adds new points only when the dropped ones have run out; otherwise the length is already
    // right.
    points.resize(count);
}

void HudPages::ShowGaugeEditBar(HudGauge& gauge) {
    constexpr Range place{0, 1, 0.0001f}, size{0, 25, 0.001f};
    BeginPage("Text digital gauge", &gauge);
    AddChoice("Function", gauge.kind, "gauge Names", CockpitInfo::gaugeCount, GetGaugeName);
    AddPlace("ScreenPosX", gauge.screen.x, place);
    AddPlace("ScreenPosY", gauge.screen.y, place);
    AddPlace("Screen SizeW", gauge.screen.width, size);
    AddPlace("Screen SizeH", gauge.screen.height, size);
    // The number is shown as the file has it: without the first point.
    const auto getLast = [&gauge] { return std::max(int32_t(gauge.frames.size()) - 1, 0); };
    // Turns the shown number back into a length: 9 stands for ten points. The range on the control
    // keeps it from being negative.
    const auto setLast = [this, &gauge](int32_t last) { SetPointCount(gauge.frames, size_t(last) + 1); };
    // Otherwise the points dropped from another gauge could turn up in this one.
    droppedPoints.clear();
    AddNumber("number of points", BarVariable::With<int32_t>(getLast, setLast), {0, 50, 1});
    toolBox.AddItem("", Command::gaugeTexture, "partition texture");
    toolBox.AddItem("", Command::deleteGauge, "delete Gauge Object");
    EndPage();
}
