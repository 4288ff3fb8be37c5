#include "screens/appoptions.h"

#include "screens/menustate.h"
#include "screens/widgetfactory.h"
#include "ui/menucommands.h"

GizmoPointer AppOptions::CreateGizmo(std::string_view typeName) {
    const std::optional<WidgetType> type = FindWidgetType(typeName);
    if (!type || uniqueWidgets[*type]) return nullptr;
    GizmoPointer widget = CreateWidget(*type);
    if (IsUniqueWidgetType(*type)) uniqueWidgets[*type] = widget.get();
    return widget;
}

Options_BaseGizmo* AppOptions::GetRegisteredGizmo(int typeIndex) const {
    return typeIndex >= 0 && typeIndex < widgetTypeCount ? uniqueWidgets[size_t(typeIndex)] : nullptr;
}

void AppOptions::ForgetGizmo(const Options_BaseGizmo& gizmo) {
    std::ranges::replace(uniqueWidgets, &gizmo, nullptr);
    Options_Screens::ForgetGizmo(gizmo);
}

int AppOptions::RunCode(std::string_view command, Options_BaseGizmo& gizmo) {
    return ::RunCode(command, &gizmo);
}

// The page before may have cancelled its choice, and may have been left with its carousel in motion.
void AppOptions::OnPageEntered() {
    menuState.PageOutAction = PageAction::normal;
    menuState.CarouselScrolling = false;
}

int AppOptions::SetStatusText(std::string_view text) {
    constexpr int longest = 127;
    statusText = CopyStringN(text, longest);
    return int(statusText.size());
}
