// What a function's callers owe it. `Expect(condition)` ends the program with the condition, file and line
// when it does not hold; a release has nothing of it. What files, peers and players send is never expected,
// but checked and reported.
#pragma once

#ifdef _GLIBCXX_ASSERTIONS  // defined when the standard library checks itself
[[noreturn]] void ReportUnmetExpectation(const char* condition, const char* file, int line);
#define Expect(condition) ((condition) ? void() : ReportUnmetExpectation(#condition, __FILE__, __LINE__))
#else
#define Expect(condition) static_cast<void>(sizeof(bool(condition)))  // used, but not evaluated
#endif
