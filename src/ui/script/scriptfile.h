// The two scripts that the menus are read from. Layers are written back to their own; attribute sets and
// fonts go to the core script when one of its layers uses them.
#pragma once

enum class ScriptFile { ui, core };
