// A fresh start folder for a test that needs the game: `DataRoot` prepares it and makes the components on it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "game/components.h"
#include "support/tempfolder.h"

// A temporary folder with "Core\data.path" naming itself.
struct StartFolder : TempFolder {
    StartFolder();
    // Lays the example mod, with what its tools generate, into this folder or its sub-folder `where`.
    void AddExampleContent(const std::string& where = "") const;
};

struct DataRoot : StartFolder {
    DataRoot();
    std::string ReadTrace() const;  // the trace log so far
    std::optional<Components> components;
};
