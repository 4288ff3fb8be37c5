// A target of the fuzzer: related readers of files or messages, with what they need around them. Each is
// given bytes of any content, and what it accepts is then used as the program would use it.
//
// An input is the number of a reader in one byte, and then the file or the messages.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

using Seeds = std::vector<std::string>;  // inputs that are sound, from which the fuzzer sets out

struct Reader {
    std::string name;
    // How the paths of the reader's source files begin, below src/. The quoted texts in these files are the
    // words that the reader may know.
    std::vector<std::string> sources;
    std::function<bool(std::string_view)> use;  // false when the reader refuses the bytes
    Seeds seeds;
};

class FuzzTarget {
  public:
    virtual ~FuzzTarget() = default;

    std::vector<Reader> readers;

    const Reader& ReaderOf(std::string_view input) const {
        return readers[uint8_t(input[0]) % readers.size()];
    }
    bool Run(std::string_view input) const { return !input.empty() && ReaderOf(input).use(input.substr(1)); }

  protected:
    // The input takes the place of a file below the working folder while `use` runs. What the file holds now,
    // if it is there, is a seed too.
    void AddFile(const std::string& path, std::vector<std::string> sources, std::function<bool()> use,
                 Seeds seeds = {});
};

struct TargetKind {
    std::string_view name;
    std::unique_ptr<FuzzTarget> (*make)();  // one target at a time, since most have the game's components
};
std::span<const TargetKind> GetTargetKinds();

// Paths are those on disk, and the bytes stay as they are.
std::string ReadBytes(const std::string& path);
void WriteBytes(const std::string& path, std::string_view bytes);
inline std::span<const uint8_t> AsBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// --- graphics.cpp ---
std::unique_ptr<FuzzTarget> MakeArchiveTarget();
std::unique_ptr<FuzzTarget> MakePictureTarget();
std::unique_ptr<FuzzTarget> MakeShaderTarget();
std::unique_ptr<FuzzTarget> MakeMeshTarget();
// --- tracks.cpp ---
std::unique_ptr<FuzzTarget> MakeTrackTarget();
std::unique_ptr<FuzzTarget> MakePathTarget();
std::unique_ptr<FuzzTarget> MakePresentationTarget();
std::unique_ptr<FuzzTarget> MakeReplayTarget();
// --- cars.cpp ---
std::unique_ptr<FuzzTarget> MakeCarPhysicsTarget();
std::unique_ptr<FuzzTarget> MakeCarLooksTarget();
std::unique_ptr<FuzzTarget> MakeToolTarget();
// --- player.cpp ---
std::unique_ptr<FuzzTarget> MakeStartTarget();
std::unique_ptr<FuzzTarget> MakeModTarget();
std::unique_ptr<FuzzTarget> MakeProfileTarget();
std::unique_ptr<FuzzTarget> MakeMenuTarget();
// --- network.cpp ---
std::unique_ptr<FuzzTarget> MakePacketTarget();
std::unique_ptr<FuzzTarget> MakeWebTarget();
// --- multiplayer.cpp ---
std::unique_ptr<FuzzTarget> MakeHostTarget();
std::unique_ptr<FuzzTarget> MakeClientTarget();
