// The results document of a session.
#pragma once

#include <string_view>

// Adds an entry to the session's stream.
void AddResultsStreamEntry(std::string_view element, std::string_view attributes, std::string_view content);
