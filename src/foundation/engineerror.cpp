#include "foundation/engineerror.h"

#include <cstdarg>
#include <mutex>

#include "foundation/text.h"

namespace {

constexpr size_t longestText = 4096;

std::mutex errorLock;
EngineError lastError;
EngineErrorCallback errorCallback = nullptr;
int errorFilter = 0;

}  // namespace

void SetEngineError(int code, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = FormatTextV(format, arguments);
    va_end(arguments);

    const std::lock_guard lock(errorLock);
    const bool append = code == -256 || code == -512 || code == -768;
    lastError.code = append ? code / 256 : code;
    lastError.text = append ? lastError.text + text : text;
    if (lastError.text.size() > longestText) lastError.text.resize(longestText);
}

EngineError GetEngineError() {
    const std::lock_guard lock(errorLock);
    return lastError;
}

void ClearEngineError() {
    const std::lock_guard lock(errorLock);
    lastError.code = 0;
    lastError.text.clear();
}

void SetEngineErrorCallback(EngineErrorCallback callback, int filter) {
    const std::lock_guard lock(errorLock);
    errorCallback = callback;
    errorFilter = filter;
}

void NotifyEngineError() {
    EngineError error;
    EngineErrorCallback callback = nullptr;
    {
        const std::lock_guard lock(errorLock);
        error = lastError;
        if (error.code >= errorFilter) callback = errorCallback;
    }
    if (callback) callback(error.code, error.text);
}
