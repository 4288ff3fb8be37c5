// The session's settings between their bytes, the host's own settings and those that a node runs on.
#include "multiplayer/netsessionsettings.h"

#include <cmath>

#include "content/catalogue/contentlists.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/bytestream.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/netplayerinfo.h"
#include "racecontrol/rules/rules.h"

namespace {

constexpr int longestFileName = 31, longestFilter = 59;
constexpr int32_t reconUnit = 5;  // s
constexpr int32_t rollingStart = 2, fastRollingStart = 4;

struct Bits {
    int shift, count;

    uint32_t Most() const { return (1u << count) - 1; }
    int32_t Get(uint32_t word) const { return int32_t(word >> shift & Most()); }
    template <class Word>
    void Put(Word& word, int32_t value) const {
        const auto fitting = uint32_t(std::clamp(value, 0, int32_t(Most())));
        word = Word((word & ~(Most() << shift)) | fitting << shift);
    }
};

// The fields of the race length word. With a criterion of 0 it has a percentage, and what that is a share of,
// in place of the limits.
constexpr Bits criterionBits{30, 2}, qualifyingLapBits{22, 8}, raceLapBits{11, 11}, raceTimeBits{0, 11};
constexpr Bits percentageKindBits{19, 3}, percentageBits{0, 19};
constexpr int32_t percentageKindOffset = 2;
// The fields of the session word.
constexpr Bits driverSwapBits{30, 1}, startingTimeBits{21, 7}, timeScaleBits{15, 6};
constexpr Bits practiceBits{10, 5}, qualifyingBits{5, 5}, warmupBits{0, 5};
constexpr int32_t startingTimeOffset = 3, quarterHour = 15;
// The fields of `failureByte`, then of `startByte`, then of `aids[2]` and `pitWord`.
constexpr Bits mustBeStoppedBits{2, 1}, uniqueVehicleBits{3, 1};
constexpr Bits formationBits{2, 2}, fixedSetupBits{4, 1}, fixedUpgradeBits{5, 1};
constexpr Bits forcedViewBits{5, 3}, pitSpeedBits{0, 14}, fuelVisibleBits{14, 2};

constexpr struct {
    size_t byte;
    Bits bits;
} aidFields[aidCount] = {{0, {0, 2}}, {0, {2, 2}}, {0, {4, 2}}, {0, {6, 2}}, {1, {0, 1}},
                         {1, {1, 1}}, {1, {2, 1}}, {1, {3, 2}}, {1, {5, 2}}, {1, {7, 1}},
                         {2, {0, 1}}, {2, {1, 1}}, {2, {2, 1}}};

constexpr struct {
    NetSessionSettings::Switch bit;
    PFBool MPFile::*own;
    bool ReceivedSessionValues::*received;
} switchFields[] = {
    {NetSessionSettings::allowSpectators, &MPFile::allowSpectators, &ReceivedSessionValues::allowSpectators},
    {NetSessionSettings::allowPassengers, &MPFile::allowPassengers, &ReceivedSessionValues::allowPassengers},
    {NetSessionSettings::allowHotswaps, &MPFile::allowHotswaps, &ReceivedSessionValues::allowHotswaps},
    {NetSessionSettings::allowSpectatorChat, &MPFile::allowSpectatorChat,
     &ReceivedSessionValues::allowSpectatorChat},
    {NetSessionSettings::allowPassengerChat, &MPFile::allowPassengerChat,
     &ReceivedSessionValues::allowPassengerChat},
    {NetSessionSettings::enableAutodownloads, &MPFile::enableAutodownloads,
     &ReceivedSessionValues::enableAutodownloads},
    {NetSessionSettings::allowAIToggle, &MPFile::allowAIToggle, &ReceivedSessionValues::allowAIToggle},
};

// The entries of a game mode that travel as they are.
template <class Settings, class Visit>
void ForPlainRules(Settings& settings, GameModeSettings& rules, Visit visit) {
    visit(settings.sessionWord, Bits{31, 1}, rules.safetyCarCollidable);
    visit(settings.sessionWord, Bits{28, 2}, rules.parcFerme);
    visit(settings.multipliers, Bits{4, 4}, rules.fuelConsumptionMultiplier);
    visit(settings.multipliers, Bits{0, 4}, rules.tireWearMultiplier);
    visit(settings.damageMultiplier, Bits{0, 8}, rules.damageMultiplier);
    visit(settings.failureByte, Bits{0, 2}, rules.failureRate);
    visit(settings.failureByte, Bits{4, 1}, rules.privatePractice);
    visit(settings.flagByte, Bits{0, 2}, rules.flagRules);
    visit(settings.flagByte, Bits{2, 3}, rules.weather);
    visit(settings.flagByte, Bits{5, 3}, rules.blueFlags);
    visit(settings.startByte, Bits{0, 1}, rules.reconnaissance);
    visit(settings.startByte, Bits{1, 1}, rules.gridWalkthrough);
    visit(settings.startByte, formationBits, rules.formationLap);
    visit(settings.startByte, Bits{6, 2}, rules.privateQualifying);
    visit(settings.freeSettings, Bits{0, 8}, rules.freeSettings);
    visit(settings.aids[2], Bits{3, 2}, rules.crashRecovery);
}

// The numbers that follow the texts in the message, in their order.
template <class Settings, class Visit>
void ForNumbers(Settings& s, Visit visit) {
    visit(s.raceLengthWord, s.sessionWord, s.aiSlotMask, s.maxPlayers, s.multipliers, s.damageMultiplier,
          s.failureByte, s.rateCode, s.flagByte, s.startByte, s.freeSettings, s.unsportsmanlikeSensitivity,
          s.switches, s.aids, s.raceClientWait, s.reconPitOpen, s.reconPitClosed, s.collisionFadeThreshold,
          s.pitWord);
}

constexpr struct {
    std::string NetSessionSettings::*text;
    size_t longest;
} textFields[] = {
    {&NetSessionSettings::serverName, NetSessionSettings::longestName},
    {&NetSessionSettings::track, longestFileName},
    {&NetSessionSettings::mod, longestFileName},
    {&NetSessionSettings::modVersion, longestFileName},
    {&NetSessionSettings::season, longestFileName},
    {&NetSessionSettings::allowedVehicles, longestFilter},
};

std::string GetBareName(std::string_view path) {
    return CopyStringN(StripExtension(GetPathFileName(path)), longestFileName);
}
// A season is not named by a file: what follows a dot is no extension.
std::string GetSeasonName() { return CopyStringN(playerFile->season.current, longestFileName); }
std::string GetTrackName(const TrackEntry* entry) {  // the path of a track has no extension
    return entry ? CopyStringN(GetPathFileName(entry->path), longestFileName) : "";
}
int32_t Round(float value) { return int32_t(std::lround(value)); }

// --- from the host's settings ---------------------------------------------------------------------
uint32_t PackRaceLength(GameModeSettings& rules) {
    uint32_t word = 0;
    qualifyingLapBits.Put(word, mpFile->qualifyingLaps);
    if (rules.raceFinishCriteria >= 1) {
        criterionBits.Put(word, rules.raceFinishCriteria);
        raceLapBits.Put(word, rules.raceLaps);
        raceTimeBits.Put(word, rules.raceTime);
    } else {
        percentageKindBits.Put(word, rules.raceFinishCriteria + percentageKindOffset);
        percentageBits.Put(word, Round(rules.raceLength * 100));
        rules.raceLength.SetClamped(float(percentageBits.Get(word)) / 100);
    }
    return word;
}

void FillRules(NetSessionSettings& settings, GameModeSettings& rules) {
    ForPlainRules(settings, rules, [](auto& word, Bits bits, const auto& entry) { bits.Put(word, entry); });
    if (rules.formationLap == fastRollingStart) formationBits.Put(settings.startByte, rollingStart);
    if (rules.freeSettings < 0) settings.freeSettings = uint8_t(GetFreeSettings());
    settings.raceLengthWord = PackRaceLength(rules);

    const int32_t start = rules.raceStartingTime;
    startingTimeBits.Put(settings.sessionWord,
                         (start < 0 ? start : start / quarterHour) + startingTimeOffset);
    timeScaleBits.Put(settings.sessionWord, rules.raceTimeScale + 1);
    const PFFloat& sensitivity = rules.unsportsmanlikeSensitivity;
    settings.unsportsmanlikeSensitivity = uint8_t(
        Round((sensitivity - sensitivity.minimum) * 255 / (sensitivity.maximum - sensitivity.minimum)));
    settings.reconPitOpen = uint8_t(rules.reconPitOpen / reconUnit);
    settings.reconPitClosed = uint8_t(rules.reconPitClosed / reconUnit);
    const std::string& filter = rules.allowedVehicles;
    settings.allowedVehicles = filter.size() <= longestFilter ? filter : "*";
}

void FillHostChoices(NetSessionSettings& settings, const MPFile& own) {
    settings.maxPlayers = uint8_t(own.maxMPPlayers);
    settings.rateCode = EncodeRateCode(std::min<int32_t>(own.upstreamRatedKBPS, own.downstreamRatedKBPS));
    driverSwapBits.Put(settings.sessionWord, own.driverSwapSetups);
    practiceBits.Put(settings.sessionWord, EncodeSessionLength(own.practice1Time));
    qualifyingBits.Put(settings.sessionWord, EncodeSessionLength(own.qualifyingTime));
    warmupBits.Put(settings.sessionWord, EncodeSessionLength(own.warmupTime));
    mustBeStoppedBits.Put(settings.failureByte, own.mustBeStopped);
    uniqueVehicleBits.Put(settings.failureByte, own.uniqueVehicleCheck);
    fixedSetupBits.Put(settings.startByte, playerFile->fixedSetups);
    fixedUpgradeBits.Put(settings.startByte, playerFile->fixedUpgrades);

    settings.switches = netComm->IsServer() ? NetSessionSettings::dedicated : 0;
    for (const auto& field : switchFields)
        if (own.*field.own) settings.switches |= field.bit;
    for (int aid = 0; const auto& [byte, bits] : aidFields)
        bits.Put(settings.aids[byte], own.GetAllowedAid(DrivingAid(aid++)));
    forcedViewBits.Put(settings.aids[2], own.forcedDrivingView);

    settings.raceClientWait = uint8_t(own.raceClientWait);
    Bits{0, 16}.Put(settings.collisionFadeThreshold, Round(own.collisionFadeThresh * 1000));
    pitSpeedBits.Put(settings.pitWord, Round(own.pitSpeedOverride * 63));
    fuelVisibleBits.Put(settings.pitWord, own.clientFuelVisible);
}

// --- to the settings in use -----------------------------------------------------------------------
void UnpackRaceLength(uint32_t word, GameModeSettings& rules) {
    if (const int32_t criterion = criterionBits.Get(word)) {
        rules.raceFinishCriteria.SetClamped(criterion);
        rules.raceLaps.SetClamped(raceLapBits.Get(word));
        rules.raceTime.SetClamped(raceTimeBits.Get(word));
    } else {
        rules.raceFinishCriteria.SetClamped(percentageKindBits.Get(word) - percentageKindOffset);
        rules.raceLength.SetClamped(float(percentageBits.Get(word)) / 100);
    }
}

void TakeRules(const NetSessionSettings& settings, GameModeSettings& rules) {
    ForPlainRules(settings, rules,
                  [](auto word, Bits bits, auto& entry) { entry.SetClamped(bits.Get(word)); });
    UnpackRaceLength(settings.raceLengthWord, rules);
    const int32_t start = startingTimeBits.Get(settings.sessionWord) - startingTimeOffset;
    rules.raceStartingTime.SetClamped(start < 0 ? start : start * quarterHour);
    rules.raceTimeScale.SetClamped(timeScaleBits.Get(settings.sessionWord) - 1);
    rules.reconPitOpen.SetClamped(settings.reconPitOpen * reconUnit);
    rules.reconPitClosed.SetClamped(settings.reconPitClosed * reconUnit);
    PFFloat& sensitivity = rules.unsportsmanlikeSensitivity;
    sensitivity.SetClamped(std::lerp(sensitivity.minimum, sensitivity.maximum,
                                     float(settings.unsportsmanlikeSensitivity) / 255));
}

ReceivedSessionValues GetHostChoices(const NetSessionSettings& settings) {
    ReceivedSessionValues values;
    values.mustBeStopped = mustBeStoppedBits.Get(settings.failureByte);
    values.uniqueVehicleCheck = uniqueVehicleBits.Get(settings.failureByte);
    values.driverSwapSetups = driverSwapBits.Get(settings.sessionWord);
    values.fixedUpgrades = settings.HasFixedUpgrades();
    values.qualifyingLaps = qualifyingLapBits.Get(settings.raceLengthWord);
    values.practiceMinutes = DecodeSessionLength(uint32_t(practiceBits.Get(settings.sessionWord)));
    values.qualifyingMinutes = DecodeSessionLength(uint32_t(qualifyingBits.Get(settings.sessionWord)));
    values.warmupMinutes = DecodeSessionLength(uint32_t(warmupBits.Get(settings.sessionWord)));
    values.raceClientWait = settings.raceClientWait;
    values.collisionFadeThreshold = float(settings.collisionFadeThreshold) / 1000;
    for (const auto& field : switchFields) values.*field.received = settings.Has(field.bit);
    for (size_t aid = 0; const auto& [byte, bits] : aidFields)
        values.allowedAids[aid++] = bits.Get(settings.aids[byte]);
    values.forcedDrivingView = forcedViewBits.Get(settings.aids[2]);
    return values;
}

// A host whose mod tells no version takes any, as loading does.
bool IsModLoaded(const NetSessionSettings& settings) {
    const std::string& version = settings.modVersion;
    return TextEqualNoCase(settings.mod, GetBareName(playerFile->gameDescription.current)) &&
           (version.empty() || version == CopyStringN(playerFile->gameVersion.current, longestFileName)) &&
           TextEqualNoCase(settings.season, GetSeasonName());
}

// Long names are cut when they are sent, but loading needs the whole name.
std::string GetModFileName(std::string_view mod) {
    for (int i = 0; const std::optional<std::string> file = modManager.GetModFile(i); ++i)
        if (TextEqualNoCase(GetBareName(*file), mod)) return std::string(GetPathFileName(*file));
    return std::string(mod) + ".KVN";
}

}  // namespace

