#include <cstdio>
#include <exception>

#include "foundation/smartfile.h"
#include "kit/generator.h"
#include "platform/system.h"

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        std::printf("%s FOLDER: writes its share of the example's content below the folder\n", arguments[0]);
        return 2;
    }
    try {
        MakeDirectoryTree(platform::ProgramPath(arguments[1]));
        MakeContent(arguments[1]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: error: %s\n", arguments[0], error.what());
        return 1;
    }
    return 0;
}
