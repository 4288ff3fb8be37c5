#include "ui/script/scriptlog.h"

#include "foundation/text.h"
#include "platform/system.h"
#include "ui/menuhost.h"

ScriptLog::ScriptLog(MenuHost& menuHost) : host(menuHost), errorPath(host.GetLogFolder() + "osc.err") {
    platform::RemoveFile(errorPath);
    (void)information.OpenWrite(host.GetLogFolder() + "osc.information");  // the menus work without this file
}

void ScriptLog::ReportError(std::string_view text, Level level, int lineNumber) {
    constexpr const char* levelNames[] = {"Undefined Error", "Warning", "Error", "Critical Error"};
    constexpr size_t longestMessage = 127;
    std::string entry = FormatText("OSC %s on line %d : ", levelNames[level], lineNumber);
    entry.append("\"").append(text).append(level == warning ? "\" --Attempting to Continue\n" : "\"\n");
    if (errors.IsOpen() || errors.OpenWrite(errorPath)) errors.Printf("%s\n", entry.c_str());
    if (level < error) return;
    errors.Close(), information.Close();
    host.ShowMessageBox("Options Error", entry.substr(0, longestMessage));
    host.EndWithError();
}

void ScriptLog::LogInformation(std::string_view text, int depth) {
    const std::string prefix(4 * size_t(depth), depth == 1 ? '*' : ' ');
    if (information.IsOpen()) information.Printf("%s%s\n", prefix.c_str(), std::string(text).c_str());
}
