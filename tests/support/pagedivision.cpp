/*
 * Reads a menu script into a tree of lines and blocks, deals its pages and widgets out anew among
 * layers, and writes the tree back as text. `DividePages` parts the layers from the items around
 * them and hands them to `SetApart`, `PutTogether` or `Halve`. These work on copies and move items
 * with `Take`, which removes from a list what it returns. Comments and empty lines of the script
 * are lost on the way.
 */
#include "support/pagedivision.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <vector>

#include "foundation/text.h"

namespace {

// A line of a script, or a line with the block in braces below it.
struct Item {
    std::string head;
    std::vector<Item> block{};
    // Tells an empty block from none, so that its braces are written back too.
    bool hasBlock = false;

    // The equals sign must follow at once: `PAGE="MAIN"` is a page, `PAGES="MAIN"` is not.
    bool Is(std::string_view key) const { return head.starts_with(std::string(key) + '='); }
};

// Reads the items up to the end of the text, or of the block that it begins in.
std::vector<Item> ReadItems(std::string_view& text) {
    std::vector<Item> items;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string line(TrimBlanks(text.substr(0, end)));
        // Shortens the caller's view, so a nested call goes on where the outer one stopped, and
        // the outer one resumes behind the closing brace. The last line may lack its line break,
        // hence the limit.
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line == "}") break;
        // The block goes to the item read last, so an opening brace must have an item before it in
        // the same block.
        if (line == "{")
            items.back().block = ReadItems(text), items.back().hasBlock = true;
        else if (!line.empty() && !line.starts_with("//"))
            items.push_back({line});
    }
    return items;
}

std::string WriteItems(const std::vector<Item>& items) {
    std::string text;
    for (const Item& item : items) {
        text += item.head + '\n';
        if (item.hasBlock) text += "{\n" + WriteItems(item.block) + "}\n";
    }
    return text;
}

std::vector<Item> Take(std::vector<Item>& items, const auto& isWanted) {
    // Gathers the wanted items at the end, with both groups in their old order. They are copied
    // before the erasure, which ends the life of the range.
    const auto wanted =
        std::ranges::stable_partition(items, [&](const Item& item) { return !isWanted(item); });
    std::vector<Item> taken(wanted.begin(), wanted.end());
    items.erase(wanted.begin(), wanted.end());
    return taken;
}

void Append(std::vector<Item>& items, const std::vector<Item>& more) {
    items.insert(items.end(), more.begin(), more.end());
}

bool IsPage(const Item& item) { return item.Is("PAGE"); }
bool IsName(const Item& item) { return item.Is("NAME"); }
bool IsGizmo(const Item& item) { return item.Is("GIZMO"); }
// Buttons that stay on the first page: the one to the next session passes over skipped sessions while it is
// shown, set-ups are dropped on the one that deletes them, and a whisper is typed beside its button.
constexpr std::string_view fixedButtons[] = {"APP_Button_NextSession", "APP_Button_Garage_ToDeleteSetup",
                                             "APP_Button_Whisper"};

bool IsButton(const Item& item) {
    const auto isIt = [&](std::string_view type) { return ContainsNoCase(item.head, type); };
    return IsGizmo(item) && std::ranges::none_of(fixedButtons, isIt) &&
           (ContainsNoCase(item.head, "APP_Button_") || ContainsNoCase(item.head, "Generic_Button_Normal"));
}

// Without its pages and name the layer holds just what its pages share, and each page gets a copy
// of that. A layer with three pages becomes three layers with the same head; one without pages
// yields none.
std::vector<Item> SetApart(Item layer) {
    const std::vector<Item> pages = Take(layer.block, IsPage);
    Take(layer.block, IsName);
    std::vector<Item> layers;
    for (const Item& page : pages) layers.emplace_back(layer).block.push_back(page);
    return layers;
}

std::vector<Item> PutTogether(const std::vector<Item>& layers) {
    Item all{"LAYER=\"NORMAL\"", {}, true};
    for (Item layer : layers) {
        std::vector<Item> pages = Take(layer.block, IsPage);
        Take(layer.block, IsName);
        // What a layer showed on all its pages moves into each of them, since in the common layer
        // it would show on the pages of other layers as well.
        for (Item& page : pages) Append(page.block, layer.block);
        Append(all.block, pages);
    }
    return {all};
}

Item Halve(Item layer) {
    for (Item& page : Take(layer.block, IsPage)) {
        const std::vector<Item> buttons = Take(page.block, IsButton);
        // Copied after the buttons are out, so the second half keeps the page's other lines but
        // none of its widgets, and then gets the buttons alone.
        Item second = page;
        Take(second.block, IsGizmo);
        // Goes in before the closing quote: `NAME="MAIN"` becomes `NAME="MAIN BUTTONS"`, the
        // ending that `MenuUser::Page` cuts off again.
        for (Item& key : second.block)
            if (IsName(key)) key.head.insert(key.head.size() - 1, secondHalf);
        Append(second.block, buttons);
        Append(layer.block, {page, second});
    }
    return layer;
}

}  // namespace

PageDivision GetUsualPageDivision() {
    const char* const name = std::getenv("KELVANE_MENU_PAGES");
    const std::string_view names[] = {"", "apart", "together", "halves"};
    // The names must stand in the order of `PageDivision`, as the index found becomes the value:
    // "halves" is at 3.
    const auto found = std::ranges::find(names, std::string_view(name ? name : ""));
    if (found == std::end(names)) throw std::runtime_error("KELVANE_MENU_PAGES: apart, together or halves");
    return PageDivision(found - names);
}

std::string DividePages(std::string_view script, PageDivision division) {
    std::vector<Item> items = ReadItems(script);
    // What begins with SYSTEMFONT stays behind the layers, whichever way they are divided; without
    // such an item `closing` is empty.
    const auto end = std::ranges::find_if(items, [](const Item& item) { return item.Is("SYSTEMFONT"); });
    std::vector<Item> closing(end, items.end());
    items.erase(end, items.end());
    const std::vector<Item> layers = Take(items, [](const Item& item) { return item.Is("LAYER"); });
    // `layers` keeps the dialogs, while `normal` loses them to `modal`. Only `apart` divides
    // dialogs too; `together` and `halves` append them whole.
    std::vector<Item> normal = layers;
    const std::vector<Item> modal =
        Take(normal, [](const Item& item) { return ContainsNoCase(item.head, "MODAL"); });
    switch (division) {
        case PageDivision::asWritten:
            Append(items, layers);
            break;
        case PageDivision::apart:
            for (const Item& layer : layers) Append(items, SetApart(layer));
            break;
        case PageDivision::together:
            Append(items, PutTogether(normal));
            Append(items, modal);
            break;
        case PageDivision::halves:
            for (const Item& layer : normal) items.push_back(Halve(layer));
            Append(items, modal);
            break;
    }
    Append(items, closing);
    return WriteItems(items);
}
