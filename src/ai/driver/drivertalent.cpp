// Gives a driver the talent that the mod's talent files (.rcd) name for its class of car, for the driver
// itself, and for both on the current track.
#include <algorithm>

#include "ai/driver/aidriver.h"
#include "ai/driver/talent.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/sessiontypes.h"

namespace {

// Builds a driver's talent in layers, where a later layer overrides an earlier one: built-in
// defaults, the track database's effects, a random speed, the class's default section, the
// driver's own section and last the player's settings. Within a section the values for the current
// track come after the general ones. `LoadTalent` runs these steps in order, and `TalentReader`
// carries the talent and the name of the chosen line from one section to the next. Random noise
// blurs some of the values, so two loads of the same files can differ.
float Noise(float reach) { return RandomNormal() / 3 * reach; }
float ClampShare(float value) { return std::clamp(value, 0.0f, 1.0f); }

struct TalentReader {
    DriverTalent& talent;
    std::string lineName = "FASTEST";

    // Takes the section's values, then those that the section has for the current track.
    void Read(const KeyValueNode* section) {
        // A driver or class without a section is normal here: the values read so far simply stay.
        if (!section) return;
        Apply(*section);
        if (const KeyValueNode* const track = FindTrackTalent(*section)) Apply(*track);
    }

    // A key that is missing or refused leaves its field as it was, which is what lets sections be
    // applied on top of each other.
    void Apply(const KeyValueNode& section) {
        const auto number = [&](std::string_view key) { return ReadTalentNumber(section, key); };
        // A value below `least` is ignored, since nobody could drive with it.
        const auto atLeast = [&](std::string_view key, float least) -> std::optional<float> {
            const std::optional<float> value = number(key);
            if (!value || *value >= least) return value;
            TRACE(1, "%s of \"%s\" is below %g and is ignored", std::string(key).c_str(),
                  section.name.c_str(), double(least));
            return std::nullopt;
        };
        const auto share = [&](std::string_view key) {
            const std::optional<float> percent = number(key);
            return percent ? std::optional(*percent / 100) : std::nullopt;
        };
        // The noise is added before clamping, so a speed of 98 percent may rise to 1 but not
        // beyond.
        if (const auto speed = share(IsQualifyingSession() ? "QualifySpeed" : "Speed"))
            talent.speed = ClampShare(*speed + Noise(0.05f));
        // The scale is turned round, since 0 is the best: a skill of 80 gives 0.2 before the
        // noise. The result is not clamped and may leave the range 0 to 1.
        if (const auto skill = share("StartSkill")) talent.startSkill = 1 - *skill + Noise(0.2f);
        // The factor comes after the clamp, so even 100 percent ends at 0.95 or less.
        if (const auto aggression = share("Aggression"))
            talent.aggression = ClampShare(*aggression + Noise(0.25f)) * 0.95f;
        if (const auto reputation = share("Reputation"))
            talent.reputation = ClampShare(*reputation + Noise(0.05f));
        if (const auto caution = share("CorneringCaution"))
            talent.corneringCaution = std::max(*caution, 0.001f);
        // Kept in percent, unlike the shares above; 50 gives a rate of 0.005.
        if (const auto composure = atLeast("Composure", 0)) {
            talent.composure = *composure;
            talent.composureRate = *composure * 0.0001f;
        }
        talent.wetSpeed = share("WetSpeed").value_or(talent.wetSpeed);
        talent.minRacingSkill = share("MinRacingSkill").value_or(talent.minRacingSkill);
        if (const auto lock = atLeast("SteeringLockPercentage", 1)) talent.steeringLock = *lock / 100;
        talent.crash = number("Crash").value_or(talent.crash);
        talent.completedLaps = number("CompletedLaps").value_or(talent.completedLaps);
        talent.stepDistance = atLeast("StepDistance", 0.1f).value_or(talent.stepDistance);
        // The keys count from 1 and the array from 0: `StepSpeed1` fills element 0.
        for (size_t i = 0; i < talent.stepSpeeds.size(); ++i)
            talent.stepSpeeds[i] = number(FormatText("StepSpeed%zu", i + 1)).value_or(talent.stepSpeeds[i]);
        // An unknown name changes neither the line nor `lineName`, so the two stay a pair for
        // `FindBlockingLine`.
        if (const auto line = FindDrivingLine(section.GetValue("DrivingLine").value_or(""))) {
            talent.drivingLine = LineId::first + *line;
            lineName = aiDatabase->drivingLines[size_t(*line)].name;
        }
    }

