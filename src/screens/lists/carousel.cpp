// What a carousel holds, and how it is laid out and drawn.
#include "screens/lists/carousel.h"

#include <algorithm>

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "screens/lists/dynamicpictures.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "ui/script/actionlines.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptwriter.h"

// Without a menu target both shaders stay null.
CarouselShaders LoadCarouselShaders() {
    if (!GetMenuTarget()) return {};
    const auto keep = [](std::string_view name) {
        Shader* shader = renderDevice->FindShader(name, true);
        if (shader)
            ++shader->references;  // items point to it, so it must not go with the last picture's polygon
        return shader;
    };
    return {keep("L2SCREENT0"), keep("L2SCREENMONOCHROMET0")};
}

// These five sizes make six slots, with the full size in slot 2.
Options_MouselessScrollBox::Options_MouselessScrollBox() { ParseItemSizes("25 50 100 50 25"); }

// --- the custom data ------------------------------------------------------------------------------

namespace {

// Reading and writing share this table, so a label value added here is handled by both.
constexpr struct {
    const char* key;
    float Options_MouselessScrollBox::*value;
} labelKeys[] = {{"TextX1", &Options_MouselessScrollBox::textX1},
                 {"TextX2", &Options_MouselessScrollBox::textX2},
                 {"TextY", &Options_MouselessScrollBox::textY},
                 {"TextScale", &Options_MouselessScrollBox::textScale}};

}  // namespace

bool Options_MouselessScrollBox::ReadCustomData(ScriptLines& lines) {
    while (lines.NextInBlock()) {
        // Each line is tried against every key. A value is assigned only when its key is on the
        // line, so keys that are absent keep what they had.
        if (bool on = false; lines.Line().ReadBools("DynamicLoading", on)) dynamicLoading = on;
        lines.Ints("OverLap", overLap);
        lines.Ints("TabStyle", tabStyle);
        for (const auto& [key, value] : labelKeys) lines.Floats(key, this->*value);
        if (std::string sizes; lines.Text("ItemSizes", sizes)) ParseItemSizes(sizes);
        ReadCustomAction(lines, entryActions);
    }
    return true;
}

bool Options_MouselessScrollBox::WriteCustomData(ScriptWriter& out) const {
    out.BeginCustomData();
    out.WriteLine(FormatText("DynamicLoading=%d", dynamicLoading));
    out.WriteLine(FormatText("OverLap=%d", overLap));
    out.WriteLine(FormatText("TabStyle=%d", tabStyle));
    for (const auto& [key, value] : labelKeys) out.WriteLine(FormatText("%s=%f", key, this->*value));
    WriteQuoted(out, "ItemSizes", FormatItemSizes());
    WriteCustomActions(out, entryActions);
    out.EndBlock();
    return true;
}

// Each slot holds its own size and that of the slot to its left, which its item takes on as the
// strip moves one item on. "25 50 100 50 25" becomes {0, 25}, {25, 50}, {50, 100}, {100, 50}, {50,
// 25} and {25, 0}.
void Options_MouselessScrollBox::ParseItemSizes(std::string_view sizes) {
    constexpr size_t mostSizes = 49;
    constexpr int largestSize = 1000;
    std::vector<Slot> parsed;
    int leftSize = 0;
    for (std::string_view word; parsed.size() < mostSizes && !(word = TakeWord(sizes)).empty();) {
        parsed.push_back({leftSize, std::clamp(LeadingInt(word), 0, largestSize)});
        leftSize = parsed.back().size;
    }
    // A text without any words leaves the slots as they were.
    if (!parsed.empty()) {
        slots = std::move(parsed);
        // The closing slot has no width at rest. The next item grows in it from 0 to the last size
        // while the strip moves.
        slots.push_back({leftSize, 0});
    }
    // The dead zone is as wide as an item of full size.
    deadZone = GetTotalSize() > 0 ? 100.0f / float(GetTotalSize()) : 0.5f;
}

std::string Options_MouselessScrollBox::FormatItemSizes() const {
    std::string sizes;
    // The closing slot is left out, since `ParseItemSizes` adds it again.
    for (size_t i = 0; i + 1 < slots.size(); ++i) sizes += std::to_string(slots[i].size) + ' ';
    return sizes;
}

// --- the items ------------------------------------------------------------------------------------

void Options_MouselessScrollBox::OnPageEnter() {
    dragOffset = 0, pressedItem = -1;
    // This is a virtual call, so a derived carousel fills itself here, before its items are
    // positioned.
    Rebuild();
    PositionItems();
    backwardTime = forwardTime = 0;
}

void Options_MouselessScrollBox::UnloadItemPictures() {
    for (int i = 0; i < GetItemCount(); ++i)
        if (Item* item = GetItem<Item>(i)) item->UnloadSurfaces();
}

void Options_MouselessScrollBox::Rebuild() {
    constexpr float usualStep = 0.01f, shortestStep = 0.001f;  // s
    UnloadItemPictures();
    // `caption3` may give the seconds for a substep. At the usual 0.01 s an item takes 65 * 0.01 =
    // 0.65 s; the lower limit keeps the step above zero.
    step = std::max(caption3.empty() ? usualStep : LeadingFloat(caption3), shortestStep);
    Options_ScrollBox::Initialize();
    substep = firstVisible = 0;
    vertical = false;
}

void Options_MouselessScrollBox::BeginRebuild() {
    // The class is named to avoid a virtual call, which would lead back into the override that
    // called `BeginRebuild` and never end.
    Options_MouselessScrollBox::Rebuild();
    speedMode = true;
    ClearItems();
}

