// The files for translators, with all texts of the menus.
#include <algorithm>

#include "foundation/smartfile.h"
#include "platform/filename.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"
#include "ui/script/scriptkeys.h"
#include "ui/script/scriptlines.h"

namespace {

std::vector<std::string> CollectTexts(const Options_Screens& screens, std::string script) {
    constexpr size_t longest = 127;
    std::vector<std::string> texts;
    const auto add = [&](std::string_view text) {
        std::erase(texts.emplace_back(text.substr(0, longest)), ',');
    };
    for (const Options_BaseGizmo* gizmo : screens.GetAllGizmos()) std::ranges::for_each(gizmo->strings, add);
    ScriptLines lines(std::move(script));
    for (std::string text; lines.ReadLine();) {
        for (const CaptionKey& caption : captionKeys)
            if (lines.Text(caption.key, text)) add(text);
        if (lines.Text(toolTipKeys[0], text)) add(text);
    }
    std::ranges::sort(texts);
    // Of texts that differ only in their letter case, the last one stays.
    texts.erase(texts.begin(), std::unique(texts.rbegin(), texts.rend(), TextEqualNoCase).base());
    return texts;
}

}  // namespace

bool Options_OSC_Reader::ExtractDictionary(std::string_view script, std::string_view dictionary) const {
    std::optional<std::string> content = ReadTextFile(script);
    if (!content) return false;
    std::string all, translated, untranslated;
    const auto entry = [](const std::string& text, const std::string& translation) {
        return FormatText("\"%s\", =, \"%s\"\n", platform::Utf8Text(text).c_str(),
                          platform::Utf8Text(translation).c_str());
    };
    for (const std::string& text : CollectTexts(owner, std::move(*content))) {
        all += entry(text, text);
        if (const std::string translation = TranslateText(text); translation != text)
            translated += entry(text, translation);
        else
            untranslated += platform::Utf8Text(text) + '\n';
    }
    return WriteBinaryFile(dictionary, all) && WriteBinaryFile("trans.dic", translated) &&
           WriteBinaryFile("nottrans.dic", untranslated);
}
