// The packed values in events: positions, velocities and the short time stamps.
#include "game/events/gameevent.h"

#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"

namespace {

// The value in whole steps, rounded, at most `limit` to either side. A NaN counts as 0.
int Steps(float value, float stepsPerUnit, int limit) {
    const float scaled = value * stepsPerUnit;
    // The comparison is negated so that NaN enters this branch as well. With a plain <= it would
    // go on to the next line, fail the test there and come out as `limit`.
    if (!(scaled > -float(limit))) return std::isnan(scaled) ? 0 : -limit;
    // Rounding happens only after both limits are tested, so the result fits an int. For example,
    // 0.3 at 64 steps per unit is 19.2 and gives 19.
    return scaled < float(limit) ? int(std::lrint(scaled)) : limit;
}
int Signed(uint64_t word, int shift, int bits) {
    // The left shift drops the bits above the field and puts its top bit into the sign bit; the
    // right shift then copies that sign downwards. A 9-bit field of 511 becomes -1, one of 255
    // stays 255.
    const uint32_t field = uint32_t(word >> shift) << (32 - bits);
    return int32_t(field) >> (32 - bits);
}
uint64_t Field(int value, int shift, int bits) {
    // Keeps the low bits in two's complement, which Signed reverses: -1 in 9 bits is 511. A value
    // too large for the field would lose its upper bits, so callers limit it with Steps first.
    return (uint64_t(uint32_t(value)) & ((uint64_t(1) << bits) - 1)) << shift;
}

// The code of a velocity in m/s. Codes up to `fineLimit` are steps of 1/8 m/s, those above it steps of 1/4
// m/s.
int VelocityCode(float value, int fineLimit) {
    const float magnitude = std::fabs(value);
    // The limit is one above fineLimit so that a value beyond the fine range can be told from one
    // just at its end.
    const int fine = Steps(magnitude, 8, fineLimit + 1);
    // With a fineLimit of 511 the coarse steps start from 63.75 m/s. 70 m/s gives 512 + 6.25 * 4 =
    // 537, which VelocityOfCode turns back into 63.75 + 25 / 4 = 70. The largest code is 1023, for
    // 191.5 m/s.
    const int code =
        fine <= fineLimit
            ? fine
            : fineLimit + 1 + std::max(0, Steps(magnitude - float(fineLimit - 1) / 8, 4, fineLimit));
    return value < 0 ? -code : code;
}
float VelocityOfCode(int code, int fineLimit) {
    // The sign is taken off first and put back last, so both directions share the same steps. The
    // ranges here must match those in VelocityCode.
    const int magnitude = std::abs(code);
    const float value = magnitude <= fineLimit
                            ? float(magnitude) / 8
                            : float(fineLimit - 1) / 8 + float(magnitude - fineLimit - 1) / 4;
    return code < 0 ? -value : value;
}

// A quaternion is sent without its largest part. The other three are at most the square root of 1/2, which
// this factor turns into 511.
constexpr float orientationSteps = 722.66315f;
// Spreads the ratios from 0.25 to 4 over the codes 0 to 511, as 3.75 * 136.26666 is 511.
constexpr float ratioSteps = 136.26666f;

}  // namespace

PackedPosition PackPosition(const Vec3& position) {
    // 22 bits with sign in steps of 1/64 reach to just under 32768 on either side. Positions
    // further out are held at that limit rather than wrapping round.
    const int x = Steps(position.x, 64, 0x1FFFFF), z = Steps(position.z, 64, 0x1FFFFF);
    // The height has finer steps, 1/128, but only 20 bits, so it ends just under 4096.
    const int y = Steps(position.y, 128, 0x7FFFF);
    // The height fills the ten bits that x and z leave free in each word: its low half goes with
    // x, its high half with z.
    return {uint32_t(Field(x, 0, 22) | Field(y, 22, 10)), uint32_t(Field(z, 0, 22) | Field(y >> 10, 22, 10))};
}
Vec3 UnpackPosition(const PackedPosition& packed) {
    // Both halves must be joined before Signed is used, since the sign is the top bit of the upper
    // half.
    const uint32_t y = packed[0] >> 22 | packed[1] >> 22 << 10;
    return {float(Signed(packed[0], 0, 22)) / 64, float(Signed(y, 0, 20)) / 128,
            float(Signed(packed[1], 0, 22)) / 64};
}

