// The tool bars' bookkeeping: bars, entries, groups, and the definition strings that describe them.
#include "platform/tweakbar.h"

#include <SDL.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "foundation/text.h"
#include "platform/tweakbar/content.h"

namespace platform {

namespace {

// Never destroyed: the owner of a bar may be a global that deletes it as the program ends.
auto& bars = *new std::vector<std::unique_ptr<ToolBar>>;
std::map<std::string, std::vector<BarChoice>, std::less<>> choiceLists;
std::string lastError;

bool Fail(std::string_view reason, std::string_view subject) {
    lastError = std::string(reason) + " \"" + std::string(subject) + "\"";
    return false;
}

// --- definition strings ---------------------------------------------------------------------------

constexpr std::string_view blanks = " \t\r\n";

void SkipBlanks(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
}

// A word in quotes, or up to a blank or one of the stops. None when a quote is not closed.
std::optional<std::string> TakeWord(std::string_view& text, std::string_view stops = {}) {
    SkipBlanks(text);
    const bool quoted = !text.empty() && (text[0] == '\'' || text[0] == '"' || text[0] == '`');
    size_t end = std::min({text.find_first_of(blanks), text.find_first_of(stops), text.size()});
    if (quoted) {
        // A quote before a letter or digit does not end the word: it is an apostrophe.
        end = text.find(text[0], 1);
        while (end != text.npos && end + 1 < text.size() && std::isalnum(uint8_t(text[end + 1])))
            end = text.find(text[0], end + 1);
        if (end == text.npos) return std::nullopt;
    }
    std::string word(quoted ? text.substr(1, end - 1) : text.substr(0, end));
    text.remove_prefix(end + quoted);
    return word;
}

struct Setting {
    std::string key, value;
};

// Keys that stand without a value.
const std::map<std::string, Setting, std::less<>> shortForms = {
    {"open", {"opened", "true"}},       {"close", {"opened", "false"}},
    {"show", {"visible", "true"}},      {"hide", {"visible", "false"}},
    {"readonly", {"readonly", "true"}}, {"readwrite", {"readonly", "false"}},
    {"iconify", {"iconified", "true"}}, {"alpha", {"coloralpha", "true"}}};

enum class Form { text, flag, number, pair, triple };
const std::map<std::string, Form, std::less<>> keyForms = {
    {"label", Form::text},        {"help", Form::text},        {"group", Form::text},
    {"key", Form::text},          {"true", Form::text},        {"false", Form::text},
    {"val", Form::text},          {"axisx", Form::text},       {"visible", Form::flag},
    {"readonly", Form::flag},     {"opened", Form::flag},      {"iconified", Form::flag},
    {"showval", Form::flag},      {"min", Form::number},       {"max", Form::number},
    {"step", Form::number},       {"precision", Form::number}, {"alpha", Form::number},
    {"fontsize", Form::number},   {"refresh", Form::number},   {"valueswidth", Form::number},
    {"position", Form::pair},     {"size", Form::pair},        {"color", Form::triple},
    {"arrowcolor", Form::triple}, {"coloralpha", Form::flag}};

std::vector<double> ReadNumbers(const std::string& text) {
    std::vector<double> numbers;
    const char* at = text.c_str();
    for (char* end = nullptr;; at = end) {
        const double number = std::strtod(at, &end);
        if (end == at || std::isnan(number)) return numbers;
        numbers.push_back(number);
    }
}

// Brings key and value into their stored form; false when they are not valid.
bool Normalize(Setting& setting) {
    setting.key = LowerCase(setting.key);
    const auto form = keyForms.find(setting.key);
    if (form == keyForms.end()) return Fail("Unknown parameter", setting.key);
    if (form->second == Form::text) return true;
    if (form->second == Form::flag) {
        const std::string word = LowerCase(setting.value);
        const bool on = word == "true" || word == "1";
        setting.value = on ? "true" : "false";
        return on || word == "false" || word == "0" || Fail("Bad value for", setting.key);
    }
    const size_t count = form->second == Form::number ? 1 : form->second == Form::pair ? 2 : 3;
    return ReadNumbers(setting.value).size() == count || Fail("Bad value for", setting.key);
}

std::optional<std::vector<Setting>> ReadDefinition(std::string_view text) {
    const std::string_view whole = text;
    std::vector<Setting> settings;
    for (SkipBlanks(text); !text.empty(); SkipBlanks(text)) {
        const std::optional<std::string> key = TakeWord(text, "=");
        SkipBlanks(text);
        const bool hasValue = text.starts_with('=');
        if (hasValue) text.remove_prefix(1);
        const std::optional<std::string> value = hasValue ? TakeWord(text) : std::nullopt;
        const auto shortForm = shortForms.find(LowerCase(key.value_or("")));
        if (key && value) {
            settings.push_back({*key, *value});
        } else if (!hasValue && shortForm != shortForms.end()) {
            settings.push_back(shortForm->second);
        } else {
            Fail("Cannot read the definition", whole);
            return std::nullopt;
        }
        if (!Normalize(settings.back())) return std::nullopt;
    }
    return settings;
}

// "0 {tripod}, 1 {free}" or "0 (tripod), 1 (free)"
std::vector<BarChoice> ReadChoices(const std::string& text) {
    std::vector<BarChoice> choices;
    const char* const brackets = text.find('{') != text.npos ? "{}" : "()";
    for (size_t at = 0;;) {
        const size_t open = text.find(brackets[0], at), close = text.find(brackets[1], open);
        if (close == text.npos) return choices;
        const size_t number = text.find_first_not_of(", ", at);
        choices.push_back({int32_t(std::strtol(text.c_str() + number, nullptr, 10)),
                           text.substr(open + 1, close - open - 1)});
        at = close + 1;
    }
}

// --- entries and groups ---------------------------------------------------------------------------

bool IsWithin(BarContent& bar, std::string group, std::string_view outer) {
    while (!group.empty() && group != outer) {
        const BarEntry* entry = bar.Find(group);
        group = entry ? entry->GetGroup() : "";
    }
    return !group.empty();
}

void DropEmptyGroups(BarContent& bar) {
    for (size_t i = 0; i < bar.entries.size();) {
        const BarEntry& group = bar.entries[i];
        const auto isMember = [&](const BarEntry& entry) { return entry.GetGroup() == group.name; };
        if (group.kind != BarEntry::group || std::ranges::any_of(bar.entries, isMember)) {
            ++i;
            continue;
        }
        bar.entries.erase(bar.entries.begin() + ptrdiff_t(i));
        i = 0;  // its own group may be empty now
    }
}

BarEntry MakeEntry(BarEntry::Kind kind, std::string_view name) {
    BarEntry entry;
    entry.kind = kind;
    entry.name = name;
    entry.parameters.values = {{"visible", "true"}, {"readonly", "false"}};
    entry.parameters.values["opened"] = kind == BarEntry::group ? "true" : "false";
    return entry;
}

// Moves the entry to the end of the group. A new group is made where the entry stood.
bool MoveIntoGroup(BarContent& bar, const std::string& name, const std::string& group) {
    const BarEntry* existing = bar.Find(group);
    if ((existing && existing->kind != BarEntry::group) || IsWithin(bar, group, name))
        return Fail("Not a possible group:", group);
    const auto place = bar.entries.begin() + (bar.Find(name) - bar.entries.data());
    if (place->GetGroup() == group) return true;
    BarEntry entry = std::move(*place);
    if (existing || group.empty())
        bar.entries.erase(place);
    else
        *place = MakeEntry(BarEntry::group, group);
    entry.parameters.values["group"] = group;
    bar.entries.push_back(std::move(entry));
    DropEmptyGroups(bar);
    return true;
}

bool Apply(BarContent& bar, const std::string& name, const Setting& setting) {
    if (name.empty()) {
        bar.parameters.values[setting.key] = setting.value;
        bar.placementChanged |=
            setting.key == "position" || setting.key == "size" || setting.key == "iconified";
        return true;
    }
    BarEntry* entry = bar.Find(name);
    if (!entry) return Fail("No entry", name);
    if (setting.key == "group") return MoveIntoGroup(bar, name, setting.value);
    if (setting.key == "val") {
        if (entry->value.choices.empty()) entry->value.choices = bar.name + "/" + name;
        DefineBarChoices(entry->value.choices, ReadChoices(setting.value));
    }
    entry->parameters.values[setting.key] = setting.value;
    return true;
}

bool Add(ToolBar& bar, BarEntry entry, std::string_view definition) {
    BarContent& content = bar.GetContent();
    // Entries without a name get one that nobody can write.
    for (size_t n = content.entries.size(); entry.name.empty(); ++n)
        if (const std::string name = "\n" + std::to_string(n); !content.Find(name)) {
            entry.name = name;
            entry.parameters.values["label"] = "";
        }
    const std::string name = entry.name;
    if (content.Find(name)) return Fail("The bar already has an entry", name);
    content.entries.push_back(std::move(entry));
    if (bar.Define(name, definition)) return true;
    bar.Remove(name);
    return false;
}

// --- values ---------------------------------------------------------------------------------------

std::optional<double> AsNumber(const BarValue& value) {
    return std::visit(
        []<class T>(const T& held) -> std::optional<double> {
            if constexpr (std::is_arithmetic_v<T>) return double(held);
            return std::nullopt;
        },
        value);
}

std::optional<BarValue> AsChoice(const std::vector<BarChoice>& choices, const BarValue& value) {
    const std::string* label = std::get_if<std::string>(&value);
    for (const BarChoice& choice : choices)
        if (label ? choice.label == *label : AsNumber(value) == choice.value) return choice.value;
    return std::nullopt;
}

// The value in the entry's own type and within its limits.
std::optional<BarValue> Convert(const BarEntry& entry, const BarValue& value) {
    if (const std::vector<BarChoice>* choices = entry.GetChoices()) return AsChoice(*choices, value);
    return std::visit(
        [&]<class T>(const T&) -> std::optional<BarValue> {
            if constexpr (std::is_arithmetic_v<T>) {
                std::optional<double> number = AsNumber(value);
                if (!number || std::isnan(*number)) return std::nullopt;
                if constexpr (std::is_same_v<T, bool>) return *number != 0;
                number = std::min(*number, entry.parameters.Number("max").value_or(*number));
                number = std::max(*number, entry.parameters.Number("min").value_or(*number));
                if constexpr (std::is_integral_v<T>) number = std::round(*number);
                using Limits = std::numeric_limits<T>;
                return T(std::clamp(*number, double(Limits::lowest()), double(Limits::max())));
            } else {
                return std::holds_alternative<T>(value) ? std::optional(value) : std::nullopt;
            }
        },
        entry.value.get());
}

}  // namespace

const std::string* BarParameters::Find(std::string_view key) const {
    const auto found = values.find(key);
    return found == values.end() ? nullptr : &found->second;
}

std::string BarParameters::Text(std::string_view key, std::string_view otherwise) const {
    const std::string* text = Find(key);
    return text ? *text : std::string(otherwise);
}

std::vector<double> BarParameters::Numbers(std::string_view key) const { return ReadNumbers(Text(key)); }

std::optional<double> BarParameters::Number(std::string_view key) const {
    const std::vector<double> numbers = Numbers(key);
    return numbers.empty() ? std::nullopt : std::optional(numbers[0]);
}

const std::vector<BarChoice>* BarEntry::GetChoices() const {
    const auto found = choiceLists.find(value.choices);
    return found != choiceLists.end() && std::holds_alternative<int32_t>(value.get()) ? &found->second
                                                                                      : nullptr;
}

BarEntry* BarContent::Find(std::string_view entry) {
    const auto found = std::ranges::find(entries, entry, &BarEntry::name);
    return found == entries.end() ? nullptr : &*found;
}

// --- one bar --------------------------------------------------------------------------------------

ToolBar::ToolBar(std::string_view name) : content(std::make_unique<BarContent>()) {
    const std::string corner = std::to_string(16 + 24 * (bars.size() % 8));  // new bars fan out
    content->name = name;
    content->refilled = SDL_GetTicks();
    content->parameters.values = {{"position", corner + " " + corner},
                                  {"size", "260 320"},
                                  {"visible", "true"},
                                  {"iconified", "false"}};
}

ToolBar::~ToolBar() = default;

const std::string& ToolBar::GetName() const { return content->name; }

bool ToolBar::AddButton(std::string_view name, std::function<void()> press, std::string_view definition) {
    BarEntry entry = MakeEntry(BarEntry::button, name);
    entry.press = std::move(press);
    return Add(*this, std::move(entry), definition);
}

bool ToolBar::AddVariable(std::string_view name, BarVariable variable, std::string_view definition) {
    if (!variable.get) return Fail("No way to read", name);
    BarEntry entry = MakeEntry(BarEntry::variable, name);
    entry.value = std::move(variable);
    return Add(*this, std::move(entry), definition);
}

bool ToolBar::AddSeparator(std::string_view name, std::string_view definition) {
    return Add(*this, MakeEntry(BarEntry::separator, name), definition);
}

bool ToolBar::Remove(std::string_view name) {
    if (!content->Find(name)) return Fail("No entry", name);
    std::vector<std::string> doomed;
    for (const BarEntry& entry : content->entries)
        if (IsWithin(*content, entry.name, name)) doomed.push_back(entry.name);
    std::erase_if(content->entries, [&](const BarEntry& e) { return std::ranges::count(doomed, e.name); });
    DropEmptyGroups(*content);
    return true;
}

void ToolBar::RemoveAll() {
    content->entries.clear();
    content->refilled = SDL_GetTicks();
}

bool ToolBar::Define(std::string_view name, std::string_view definition) {
    const std::optional<std::vector<Setting>> settings = ReadDefinition(definition);
    const std::string entry(name);
    return settings &&
           std::ranges::all_of(*settings, [&](const Setting& s) { return Apply(*content, entry, s); });
}

bool ToolBar::SetParameter(std::string_view name, std::string_view key, std::string_view value) {
    Setting setting{std::string(key), std::string(value)};
    return Normalize(setting) && Apply(*content, std::string(name), setting);
}

std::optional<std::string> ToolBar::GetParameter(std::string_view name, std::string_view key) const {
    const BarEntry* entry = content->Find(name);
    if (!entry && !name.empty()) return std::nullopt;
    const std::string lowerKey = LowerCase(key);
    if (const std::string* value = (entry ? entry->parameters : content->parameters).Find(lowerKey))
        return *value;
    if (lowerKey == "label") return entry ? entry->name : content->name;
    return std::nullopt;
}

Rect ToolBar::GetRect() const {
    const auto pixels = [this](std::string_view key, size_t i) {
        constexpr double largest = 1e6;
        return int32_t(std::clamp(content->parameters.Numbers(key)[i], -largest, largest));
    };
    const int32_t left = pixels("position", 0), top = pixels("position", 1);
    return {left, top, left + pixels("size", 0), top + pixels("size", 1)};
}

std::vector<std::string> ToolBar::ListEntries() const {
    std::vector<std::string> names;
    for (const BarEntry& entry : content->entries)
        if (entry.kind == BarEntry::button || entry.kind == BarEntry::variable) names.push_back(entry.name);
    return names;
}

bool ToolBar::Press(std::string_view name) {
    const BarEntry* entry = content->Find(name);
    if (!entry || !entry->press || entry->IsReadOnly()) return Fail("No button", name);
    const std::function<void()> press = entry->press;  // a copy: the function may delete its entry
    press();
    return true;
}

bool ToolBar::SetValue(std::string_view name, const BarValue& value) {
    const BarEntry* entry = content->Find(name);
    if (!entry || entry->kind != BarEntry::variable || entry->IsReadOnly())
        return Fail("Cannot change", name);
    const std::optional<BarValue> converted = Convert(*entry, value);
    if (!converted) return Fail("Not a value for", name);
    const std::function<void(const BarValue&)> set = entry->value.set;
    set(*converted);
    return true;
}

std::optional<BarValue> ToolBar::GetValue(std::string_view name) const {
    const BarEntry* entry = content->Find(name);
    if (!entry || entry->kind != BarEntry::variable) return std::nullopt;
    return entry->value.get();
}

// --- all bars -------------------------------------------------------------------------------------

ToolBar* NewToolBar(std::string_view name) {
    if (name.empty() || FindToolBar(name)) {
        Fail("Cannot make the bar", name);
        return nullptr;
    }
    bars.push_back(std::make_unique<ToolBar>(name));
    return bars.back().get();
}

ToolBar* FindToolBar(std::string_view name) {
    for (const auto& bar : bars)
        if (bar->GetName() == name) return bar.get();
    return nullptr;
}

const std::vector<std::unique_ptr<ToolBar>>& GetToolBars() { return bars; }

bool DeleteToolBar(std::string_view name) {
    const ToolBar* doomed = FindToolBar(name);
    return std::erase_if(bars, [doomed](const auto& bar) { return bar.get() == doomed; }) > 0;
}

void DeleteAllToolBars() {
    bars.clear();
    choiceLists.clear();
}

void RaiseToolBar(std::string_view name) {
    if (ToolBar* bar = FindToolBar(name)) bar->GetContent().raise = true;
}

bool DefineToolBar(std::string_view text) {
    const std::string name = TakeWord(text, "/").value_or("");
    ToolBar* bar = FindToolBar(name);
    if (!bar) return Fail("No bar", name);
    if (!text.starts_with('/')) return bar->Define("", text);
    text.remove_prefix(1);
    const std::string entry = TakeWord(text).value_or("");
    return entry.empty() ? Fail("No entry named in", name) : bar->Define(entry, text);
}

void DefineBarChoices(std::string_view list, std::vector<BarChoice> choices) {
    if (!list.empty()) choiceLists[std::string(list)] = std::move(choices);
}

const std::string& GetToolBarError() { return lastError; }

}  // namespace platform
