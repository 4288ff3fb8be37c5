#include "world/terraindata.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

namespace {

constexpr size_t longestValue = 255;

struct SurfaceSound {
    std::string_view word;
    int32_t road, second, collision;
};
constexpr SurfaceSound surfaceSounds[] = {
    {"DRY", 21, 41, 50},      {"WET", 22, 42, 50},       {"GRASS", 23, 43, 55},
    {"DIRT", 24, 44, 55},     {"GRAVEL", 25, 45, 55},    {"RUMBLE", 26, 41, 50},
    {"TIREWALL", 55, 55, 55}, {"SOLIDWALL", 50, 50, 50}, {"GUARDRAIL", 50, 50, 50},
};

// Turns a list of names into upper case, without blanks and without empty names.
std::string TidyNameList(std::string_view text) {
    std::string list;
    for (const char c : UpperCase(text.substr(0, longestValue)))
        if (c != ' ' && (c != ',' || !(list.empty() || list.back() == ','))) list += c;
    if (list.ends_with(',')) list.pop_back();
    return list;
}

// Reads a terrain data file. The variables must be known before the first surface, so the file is read twice.
class TerrainReader {
  public:
    explicit TerrainReader(std::string_view track) : trackName(track) {}

    std::optional<TerrainData> Read(std::string_view fileName) {
        if (!file.Open(fileName)) return std::nullopt;
        file.SetQuiet(true);
        Survey();
        file.Rewind();
        ReadSections();
        data.materials.emplace_back();
        return std::move(data);
    }

  private:
    bool NextInSection() {
        if (!file.NextKeyLine()) return false;
        line.Normalize(file.Text());
        return true;
    }

    // --- first reading ----------------------------------------------------------------------------

    void Survey() {
        while (file.NextLine()) {
            if (file.Contains("[TRACKVARS]"))
                while (NextInSection()) DefineVariable();
            else if (file.Contains("[FEEDBACK]"))
                sectionApplies.push_back(DoesSectionApply());
            else if (file.Contains("[LOOSE]"))
                file.SkipSection();
        }
    }

    void DefineVariable() {
        constexpr size_t longestLine = 31;
        const std::string& text = line.Text();
        const size_t equals = text.find('=');
        if (equals == std::string::npos || text.size() > longestLine) return;
        const std::string name = text.substr(0, equals);
        variables[name] =
            std::strtof(GetTrackProperty(name).value_or(text.substr(equals + 1)).c_str(), nullptr);
    }

    bool DoesSectionApply() {
        const auto namesTrack = [&](std::string_view text) { return ContainsNoCase(text, trackName); };
        bool applies = true;
        while (NextInSection()) {
            if (const auto tracks = ReadWord("INCLUDETRACKS"); tracks && !namesTrack(*tracks))
                applies = false;
            if (const auto tracks = ReadWord("EXCLUDETRACKS"); tracks && namesTrack(*tracks)) applies = false;
        }
        return applies;
    }

    // --- second reading ---------------------------------------------------------------------------

    void ReadSections() {
        size_t section = 0;
        while (file.NextLine()) {
            line.Normalize(file.Text());
            ReadHeightFilter();
            if (file.Contains("[TRACKVARS]")) {
                while (NextInSection()) ReadHeightFilter();
            } else if (file.Contains("[FEEDBACK]")) {
                sectionApplies[section++] ? ReadSurface() : file.SkipSection();
            } else if (file.Contains("[LOOSE]")) {
                ReadLooseObjects();
            }
        }
    }

    void ReadHeightFilter() {
        constexpr int mostPasses = 100;  // more would keep the track loading for ever
        int& method = data.heightFilterMethod;
        if (line.ReadInts("HATFilterMethod", method) && (method < 0 || method > 2))
            file.Report("HATFilterMethod should be between 0 and 2 in TDF file");
        if (line.ReadInts("HATFilterPasses", data.heightFilterPasses))
            data.heightFilterPasses = std::min(data.heightFilterPasses, mostPasses);
        if (const auto offset = ReadNumber("HATFilterMaxOffset"))
            data.heightFilterMaxOffset = std::max(0.f, *offset);
    }

