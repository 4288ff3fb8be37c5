/*
 * Reads a vehicle's sound file into the settings of its VehicleSound and the sample names and
 * volumes of a SampleChoice. Reader takes the file line by line: ReadLine sends keys with a known
 * beginning to the slot and rev range readers, and offers any other key to each remaining group in
 * turn. Almost all numbers pass through Numbers, which changes its outputs only if the whole line
 * is good. The flag `known` gathers whether some reader recognised the key, and Read reports the
 * line if none did. ReadVehicleSoundFile then adds the track's own sounds and picks the engine
 * volume.
 */
#include "sound/vehicle/soundfile.h"

#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/unknownkey.h"
#include "game/vehicleslot.h"
#include "sound/samplefiles.h"
#include "world/specialfx.h"

namespace {

using enum DistanceClass;

// The table below is indexed by sound slot, so its entries must keep the order of SoundSlot. A row
// with only a key is a looping sound of the class `other`.
struct SlotInfo {
    std::string_view key;  // empty: no file can name it
    DistanceClass distanceClass = other;
    bool loops = true;
};
constexpr bool once = false;
// clang-format off
constexpr SlotInfo slots[SoundSlot::count] = {
    {"COAST_ENGINE_1", engine}, {"COAST_ENGINE_2", engine}, {"COAST_ENGINE_3", engine},
    {"COAST_ENGINE_4", engine}, {"COAST_ENGINE_5", engine}, {"COAST_ENGINE_6", engine},
    {"COAST_ENGINE_7", engine},
    {"POWER_ENGINE_1", engine}, {"POWER_ENGINE_2", engine}, {"POWER_ENGINE_3", engine},
    {"POWER_ENGINE_4", engine}, {"POWER_ENGINE_5", engine}, {"POWER_ENGINE_6", engine},
    {"POWER_ENGINE_7", engine},
    {"COAST_TRANNY_1", shift}, {"COAST_TRANNY_2", shift}, {"POWER_TRANNY_1", shift}, {"POWER_TRANNY_2", shift},
    {"WIND_NOISE"}, {"BRAKES_LOW"}, {"BRAKES_HIGH"},
    {"ROADNOISE_DRY"}, {"ROADNOISE_WET"}, {"ROADNOISE_GRASS"}, {"ROADNOISE_DIRT"}, {"ROADNOISE_GRAVEL"},
    {"ROADNOISE_RUMBLESTRIP"}, {""},
    {"SHIFT_UP_1", shift, once}, {"SHIFT_UP_2", shift, once}, {"SHIFT_UP_3", shift, once},
    {"SHIFT_DOWN_1", shift, once}, {"SHIFT_DOWN_2", shift, once}, {"SHIFT_DOWN_3", shift, once},
    {"BACKFIRE_1", shift, once}, {"BACKFIRE_2", shift, once}, {"BACKFIRE_3", shift, once},
    {"TIRE_SCRUB_FL"}, {"TIRE_SCRUB_FR"}, {"TIRE_SCRUB_RL"}, {"TIRE_SCRUB_RR"},
    {"SKID_DRY"}, {"SKID_WET"}, {"SKID_GRASS"}, {"SKID_DIRT"}, {"SKID_GRAVEL"},
    {"DIRTY_TIRE_LOW"}, {"DIRTY_TIRE_HIGH"}, {"SUSPENSION"}, {"SCRAPING"},
    {"HIT_WALL_1", other, once}, {"HIT_WALL_2", other, once}, {"HIT_WALL_3", other, once},
    {"HIT_WALL_4", other, once}, {"HIT_WALL_5", other, once},
    {"HIT_OTHERCAR_1", other, once}, {"HIT_OTHERCAR_2", other, once}, {"HIT_OTHERCAR_3", other, once},
    {"HIT_OTHERCAR_4", other, once}, {"HIT_OTHERCAR_5", other, once},
    {"HIT_CONE", other, once}, {"", other, once},
    {"ENGINE_STARTER", shift}, {"ENGINE_STARTING", shift, once},
    {"SPEED_LIMITER_TOGGLE", shift, once}, {"LAUNCH_CONTROL_TOGGLE", shift, once},
    {"ON_FIRE"}, {"HORN", engine}, {"TRACTION_CONTROL", shift}, {"MIRROR"}, {"SEAT"},
    {"LIGHT_RAIN"}, {"HEAVY_RAIN"}, {""},
};
// clang-format on

// The end of a key of rev ranges tells which of the four sets it means.
enum Sets : unsigned { insideCoast = 1, insidePower = 2, outsideCoast = 4, outsidePower = 8 };
// `blocksOnly` marks endings that are valid after "EngineRPM" but not after "EngRPM".
struct RangeKey {
    std::string_view ending;
    unsigned sets;
    bool blocksOnly = false;
};
constexpr RangeKey rangeKeys[] = {
    {"", insideCoast | insidePower | outsideCoast | outsidePower},
    {"Power", insidePower | outsidePower},
    {"PowerInside", insidePower},
    {"PowerOutside", outsidePower},
    {"Coast", insideCoast | outsideCoast},
    {"CoastInside", insideCoast},
    {"CoastOutside", outsideCoast},
    {"Inside", insideCoast | insidePower},
    {"Outside", outsideCoast | outsidePower},
    {"Sound", insidePower | outsidePower, true},
    {"SoundInside", insidePower, true},
    {"SoundOutside", outsidePower, true},
};

// The whole ending must match, whatever its case. "SoundInside" gives the inside power set for a
// block and 0 for a single line; 0 means that no set is meant.
unsigned FindSets(std::string_view ending, bool block) {
    for (const RangeKey& key : rangeKeys)
        if (TextEqualNoCase(key.ending, ending) && (block || !key.blocksOnly)) return key.sets;
    return 0;
}

class Reader {
  public:
    Reader(VehicleSound& target, SampleChoice& samples) : sound(target), choice(samples) {}

