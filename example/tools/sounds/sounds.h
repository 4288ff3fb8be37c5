// The makers of the example's sounds. Each writes below the folder that it gets; they throw when they cannot.
#pragma once

#include <filesystem>
#include <string>

#include "wave.h"

void MakeEngineSounds(const std::filesystem::path& folder);
void MakeCarSounds(const std::filesystem::path& folder);
void MakeTrackSounds(const std::filesystem::path& sounds);
void MakeMenuSounds(const std::filesystem::path& sounds);
void MakeMusic(const std::filesystem::path& folder);
// Speaks every file that the script names with words in quotes beside it.
void MakeCommentary(const std::filesystem::path& folder, const std::filesystem::path& script);

Wave Speak(const std::string& words, const std::string& voice, int wordsPerMinute);
