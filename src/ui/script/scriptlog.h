// The logs of a reading of the scripts: problems go to "osc.err", and an outline of the tree to
// "osc.information".
#pragma once

#include <string>
#include <string_view>

#include "foundation/smartfile.h"

class MenuHost;

class ScriptLog {
  public:
    enum Level { undefined, warning, error, critical };

    explicit ScriptLog(MenuHost& menuHost);  // deletes the logs of the last reading

    // An error or worse ends the program.
    void ReportError(std::string_view text, Level level, int lineNumber);
    void LogInformation(std::string_view text, int depth);

  private:
    MenuHost& host;
    std::string errorPath;
    SmartFile errors, information;
};
