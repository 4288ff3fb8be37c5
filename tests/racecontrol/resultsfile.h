// The last results file, as xmllint reads it.
#pragma once

#include <cstdio>
#include <string>

#include "platform/system.h"
#include "racecontrol/steward.h"

// What an XPath expression gives, or what is wrong with the file.
inline std::string AskResults(const std::string& expression) {
    const std::string command =
        "xmllint --xpath \"" + expression + "\" '" + platform::DiskPath(steward->lastResultsFile) + "' 2>&1";
    std::string answer;
    FILE* pipe = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) answer += char(c);
    pclose(pipe);
    if (answer.ends_with('\n')) answer.pop_back();
    return answer;
}

inline double AskNumber(const std::string& expression) {
    return std::stod(AskResults("number(" + expression + ")"));
}