    void ReadSurface() {
        TerrainMaterial& material = data.materials.emplace_back();
        while (NextInSection()) {
            const std::optional<int> reaction = ReadReaction();
            if (reaction && material.reactions.size() < TerrainMaterial::maxReactions)
                material.reactions.push_back(*reaction);
            else if (reaction)
                file.Report("A surface can have %zu reactions; this one is ignored",
                            material.reactions.size());
            ReadGrip(material);
            ReadBuild(material);
            ReadSounds(material);
            if (std::string names; line.ReadQuoted("MATERIALS", names))
                material.materialNames = TidyNameList(names);
        }
    }

    void ReadLooseObjects() {
        while (NextInSection()) {
            ReadReaction();
            data.searchPath = ReadWord("SEARCHPATH").value_or(data.searchPath);
            data.archive = ReadWord("MASFILE").value_or(data.archive);
        }
    }

    // The index of the line's reaction in `data.reactions`; none without a reaction.
    std::optional<int> ReadReaction() {
        if (!ReadWord("REACTION")) return std::nullopt;
        Reaction reaction;
        reaction.Parse(line);
        if (reaction.type == noReaction) return std::nullopt;
        for (size_t i = 0; i < data.reactions.size(); ++i)
            if (data.reactions[i].Equals(reaction)) return int(i);
        data.reactions.push_back(std::move(reaction));
        return int(data.reactions.size()) - 1;
    }

    void ReadGrip(TerrainMaterial& material) {
        if (ReadWord("LEGAL") == "TRUE") material.legal = true;
        if (const auto dry = ReadTerrainValue("DRY")) material.dryGrip = material.wetLoss = *dry;
        if (float a = 0, b = 0; line.ReadFloats("ROUGHNESS", a, b)) {
            material.roughnessA = std::clamp(a, 0.f, 1.f);
            material.roughnessB = std::clamp(b, 0.f, 1 - material.roughnessA);
            material.roughnessSum = material.roughnessA + material.roughnessB;
            material.smoothFraction = 1 - material.roughnessSum;
        }
        if (const auto wet = ReadTerrainValue("WET")) material.wetLoss = material.dryGrip - *wet;
        if (const auto speed = ReadTerrainValue("TOPSPEED"))
            material.topSpeedFactor = 1 / std::max(*speed, 1.f);
    }

    void ReadBuild(TerrainMaterial& material) {
        static constexpr std::pair<const char*, float TerrainMaterial::*> values[] = {
            {"RESISTANCE", &TerrainMaterial::resistance},
            {"WEAR", &TerrainMaterial::wear},
            {"SPRING", &TerrainMaterial::spring},
            {"DAMPER", &TerrainMaterial::damper},
            {"COLLFRICT", &TerrainMaterial::collisionFriction},
            {"SINK", &TerrainMaterial::sink}};
        static constexpr std::pair<const char*, bool TerrainMaterial::*> flags[] = {
            {"SPARKS", &TerrainMaterial::sparks},
            {"SCRAPING", &TerrainMaterial::scraping},
            {"WALLSKIDS", &TerrainMaterial::wallSkids},
            {"ISWALL", &TerrainMaterial::isWall}};
        for (const auto& [key, field] : values)
            material.*field = ReadTerrainValue(key).value_or(material.*field);
        for (const auto& [key, field] : flags) (void)line.ReadBools(key, material.*field);

        constexpr float shortestWave = 0.2f;  // m
        if (const auto height = ReadTerrainValue("BUMPAMP")) material.bumpAmplitude = *height * 0.62f;
        if (const auto wave = ReadTerrainValue("BUMPWAVELEN"))
            material.bumpFrequency = 1.4f / std::max(*wave, shortestWave);
        material.onTop = ReadNumber("ONTOP").value_or(material.onTop);
        if (int id = 0; line.ReadInts("FILTERID", id)) {
            if (id >= 0 && id <= 254)
                material.filterId = uint8_t(id);
            else
                file.Report("Terrain FilterID must be between 0 and 254: \"%s\"", line.Text().c_str());
        }
    }

