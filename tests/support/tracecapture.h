// What the code under test writes to the trace log.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "foundation/smartfile.h"
#include "foundation/tracelog.h"
#include "support/tempfolder.h"

class TraceCapture {
  public:
    TraceCapture() {
        Restart();
        Restart();  // the first log also has what was written before it
    }
    ~TraceCapture() { TraceLog::Close(); }

    void Restart() { TraceLog::Open(folder.Path(), ""); }
    // The entries since the start, without their source position.
    std::vector<std::string> Lines() const {
        constexpr size_t positionLength = 19;
        std::vector<std::string> lines;
        SmartFile file;
        if (!file.OpenRead(folder.Path() + "trace.txt")) return lines;
        for (std::string line; file.Gets(line);)
            if (line.size() > positionLength && line.find("Command line: ") == std::string::npos)
                lines.push_back(line.substr(positionLength));
        return lines;
    }
    long Count(std::string_view part) const {
        const std::vector<std::string> lines = Lines();
        return std::count_if(lines.begin(), lines.end(),
                             [&](const std::string& line) { return line.find(part) != std::string::npos; });
    }

  private:
    TempFolder folder;
};
