// Reads commentary scripts.
#include <cfloat>
#include <cstdio>
#include <cstring>

#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "sound/samplefiles.h"
#include "sound/speech/commentaryscript.h"

namespace {

constexpr const char* numberCharacters = "0123456789.-+eE";

// Reads a limit, such as "> 2" or ">= 2". `strict` is the sign ">" or "<". Without a "=" after that sign the
// number itself does not pass, so the limit is the next number towards `inwards`.
std::optional<double> ReadLimit(const char* text, char strict, double inwards) {
    text += std::strspn(text, " \t");
    const bool marked = *text == strict;
    const bool equal = text[marked] == '=';
    double limit = 0;
    if (std::sscanf(text + marked + equal, "%lf", &limit) != 1) return std::nullopt;
    return marked && !equal ? std::nextafter(limit, inwards) : limit;
}

// Reads a test, such as "3", "(2, 5)" or "> 2, <= 5".
std::optional<CommentaryValue::Test> ReadTest(const std::string& text) {
    const char* number = std::strpbrk(text.c_str(), numberCharacters);
    if (!number) {
        TRACE(2, "Couldn't find any numbers in \"Value=%s\" in commentary script", text.c_str());
        return std::nullopt;
    }
    const std::optional<double> least = ReadLimit(text.c_str() + text.starts_with('('), '>', DBL_MAX);
    if (!least) TRACE(2, "Unknown minimum value \"%s\" in commentary script", text.c_str());
    const char* rest = number + std::strspn(number, numberCharacters);
    const std::optional<double> most = ReadLimit(rest + std::strspn(rest, " \t,"), '<', -DBL_MAX);
    const double minimum = least.value_or(-DBL_MAX);
    return CommentaryValue::Test{minimum, most.value_or(minimum)};
}

std::optional<SoundRequest> FindFile(const std::string& name, float volume) {
    const std::string folder = MakePath(Folder::commentary);
    if (!name.empty() && OpenStreamFile(folder + name)) return SoundRequest{folder + name, volume};
    TRACE(2, "Could not find file \"%s\" from commentary script", name.c_str());
    return std::nullopt;
}

// False when the label names no setting.
bool ReadSetting(std::string_view label, const std::string& text, CommentaryEvent& event) {
    constexpr std::pair<std::string_view, float CommentaryEvent::*> numbers[] = {
        {"Spacing", &CommentaryEvent::spacing},
        {"Priority", &CommentaryEvent::priority},
        {"Probability", &CommentaryEvent::probability},
        {"TTL", &CommentaryEvent::timeToLive},
        {"Break", &CommentaryEvent::pause},
        {"Duration", &CommentaryEvent::duration},
    };
    constexpr std::string_view noWords[] = {"off", "false", "no", "0"};
    const auto number =
        std::ranges::find_if(numbers, [&](const auto& row) { return TextEqualNoCase(label, row.first); });
    if (number != std::end(numbers))
        event.*number->second = std::strtof(text.c_str(), nullptr);
    else if (TextEqualNoCase(label, "Detail"))
        event.detail = std::atoi(text.c_str());
    else if (TextEqualNoCase(label, "Repeat"))
        event.repeat = std::ranges::count(noWords, LowerCase(text)) == 0;
    else
        return false;
    return true;
}

// Settings count only directly below their event.
std::vector<CommentaryValue> ReadItems(const KeyValueNode& parent, CommentaryEvent& settings, float volume) {
    std::vector<CommentaryValue> items;
    CommentaryEvent ignored;
    for (const auto& node : parent.children) {
        const std::string text = node->value.value_or("");
        const auto is = [&node](std::string_view label) { return TextEqualNoCase(node->name, label); };
        if (is("Volume")) {
            volume = std::strtof(text.c_str(), nullptr);
        } else if (is("Variable")) {
            const auto variable = CommentaryVariable::Parse(text);
            if (!variable) TRACE(2, "Unknown variable \"%s\" in commentary script", text.c_str());
            items.push_back({variable.value_or(CommentaryVariable()), ReadItems(*node, ignored, volume)});
        } else if (is("Value")) {
            if (const auto test = ReadTest(text)) items.push_back({*test, ReadItems(*node, ignored, volume)});
        } else if (is("File")) {
            if (const auto file = FindFile(text, volume)) items.push_back({*file, {}});
        } else if (is("PlayEvent")) {
            if (text.empty())
                TRACE(2, "Could not find event \"%s\" from commentary script", text.c_str());
            else
                items.push_back({CommentaryValue::PlayEvent{text}, {}});
        } else if (!ReadSetting(node->name, text, settings)) {
            TRACE(2, "Unknown label \"%s\" in commentary script", node->name.c_str());
        }
    }
    return items;
}

// Opens an archive with speech files; none when there is no such archive.
MasArchive* OpenSpeechArchive(const std::string& name, std::string_view scriptFile) {
    MasArchive* archive = nullptr;
    if (MasOpenArchive(archive, name) != 0 &&
        MasOpenArchive(archive, std::string(StripToFolder(scriptFile)) + name) != 0)
        TRACE(2, "Could not find commentary MAS file \"%s\"", name.c_str());
    return archive;
}

}  // namespace