    bool Read(std::string_view fileName) {
        if (!file.Open(fileName)) return false;
        file.SetQuiet(true);
        while (file.NextLine()) {
            // A line without "=" is no setting and counts as known, so remarks and headings are
            // not reported.
            known = file.Text().find('=') == std::string::npos;
            // Number and text are copied before ReadLine, because a rev range block moves the file
            // on to later lines and the report must show the line it began with.
            const int lineNumber = file.LineNumber();
            const std::string text = file.Text();
            ReadLine();
            if (!known) ReportUnknownKey(file.Name(), lineNumber, text);
        }
        return true;
    }

    VehicleSoundSettings::EngineVolume ofPlayer, ofOthers;

  private:
    // Without "=" the find gives npos and the key is the entire text, which is how ReadLine
    // recognises such a line.
    std::string_view Key() const { return std::string_view(file.Text()).substr(0, file.Text().find('=')); }

    // Whether the line's key is made of these parts.
    bool HasKey(std::initializer_list<std::string_view> parts) {
        // Each part is cut from the front in turn, and nothing may be left over: "EngineLoadBlend"
        // and "Inside" match "EngineLoadBlendInside" but not a longer key.
        std::string_view rest = Key();
        for (const std::string_view part : parts) {
            if (!StartsWithNoCase(rest, part)) return false;
            rest.remove_prefix(part.size());
        }
        // A match marks the key as known even if its values turn out to be bad, so that such a
        // line is reported for its values and not as an unknown key too.
        known |= rest.empty();
        return rest.empty();
    }