uint32_t PackOrientation(const Quaternion& unit) {
    const std::array<float, 4> parts{unit.w, unit.x, unit.y, unit.z};
    size_t largest = 0;
    for (size_t i = 1; i < 4; ++i)
        if (std::fabs(parts[i]) > std::fabs(parts[largest])) largest = i;
    // A quaternion and its negative are the same rotation. Turning the largest part positive means
    // that its sign need not be sent, and UnpackOrientation can take the positive root.
    const float sign = parts[largest] < 0 ? -1.f : 1.f;
    // The top two bits name the part that is left out; the other three follow in order, ten bits
    // each.
    uint32_t packed = uint32_t(largest) << 30;
    int shift = 20;
    for (size_t i = 0; i < 4; ++i) {
        if (i == largest) continue;
        // Adding 511 makes the code 0 to 1022, so it fits ten bits without a sign. A part of 0
        // gives 511.
        packed |= uint32_t(Steps(sign * parts[i], orientationSteps, 511) + 511) << shift;
        shift -= 10;
    }
    return packed;
}
Quaternion UnpackOrientation(uint32_t packed) {
    std::array<float, 4> parts{};
    const size_t largest = packed >> 30;
    float rest = 1;
    int shift = 20;
    for (size_t i = 0; i < 4; ++i) {
        // The same part must be skipped here as in packing, or the shifts would no longer match
        // the parts.
        if (i == largest) continue;
        // The factor is 1 / orientationSteps.
        parts[i] = float(int(packed >> shift & 1023) - 511) * 0.0013837706f;
        rest -= parts[i] * parts[i];
        shift -= 10;
    }
    // Rounding or arbitrary received bits can make the three squares add up to more than 1; the
    // lower bound keeps the root from giving NaN.
    parts[largest] = std::sqrt(std::max(rest, 0.f));
    Quaternion result{parts[0], parts[1], parts[2], parts[3]};
    result.Normalize();  // received bits need not be those of a unit quaternion
    return result;
}

uint32_t PackVelocity(const Vec3& velocity) {
    // The three codes fill 32 bits. The vertical one has a bit less, and with a fineLimit of 255
    // it ends at 95.5 m/s.
    return uint32_t(Field(VelocityCode(velocity.x, 511), 0, 11) |
                    Field(VelocityCode(velocity.y, 255), 11, 10) |
                    Field(VelocityCode(velocity.z, 511), 21, 11));
}
Vec3 UnpackVelocity(uint32_t packed) {
    return {VelocityOfCode(Signed(packed, 0, 11), 511), VelocityOfCode(Signed(packed, 11, 10), 255),
            VelocityOfCode(Signed(packed, 21, 11), 511)};
}

void PackVector40(const Vec3& vector, uint8_t* fiveBytes) {
    // 14 + 12 + 14 bits. The limits are just under 256 for x and z and 102.35 for y; larger values
    // are cut to them.
    const uint64_t word = Field(Steps(vector.x, 32, 8191), 0, 14) | Field(Steps(vector.y, 20, 2047), 14, 12) |
                          Field(Steps(vector.z, 32, 8191), 26, 14);
    // Copies the five low bytes of the word, which come first in memory on a little-endian
    // machine.
    std::memcpy(fiveBytes, &word, 5);
}
Vec3 UnpackVector40(const uint8_t* fiveBytes) {
    // Only five bytes are copied in, so the rest of the word has to be zero beforehand.
    uint64_t word = 0;
    std::memcpy(&word, fiveBytes, 5);
    return {float(Signed(word, 0, 14)) / 32, float(Signed(word, 14, 12)) / 20,
            float(Signed(word, 26, 14)) / 32};
}

void PackVector24(const Vec3& vector, uint8_t* threeBytes) {
    // The axes have different ranges in steps of 1/64: about 2 for z, 4 for y and 1 for x. The
    // order in the word is z, y, x, and UnpackVector24 reads it in the same way.
    const uint64_t word = Field(Steps(vector.z, 64, 127), 0, 8) | Field(Steps(vector.y, 64, 255), 8, 9) |
                          Field(Steps(vector.x, 64, 63), 17, 7);
    std::memcpy(threeBytes, &word, 3);
}
Vec3 UnpackVector24(const uint8_t* threeBytes) {
    uint64_t word = 0;
    std::memcpy(&word, threeBytes, 3);
    return {float(Signed(word, 17, 7)) / 64, float(Signed(word, 8, 9)) / 64, float(Signed(word, 0, 8)) / 64};
}

