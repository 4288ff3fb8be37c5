#include "screens/multiplayer/passwords.h"

void TypedPasswords::ShowFor(std::string_view server) {
    if (server == shownFor) return;
    const bool typedFirst = shownFor.empty() && server != ownGame && !shown.empty();
    if (!typedFirst) {
        if (!shownFor.empty()) known[shownFor] = shown;
        const auto own = known.find(server);
        shown = own == known.end() ? "" : own->second;
    }
    shownFor = server;
}