    // The blocking line that goes with the driver's own line, else the one for all drivers.
    int FindBlockingLine() const {
        const auto holds = [](const DrivingLine& line, std::string_view word) {
            return ContainsNoCase(line.name, word);
        };
        const std::vector<DrivingLine>& lines = aiDatabase->drivingLines;
        // A match needs both words in its name: for a driver on "LEFT", a line "LEFTBLOCK" at
        // index 3 gives id 4 + 3 = 7.
        const auto own = std::ranges::find_if(
            lines, [&](const DrivingLine& line) { return holds(line, lineName) && holds(line, "BLOCK"); });
        // The driver's own line stands for "nothing found" here, and is also the final answer if
        // there is no common blocking line.
        const int line = own == lines.end() ? talent.drivingLine : LineId::first + int(own - lines.begin());
        if (line != talent.drivingLine) return line;
        const std::optional<int> common = FindDrivingLine("BLOCK");
        return common ? LineId::first + *common : line;
    }
};

const KeyValueNode* FindClassBlock(const VehicleSlot& slot) {
    const VehicleEntry* const entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) {
        TRACE(1, "unable to find RCD file for driver of %d index", slot.vehicleIndex);
        return nullptr;
    }
    const KeyValueNode* const block = talentTree.root.Find(entry->classes);
    if (!block) TRACE(1, "unable to find RCD file for driver of %s class car", entry->classes.c_str());
    return block;
}

void ApplyPlayerSettings(DriverTalent& talent) {
    constexpr float ownShare = 0.2f, leastAggression = 0.001f;
    // `lerp` with 0.2 gives the player's setting four fifths of the weight: setting 0.5 and talent
    // 1 make 0.6.
    talent.aggression =
        std::max(std::lerp(playerFile->aiAggression.current, talent.aggression, ownShare), leastAggression);
    // A limiter of 0 gives 1 for everybody, and 1 gives the driver's own value; 0.88 at a limiter
    // of 0.5 becomes 0.94.
    talent.minRacingSkill = std::lerp(1.0f, talent.minRacingSkill, playerFile->aiLimiter.current);
    const float strength = std::min(aiDatabase->aiSpeedFactor, 1.0f);
    // The ceiling below uses the speed already scaled here, so the order matters. With strength
    // 0.9, speed 0.8 and range 0.1, speed becomes 0.72 and the ceiling 0.9 - 0.28 * 0.1 = 0.872.
    talent.speed *= strength;
    talent.speedCeiling = std::min(strength - (1 - talent.speed) * aiDatabase->AIRange, 1.0f);
}

}  // namespace

KeyValueNode* FindTrackTalent(const KeyValueNode& section) {
    const KeyValueNode* const track = GetSeasonRacesNode();
    return track ? section.Find(track->name) : nullptr;
}

std::optional<float> ReadTalentNumber(const KeyValueNode& section, std::string_view key) {
    constexpr float largest = 1e6f;
    const KeyValueNode* const leaf = section.Find(key);
    if (!leaf) return std::nullopt;
    const std::string text = leaf->value.value_or("");
    char* end = nullptr;
    const float number = std::strtof(text.c_str(), &end);
    // `end` still at the start means that no digits were read, while text after a number is
    // tolerated. A NaN fails the comparison and is refused like a number that is too large.
    if (end != text.c_str() && std::fabs(number) <= largest) return number;
    TRACE(1, "%s of \"%s\" needs a number and is ignored (%s)", leaf->name.c_str(), section.name.c_str(),
          std::string(talentTree.GetSourceName(leaf->source)).c_str());
    return std::nullopt;
}

// Gives the index in the database, not a line id; callers add `LineId::first`.
std::optional<int> FindDrivingLine(std::string_view name) {
    for (size_t i = 0; i < aiDatabase->drivingLines.size(); ++i)
        if (TextEqualNoCase(aiDatabase->drivingLines[i].name, name)) return int(i);
    return std::nullopt;
}

void AIDriver::SetTalentDefaults() {
    // Assigning a whole new value also resets the fields not named here, so nothing survives from
    // an earlier load.
    talent = {.startSkill = (1 + Noise(1)) / 2};
    pace.speedScale = pace.lightFactor = 1;
    // In the order of the `moods` array in `TakePendingLine`, which picks these by index; both
    // taunting flags share one type.
    chat.moodNames = {"ANGRY", "SORRY", "TAUNT", "WHINE", "TAUNT"};
}

void AIDriver::LoadTalent(std::string_view driverName) {
    Expect(HoldsSteps());
    SetTalentDefaults();
    talent.accelerationEffect = aiDatabase->StrengthAccelerationLimit();
    talent.maxSpeedEffect = aiDatabase->AISpec[1];
    talent.cornerEffect = aiDatabase->AISpec[2];
    // The safety car keeps the default speed of 1 and reads no talent.
    if (slot->IsSafetyCar()) return;

    // From 0.5 to 0.99; it lasts only if no section gives a speed.
    talent.speed = 0.5f + float(RunTimeRandom() % 50) / 100;
    TalentReader reader{talent};
    if (const KeyValueNode* const block = FindClassBlock(*slot)) {
        reader.Read(block->Find("default"));
        // The car that learns the track does so for all drivers and at full pace, so neither a driver's own
        // talent nor the player's settings count.
        if (playerFile->autocalibrateAIMode.current && dynMan->GetActiveCount() == 2) return;
        reader.Read(block->Find(driverName.empty() ? slot->GetDriverName() : driverName));
    }
    // Has to follow both reads, since either may change the driving line.
    talent.blockingLine = reader.FindBlockingLine();
    ApplyPlayerSettings(talent);
    pace.speedScale = talent.speedCeiling;
}
