// A reaction from its line in the terrain data file to its ring of particles.
#include "world/effects/reaction.h"

#include <algorithm>

#include "ai/path/aidatabase.h"
#include "foundation/engineerror.h"
#include "foundation/expect.h"
#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "world/effects/effectsclock.h"
#include "world/terraindata.h"
#include "world/vidman.h"

namespace {

// Indexed by `ReactionType`. The file's word is the name without "RT_".
constexpr const char* typeNames[] = {
    "RT_DUST",      "RT_DIRT",     "RT_WHITESMOKE", "RT_TIRESMOKE", "RT_BLACKSMOKE", "RT_FLAMES",
    "RT_SPRAY",     "RT_SPLASH",   "RT_SKID",       "RT_SOFTSKID",  "RT_WETSKID",    "RT_GROOVE",
    "RT_WETGROOVE", "RT_PARTICLE", "RT_SPARK",      "RT_WALLSKID",  "ReactUnk"};

struct FlagWord {
    std::string_view word;
    uint32_t flag;
};
constexpr uint32_t alphaChannel = 32;
constexpr FlagWord shadingWords[] = {{"NOSHADE", 4},       {"FLATSHADE", 8},
                                     {"GOURAUDSHADE", 16}, {"ALPHACHANNEL", alphaChannel},
                                     {"SPECULAR", 64},     {"ENVIRMAP", 128}};
constexpr FlagWord pixelWords[] = {{"NOREDUCEDETAIL", 1}, {"CHROMAKEY", 128}};
constexpr FlagWord particleWords[] = {{"PLANE", 1},        {"BOX", 2},           {"CROSS", 4},
                                      {"GMTFILE", 8},      {"STAMPS", 16},       {"BILLBOARDS", 32},
                                      {"DEFORMABLE", 512}, {"SINGLESIDED", 2048}};

constexpr int32_t mostParticles = 16384;  // their corners are numbered in 16 bits

std::optional<std::string> ReadWord(const ConfigLine& line, std::string_view key) {
    std::string word;
    if (!line.ReadTextPair(key, word)) return std::nullopt;
    return word;
}

bool ReadNumber(const ConfigLine& line, std::string_view key, float& out) {
    float number = 0;
    if (!line.ReadFloats(key, number) || !std::isfinite(number)) return false;
    out = number;
    return true;
}

bool ReadVector(const ConfigLine& line, std::string_view key, Vec3& out) {
    Vec3 vector;
    if (!line.ReadFloats(key, vector.x, vector.y, vector.z) || !vector.IsFinite()) return false;
    out = vector;
    return true;
}

void ReadFileName(const ConfigLine& line, std::string_view key, const char* extension, std::string& out) {
    if (const auto name = ReadWord(line, key))
        out = name->find('.') == std::string::npos ? *name + extension : *name;
}

void ReadFlags(const ConfigLine& line, std::string_view key, std::span<const FlagWord> words, uint32_t& out) {
    const std::optional<std::string> text = ReadWord(line, key);
    if (!text) return;
    out = 0;
    for (const auto& [word, flag] : words)
        if (ContainsNoCase(*text, word)) out |= flag;
}

ReactionType FindType(const std::string& word) {
    for (int32_t type = 0; type < noReaction; ++type)
        if ("RT_" + word == typeNames[type]) return ReactionType(type);
    if (word != "RAIN") TRACE(1, "Unrecognized reaction \"%s\"", word.c_str());
    return noReaction;
}

int32_t ParseCount(const std::string& text) {
    constexpr int64_t besidesWaypoints = 1024;
    const int64_t count = text == "NUMWAYPOINTS"
                              ? std::ranges::distance(aiDatabase->InUse()) + besidesWaypoints
                              : std::strtoll(text.c_str(), nullptr, 10);
    return int32_t(std::clamp<int64_t>(count, 0, mostParticles));
}

float GetDetailScale() {
    constexpr float scales[] = {0, 0.216f, 0.36f, 0.6f, 1};
    const int32_t level = playerFile->specialFX;
    return level >= 0 && level < std::ssize(scales) ? scales[level] : 0;
}

bool LiesOnSurfaces(ReactionType type) {
    return (type >= RT_SKID && type <= RT_WETGROOVE) || type == RT_WALLSKID;
}

float Inverse(float length) { return length > 0 ? 1 / length : 0; }

}  // namespace

