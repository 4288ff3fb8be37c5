// One widget in the text of a menu script.
#pragma once

#include <string_view>

#include "ui/location.h"

class Options_BaseGizmo;
class ScriptWriter;

// The widget's place is written relative to the corner of `holder`.
void WriteGizmo(ScriptWriter& out, const Options_BaseGizmo& gizmo, const MenuRect& holder,
                std::string_view blockKey = "Gizmo");
