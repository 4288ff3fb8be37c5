// What a reading of the scripts has to say: problems in "osc.err", and the tree in "osc.information".
#pragma once

#include <string>
#include <string_view>

#include "foundation/smartfile.h"

class MenuHost;

class ScriptLog {
  public:
    enum Level { undefined, warning, error, critical };

    explicit ScriptLog(MenuHost& menuHost);  // the logs of the last reading go

    void ReportError(std::string_view text, Level level, int lineNumber);  // an error ends the program
    void LogInformation(std::string_view text, int depth);

  private:
    MenuHost& host;
    std::string errorPath;
    SmartFile errors, information;
};
