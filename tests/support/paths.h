// Where the sources and the build of the running tests lie, as paths on disk.
#pragma once

#include <string>

const std::string& SourceFolder();
const std::string& BuildFolder();