uint8_t EncodeSessionLength(int32_t minutes) {
    if (minutes < 15) return uint8_t(std::clamp(minutes, 0, 10));
    return uint8_t(minutes < 105 ? minutes / 5 + 8 : std::min(minutes / 15 + 20, 31));
}

int32_t DecodeSessionLength(uint32_t code) {
    const auto value = int32_t(code);
    return value <= 10 ? value : value <= 26 ? value * 5 - 40 : value * 15 - 300;
}

std::string NetSessionSettings::Write() const {
    ByteWriter out;
    for (const auto& [text, longest] : textFields) out.PutText(this->*text, longest + 1);
    ForNumbers(*this, [&](const auto&... numbers) { out.Put(numbers...); });
    return out.bytes;
}

std::optional<NetSessionSettings> NetSessionSettings::Read(std::span<const uint8_t> bytes) {
    if (bytes.size() != size) return std::nullopt;
    NetSessionSettings settings;
    ByteReader in(bytes);
    for (const auto& [text, longest] : textFields)
        AssignPeerText(settings.*text, in.GetText(longest + 1), longest);
    ForNumbers(settings, [&](auto&... numbers) { in.Get(numbers...); });
    return settings;
}

uint32_t NetSessionSettings::GetAllowedAidsMask() const {
    auto mask = uint32_t(forcedViewBits.Get(aids[2])) << aidCount;
    for (int aid = 0; const auto& [byte, bits] : aidFields)
        mask |= uint32_t(bits.Get(aids[byte]) > 0) << aid++;
    return mask;
}

