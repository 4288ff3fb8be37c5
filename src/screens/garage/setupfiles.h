// The player's setup files as the garage handles them: by their names in the folder that `setupBrowser`
// shows. Whatever fails says so in the message line.
#pragma once

#include <optional>
#include <string>
#include <string_view>

inline constexpr std::string_view setupFileDrag = "Garage Setting File";  // its payload is such a name

[[nodiscard]] std::string GetSetupFilePath(std::string_view name);
// What stands behind the name in a list: how well the file suits the player's car. None for one that is left
// out.
[[nodiscard]] std::optional<std::string> RemarkOnSetupFile(std::string_view name);

bool LoadPlayerSetup(std::string_view name);  // the setup stays as it is when that fails
bool LoadComparisonSetup(std::string_view name);
bool SavePlayerSetup(std::string_view name);
bool DeleteSetupFile(std::string_view name);
bool MakeSetupFileDefault(std::string_view name);
bool CopySetupFile(std::string_view name, std::string_view toFolder);
