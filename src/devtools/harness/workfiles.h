// Where the test tools keep their files, and how they tell of trouble with them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

[[nodiscard]] std::string GetToolFile(std::string_view name);
void CreateToolFolders();

// Ten backups of a file that are written in turn, beginning at a random one.
class BackupSlots {
  public:
    [[nodiscard]] std::string NextPath(std::string_view name);

  private:
    std::optional<int> last;
};

// The message goes to the log and into a bar that stays until it is closed.
void ShowErrorBar(std::string_view message);
