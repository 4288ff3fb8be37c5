#include "screens/multiplayer/passwords.h"

void TypedPasswords::ShowFor(std::string_view server) {
    const bool typedFirst = shownFor.empty() && server != ownGame && !shown.empty();
    const bool typedElsewhere = shown != lastSeen;
    if (server != shownFor && !typedFirst && !typedElsewhere) {
        const auto own = known.find(server);
        shown = own == known.end() ? "" : own->second;
    }
    KeepFor(server);
}

void TypedPasswords::KeepFor(std::string_view server) {
    shownFor = server;
    lastSeen = shown;
    if (!shownFor.empty()) known[shownFor] = shown;
}
