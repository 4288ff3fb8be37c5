// Words, spoken by espeak-ng.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <set>

#include "sounds.h"

// espeak-ng writes a WAV stream to the pipe, and its 16-bit samples are taken as they come,
// without resampling, so the voice has to speak at `Wave::rate`.
Wave Speak(const std::string& words, const std::string& voice, int wordsPerMinute) {
    // The shell gets the words between single quotes, and an apostrophe would end them early.
    if (words.find('\'') != std::string::npos) throw std::runtime_error("no apostrophes, please: " + words);
    const std::string command =
        "espeak-ng --stdout -v " + voice + " -s " + std::to_string(wordsPerMinute) + " -- '" + words + "'";
    std::FILE* pipe = popen(command.c_str(), "r");
    // A plain WAV header has 44 bytes, which the loop below reads as 22 samples before they are
    // cut off.
    constexpr size_t headerWords = 22;
    Wave wave(0);
    for (int16_t word = 0; pipe && std::fread(&word, sizeof word, 1, pipe) == 1;)
        wave.samples.push_back(float(word) / 32768);
    if (!pipe || pclose(pipe) != 0 || wave.samples.size() <= headerWords)
        throw std::runtime_error("failed: " + command);

    // Words follow each other closely without the silence at their ends.
    wave.samples.erase(wave.samples.begin(), wave.samples.begin() + headerWords);
    while (!wave.samples.empty() && std::fabs(wave.samples.back()) < 0.01f) wave.samples.pop_back();
    return wave;
}

void MakeCommentary(const std::filesystem::path& folder, const std::filesystem::path& script) {
    std::ifstream lines(script);
    if (!lines) throw std::runtime_error("cannot read " + script.string());
    std::set<std::string> done;
    for (std::string line; std::getline(lines, line);) {
        char name[64], words[128];
        // Both parts must match. A name ends at white space, and words are cut after 127
        // characters. A file that is named again keeps its first words.
        if (std::sscanf(line.c_str(), " File = %63s // \"%127[^\"]", name, words) != 2 ||
            !done.insert(name).second)
            continue;
        const Wave overTheRadio = Speak(words, "en-us", 190).Through({{1300, 0.5, 1}}).Driven(0.5);
        overTheRadio.Faded(0.005, 0.02).Save(folder / name, 0.7);
    }
}