void NetSessionSettings::SetRaceLength(const RaceLength& length) {
    const bool byLaps = length.laps != 0, byTime = length.minutes != 0;
    uint32_t word = 0;
    qualifyingLapBits.Put(word, qualifyingLapBits.Get(raceLengthWord));
    criterionBits.Put(word, !byTime ? RaceFinish::laps : byLaps ? RaceFinish::lapsAndTime : RaceFinish::time);
    raceLapBits.Put(word, length.laps);
    raceTimeBits.Put(word, length.minutes);
    raceLengthWord = word;
}

void NetSessionSettings::FillFromLocal() {
    serverName = CopyStringN(serverName, longestName);
    track = GetTrackName(GetCurrentTrackEntry());
    mod = GetBareName(playerFile->gameDescription.current);
    modVersion = CopyStringN(playerFile->gameVersion.current, longestFileName);
    season = GetSeasonName();
    FillRules(*this, playerFile->mode[multiplayerMode]);
    FillHostChoices(*this, *mpFile);
    SetCurrentTrackFiles(*playerFile);
    ApplyRules();
}

bool NetSessionSettings::NamesCurrentTrack() const {
    return IsModLoaded(*this) && TextEqualNoCase(track, GetTrackName(GetCurrentTrackEntry()));
}

// The names are only ever compared with what is installed: none of them becomes a path.
std::optional<std::string> NetSessionSettings::Apply() const {
    playerFile->SetGameMode(multiplayerMode, false);  // which keeps the player's own choice for later
    if (!IsModLoaded(*this) && !game->LoadMod(GetModFileName(mod), modVersion, season))
        return TranslateText("The server's mod is not installed:") + " " + mod + " " + modVersion;
    for (int i = 0; i < GetTrackCount(); ++i) {
        if (!TextEqualNoCase(track, GetTrackName(GetTrackEntry(i)))) continue;
        SetCurrentTrackIndex(i);
        SetCurrentTrackFiles(*playerFile);
        ApplyRules();
        return std::nullopt;
    }
    return TranslateText("The server's track is not installed:") + " " + track;
}

void NetSessionSettings::ApplyRules() const {
    const bool client = IsNetworkGame() && !netComm->IsHosting();
    // The mode's rules are copied before the rounded values replace them. Otherwise a host would run on other
    // values than its clients.
    playerFile->SetGameMode(multiplayerMode, !client);
    GameModeSettings& rules = playerFile->Current();
    const bool skipsFormationLap = !client && rules.formationLap == fastRollingStart;
    if (client) rules.allowedVehicles.Set(allowedVehicles);
    TakeRules(*this, rules);
    // The settings tell the clients of a rolling start. They hear from the host when the formation lap is
    // skipped.
    if (skipsFormationLap) rules.formationLap.SetClamped(fastRollingStart);
    playerFile->mode[multiplayerMode].unsportsmanlikeSensitivity.SetClamped(rules.unsportsmanlikeSensitivity);
    mpFile->received = GetHostChoices(*this);
}
