#include "foundation/expect.h"

#ifdef _GLIBCXX_ASSERTIONS
#include <cstdio>
#include <cstdlib>
#include <string_view>

void ReportUnmetExpectation(const char* condition, const char* file, int line) {
    // The path is printed from "src/" on: an object from the compiler cache may name another checkout.
    const size_t root = std::string_view(file).rfind("/src/");
    std::fprintf(stderr, "%s:%d: expected: %s\n", root == std::string_view::npos ? file : file + root + 1,
                 line, condition);
    std::abort();
}
#endif
