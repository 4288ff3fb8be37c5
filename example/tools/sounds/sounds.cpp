// Writes the example's sounds: make_sounds CONTENT_FOLDER COMMENTARY_SCRIPT
#include "sounds.h"

#include <iostream>

// Checks the argument count before it reads any argument, then runs the makers one after another.
// An exception from any of them ends the run with its message on the error stream and exit code 1.
int main(int count, char** arguments) try {
    if (count != 3) throw std::runtime_error("usage: make_sounds CONTENT_FOLDER COMMENTARY_SCRIPT");
    const std::filesystem::path root = std::filesystem::path(arguments[1]) / "Forgeyard";
    MakeEngineSounds(root / "Sounds/Wren");
    MakeCarSounds(root / "Sounds/Secondary");
    MakeTrackSounds(root / "Sounds");
    MakeMenuSounds(root / "Sounds");
    MakeMusic(root / "Music");
    MakeCommentary(root / "Commentary", arguments[2]);
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
