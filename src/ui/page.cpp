#include "ui/page.h"

#include <algorithm>

#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

Options_Page* Options_Page::ResolvePointer() const { return owner ? owner->FindPage(pagePointer) : nullptr; }

Options_Page& Options_Page::GetFinalPage() {
    std::vector<const Options_Page*> passed;
    Options_Page* page = this;
    while (Options_Page* next = page->ResolvePointer()) {
        passed.push_back(page);
        if (std::ranges::count(passed, next)) break;
        page = next;
    }
    return *page;
}

void Options_Page::SetBackground(OptionsSurface* surface, bool centre) {
    if (!surface) return;
    const auto middle = [](int difference) { return difference > 0 ? (difference + 1) / 2 : 0; };
    if (centre && parent)
        MoveTo(
            {middle(parent->Width()) - surface->width / 2, middle(parent->Height()) - surface->height / 2});
    background = {surface, At(left, top, surface->width, surface->height)};
}

Options_BaseGizmo& Options_Page::AddGizmo(GizmoPointer gizmo) {
    Options_Page& page = GetFinalPage();
    gizmo->Attach(owner, parent, &page);
    gizmo->MoveBy(page.left, page.top);
    return *page.gizmos.emplace_back(std::move(gizmo));
}

bool Options_Page::Draw(bool showBackground) {
    constexpr uint32_t nightBlue = 0x000010;
    const Options_Page& page = GetFinalPage();
    if (!page.GetBackground()) {
        if (!owner || !owner->host.DrawBusyIndicator()) FillPixels(GetMenuViewport(), nightBlue);
        return false;
    }
    if (showBackground) page.background.Draw();
    for (const GizmoPointer& gizmo : page.gizmos) gizmo->DrawFrame();
    return true;
}

void Options_Page::UpdateGizmos() {
    for (const GizmoPointer& gizmo : GetFinalPage().gizmos) gizmo->Update();
}

void Options_Page::EnterGizmos() {
    for (const GizmoPointer& gizmo : GetFinalPage().gizmos) gizmo->OnPageEnter();
}
