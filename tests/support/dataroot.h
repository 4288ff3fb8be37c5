// A fresh start folder for a test that needs the game: `DataRoot` prepares it and makes the components on it.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "game/components.h"

// An empty folder that is the working folder while it lives, with "Core\data.path" naming itself.
class StartFolder {
  public:
    StartFolder();
    ~StartFolder();
    StartFolder(const StartFolder&) = delete;
    StartFolder& operator=(const StartFolder&) = delete;

    // Paths below the folder, with slashes.
    void WriteFile(std::string_view path, std::string_view content) const;
    std::string ReadFile(std::string_view path) const;  // "" when missing
    void AddExampleContent() const;                     // the example mod, with what its tools generate

    const std::filesystem::path folder;

  private:
    std::filesystem::path previous;
};

struct DataRoot : StartFolder {
    DataRoot();
    std::string ReadTrace() const;  // the trace log so far
    std::optional<Components> components;
};
