// Writes the text of a script, from which the screen manager's tree can be read again.
#pragma once

#include <string>
#include <vector>

#include "ui/script/oscreader.h"

struct WrittenScript {
    std::string text;
    std::vector<std::string> pageNames;
};

// Writes everything that belongs to the given one of the two scripts.
[[nodiscard]] WrittenScript WriteTree(Options_Screens& screens, const ScriptRecord& record, ScriptFile file);
