// A fresh folder that is the working folder while it lives. Everything in it goes with it.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <string_view>

#include "platform/system.h"

class TempFolder {
  public:
    TempFolder() : folder(Make()), before(std::filesystem::current_path()) {
        std::filesystem::current_path(folder);
    }
    ~TempFolder() {
        std::error_code error;
        std::filesystem::current_path(before, error);
        std::filesystem::remove_all(folder, error);
    }
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    // As a program path with a trailing back-slash.
    std::string Path() const { return platform::ProgramPath(folder.string()) + "\\"; }

    // Writes the bytes as they stand, making the folders of the name ("Tracks\\a.txt").
    void Write(std::string_view name, std::string_view bytes) const {
        const std::filesystem::path path = OnDisk(name);
        std::filesystem::create_directories(path.parent_path());
        std::filesystem::remove(path);  // it may be a link to the example's own file
        std::ofstream(path, std::ios::binary) << bytes;
    }
    std::string Read(std::string_view name) const {
        std::ifstream file(OnDisk(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const std::filesystem::path folder;

  private:
    static std::filesystem::path Make() {
        std::string pattern = (std::filesystem::temp_directory_path() / "kelvane-XXXXXX").string();
        if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder: " + pattern);
        return pattern;
    }
    std::filesystem::path OnDisk(std::string_view name) const { return folder / platform::DiskPath(name); }
    const std::filesystem::path before;
};
