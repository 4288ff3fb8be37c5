// The way from page to page and back, and the layers that lie over each other.
#include <algorithm>

#include "foundation/tracelog.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/optionsscreens.h"

namespace {
constexpr int arrowCursor = 0, busyCursor = 1;
}  // namespace

bool Options_Screens::ShowPage(Options_Page* page, bool remember) {
    constexpr size_t longestHistory = 8;
    if (Options_Layer* leaving = GetTopLayer()) {
        if (remember && leaving->GetCurrentPage()) {
            if (history.size() == longestHistory) history.erase(history.begin());
            history.push_back(leaving->GetCurrentPage());
        }
        leaving->ApplyAll();
    }
    const auto holder = std::ranges::find_if(layers, [&](const auto& layer) {
        return std::ranges::count(layer->pages, page, &std::unique_ptr<Options_Page>::get) > 0;
    });
    const bool found = holder != layers.end();
    if (found) {
        TRACE(2, "Page shown: %s", page->GetName().c_str());
        PushLayer(**holder);
        (*holder)->SetCurrentPage(page);
    }
    if (Options_Layer* top = GetTopLayer()) {
        if (!top->ShowsGizmo(keyFocus)) ReleaseKeyFocus(true);
        top->RequestPageEnter();
    }
    SetCursor(busyCursor);
    return found;
}

bool Options_Screens::GoToPage(std::string_view name) {
    Options_Page* page = FindPage(name);
    return page && ShowPage(page);
}

bool Options_Screens::GoBack() {
    if (history.empty()) return false;
    Options_Page* const page = history.back();
    history.pop_back();
    const Options_Layer* const leaving = GetTopLayer();
    ShowPage(page, false);
    // The way back leads out of a dialog. It is taken off the stack, else it would still be seen behind a
    // small page.
    if (leaving && leaving != GetTopLayer() && leaving->GetType() == Options_Layer::modal)
        RemoveLayerFromStack(*leaving);
    return true;
}

void Options_Screens::KeepOnlyDuePages() {
    std::erase_if(stack, [](const Options_Layer* layer) { return !layer->IsPageDue(); });
    std::erase_if(history, [&](const Options_Page* page) {
        return !std::ranges::count(stack, page, &Options_Layer::GetCurrentPage);
    });
}

// At most a few pages are entered in a frame, since pages that lead to each other in a circle would hang the
// program. No page is entered while a session ends: the track is still loaded, which the main pages do not
// expect.
void Options_Screens::EnterShownPage() {
    constexpr int mostInARow = 8;
    for (int i = 0; i < mostInARow && menuResult != MenuResult::sessionEnded; ++i) {
        if (!GetTopLayer() || !GetTopLayer()->ProcessPageEnter()) return;
        SetCursor(arrowCursor);
        OnPageEntered();
    }
}

void Options_Screens::RefreshTopLayer() {
    for (const GizmoPointer& gizmo : screenGizmos) gizmo->Update();
    EnterShownPage();
    if (Options_Layer* top = GetTopLayer()) top->Update();
}

void Options_Screens::PushLayer(Options_Layer& layer) {
    RemoveLayerFromStack(layer);
    stack.push_back(&layer);
}

Options_Layer* Options_Screens::PopLayer() {
    Options_Layer* const top = GetTopLayer();
    if (stack.size() <= 1) return top;
    stack.pop_back();
    // The focus may be on a text box of the layer that has gone, which would go on taking the keys unseen.
    if (top->ShowsGizmo(keyFocus)) ReleaseKeyFocus();
    return top;
}

void Options_Screens::RemoveLayerFromStack(const Options_Layer& layer) { std::erase(stack, &layer); }

bool Options_Screens::DropPopups() {
    const auto popupOnTop = [&] { return !stack.empty() && stack.back()->GetType() == Options_Layer::modal; };
    const bool any = popupOnTop();
    while (popupOnTop() && stack.size() > 1) {
        // One dialog may have led to the next. Going back must not open any of them again.
        for (const auto& page : stack.back()->pages) std::erase(history, page.get());
        PopLayer();
    }
    return any;
}

Options_Page* Options_Screens::GetCurrentPage() const {
    return stack.empty() ? nullptr : stack.back()->GetCurrentPage();
}

std::string_view Options_Screens::GetCurrentPageName() const {
    const Options_Page* page = GetCurrentPage();
    return page ? page->GetName() : std::string_view();
}
