// What a scene file asks for and nobody can load. While a record of this kind lives, loading on its thread
// goes on without the mesh or the animation, and with a grey picture in place of a missing one. Without a
// record such a file ends the loading.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class Texture;

class MissingFiles {
  public:
    // `original`: the scene file that its maker knows, where the one that is loaded is a copy of it, line by
    // line.
    explicit MissingFiles(std::string_view original = {}) : sceneFile(original), outer(current) {
        current = this;
    }
    ~MissingFiles() { current = outer; }
    MissingFiles(const MissingFiles&) = delete;
    MissingFiles& operator=(const MissingFiles&) = delete;

    struct File {
        std::string name;
        std::string askedBy;  // a mesh; empty for the scene file itself
    };
    std::vector<File> files;

    // Notes a missing file. False when nobody keeps a record.
    static bool Note(std::string_view name) {
        if (current) current->files.push_back({std::string(name), current->mesh});
        return current != nullptr;
    }
    static size_t Count() { return current ? current->files.size() : 0; }
    static void SetMesh(std::string_view file) {
        if (current) current->mesh = file;
    }

    // Makes the texture a small grey picture. To a bump map that grey means a level surface.
    static bool MakeStandIn(Texture& texture, std::string_view name);

    // What to call a scene file in front of its maker; "" for one that was put together from several.
    static std::string_view GetOriginal(std::string_view loaded) {
        return current ? std::string_view(current->sceneFile) : loaded;
    }

  private:
    const std::string sceneFile;
    std::string mesh;  // the one that is being loaded
    MissingFiles* const outer;
    static inline thread_local MissingFiles* current = nullptr;
};
