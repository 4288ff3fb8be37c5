#include "foundation/unknownkey.h"

#include <mutex>
#include <set>

#include "foundation/text.h"
#include "foundation/tracelog.h"

void ReportUnknownKey(std::string_view fileName, int lineNumber, std::string_view text) {
    static std::mutex lock;
    static std::set<std::string, LessNoCase> reported;
    const std::string key(TrimBlanks(text.substr(0, text.find('='))));
    const std::lock_guard guard(lock);
    if (!key.empty() && reported.emplace(std::string(fileName) + '|' + key).second)
        TRACE(1, "Unknown key \"%s\" is ignored (%s, line %d)", key.c_str(), std::string(fileName).c_str(),
              lineNumber);
}