std::array<uint8_t, 3> PackLevelAndRatio(int kind, float level, uint8_t number, float ratio) {
    // Two bits of kind, five of level and nine of ratio. Kind 1, level 1 and ratio 1 give 16384 +
    // 15872 + 102 = 0x7E66, so the bytes are 0x66 and 0x7E. Ratios outside 0.25 to 4 are moved to
    // the nearer end.
    const uint32_t word = uint32_t(kind & 3) << 14 | uint32_t(std::max(0, Steps(level, 31, 31))) << 9 |
                          uint32_t(std::max(0, Steps(ratio - 0.25f, ratioSteps, 511)));
    return {uint8_t(word), uint8_t(word >> 8), number};
}
LevelAndRatio UnpackLevelAndRatio(const uint8_t* threeBytes) {
    const int word = threeBytes[0] | threeBytes[1] << 8;
    return {word >> 14, float(word >> 9 & 31) / 31, threeBytes[2], 0.25f + float(word & 511) / ratioSteps};
}

// --- locations ------------------------------------------------------------------------------------
namespace {

// The packed form ends with the four bytes of the orientation at 45, hence 49.
constexpr int fullSize = LocationState::size, packedSize = 49;
constexpr int positionAt = LocationState::positionAt, anglesAt = LocationState::anglesAt;
constexpr int packedAnglesAt = 45;

bool IsFullLocation(const GameEvent& event, int length) {
    // The length alone tells the full form from the packed one, so packing or unpacking an event
    // twice changes nothing the second time.
    return event.category == EventCategory::location && event.type >= 7 && event.type <= 17 &&
           event.payloadLength == length;
}
Vec3 ReadVec3(const GameEvent& event, int offset) {
    return {event.Get<float>(offset), event.Get<float>(offset + 4), event.Get<float>(offset + 8)};
}
void WriteVec3(GameEvent& event, int offset, const Vec3& v) {
    event.Put(offset, v.x), event.Put(offset + 4, v.y), event.Put(offset + 8, v.z);
}
void SetLength(GameEvent& event, int length) {
    event.SetHeader(event.category, event.session, event.delivery, event.slot, event.type, length);
}

}  // namespace

void PackLocationEvent(GameEvent& event) {
    if (!IsFullLocation(event, fullSize)) return;
    const PackedPosition position = PackPosition(ReadVec3(event, positionAt));
    // Position and angles are both read before anything is written, because the packed values go
    // over the same bytes.
    const Vec3 angles = ReadVec3(event, anglesAt);
    const uint32_t orientation = PackOrientation(EulerToQuaternion(angles.x, angles.y, angles.z));
    SetLength(event, packedSize);
    event.Put(positionAt, position[0]), event.Put(positionAt + 4, position[1]);
    event.Put(packedAnglesAt, orientation);
}

void UnpackLocationEvent(GameEvent& event) {
    if (!IsFullLocation(event, packedSize)) return;
    const Vec3 position =
        UnpackPosition({event.Get<uint32_t>(positionAt), event.Get<uint32_t>(positionAt + 4)});
    // The orientation must be read before the position is written back, whose twelve bytes cover
    // it.
    const Vec3 angles = QuaternionToEuler(UnpackOrientation(event.Get<uint32_t>(packedAnglesAt)));
    SetLength(event, fullSize);
    WriteVec3(event, positionAt, position);
    WriteVec3(event, anglesAt, angles);
}

// The event type of a short location tells how fast the car turns. `spinlessType` stands for 0 rad/s, and
// each type above or below it for 1/16 rad/s more or less.
constexpr int spinSteps = 16, spinlessType = LocationEvent::SimpleLoc + spinSteps;

int SimpleTypeOfSpin(float spin) {
    // A spin of 0.5 rad/s gives spinlessType + 8. Faster turns are held at 1 rad/s, so the types
    // run from SimpleLoc, for -1 rad/s, to 16 above spinlessType.
    return spinlessType + RoundFloatToInt(std::clamp(spin, -1.f, 1.f) * spinSteps);
}

float SpinOfSimpleType(int type) { return float(type - spinlessType) / spinSteps; }

// Bytes 0-7 hold the position and bytes 8-11 the orientation. Bytes 12-14 hold x and z of the velocity, in
// steps of 0.5 m/s, and three state bits.
SimpleLocation PackSimpleLocation(const LocationState& state) {
    const PackedPosition position = PackPosition(state.position);
    const uint32_t orientation =
        PackOrientation(EulerToQuaternion(state.angles.x, state.angles.y, state.angles.z));
    // The vertical velocity is not sent. The horizontal parts end at 127.5 m/s, and 21 of the 24
    // bits are used.
    const uint32_t rest = uint32_t(
        Field(Steps(state.velocity.x, 2, 255), 0, 9) | Field(Steps(state.velocity.z, 2, 255), 9, 9) |
        Field(state.onPitLane, 18, 1) | Field(state.headLights, 19, 1) | Field(state.pitLimiter, 20, 1));
    SimpleLocation location{};
    std::memcpy(location.data(), position.data(), 8);
    std::memcpy(location.data() + 8, &orientation, 4);
    std::memcpy(location.data() + 12, &rest, 3);
    return location;
}

