// The text files that describe a car or a track to its generator: KEY=(numbers), and "//" before a remark.
#pragma once

#include <stdexcept>
#include <string>

#include "foundation/smartfile.h"
#include "scene/files/scenefilereader.h"

// Calls `read` for each line. Throws for a key that `read` does not ask for: a misspelt one would change
// nothing.
template <class Read>
void ReadDescription(const std::string& fileName, Read read) {
    const std::optional<std::string> text = ReadWholeFile(fileName);
    if (!text) throw std::runtime_error("cannot read " + fileName);
    SceneFileReader reader;
    reader.OpenText(*text + "\n");
    while (reader.ReadLine() != SceneFileReader::endOfFile) {
        read(reader);
        for (const std::string_view key : reader.GetUnknownKeys())
            throw std::runtime_error(fileName + ", line " + std::to_string(reader.LineNumber()) +
                                     ": there is no key " + std::string(key));
    }
}