std::optional<CommentaryVariable> CommentaryVariable::Parse(const std::string& text) {
    constexpr std::string_view inputWord = "INPUT";
    constexpr std::pair<std::string_view, Function> functions[] = {{"INTFUNC", Function::truncated},
                                                                   {"ROUNDFUNC", Function::rounded},
                                                                   {"FLOATFUNC", Function::floating}};
    CommentaryVariable variable;
    const char digit = StartsWithNoCase(text, inputWord) ? text[inputWord.size()] : 0;
    if (digit >= '1' && digit <= '3') {
        variable.source = Source::input;
        variable.input = size_t(digit - '1');
        const char* rest = &text[inputWord.size() + 1];
        for (const auto& [word, function] : functions) {
            if (!StartsWithNoCase(rest, word)) continue;
            variable.function = function;
            std::sscanf(rest + word.size(), " , %lf , %lf , %lf", &variable.multiplier, &variable.divisor,
                        &variable.modulus);
        }
    } else if (TextEqualNoCase(text, "RANDOM")) {
        variable.source = Source::random;
    } else if (TextEqualNoCase(text, "SESSION")) {
        variable.source = Source::session;
    } else if (std::sscanf(text.c_str(), "%lf", &variable.constant) != 1) {
        return std::nullopt;
    }
    return variable;
}

bool CommentaryScript::ReadCommentaryScript(std::string_view fileName) {
    KeyValueTree tree;
    if (!tree.ReadFile(fileName)) return false;
    TRACE(2, "Opened commentary script \"%s\"", std::string(fileName).c_str());
    for (const auto& node : tree.root.children) {
        const std::string text = node->value.value_or("");
        if (TextEqualNoCase(node->name, "MAS")) {
            if (MasArchive* archive = OpenSpeechArchive(text, fileName)) archives.push_back(archive);
        } else if (!TextEqualNoCase(node->name, "Event")) {
            TRACE(2, "Unknown root entry \"%s\" in commentary script", node->name.c_str());
        } else if (text.empty()) {
            TRACE(2, "Commentary event must have valid name");
        } else {
            CommentaryEvent& event = events.emplace_back();
            event.name = text;
            event.items = ReadItems(*node, event, 1);
        }
    }
    std::ranges::stable_sort(events, LessNoCase(), &CommentaryEvent::name);
    return true;
}

// Also closes the archives, since another series may have files of the same names.
void CommentaryScript::Clear() {
    events.clear();
    for (MasArchive* archive : std::exchange(archives, {})) MasReleaseArchive(archive);
}