Options_MouselessScrollBox::Item& Options_MouselessScrollBox::AddPicture(std::string_view itemName,
                                                                         std::string_view file,
                                                                         std::string_view label,
                                                                         std::string_view overlay,
                                                                         std::string_view lookupName) {
    Item& item = AddItem<Item>();
    item.name = itemName;
    item.files.emplace_back(file);
    item.SelectSurface(0);
    // With `dynamicLoading` the item returns here with its name and file, before any picture,
    // overlay, font or captions are set.
    if (dynamicLoading) return item;
    item.LoadSurfaces(fallbackPicture, {.lookupName = lookupName});
    item.overlay = screens->LoadSurface(overlay);
    item.fontName = GetFontName(1);
    item.captions = {{{std::string(label), textX1, textY, textScale, opaqueWhite, true},
                      {std::string(label), textX2, textY, textScale, opaqueWhite, true}}};
    return item;
}

void Options_MouselessScrollBox::CentreOn(int index) {
    // With six slots, item 7 gives a first item of 7 - 3 + 1 = 5 and so stands in slot 2. Item 0
    // gives -2, which leaves the two slots before it empty.
    firstVisible = index - GetVisibleCount() / 2 + 1;
    substep = 0;
    SetCurrentItem(index);
}

int Options_MouselessScrollBox::GetUnmovedCentre() const {
    // With six slots this is item 2, or the middle of the list if there are fewer items than
    // slots: four items also give 2.
    return GetItemCount() < GetVisibleCount() ? GetItemCount() / 2 : GetVisibleCount() / 2 - 1;
}

int Options_MouselessScrollBox::FindNamedItem(std::string_view setting, int otherwise) const {
    int found = otherwise;
    for (int i = 0; const Item* item = GetItem<Item>(i); ++i) {
        // The backslash makes the name match a whole last folder, not merely the end of a longer
        // one.
        if (TextEqualNoCase(setting, item->name) || EndsWithNoCase(setting, '\\' + item->name)) return i;
        // A partial match is only remembered, because a later item may still match in full.
        if (ContainsNoCase(item->name, setting) || ContainsNoCase(setting, item->name)) found = i;
    }
    return found;
}

void Options_MouselessScrollBox::SetCurrentItem(int index) {
    const CarouselShaders shaders = LoadCarouselShaders();
    // The item at `index` gets the colour shader and the others the grey one. An index outside the
    // list leaves them all grey.
    for (int i = 0; i < GetItemCount(); ++i)
        if (Item* item = GetItem<Item>(i))
            item->BindFirstSurfaceShader(i == index ? shaders.colour : shaders.grey);
    currentIndex = index;
}

// --- the layout -----------------------------------------------------------------------------------

int Options_MouselessScrollBox::GetTotalSize() const {
    int total = 0;
    // The left sizes add up to the sum of all sizes, because the first is 0 and the closing slot
    // holds the last size. The default sizes give 250.
    for (const Slot& slot : slots) total += slot.leftSize;
    return total;
}

// How wide an item of full size is drawn.
int Options_MouselessScrollBox::GetUnitWidth() const { return CountSteps(Width() * 100, GetTotalSize()); }

// Half way between the largest size and the largest of the sizes to its left.
float Options_MouselessScrollBox::GetSmallestScale() const {
    // For the default sizes `largest` ends at 100 and `before` at 50, which gives 150 / 200 =
    // 0.75.
    int largest = 0, before = 0;
    for (const Slot& slot : slots)
        if (slot.leftSize > largest) before = std::exchange(largest, slot.leftSize);
    return float(largest + before) / 200;
}

void Options_MouselessScrollBox::PositionItems() {
    const float unit = float(GetUnitWidth()), progress = float(substep) / steps,
                smallest = GetSmallestScale();
    // Items that stand in no slot keep this zero size.
    for (const auto& item : items) item->width = item->height = 0, item->SetShown(true);
    int x = area.left, room = Width();
    for (int j = 0; j < GetVisibleCount(); ++j) {
        const auto [leftSize, size] = slots[size_t(j)];
        // The size moves evenly from the slot's own to its left neighbour's. Half way, the slot
        // {50, 100} has a share of 0.75; in a carousel 1000 wide, where the unit is 400, that
        // makes 300.
        const float share = (float(size) * (1 - progress) + float(leftSize) * progress) / 100;
        // Widths are rounded down, so the last slot takes the room that remains.
        const int slotWidth = j + 1 < GetVisibleCount() ? int(unit * share) : room;
        room -= slotWidth;
        Item* item = GetItem<Item>(firstVisible + j);
        if (item) {
            // With overlapping, a share of 0.25 is raised to the smallest scale of 0.75, and the
            // item becomes wider than its slot.
            const float enlarged = overLap ? std::max(share, smallest) : share;
            item->width = overLap ? std::max(slotWidth, int(unit * enlarged)) : slotWidth;
            // The test of the share keeps an item in the closing slot at no height while the strip
            // rests, although its scale has a lower limit.
            item->height = share > 0 ? int(float(Height()) * enlarged) : 0;
            item->scale = std::max(share, smallest);
            // Items after the current one keep their right edge on the slot's and grow to the
            // left; the others grow to the right. Both sides therefore overlap towards the middle.
            item->x = x - (firstVisible + j > currentIndex ? item->width - slotWidth : 0);
            item->y = bottom - item->height;
        }
        x += slotWidth + (item ? columnGap : 0);
    }
}

// Draws from both ends towards the current item, which comes last and so lies on top.
void Options_MouselessScrollBox::DrawItems() {
    // The limits keep both loops inside the list: a negative index puts item 0 on top, and one
    // past the end leaves all the drawing to the first loop.
    const int middle = std::clamp(currentIndex, 0, GetItemCount());
    for (int i = 0; i < middle; ++i) items[size_t(i)]->Draw();
    for (int i = GetItemCount() - 1; i >= middle; --i) items[size_t(i)]->Draw();
}