    void ReadSounds(TerrainMaterial& material) {
        const std::optional<std::string> word = ReadWord("SOUND");
        for (const SurfaceSound& sound : surfaceSounds) {
            if (word != sound.word) continue;
            material.roadSound = sound.road;
            material.secondSound = sound.second;
            material.collisionSound = sound.collision;
        }
        SurfaceSoundNames& names = data.sounds;
        if (ReadSoundName("INSIDEROAD", names.insideRoad)) material.roadSound = TerrainMaterial::customRoad;
        if (ReadSoundName("OUTSIDEROAD", names.outsideRoad)) material.roadSound = TerrainMaterial::customRoad;
        if (ReadSoundName("INSIDECOLL", names.insideCollision))
            material.collisionSound = TerrainMaterial::customCollision;
        if (ReadSoundName("OUTSIDECOLL", names.outsideCollision))
            material.collisionSound = TerrainMaterial::customCollision;
    }

    // --- values of the current line ---------------------------------------------------------------

    std::optional<std::string> ReadWord(std::string_view key) const {
        std::string word;
        if (!line.ReadTextPair(key, word)) return std::nullopt;
        return word.substr(0, longestValue);
    }

    bool ReadSoundName(std::string_view key, std::string& name) const {
        const std::optional<std::string> word = ReadWord(key);
        if (!word || word->empty()) return false;
        if (word->starts_with('"')) return line.ReadQuoted(key, name);
        name = *word;
        return true;
    }

    std::optional<float> ReadNumber(const char* key) const {
        if (!ReadWord(key)) return std::nullopt;
        if (float number = 0; line.ReadFloats(key, number) && std::isfinite(number)) return number;
        file.Report("%s needs a number and keeps its value", key);
        return std::nullopt;
    }

    // A number, or the name of a variable.
    std::optional<float> ReadTerrainValue(const char* key) const {
        const std::optional<std::string> word = ReadWord(key);
        if (!word) return std::nullopt;
        if (word->find_first_of("0123456789.-(") == 0) return ReadNumber(key);
        if (const auto variable = variables.find(*word);
            variable != variables.end() && std::isfinite(variable->second))
            return variable->second;
        file.Report(
            "Could not find track variable \"%s\" referenced with keyword \"%s\" in terrain data file",
            word->c_str(), key);
        return std::nullopt;
    }

    std::string_view trackName;
    KeywordFile file;
    ConfigLine line;
    std::map<std::string, float> variables;
    std::vector<bool> sectionApplies;  // for each [FEEDBACK] section
    TerrainData data;
};

}  // namespace

std::optional<TerrainData> ReadTerrainData(std::string_view fileName, std::string_view trackName) {
    return TerrainReader(trackName).Read(fileName);
}

bool TerrainMaterial::Matches(std::string_view upperCaseName) const {
    for (std::string_view rest = materialNames; !rest.empty();) {
        const std::string_view beginning = rest.substr(0, rest.find(','));
        if (upperCaseName.starts_with(beginning)) return true;
        rest.remove_prefix(std::min(beginning.size() + 1, rest.size()));
    }
    return false;
}

uint32_t ParseBlendMode(std::string_view word) {
    constexpr std::string_view modes[] = {"ZERO",     "ONE",         "SRCCOLOR", "INVSRCCOLOR",
                                          "SRCALPHA", "INVSRCALPHA", "DSTALPHA", "INVDSTALPHA",
                                          "DSTCOLOR", "INVDSTCOLOR"};
    for (uint32_t i = 0; i < std::size(modes); ++i)
        if (TextEqualNoCase(word, modes[i])) return i + 1;
    TRACE(1, "Unknown blend mode %s in terrain data file", std::string(word).c_str());
    return 1;
}

uint32_t ParseHexNumber(std::string_view text) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    const std::string upper = UpperCase(text);
    uint32_t number = 0;
    for (const char digit : upper.substr(upper.find_last_not_of(digits) + 1))
        number = number * 16 + uint32_t(digits.find(digit));
    return number;
}
