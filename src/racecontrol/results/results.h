// What other parts of the program add to the results of a session.
#pragma once

#include <string>
#include <string_view>

// Adds an entry to the session's stream, from any thread. The content is escaped here; the caller escapes the
// values of the attributes.
void AddResultsStreamEntry(std::string_view element, std::string_view attributes, std::string_view content);

// Makes any bytes the text of an element or attribute, in UTF-8; cut after some 500 characters.
[[nodiscard]] std::string EscapeXmlText(std::string_view text);

void WriteRaceDataFile();  // the plain summary that "+racedata" asks for
