// Each generator of the example's content is a program that defines this one function.
#pragma once

#include <string>

// Writes files below the folder, which is laid out like the data root. Throws when it cannot.
void MakeContent(const std::string& root);
