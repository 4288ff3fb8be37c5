// The builder's menus for a bar of tabs: its looks, and the tabs themselves.
#include <algorithm>

#include "foundation/text.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/script/customfields.h"
#include "ui/widgets/tabnavbar.h"
#include "ui/widgets/textinputbox.h"

namespace {

constexpr size_t longestAnswer = 127;
constexpr const char* tabBarTitle = "Options Editor - Tab Nav Bar Custom Data";

// The rows point at members of `look` itself, so `look` must outlive the menu. The prompt tells
// the user whether one number is expected or the four parts of a colour.
void AddLookEntries(BuilderMenu& menu, TabLook& look) {
    constexpr std::string_view one = "Enter new Value:", four = "Enter new Values (A,R,G,B):";
    const CustomField fields[] = {{{}, &look.width, "Tab Width  ", one},
                                  {{}, &look.height, "Tab Height ", one},
                                  {{}, &look.spaceHorizontal, "Tab Space Horizontal ", one},
                                  {{}, &look.spaceVertical, "Tab Space Vertical ", one},
                                  {{}, &look.box.notSelected, "Color - Not Selected (ARGB) ", four},
                                  {{}, &look.box.selected, "Color - Selected (ARGB) ", four},
                                  {{}, &look.box.rollover, "Color - Rollover  (ARGB) ", four},
                                  {{}, &look.box.disabled, "Color - Disabled  (ARGB) ", four},
                                  {{}, &look.rolloverPulseTime, "Rollover Pulse Time ", one, 3},
                                  {{}, &look.fontScale, "Font Scale ", one, 3},
                                  {{}, &look.font.notSelected, "Font Color - Not Selected (ARGB) ", four},
                                  {{}, &look.font.selected, "Font Color - Selected (ARGB) ", four},
                                  {{}, &look.font.rollover, "Font Color - Rollover (ARGB) ", four},
                                  {{}, &look.font.disabled, "Font Color - Disabled (ARGB) ", four}};
    AddCustomFields(menu, fields);
    menu.Add("Texture (" + look.texture + ')', [&] {
        const std::string answer = PromptForText(
            {}, "Enter Texture Name (map must be texture sized, type \" \" for none):", longestAnswer);
        // An empty answer, as after Escape, leaves the texture alone. That is why a single space
        // has to stand for "no texture".
        if (!answer.empty()) look.texture = answer == " " ? "" : answer;
    });
}

// Edits the tree of tabs by recursion: a tab's menu opens the menu of a child, and leaving that
// returns to the parent's menu, which is then built anew. It refers to the bar without owning it
// and so must not outlive it.
class TabEditor {
  public:
    explicit TabEditor(Options_TabNavBar& navBar) : bar(navBar) {}
    void Edit(OptionsNavTab& tab);

  private:
    void AddOwnEntries(BuilderMenu& menu, OptionsNavTab& tab);
    void AddFollowerEntries(BuilderMenu& menu, OptionsNavTab& tab);
    // Lays the tabs out anew. That also places the widgets that follow a tab.
    void LayOut() { bar.LayoutTabs(*bar.root, bar.left, bar.top, false); }