    template <class... Floats>
    bool Numbers(std::initializer_list<std::string_view> key, Floats&... outputs) {
        if (!HasKey(key)) return false;
        // The numbers are read into copies. If one is missing or not finite, all outputs keep
        // their earlier values, so a bad line cannot leave a setting half changed.
        std::tuple values(outputs...);
        const auto read = [this](auto&... v) {
            return file.Line().ReadFloats(Key(), v...) && (std::isfinite(v) && ...);
        };
        if (std::apply(read, values)) {
            std::tie(outputs...) = values;
            return true;
        }
        ReportSoundFault(
            FormatText("Wrong values in file \"%s\": \"%s\"", file.Name().c_str(), file.Text().c_str()));
        return false;
    }

    void ReadLine() {
        std::string_view rest = Key();
        if (rest.size() == file.Text().size()) return;
        // On a match the beginning is also cut from `rest`, which leaves the slot's name or the
        // ending for the next reader. The comparison depends on case, unlike that in HasKey.
        const auto begins = [&rest](std::string_view start) {
            return rest.starts_with(start) && (rest.remove_prefix(start.size()), true);
        };
        if (begins("VS_INSIDE_")) return ReadSlot(rest, VehicleSound::insideSet);
        if (begins("VS_OUTSIDE_")) return ReadSlot(rest, VehicleSound::outsideSet);
        if (begins("ENGRPM")) return ReadRangeLine(FindSets(rest, false));
        if (begins("ENGINERPM")) return ReadRangeBlock(FindSets(rest, true));
        // From here on the readers do not return early: each compares the key with its own names
        // and leaves its settings alone if none fits.
        ReadBank("Inside", sound.banks[VehicleSound::insideSet]);
        ReadBank("Outside", sound.banks[VehicleSound::outsideSet]);
        ReadVolumes("player", ofPlayer);
        ReadVolumes("non-player", ofOthers);
        ReadAttenuation("Engine", engine);
        ReadAttenuation("Shift", shift);
        ReadAttenuation("Other", other);
        ReadEffects();
        ReadBrakes(sound.brakes);
    }

    // Reads a sample's value: "gain, file" or the file alone. Folders may have blanks, and so may a name that
    // ends in ".wav". The next blank begins a remark.
    void ReadSlot(std::string_view key, VehicleSound::Side side) {
        // "TIRE_SCRUB" without a wheel stands for all four wheels, so one line can fill four
        // slots.
        const auto isOf = [key](const SlotInfo& slot) {
            return slot.key == key || (key == "TIRE_SCRUB" && slot.key.starts_with(key));
        };
        known = std::ranges::any_of(slots, isOf);
        const char* value = file.Text().c_str() + Key().size() + 1;
        float gain = 0;
        // The length is set only if a comma follows the number. "0.8,A.WAV" gives gain 0.8 and
        // length 4, so the name starts after the comma. "3RD.WAV" also begins with a number but
        // has no comma there, so the length stays 0 and the whole value is the name.
        int gainLength = 0;
        (void)std::sscanf(value, "%f,%n", &gain, &gainLength);
        std::string_view name = TrimBlanks(value + gainLength);
        // In "SKID DRY.WAV LOUD" the extension begins at 8, the search for a blank starts there
        // and finds the one at 12, and the name is "SKID DRY.WAV". Without an extension the search
        // starts after the folder.
        const size_t extension = name.find(".WAV");
        const size_t last = extension != name.npos ? extension : StripToFolder(name).size();
        name = name.substr(0, name.find_first_of(" \t", last));
        // An empty key would equal the empty keys in the table, whose slots no file may fill.
        if (key.empty() || name.empty()) return;
        for (size_t i = 0; i < SoundSlot::count; ++i) {
            if (!isOf(slots[i])) continue;
            choice.requests[side][i].fileName = name;
            // A line without a gain leaves the requested volume as it was.
            if (gainLength > 0) choice.requests[side][i].volume = gain;
        }
    }

    static bool IsRangeIndex(float index) { return index >= 0 && index < RevRangeSet::most; }

    template <class Change>
    void ChangeRanges(unsigned sets, float index, Change change) {
        for (size_t set = 0; set < 4; ++set)
            if (sets >> set & 1) change(sound.banks[set / 2].sets[set % 2].ranges[size_t(index)]);
    }

