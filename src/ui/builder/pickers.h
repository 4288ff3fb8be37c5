// List menus in which a maker of menus chooses a widget, a page, a font and the like. After Escape they give
// null or nothing.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/clickactions.h"

class Options_GizmoBaseAttributes;
class Options_Layer;
class Options_Page;

[[nodiscard]] Options_Layer* PickLayer();
// Asks for the layer when none is given.
[[nodiscard]] Options_Page* PickPage(Options_Layer* layer = nullptr);
// Lists the layer's own widgets and those of the page; without a page, those of all the layer's pages.
[[nodiscard]] Options_BaseGizmo* PickGizmoFromList(const Options_Layer* layer, const Options_Page* page);
[[nodiscard]] Options_BaseGizmo* SelectGizmo();  // the widget under the pointer, or one from a list
[[nodiscard]] std::optional<std::string> PickText(std::vector<std::string> headers,
                                                  const std::vector<std::string>& texts);
[[nodiscard]] std::optional<std::string> PickFont();
[[nodiscard]] std::optional<std::string> PickArtworkBaseName();
[[nodiscard]] std::optional<std::string> PickGizmoType();
[[nodiscard]] Options_GizmoBaseAttributes* PickAttributeSet();

void EditActions(ActionList& actions, std::string_view label);
void ShowIfVerbose(std::string_view text);
