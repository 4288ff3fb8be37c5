// What the texts of the monitor say of the current session.
#pragma once

#include <string>

[[nodiscard]] std::string DescribeSession();      // "QUALIFYING 2 (PRIVATE)"
[[nodiscard]] std::string DescribeSessionTime();  // what is left of it, or in a race what is done
[[nodiscard]] std::string DescribePlayersFastestLap();
[[nodiscard]] std::string DescribePlayersTotalTime();
