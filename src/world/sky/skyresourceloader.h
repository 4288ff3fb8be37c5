// The sky's files: loose in its folder, or in the archives that lie there.
#pragma once

#include "platform/sky.h"

class SkyResourceLoader : public platform::ResourceLoader {
  public:
    explicit SkyResourceLoader(std::string_view resourceFolder) : folder(resourceFolder) {}

    std::optional<std::vector<char>> Load(std::string_view name, bool text) const override;
    std::vector<std::string> List(std::string_view subFolder) const override;

  private:
    std::string folder;
};

// Returns the path with back-slashes instead of slashes, and never two in a row.
[[nodiscard]] std::string NormalizePath(std::string_view path);
