#include "target.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

std::span<const TargetKind> GetTargetKinds() {
    static constexpr TargetKind kinds[] = {
        {"archives", MakeArchiveTarget},
        {"pictures", MakePictureTarget},
        {"shaders", MakeShaderTarget},
        {"meshes", MakeMeshTarget},
        {"track", MakeTrackTarget},
        {"paths", MakePathTarget},
        {"presentation", MakePresentationTarget},
        {"replays", MakeReplayTarget},
        {"carphysics", MakeCarPhysicsTarget},
        {"carlooks", MakeCarLooksTarget},
        {"tools", MakeToolTarget},
        {"start", MakeStartTarget},
        {"mod", MakeModTarget},
        {"profile", MakeProfileTarget},
        {"menus", MakeMenuTarget},
        {"packets", MakePacketTarget},
        {"web", MakeWebTarget},
        {"host", MakeHostTarget},
        {"client", MakeClientTarget},
    };
    return kinds;
}

std::string ReadBytes(const std::string& path) {
    std::ostringstream bytes;
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return bytes.str();
}

void WriteBytes(const std::string& path, std::string_view bytes) {
    fs::create_directories(fs::absolute(path).parent_path());
    fs::remove(path);  // it may be a link to the example's own file
    std::ofstream(path, std::ios::binary) << bytes;
}

void FuzzTarget::AddFile(const std::string& path, std::vector<std::string> sources, std::function<bool()> use,
                         Seeds seeds) {
    const std::optional<std::string> own = fs::exists(path) ? std::optional(ReadBytes(path)) : std::nullopt;
    if (own) seeds.push_back(*own);
    const auto useInItsPlace = [=](std::string_view bytes) {
        WriteBytes(path, bytes);
        const std::shared_ptr<void> putBack(
            nullptr, [&](void*) { own ? WriteBytes(path, *own) : void(fs::remove(path)); });
        return use();
    };
    readers.push_back({path, std::move(sources), useInItsPlace, std::move(seeds)});
}
