// The text of a script that reads back as the screen manager's tree.
#pragma once

#include <string>
#include <vector>

#include "ui/script/oscreader.h"

struct WrittenScript {
    std::string text;
    std::vector<std::string> pageNames;
};

// All that belongs to that one of the two scripts.
[[nodiscard]] WrittenScript WriteTree(Options_Screens& screens, const ScriptRecord& record, ScriptFile file);