// --- reading --------------------------------------------------------------------------------------

void Reaction::Parse(const ConfigLine& line) {
    type = FindType(ReadWord(line, "REACTION").value_or(""));
    if (float suspension = 0; ReadNumber(line, "SUSPENSION", suspension)) suspensionFactor = 1 - suspension;
    ReadNumber(line, "DRIFTMULT", driftMultiplier);
    ReadVector(line, "SCALE", scale);
    ReadVector(line, "GROWTH", growth);
    ReadVector(line, "GROWTHVEL", growthVelocity);
    ReadNumber(line, "DURATION", duration);
    if (Vec3 lengths; ReadVector(line, "ASDENVELOPE", lengths))
        SetEnvelope({lengths.x, lengths.y, lengths.z});
    if (float chance = 0, factor = 1;
        line.ReadFloats("DISTRIB", chance, factor) && std::isfinite(chance + factor))
        distributionChance = std::clamp(chance, 0.f, 1.f), distributionFactor = std::clamp(factor, 0.f, 1.f);
    ReadNumber(line, "POWER", power);
    if (ReadNumber(line, "RAMPSPEED", rampSpeed)) rampSpeed = std::max(rampSpeed, 1.f);
    ReadNumber(line, "OFFSETVEL", offsetVelocity);
    if (const auto count = ReadWord(line, "MAX")) particleCount = ParseCount(*count);
    ParseDescription(line);
}

void Reaction::SetEnvelope(const Envelope& lengths) {
    // With few colours, many thin layers of spray would show as bands, so the particles do not live as long.
    const int32_t depth =
        (type == RT_SPRAY || type == RT_SPLASH) && vidMan ? vidMan->GetConfiguredModeBitDepth() : 0;
    const float share = depth > 0 && depth < 24 ? 0.3f : 1;
    envelope = {lengths.attack * share, lengths.sustain * share, lengths.decay * share};
    duration = envelope.attack + envelope.sustain + envelope.decay;
}

void Reaction::ParseDescription(const ConfigLine& line) {
    description = {};
    description.flags =
        ParticleSystemDesc::plane | ParticleSystemDesc::faceCamera | ParticleSystemDesc::oneSided;
    description.materialFlags = alphaChannel;
    description.color = 0x80FFFFFF;
    ReadFileName(line, "MAT", ".BMP", description.material);
    ReadFileName(line, "TEX", ".BMP", description.texture);
    ReadFileName(line, "GMT", ".GMT", description.gmtFile);
    ReadFileName(line, "EMAP", ".BMP", description.environmentMap);
    ReadFlags(line, "SHADER", shadingWords, description.materialFlags);
    ReadFlags(line, "PIXEL", pixelWords, description.stageFlags);
    if (const auto text = ReadWord(line, "CHROMA")) description.colorKey = ParseHexNumber(*text);
    if (const auto text = ReadWord(line, "COLOR")) description.color = ParseHexNumber(*text);
    ReadFlags(line, "PARTICLE", particleWords, description.flags);
    uint32_t& blend = description.blend;
    if (const auto word = ReadWord(line, "DESTBLEND")) blend = (blend & 0xFFFF) | ParseBlendMode(*word) << 16;
    if (const auto word = ReadWord(line, "SRCBLEND")) blend = (blend & 0xFFFF0000) | ParseBlendMode(*word);
}

bool Reaction::Equals(const Reaction& other) {
    const auto compared = [](const Reaction& r) {
        const ParticleSystemDesc& d = r.description;
        return std::tie(r.type, r.scale, r.growth, r.growthVelocity, r.power, r.rampSpeed, r.offsetVelocity,
                        r.duration, r.envelope, d.flags, d.gmtFile, d.materialFlags, d.stageFlags, d.color,
                        d.blend, d.colorKey, d.material, d.texture, d.environmentMap);
    };
    if (compared(*this) != compared(other)) return false;
    particleCount = std::max(particleCount, other.particleCount);
    return true;
}