// Replaces only what the short form carries and leaves all else in the state as it was, except
// that the vertical velocity becomes 0.
void MergeSimpleLocation(const SimpleLocation& location, LocationState& state) {
    PackedPosition position;
    uint32_t orientation = 0, rest = 0;
    std::memcpy(position.data(), location.data(), 8);
    std::memcpy(&orientation, location.data() + 8, 4);
    std::memcpy(&rest, location.data() + 12, 3);
    state.position = UnpackPosition(position);
    state.angles = QuaternionToEuler(UnpackOrientation(orientation));
    state.velocity = {float(Signed(rest, 0, 9)) / 2, 0, float(Signed(rest, 9, 9)) / 2};
    state.onPitLane = rest >> 18 & 1, state.headLights = rest >> 19 & 1, state.pitLimiter = rest >> 20 & 1;
}

GameEvent ExpandSimpleLocation(int slot, const SimpleLocation& location, float time) {
    LocationState state;
    state.driverShown = true;  // the short form does not say whether the driver is shown
    MergeSimpleLocation(location, state);
    GameEvent event;
    // Init has to come before Write, which looks at the payload's length to decide whether to
    // write the whole state. Type 8 is one of those that IsFullLocation accepts.
    event.Init(Delivery::repeated, EventCategory::location, time, 8, fullSize, slot);
    state.Write(event);
    return event;
}

void MergeSimpleLocation(const SimpleLocation& location, GameEvent& full, float time) {
    if (!IsFullLocation(full, fullSize)) return;
    // The state is read, changed and written back, so pedals, wheels and the other fields keep
    // their last full values.
    LocationState state = LocationState::Read(full);
    MergeSimpleLocation(location, state);
    state.Write(full);
    full.time = time;
}

// --- the full state -------------------------------------------------------------------------------
namespace {

// Negative values and NaN give 0, values above 1 give `steps`.
uint32_t Fraction(float value, int steps) { return uint32_t(std::max(0, Steps(value, float(steps), steps))); }

}  // namespace

void LocationState::Write(GameEvent& event) const {
    const int ax = Steps(acceleration.x, 32, 2047), az = Steps(acceleration.z, 32, 2047);
    // The steering is shifted to 1 to 1023 with 512 as straight ahead. Together with one flag, six
    // bits of throttle, another flag and 14 bits of engine speed, this fills the word.
    event.Put(0, uint32_t(Steps(steering, 511, 511) + 512) | uint32_t(driverShown) << 10 |
                     Fraction(throttle, 63) << 11 | uint32_t(onPitLane) << 17 |
                     uint32_t(std::max(0, Steps(engineSpeed, 7, 16383))) << 18);
    // The mask keeps partFlags out of the bits above it. The top byte takes the low eight bits of
    // the acceleration along z.
    event.Put(partFlagsAt, (partFlags & 0x3FFFF) | uint32_t(headLights) << 18 | uint32_t(pitLimiter) << 19 |
                               uint32_t(rainLight) << 20 | uint32_t(frontFlap) << 21 |
                               uint32_t(inPlace) << 22 | uint32_t(safetyCarStatus) << 23 |
                               uint32_t(az & 255) << 24);
    for (int i = 0; i < 4; ++i) {
        event.Put(8 + 2 * i, int16_t(Steps(suspensionTravel[size_t(i)], 2048, 32767)));
        event.Put(16 + 2 * i, int16_t(Steps(wheelSpin[size_t(i)], 64, 32767)));
    }
    // A payload shorter than the full state gets only the 24 bytes written so far.
    if (event.payloadLength < size) return;
    PackVector40(velocity, event.payload.data() + velocityAt);
    PackVector24(angularVelocity, event.payload.data() + 29);
    // Holds the twelve bits of ax and, below them, the upper four of az, which include its sign.
    event.Put(32, uint16_t((ax & 4095) << 4 | (az >> 8 & 15)));
    event.Put(34, uint8_t(Fraction(brake, 63) | Fraction(rearFlap, 3) << 6));
    // The fade distance has steps of 2 and ends at 62: 30 is sent as 15.
    event.Put(35,
              uint16_t(uint32_t(warningLight) | uint32_t(std::max(0, Steps(fadeDistance, 0.5f, 31))) << 1 |
                       Fraction(fadeAmount, 63) << 6 | uint32_t(wiperState & 3) << 12));
    WriteVec3(event, positionAt, position);
    WriteVec3(event, anglesAt, angles);
}

