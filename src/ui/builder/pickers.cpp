#include "ui/builder/pickers.h"

#include <algorithm>

#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/generictypes.h"

namespace {

const std::string dashes(34, '-');

const char* NameOf(const Options_BaseLocation& location) {
    return location.GetName().empty() ? "No Name" : location.GetName().c_str();
}

// Shows a line for each item below the given headers. Gives the item that the user chooses, null after
// Escape.
template <class Items, class Describe>
auto* Pick(std::vector<std::string> lines, const Items& items, Describe describe) {
    const int headerCount = int(lines.size());
    for (const auto& item : items) lines.push_back(describe(item));
    const int chosen = RunMenu(lines, headerCount);
    return chosen < 0 ? nullptr : &items[size_t(chosen - headerCount)];
}

template <class Pointer>
auto* Unwrap(const Pointer* picked) {
    return picked ? std::to_address(*picked) : nullptr;
}

}  // namespace

std::optional<std::string> PickText(std::vector<std::string> headers, const std::vector<std::string>& texts) {
    const std::string* picked = Pick(std::move(headers), texts, std::identity());
    return picked ? std::optional(*picked) : std::nullopt;
}

void ShowIfVerbose(std::string_view text) {
    if (optionsScreens->builderSettings.verbose) ShowSystemMessage(text);
}

// --- the tree -------------------------------------------------------------------------------------

Options_Layer* PickLayer() {
    return Unwrap(
        Pick({"Select A Layer From the list below", dashes}, optionsScreens->layers, [](const auto& layer) {
            return FormatText("\"%s\", Type: %s", NameOf(*layer),
                              layer->GetType() == Options_Layer::modal ? "Popup" : "Normal");
        }));
}

Options_Page* PickPage(Options_Layer* layer) {
    if (!layer) layer = PickLayer();
    if (!layer) return nullptr;
    return Unwrap(Pick({"Select A Page From the list below", dashes}, layer->pages,
                       [](const auto& page) { return FormatText("\"%s\"", NameOf(*page)); }));
}

Options_BaseGizmo* PickGizmoFromList(const Options_Layer* layer, const Options_Page* page) {
    std::vector<Options_BaseGizmo*> gizmos = optionsScreens->GetAllGizmos();
    std::erase_if(gizmos, [&](const Options_BaseGizmo* gizmo) {
        return !(page && gizmo->page ? gizmo->page == page : layer && gizmo->layer == layer);
    });
    if (gizmos.empty()) return ShowSystemMessage("No Gizmos found!"), nullptr;
    const auto describe = [](const Options_BaseGizmo* gizmo) {
        return FormatText("%s - \"%s\" - \"%s\" - \"%s\"", gizmo->page ? "PG" : "LG",
                          gizmo->page ? NameOf(*gizmo->page) : NameOf(*gizmo->layer), gizmo->typeName.c_str(),
                          NameOf(*gizmo));
    };
    Options_BaseGizmo* const picked = Unwrap(
        Pick({"Select A Gizmo from the list: (prefixes are as follows)", "LG - Gizmo attached at Layer Level",
              "PG - Gizmo attached at Page Level", "Format: Prefix - Parent Name - Type - Name", ""},
             gizmos, describe));
    if (!picked) ShowIfVerbose("No gizmos attached to this layer, or none selected.");
    return picked;
}

Options_BaseGizmo* SelectGizmo() {
    Options_BaseGizmo *const pointedAt = optionsScreens->GetHoveredGizmo(), *selected = nullptr;
    BuilderMenu menu;
    menu.AddTitle("Options Editor - Select gizmo to edit");
    menu.AddHeaders({""});
    if (pointedAt)
        menu.Add(FormatText("\"%s\" type: \"%s\"", pointedAt->GetName().c_str(), pointedAt->typeName.c_str()),
                 [&] { selected = pointedAt; });
    else
        menu.AddHeaders({"Cursor Gizmo: -NONE-"});
    menu.Add("Pick Gizmo From List", [&] {
        if (Options_Layer* layer = PickLayer()) selected = PickGizmoFromList(layer, PickPage(layer));
    });
    menu.Add("Cancel");
    menu.RunOnce();
    return selected;
}

// --- what the tree is made with -------------------------------------------------------------------

std::optional<std::string> PickFont() {
    std::vector<std::string> names;
    for (const auto& font : optionsScreens->fonts) names.push_back(font->name);
    return PickText({"Select A Font From the list below", dashes}, names);
}

std::optional<std::string> PickArtworkBaseName() {
    constexpr const char* pattern = "*0000.BMP";
    DirectoryScan scan;
    scan.Scan(pattern, optionsScreens->host.GetOptionsFolder() + "Maps\\");
    std::vector<std::string> names;
    for (const std::string& path : scan) {
        const std::string file = UpperCase(GetPathFileName(path));
        names.push_back(file.substr(0, file.find(pattern + 1)));
    }
    return PickText({FormatText("The following base artwork (%s) was found", pattern), ""}, names);
}

std::optional<std::string> PickGizmoType() {
    std::vector<std::pair<const char*, std::string>> types;
    for (const std::string_view name : GetGenericTypeNames())
        if (CanCreateGenericGizmo(name)) types.emplace_back("Base", name);
    // A type of which the menus can hold only one widget is left out while they have that widget.
    for (int number = 0; const std::string_view name : optionsScreens->GetTypeNames())
        if (!optionsScreens->GetRegisteredGizmo(number++) && !name.empty()) types.emplace_back("App", name);
    const auto* picked = Pick({"Select a gizmo type:", dashes}, types, [](const auto& type) {
        return FormatText("%s - %s", type.first, type.second.c_str());
    });
    return picked ? std::optional(picked->second) : std::nullopt;
}

Options_GizmoBaseAttributes* PickAttributeSet() {
    const std::vector<Options_BaseGizmo*> gizmos = optionsScreens->GetAllGizmos();
    const auto describe = [&](const auto& set) {
        const auto uses = int(std::ranges::count(gizmos, set.get(), &Options_BaseGizmo::attributes));
        return FormatText("%s (%d use%s)", set->name.c_str(), uses, uses == 1 ? "" : "s");
    };
    return Unwrap(Pick({"Select an attribute set from the list below", dashes}, optionsScreens->attributeSets,
                       describe));
}