    void ReadRangeLine(unsigned sets) {
        float index = 0, minimum = 0, maximum = 0, natural = 0;
        if (sets == 0 || !Numbers({Key()}, index, minimum, maximum, natural)) return;
        // Rounding comes before the check, so 1.9999 means range 2, while 6.6 becomes 7 and is
        // refused.
        index = std::nearbyint(index);
        if (!IsRangeIndex(index)) return;
        ChangeRanges(sets, index, [&](RevRange& range) {
            range.minimum = minimum * radPerSecPerRpmF, range.maximum = maximum * radPerSecPerRpmF;
            range.SetNaturalRpm(natural);
        });
    }

    void ReadRangeBlock(unsigned sets) {
        // The key counts as known at once, because an ending that fits no set gets its own message
        // below.
        known = true;
        if (sets == 0)
            return ReportSoundFault(FormatText("Unknown engine RPM line in file \"%s\": \"%s\"",
                                               file.Name().c_str(), file.Text().c_str()));
        float index = 0, rpm = 0;
        if (!Numbers({Key()}, index) || !IsRangeIndex(index)) return;
        for (bool more = true; more;) {
            // The result is tested only after the body, so the line on which NextBlockLine returns
            // false is still searched for a key.
            more = file.NextBlockLine();
            // A block may mean several sets, so the same line is read again for each of them. A
            // key that is absent leaves that part of the range unchanged.
            ChangeRanges(sets, index, [&](RevRange& range) {
                if (Numbers({"MinimumRPM"}, rpm)) range.minimum = rpm * radPerSecPerRpmF;
                if (Numbers({"MaximumRPM"}, rpm)) range.maximum = rpm * radPerSecPerRpmF;
                if (Numbers({"NaturalRPM"}, rpm)) range.SetNaturalRpm(rpm);
            });
        }
    }

    void ReadBank(std::string_view side, EngineBank& bank) {
        SoundBlend& blend = bank.loadBlend;
        if (Numbers({"EngineLoadBlend", side}, blend.from, blend.to) && blend.from >= blend.to) {
            // SoundBlend needs `from` below `to`. A reversed or empty blend becomes a very short
            // one around its middle: 0.8 and 0.4 give 0.6 to 0.601, almost a switch.
            blend.from = (blend.from + blend.to) / 2;
            blend.to = blend.from + 0.001f;
        }
        ReadWhine("TrannyCoast", side, bank.whines[EngineBank::coast]);
        ReadWhine("TrannyPower", side, bank.whines[EngineBank::power]);
    }

    void ReadWhine(std::string_view load, std::string_view side, Whine& whine) {
        if (float from = 0, to = 0; Numbers({load, "BlendRPM", side}, from, to))
            whine.blend = {from * radPerSecPerRpmF, to * radPerSecPerRpmF};
        // The digit in the key counts from 1 and the array from 0: "TrannyCoast1RPMTorqueInside"
        // fills the first sample of the inside coast whine.
        for (size_t i = 0; i < whine.samples.size(); ++i)
            if (float rpm = 0, torque = 0;
                Numbers({load, i == 0 ? "1" : "2", "RPMTorque", side}, rpm, torque))
                whine.samples[i] = {rpm * radPerSecPerRpmF, torque};
    }

    // The volumes for the player and for others are both kept in the reader, since the choice
    // between them is made after the file is read.
    void ReadVolumes(std::string_view whose, VehicleSoundSettings::EngineVolume& volume) {
        Numbers({whose, "EngineVolumeMinimum"}, volume.minimum);
        Numbers({whose, "EngineVolumeThrottleFraction"}, volume.byThrottle);
        Numbers({whose, "EngineVolumeRevFraction"}, volume.byRevs);
    }