// --- its particles --------------------------------------------------------------------------------

void Reaction::CreateParticles(int index, bool scaledByDetail) {
    if (scaledByDetail) particleCount = RoundFloatToInt(float(particleCount) * GetDetailScale());
    if (!vidMan->trackScene) particleCount = 0;
    if (particleCount <= 0) return;

    description.name = FormatText("%s_%02d", typeNames[type], index);
    description.count = particleCount;
    for (int axis = 0; axis < 3; ++axis) description.size[axis] = scale[axis];
    system = vidMan->trackScene->CreateParticleSystem(description);
    if (!system) {
        const std::string error = GetEngineError().text;
        TRACE(1, "Could not create %d-particle system using GMT:%s or TEX:%s or MAT:%s with flags 0x%08x",
              particleCount, description.gmtFile.c_str(), description.texture.c_str(),
              description.material.c_str(), description.flags);
        TRACE(1, "ORBA Error: %s", error.c_str());
        particleCount = 0;
        return;
    }
    inverseDuration = Inverse(duration);
    nextParticle = 0;
    particles.resize(size_t(particleCount));
    active.reserve(particles.size());
    for (int32_t i = 0; ReactionParticle & particle : particles) {
        particle.index = i++;
        particle.Randomize(*this);
    }
    if (LiesOnSurfaces(type)) system->SetZBias(playerFile->overlayZBias);
}

void Reaction::Release() {
    particleCount = 0;
    active.clear();
    particles.clear();
    if (system && vidMan->trackScene) vidMan->trackScene->DestroyParticleSystem(system);
    system = nullptr;
}

ReactionParticle& Reaction::AcquireParticle() {
    Expect(!particles.empty());
    ReactionParticle& particle = particles[nextParticle];
    nextParticle = (nextParticle + 1) % particles.size();
    if (particle.place < 0) {
        particle.place = int32_t(active.size());
        active.push_back(&particle);
        system->ActivateParticle(particle.index);
    }
    return particle;
}

void Reaction::ReleaseParticle(ReactionParticle& particle) {
    Expect(particle.place >= 0);
    ReactionParticle* last = active.back();
    active[size_t(particle.place)] = last;
    last->place = particle.place;
    active.pop_back();
    particle.place = -1;
    system->DeactivateParticle(particle.index);
}

void Reaction::ReleaseAllParticles() {
    while (!active.empty()) ReleaseParticle(*active.back());
}

void ReactionParticle::Randomize(const ReactionBehaviour& behaviour) {
    const auto vary = [](float value) { return (NextEffectsSigned() * 0.2f + 1) * value; };
    const float attack = vary(behaviour.envelope.attack);
    float sustain = vary(behaviour.envelope.sustain), decay = vary(behaviour.envelope.decay);
    if (NextEffectsUnit() < behaviour.distributionChance)
        sustain *= behaviour.distributionFactor, decay *= behaviour.distributionFactor;
    attackEnd = attack, sustainEnd = attack + sustain, decayEnd = attack + sustain + decay;
    inverseAttack = Inverse(attack), inverseDecay = Inverse(decay);
    envelopeRate = 1;
    maxAlpha = NextEffectsSigned() * 40 + 214;
    color = WhiteWithAlpha(maxAlpha);
    sizeFactor = vary(1);
    direction = Vec3{NextEffectsSigned(), NextEffectsSigned(), NextEffectsSigned()}.Normalized();
    if (direction == Vec3{}) direction = {0, 1, 0};
}

uint32_t ReactionParticle::GetEnvelopeColor(float age) const {
    const float time = envelopeRate * age;
    const float share = time > sustainEnd  ? 1 - (time - sustainEnd) * inverseDecay
                        : time > attackEnd ? 1
                                           : time * inverseAttack;
    return WhiteWithAlpha(std::clamp(share * maxAlpha, 0.f, 255.f));
}
