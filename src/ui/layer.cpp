#include "ui/layer.h"

#include <algorithm>

Options_Page& Options_Layer::AddPage(std::unique_ptr<Options_Page> page) {
    page->owner = owner;
    page->parent = this;
    page->SetRect(*this);
    if (pages.empty()) currentPage = page.get();
    return *pages.emplace_back(std::move(page));
}

std::unique_ptr<Options_Page> Options_Layer::RemovePage(const Options_Page* page) {
    const auto found = std::ranges::find(pages, page, &std::unique_ptr<Options_Page>::get);
    if (found == pages.end()) return nullptr;
    std::unique_ptr<Options_Page> removed = std::move(*found);
    pages.erase(found);
    if (currentPage == page) {
        currentPage = pages.empty() ? nullptr : pages.front().get();
        RequestPageEnter();
    }
    return removed;
}

void Options_Layer::SetCurrentPage(Options_Page* page) {
    if (page) currentPage = page;
}

Options_BaseGizmo& Options_Layer::AddGizmo(GizmoPointer gizmo) {
    gizmo->Attach(owner, this, nullptr);
    gizmo->MoveBy(left, top);
    return *gizmos.emplace_back(std::move(gizmo));
}

bool Options_Layer::ShowsGizmo(const Options_BaseGizmo* gizmo) const {
    const auto holds = [&](const GizmoList& list) {
        return std::ranges::count(list, gizmo, &GizmoPointer::get) > 0;
    };
    return holds(gizmos) || (currentPage && holds(currentPage->gizmos));
}

bool Options_Layer::Contains(int x, int y) const {
    const OptionsSurface* picture = currentPage ? currentPage->GetBackground() : nullptr;
    return picture && Holds({x, y}) &&
           At(currentPage->left, currentPage->top, picture->width - 1, picture->height - 1).Holds({x, y});
}

// A widget that is entered here may show another page. That one is then due, and is entered by the next call.
bool Options_Layer::ProcessPageEnter() {
    if (changingPage || !std::exchange(pageEnterPending, false)) return false;
    changingPage = true;
    Options_Page* const page = currentPage;
    for (const GizmoPointer& gizmo : gizmos) gizmo->OnPageEnter();
    if (page) page->EnterGizmos();
    changingPage = false;
    return true;
}

// Does nothing before the page has been entered: its widgets take their values then, and have nothing to
// store yet.
void Options_Layer::ApplyAll() {
    if (changingPage || pageEnterPending) return;
    changingPage = true;
    Options_Page* const page = currentPage;
    for (const GizmoPointer& gizmo : gizmos) gizmo->Apply();
    if (page)
        for (const GizmoPointer& gizmo : page->GetFinalPage().gizmos) gizmo->Apply();
    changingPage = false;
}

void Options_Layer::Update() {
    if (currentPage) currentPage->UpdateGizmos();
    for (const GizmoPointer& gizmo : gizmos) gizmo->Update();
}

void Options_Layer::Draw() {
    if (!visible) return;
    const auto hides = [](const GizmoList& list) {
        return std::ranges::any_of(list, &Options_BaseGizmo::HidesPageBackground);
    };
    if (currentPage) currentPage->Draw(!hides(gizmos) && !hides(currentPage->gizmos));
    for (const GizmoPointer& gizmo : gizmos) gizmo->DrawFrame();
}