LocationState LocationState::Read(const GameEvent& event) {
    LocationState s;
    // A short payload gives the default state, even though Write does fill its first 24 bytes.
    if (event.payloadLength < size) return s;
    const uint32_t first = event.Get<uint32_t>(0), flags = event.Get<uint32_t>(partFlagsAt);
    s.steering = float(int(first & 1023) - 512) / 511;
    s.driverShown = first >> 10 & 1, s.throttle = float(first >> 11 & 63) / 63;
    s.onPitLane = first >> 17 & 1, s.engineSpeed = float(first >> 18) / 7;
    s.partFlags = flags & 0x3FFFF;
    s.headLights = flags >> 18 & 1, s.pitLimiter = flags >> 19 & 1, s.rainLight = flags >> 20 & 1;
    s.frontFlap = flags >> 21 & 1, s.inPlace = flags >> 22 & 1, s.safetyCarStatus = flags >> 23 & 1;
    for (int i = 0; i < 4; ++i) {
        s.suspensionTravel[size_t(i)] = float(event.Get<int16_t>(8 + 2 * i)) / 2048;
        s.wheelSpin[size_t(i)] = float(event.Get<int16_t>(16 + 2 * i)) / 64;
    }
    s.velocity = UnpackVector40(event.payload.data() + velocityAt);
    s.angularVelocity = UnpackVector24(event.payload.data() + 29);
    const uint32_t horizontal = event.Get<uint16_t>(32);
    s.acceleration.x = float(Signed(horizontal, 4, 12)) / 32;
    // The two pieces of az are joined before the sign is extended, as the sign bit sits in the
    // upper piece.
    s.acceleration.z = float(Signed((horizontal & 15) << 8 | flags >> 24, 0, 12)) / 32;
    const uint32_t pedals = event.Get<uint8_t>(34), shown = event.Get<uint16_t>(35);
    s.brake = float(pedals & 63) / 63, s.rearFlap = float(pedals >> 6) / 3;
    s.warningLight = shown & 1, s.fadeDistance = float(shown >> 1 & 31) * 2;
    s.fadeAmount = float(shown >> 6 & 63) / 63, s.wiperState = int(shown >> 12 & 3);
    s.position = ReadVec3(event, positionAt), s.angles = ReadVec3(event, anglesAt);
    return s;
}

// --- loose objects --------------------------------------------------------------------------------
void ObjectLocation::Write(GameEvent& event) const {
    const PackedPosition packed = PackPosition(position);
    const ShortVec3 momentum = RoundVec3ToShort(angularMomentum);
    // The index takes two bytes, the position eight, the orientation and the velocity four each
    // and the momentum six, 24 in all. Read relies on the same offsets.
    event.Put(0, index);
    event.Put(2, packed[0]), event.Put(6, packed[1]);
    event.Put(10, PackOrientation(orientation));
    event.Put(14, PackVelocity(velocity));
    event.Put(18, momentum.x), event.Put(20, momentum.y), event.Put(22, momentum.z);
}

ObjectLocation ObjectLocation::Read(const GameEvent& event) {
    constexpr float unit = 1.0f / 128;  // kg m2/s
    return {event.Get<int16_t>(0), UnpackPosition({event.Get<uint32_t>(2), event.Get<uint32_t>(6)}),
            UnpackOrientation(event.Get<uint32_t>(10)), UnpackVelocity(event.Get<uint32_t>(14)),
            Vec3(event.Get<int16_t>(18), event.Get<int16_t>(20), event.Get<int16_t>(22)) * unit};
}

// --- time stamps ----------------------------------------------------------------------------------
uint16_t MakeTimeStamp(float time) {
    // The stamp wraps with its 16 bits, as the time does every 16 s.
    return uint16_t(std::lrint(std::fmod(double(time), 16.0) * 4096));
}

float ConvertTimeStamp(uint16_t stamp, double localTime) {
    // Puts the stamp into the 16 s span around the local time. The result may be a whole span off,
    // which the next lines correct.
    const double time = std::floor(std::rint(localTime) / 16) * 16 + stamp / 4096.0;
    // The nearest time within 8 s is chosen. At 33 s a stamp of 15 s first gives 47 and then 31;
    // at 31 s a stamp of 1 s gives 17 and then 33. This holds only while the true time is less
    // than 8 s from the local one.
    if (time - localTime > 8) return float(time - 16);
    if (time - localTime < -8) return float(time + 16);
    return float(time);
}
