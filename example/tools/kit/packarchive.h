// Makes archives (.mas) from files' bytes. The program itself only reads them: src/foundation/masarchive.h
// describes the format.
#pragma once

#include <zlib.h>

#include <cstdint>
#include <cstring>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/masarchive.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"

struct PackedFile {
    std::string name, bytes;
};

// Throws when a name occurs twice or is too long, or the archive gets too large.
inline std::string PackArchive(const std::vector<PackedFile>& files, bool package = false) {
    std::string header(MasArchive::headerSize + files.size() * MasArchive::entrySize, '\0');
    const auto writeNumber = [&](size_t at, uint64_t value) {
        if (value > UINT32_MAX) throw std::runtime_error("the archive is too large");
        for (size_t i = 0; i < 4; ++i) header[at + i] = char(value >> (8 * i));
    };
    const std::string_view magic = package ? MasArchive::packageMagic : MasArchive::magic;
    header.replace(0, magic.size(), magic);
    writeNumber(16, files.size());

    std::string data;
    std::set<std::string, LessNoCase> names;
    for (size_t i = 0; i < files.size(); ++i) {
        const auto& [name, bytes] = files[i];
        if (name.empty() || name.size() >= MasArchive::nameSize)
            throw std::runtime_error("bad name: " + name);
        if (!names.insert(name).second) throw std::runtime_error("twice the same name: " + name);
        uLongf packedSize = compressBound(bytes.size());
        std::string packed(packedSize, '\0');
        compress2(reinterpret_cast<Bytef*>(packed.data()), &packedSize,
                  reinterpret_cast<const Bytef*>(bytes.data()), bytes.size(), Z_BEST_COMPRESSION);
        packed.resize(packedSize);
        const bool smaller = packed.size() < bytes.size();
        const std::string& stored = smaller ? packed : bytes;

        const size_t entry = MasArchive::headerSize + i * MasArchive::entrySize;
        header.replace(entry, name.size(), name);
        writeNumber(entry + MasArchive::nameSize, header.size() + data.size());
        writeNumber(entry + MasArchive::nameSize + 4, stored.size());
        writeNumber(entry + MasArchive::nameSize + 8, bytes.size());
        writeNumber(entry + MasArchive::nameSize + 12, smaller ? MasArchive::compressedFlag : 0);
        data += stored;
    }
    for (size_t i = 0; i < header.size(); i += 16) {
        uint8_t* const block = reinterpret_cast<uint8_t*>(header.data()) + i;
        ScrambleBlock16(block, block, MasArchive::scrambling);
    }
    return header + data;
}
