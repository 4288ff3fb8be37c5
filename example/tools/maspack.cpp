// Packs the files of a folder into an archive: maspack FOLDER ARCHIVE.mas [--package]
#include "kit/packarchive.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

int main(int argc, char** argv) {
    const bool package = argc == 4 && std::string_view(argv[3]) == "--package";
    if (argc != 3 && !package) {
        std::fprintf(stderr, "usage: maspack FOLDER ARCHIVE.mas [--package]\n");
        return 2;
    }
    try {
        std::vector<PackedFile> files;
        for (const fs::directory_entry& entry : fs::directory_iterator(argv[1])) {
            if (!entry.is_regular_file()) continue;
            std::error_code none;
            // An archive that lies in the folder is not packed into itself.
            if (fs::equivalent(entry.path(), argv[2], none)) continue;
            std::ifstream file(entry.path(), std::ios::binary);
            if (!file) throw std::runtime_error("cannot read " + entry.path().string());
            files.push_back({entry.path().filename().string(), {std::istreambuf_iterator<char>(file), {}}});
        }
        std::sort(files.begin(), files.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
        const std::string archive = PackArchive(files, package);
        // The new archive is written beside the old one first. So the old one stays whole when the disk is
        // full, and for a game that has it open.
        const std::string beside = std::string(argv[2]) + ".new";
        std::ofstream out(beside, std::ios::binary);
        out.write(archive.data(), std::streamsize(archive.size()));
        out.close();
        if (!out) {
            std::error_code none;
            fs::remove(beside, none);
            throw std::runtime_error(std::string("cannot write ") + argv[2]);
        }
        fs::rename(beside, argv[2]);
        std::printf("%s: %zu files, %zu bytes\n", argv[2], files.size(), archive.size());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "maspack: %s\n", error.what());
        return 1;
    }
    return 0;
}