    Options_TabNavBar& bar;
};

// The list holds owning pointers, so the projection compares their addresses with that of the tab.
// The tab must have a parent, which rules out the root.
auto FindAmongSiblings(const OptionsNavTab& tab) {
    return std::ranges::find(tab.parent->children, &tab, &std::unique_ptr<OptionsNavTab>::get);
}

void Rename(OptionsNavTab& tab) {
    const std::string name = PromptForText({}, "Enter new Name:", longestAnswer);
    if (name.empty()) return;
    // The parent refers to its chosen child by name. The comparison must come before the tab takes
    // its new name, or the old one could no longer be recognised.
    if (tab.parent->autoSelectChild == tab.name) tab.parent->autoSelectChild = name;
    tab.name = name;
}

void ChooseAutoSelectChild(OptionsNavTab& tab) {
    std::vector<std::string> names{""};
    for (const auto& child : tab.children) names.push_back(child->name);
    if (const int chosen = RunMenu(names, 0); chosen >= 0) tab.autoSelectChild = names[size_t(chosen)];
}

// The root tab only holds the other tabs and is never shown, so it has no name or tooltip to edit.
void TabEditor::AddOwnEntries(BuilderMenu& menu, OptionsNavTab& tab) {
    // For the root this gives an empty action: the entry stays in the menu but does nothing. It
    // also keeps the actions that use tab.parent away from a null pointer.
    const auto unlessRoot = [&](BuilderMenu::Action action) {
        return tab.parent ? action : BuilderMenu::Action();
    };
    menu.Add("Edit name", unlessRoot([&] { Rename(tab); }));
    menu.Add("Change ToolTip (" + tab.toolTip + ')', unlessRoot([&] {
                 const std::string answer = PromptForText({}, "Enter Tool Tip:", longestAnswer);
                 if (!answer.empty()) tab.toolTip = answer;
             }));
    menu.Add("Add tab", [&] {
        const OptionsNavTab& child = tab.AddChild("NewTab");
        // The first child becomes the one selected automatically; later ones leave the choice as
        // it is.
        if (tab.children.size() == 1) tab.autoSelectChild = child.name;
        LayOut();
    });
    menu.Add("Move to front", unlessRoot([&] {
                 // Rotating the range up to and including the tab brings it to the front and keeps
                 // the others in order: moving C in A, B, C gives C, A, B. Only the owning
                 // pointers move, so references to the tabs stay valid.
                 std::rotate(tab.parent->children.begin(), FindAmongSiblings(tab),
                             FindAmongSiblings(tab) + 1);
                 tab.parent->autoSelectChild = tab.name;
                 LayOut();
             }));
    // Deleting destroys the tab that this menu is about. AddLast therefore ends the menu, so that
    // it is not built again from a dead tab, and the parent's menu follows with its new list of
    // children.
    if (tab.parent)
        menu.AddLast("Delete", [&] { tab.parent->children.erase(FindAmongSiblings(tab)); });
    else
        menu.Add("Delete");
    menu.Add("Edit Actions", unlessRoot([&] { EditActions(tab.actions, "release"); }));
}

void TabEditor::AddFollowerEntries(BuilderMenu& menu, OptionsNavTab& tab) {
    // Both entries flip one bit and leave the other alone. The bit is copied into the action
    // because the loop variable is gone when the action runs.
    for (const auto& [when, bit] : {std::pair("unselect", OptionsNavTab::visibleOnUnselect),
                                    {"select", OptionsNavTab::visibleOnSelect}})
        menu.Add(FormatText("toggle visible on %s (%s)", when, tab.visibility & bit ? "on" : "off"),
                 [&tab, bit = bit] { tab.visibility ^= bit; });
    menu.Add("Add a follower gizmo (" + (tab.friendName.empty() ? "NONE" : tab.friendName) + ')', [&] {
        Options_BaseGizmo* const follower = PickGizmoFromList(bar.layer, nullptr);
        // Without a choice the present follower is kept.
        if (!follower) return;
        tab.follower = follower, tab.friendName = follower->GetName();
        // The place is kept as a distance from the tab, so that the follower can move with it: a
        // widget at 300 and a tab at 100 give 200.
        tab.friendX = follower->left - tab.x, tab.friendY = follower->top - tab.y;
    });
}

void TabEditor::Edit(OptionsNavTab& tab) {
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({tabBarTitle, "-- Parent Tab: " + tab.name + " --"});
        AddOwnEntries(menu, tab);
        AddFollowerEntries(menu, tab);
        menu.Add("Auto Select Child: " + tab.autoSelectChild, [&] { ChooseAutoSelectChild(tab); });
        // This heading has to be an entry without an action, since lines that are not entries may
        // only stand before the first entry.
        if (!tab.children.empty()) menu.Add("-- Child tabs: --");
        // The action captures the child itself and not the loop variable, which no longer exists
        // when the entry is chosen.
        for (const auto& child : tab.children)
            menu.Add(child->name, [this, &inner = *child] { Edit(inner); });
    });
}

}  // namespace

bool Options_TabNavBar::EditCustomData() {
    // Used after changes instead of `OnLoaded`, which would perform the actions of the first tab, and so
    // leave the page.
    const auto layOut = [&] {
        // The open tab may have been deleted in the menus, so the pointer to it is dropped before
        // anything is laid out.
        openTab = nullptr;
        LayoutTabs(*root, left, top, false);
        ResetRows();
    };
    // The menus below dereference the root, so a bar that has none yet is loaded first.
    if (!root) OnLoaded();
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({tabBarTitle});
        AddLookEntries(menu, look);
        menu.Add("Update Visuals", layOut);
        // The layout runs after the whole tab editor has been left, and so covers deletions too,
        // which do not lay out the tabs themselves. No entry ends this outer menu; Escape does.
        menu.Add("Edit Tabs", [&] { TabEditor(*this).Edit(*root), layOut(); });
    });
    return true;
}
