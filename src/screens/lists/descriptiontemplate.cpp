#include "screens/lists/descriptiontemplate.h"

#include "foundation/smartfile.h"
#include "ui/optionsscreens.h"

void Options_GenericScrollableText::Initialize() {
    LoadTextFile();
    FillLines(ExpandText());
    SetSelectable(false);
}

void Options_GenericScrollableText::Update() {
    if (std::string key = GetSourceKey(); key != sourceKey) {
        sourceKey = std::move(key);
        Initialize();
    }
}

void Options_GenericScrollableText::LoadTextFile() {
    if (fileText || caption1.empty()) return;
    fileText = ReadWholeFile(screens->host.GetUIFolder() + caption1);
    if (fileText) std::erase(*fileText, '\r');
}

std::string Options_GenericScrollableText::ExpandText() {
    if (!fileText) return FillText();
    std::string text;
    for (std::string_view rest = *fileText;;) {
        const size_t open = rest.find('<'), close = rest.find('>', open);
        if (close == rest.npos) return text.append(rest);
        if (const std::string_view tag = rest.substr(open + 1, close - open - 1); IsTag(tag))
            text += TranslateText(rest.substr(0, open)) + ExpandTag(tag);
        rest.remove_prefix(close + 1);
    }
}

void Options_GenericScrollableText::FillLines(std::string_view text) {
    constexpr uint32_t red = 0xFFFF0000;
    const struct {
        std::string_view word;
        uint32_t colour;
        OptionsSurface* icon;
    } marks[] = {{"OK!", opaqueWhite, screens->LoadSurface("g_check0100.bmp")},
                 {"ERROR!", red, screens->LoadSurface("g_x0100.bmp")}};

    ClearItems();
    for (size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1)) {
        const std::string_view line = text.substr(0, end);
        const auto mark =
            std::ranges::find_if(marks, [&](const auto& each) { return line.find(each.word) != line.npos; });
        if (mark == std::end(marks))
            AddWrappedText(line, textColour);
        else
            AddWrappedText(line.substr(std::min(mark->word.size() + 1, line.size())), mark->colour,
                           mark->icon);
    }
}
