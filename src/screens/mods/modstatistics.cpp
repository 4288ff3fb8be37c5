#include "screens/mods/modstatistics.h"

#include "foundation/folderregistry.h"
#include "foundation/keywordfile.h"
#include "foundation/masmanager.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "screens/menustate.h"

namespace {

constexpr std::array<std::string_view, Options_KVNInfoList::rowCount> keys{"Size ", "Tracks ", "Layouts ",
                                                                           "Cars ", "Skins ",  "Rating "};
constexpr int longestText = 31;

std::string FormatWhole(double number) { return std::to_string(int32_t(std::clamp(number, -2e9, 2e9))); }

}  // namespace

void Options_KVNInfoList::Initialize() {
    constexpr int firstRowFrame = 8;
    constexpr float moment = 0.01f;  // s
    Options_ScrollBox::Initialize();
    look.Slope = std::max(look.Slope, 0.f);
    look.MinTime = std::max(look.MinTime, moment);
    look.MaxTime = std::max(look.MaxTime, look.MinTime + moment);
    ClearItems();
    for (int i = 0; i < int(rowCount); ++i)
        AddItem<Options_MenuItemSurface>().SetSurface(GetStateSurface(*this, firstRowFrame + i));
    FillRows();
    snap = true;
    vertical = false;
    LayoutItems();
}

void Options_KVNInfoList::FillRows() {
    std::array<std::string, rowCount> texts;
    KeywordFile file;
    const std::string path = MakePath(Folder::mods, shownModFile);
    const FolderArchives archives(StripToFolder(path));
    if (!shownModFile.empty() && file.Open(path))
        for (size_t found = 0; found < rowCount && file.NextLine();)
            for (size_t row = 0; row < rowCount; ++row)
                found += file.Line().ReadTextPair(keys[row], texts[row]);
    for (int i = 0; auto* row = GetItem<Options_MenuItemSurface>(i); ++i)
        row->caption = CopyStringN(texts[size_t(i)], longestText);
}

void Options_KVNInfoList::Update() {
    revealClock += GetFrameTime();
    SetVisible(!menuState.CarouselScrolling);
    if (menuState.CarouselScrolling || shownModFile == menuState.HighlightedKVNFile) return;
    shownModFile = menuState.HighlightedKVNFile;
    FillRows();
    PlanReveal();
}

void Options_KVNInfoList::PlanReveal() {
    revealClock = 0;
    for (size_t row = 0; row < rowCount; ++row) {
        const float along = float(row) / (rowCount - 1);
        const float share = look.TimeSlope == 0
                                ? NextRandomUnit()
                                : std::pow(look.TimeSlope > 0 ? along : 1 - along, std::abs(look.TimeSlope));
        revealTimes[row] = std::lerp(look.MinTime, look.MaxTime, share);
    }
}

std::string Options_KVNInfoList::AnimateValue(const std::string& value, size_t turn) const {
    const float start = turn == 0 ? 0 : revealTimes[turn - 1], end = revealTimes[turn];
    if (revealClock >= end) return value;
    if (look.Slope == 0) {
        const double least = std::pow(10.0, std::max(int(value.size()) - 3, 0));
        return FormatWhole(least + 9 * least * NextRandomUnit());
    }
    const double share =
        start > revealClock ? 0 : std::pow((revealClock - start) / (end - start), look.Slope);
    if (value.find('.') == std::string::npos) return FormatWhole(LeadingInt(value) * share);
    return CopyStringN(FormatText("%.1f", LeadingFloat(value) * share), longestText);
}

void Options_KVNInfoList::DrawItems() {
    Options_ScrollBox::DrawItems();
    const MenuPen pen = GetPen();
    MenuPen labelPen = pen;
    labelPen.scaleX = labelPen.scaleY = look.Scale;
    size_t turn = 0;
    for (int i = 0; const auto* row = GetItem<Options_MenuItemSurface>(i); ++i) {
        if (!row->shown) continue;
        const size_t dash = row->caption.find('-');
        const int valueTop = row->y + look.YText;
        if (const std::string value = row->caption.substr(0, dash); !value.empty()) {
            const std::string counted = AnimateValue(value, turn++);
            pen.Draw(counted, row->x + (row->GetWidth() - pen.Measure(counted).width) / 2, valueTop);
        }
        if (dash == std::string::npos) continue;
        const std::string label = row->caption.substr(dash + 1);
        const MenuSize size = labelPen.Measure(label);
        labelPen.Draw(label, row->x + row->GetWidth() - look.XTextSmall - size.width,
                      valueTop - look.YTextSmall - size.height);
    }
}

// --- custom data ----------------------------------------------------------------------------------

std::vector<CustomField> Options_KVNInfoList::Look::ListFields() {
    return {{"YText", &YText, "Y pixel Text Offset  ", "Y pixel Text Offset"},
            {"Scale", &Scale, "Text Scale  ", "Text Scale"},
            {"XTextSmall", &XTextSmall, "Small Text X offset  ", "Small Text X offset"},
            {"YTextSmall", &YTextSmall, "Small Text Y offset  ", "Small Text Y offset"},
            {"Slope", &Slope, "Slope Type  ",
             "0 = random, 1 = linear, > 1 = exponential, < 1 = inverse exponential"},
            {"MinTime", &MinTime, "Min Time  ", "Min Time"},
            {"MaxTime", &MaxTime, "Max Time  ", "Max Time"},
            {"TimeSlope", &TimeSlope, "Time Slope  ",
             "0 = random, 1 = linear, > 1 = exponential, < 1 = inverse exponential.  +, l to r, -, r to l"}};
}

bool Options_KVNInfoList::ReadCustomData(ScriptLines& lines) {
    ReadCustomFields(lines, look.ListFields());
    return true;
}

bool Options_KVNInfoList::WriteCustomData(ScriptWriter& out) const {
    WriteCustomFields(out, Look(look).ListFields());
    return true;
}

bool Options_KVNInfoList::EditCustomData() {
    EditCustomFields("Options Editor - Text Input Custom Data", look.ListFields());
    Initialize();
    return true;
}