    void ReadAttenuation(std::string_view name, DistanceClass distanceClass) {
        Attenuation& law = choice.attenuations[size_t(distanceClass)];
        Numbers({name, "Range"}, law.range);
        Numbers({name, "Shape"}, law.shape);
        Numbers({name, "Exp"}, law.exponent);
        Numbers({name, "Ambient"}, law.ambient);
    }

    void ReadEffects() {
        auto& suspension = sound.suspension;
        auto& scrub = sound.scrubFrequency;
        Numbers({"SuspensionVolume"}, suspension.volume);
        Numbers({"SuspensionFreq"}, suspension.pitchCap, suspension.pitchScale, suspension.pitchOffset);
        Numbers({"DirtyTire"}, sound.dirt.pitchScale, sound.dirt.threshold);
        Numbers({"ScrubFreq"}, scrub[0], scrub[1], scrub[2], scrub[3]);
        float value = 0;
        // The fraction is dropped first, so 0.9 means no and 1 means yes.
        if (Numbers({"ScrubIndividually"}, value)) sound.scrubIndividually = std::trunc(value) != 0;
        // The lower limit of 1 RPM keeps the ramp speed above zero.
        if (Numbers({"TrannyInitialRampRPM"}, value))
            sound.whineRampSpeed = std::max(value, 1.f) * radPerSecPerRpmF;
    }

    // The file gives speeds of the car, which are turned into those of the wheels.
    void ReadBrakes(VehicleSoundSettings::Brakes& brakes) {
        constexpr float wheelRadius = 0.3f;  // m
        float from = 0, to = 0;
        // Dividing by the radius turns m/s into rad/s: 15 m/s becomes 50 rad/s.
        if (Numbers({"BrakeRampSpeed"}, to)) brakes.rampSpeed = to / wheelRadius;
        // A pair that is reversed or equal is ignored and the earlier blend stays, so the stored
        // range always has a width. The fade below follows the same rule.
        if (Numbers({"BrakeBlendSpeeds"}, from, to) && to > from)
            brakes.blend = {from / wheelRadius, to / wheelRadius};
        if (Numbers({"BrakeFadeSpeeds"}, from, to) && to > from)
            brakes.fade = {from / wheelRadius, to / wheelRadius};
        if (Numbers({"BrakePressure"}, to) && to > 0) brakes.pressure = to;
    }

    VehicleSound& sound;
    SampleChoice& choice;
    KeywordFile file;
    bool known = true;  // whether the line's key is one of a sound file
};

// These slots get their names from the track and not from the vehicle, separately for the inside
// and the outside.
void TakeTrackSounds(SampleChoice& choice) {
    const SurfaceSoundNames& names = specialFX->sounds;
    auto& [inside, outside] = choice.requests;
    inside[SoundSlot::trackRoadNoise].fileName = names.insideRoad;
    outside[SoundSlot::trackRoadNoise].fileName = names.outsideRoad;
    inside[SoundSlot::trackCollision].fileName = names.insideCollision;
    outside[SoundSlot::trackCollision].fileName = names.outsideCollision;
}

}  // namespace

bool SlotLoops(size_t slot) { return slots[slot].loops; }
DistanceClass GetDistanceClass(size_t slot) { return slots[slot].distanceClass; }

bool ReadVehicleSoundFile(VehicleSound& sound, std::string_view fileName, SampleChoice& choice) {
    Reader reader(sound, choice);
    const bool read = reader.Read(fileName);
    // This happens even if the file could not be opened, so the track's sounds are requested in
    // either case.
    TakeTrackSounds(choice);
    // A sound without a slot is treated as that of another car, not the player's.
    const bool player = sound.slot && sound.slot->IsPlayer();
    sound.TakeChosenVolume();
    // If the file gave no volumes, or could not be read, the reader still holds the defaults of
    // EngineVolume, and those are used.
    sound.engineVolume = player ? reader.ofPlayer : reader.ofOthers;
    sound.enginePriority = player ? 3 : 2;
    return read;
}
