#include "support/paths.h"

// Only this file has the two paths compiled in, so that all others compile alike in every checkout.
const std::string& SourceFolder() {
    static const std::string folder = KELVANE_SOURCE_DIR;
    return folder;
}
const std::string& BuildFolder() {
    static const std::string folder = KELVANE_BINARY_DIR;
    return folder;
}
