// The two scripts that the menus are read from. Whatever is defined in one is written back to it.
#pragma once

enum class ScriptFile { ui, core };
