// What the texts of the monitor say of the current session.
#pragma once

#include <string>

[[nodiscard]] std::string DescribeSession();      // "QUALIFYING 2 (PRIVATE)"
[[nodiscard]] std::string DescribeSessionTime();  // how much of the session is left, or of a race done
[[nodiscard]] std::string DescribePlayersFastestLap();
[[nodiscard]] std::string DescribePlayersTotalTime();
