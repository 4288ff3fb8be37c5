// List menus that let a maker of menus choose a part of them. Each gives none after Escape.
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
[[nodiscard]] Options_Page* PickPage(Options_Layer* layer = nullptr);  // without a layer, that is asked for
// The layer's own, and those of the page; without a page, of all its pages.
[[nodiscard]] Options_BaseGizmo* PickGizmoFromList(const Options_Layer* layer, const Options_Page* page);
[[nodiscard]] Options_BaseGizmo* SelectGizmo();  // the one under the pointer, or one from a list
[[nodiscard]] std::optional<std::string> PickText(std::vector<std::string> headers,
                                                  const std::vector<std::string>& texts);
[[nodiscard]] std::optional<std::string> PickFont();
[[nodiscard]] std::optional<std::string> PickArtworkBaseName();
[[nodiscard]] std::optional<std::string> PickGizmoType();
[[nodiscard]] Options_GizmoBaseAttributes* PickAttributeSet();

void EditActions(ActionList& actions, std::string_view label);
void ShowIfVerbose(std::string_view text);
