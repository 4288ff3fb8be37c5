/*
 * Pins down the bit layout of events and the rounding of what they carry, from the header word to
 * the state of a car. The tests mainly pack a value, unpack it and compare the result; a few
 * compare raw bits, since a round trip would still pass if both directions changed together. A
 * LocationState is written to an event, shortened by PackLocationEvent and restored by
 * UnpackLocationEvent before it is read.
 */
#include "game/events/gameevent.h"

#include <gtest/gtest.h>

#include <limits>

#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"

namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();

void ExpectNear(const Vec3& a, const Vec3& b, float tolerance) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

TEST(GameEvent, HeaderFillsTheCodeWordOrChangesNothing) {
    GameEvent event;
    ASSERT_TRUE(
        event.SetHeader(EventCategory::system, 13, Delivery::reliable, 104, SystemEvent::CheckPoint, 11));
    // From the top: 3 bits of category, 2 of delivery, 4 for the 13, 6 of type, 9 of payload
    // length and 8 for the 104. Apart from the length, the values refused below are the first that
    // do not fit their bits, such as 16 in 4 bits.
    EXPECT_EQ(event.code, 3u << 29 | 3u << 27 | 13u << 23 | 6u << 17 | 11u << 8 | 104u);
    const uint32_t code = event.code;
    EXPECT_FALSE(event.SetHeader(EventCategory(8), 0, Delivery::local, 0, 0, 0));
    EXPECT_FALSE(event.SetHeader(EventCategory::vfx, 16, Delivery::local, 0, 0, 0));
    EXPECT_FALSE(event.SetHeader(EventCategory::vfx, 0, Delivery::local, 256, 0, 0));
    EXPECT_FALSE(event.SetHeader(EventCategory::vfx, 0, Delivery::local, 0, 64, 0));
    EXPECT_FALSE(
        event.SetHeader(EventCategory::vfx, 0, Delivery::local, 0, 0, GameEvent::longestPayload + 1));
    EXPECT_EQ(event.code, code);

    event.code |= 511u << 8;  // as a hostile peer could send it
    // The length field now reads 511, more than a payload may hold. With the length at 0, later
    // reads find nothing instead of running past the end.
    EXPECT_FALSE(event.DecodeHeader());
    EXPECT_EQ(event.payloadLength, 0);

    EXPECT_EQ(GetEventTypeName(code), "System::CheckPoint");
    EXPECT_EQ(GetEventTypeName(1u << 29 | 9u << 17), "VFX::UNMAPPED (9)");
    EXPECT_EQ(GetEventTypeName(40u << 17), "Location::SimpleLoc");
}

TEST(GameEvent, PayloadEndsWhereTheHeaderSays) {
    GameEvent event;
    ASSERT_TRUE(event.Init(Delivery::reliable, EventCategory::vfx, 1, VfxEvent::AddMessage, 6));
    event.PutText(1, "message");
    // From offset 1 five of the six bytes are left, so the text is cut to five letters, and the
    // end of the payload stops the read.
    EXPECT_EQ(event.GetText(1), "messa");
    EXPECT_EQ(event.GetText(6), "");
    event.PutText(1, "me");
    EXPECT_EQ(event.GetText(1), "me");
    // Four bytes from offset 2 end exactly at 6 and fit. From offset 3 they would end at 7, so
    // that Put changes nothing and that Get gives 0.
    event.Put(2, 3.5f);
    EXPECT_EQ(event.Get<float>(2), 3.5f);
    event.Put(3, 7);
    EXPECT_EQ(event.Get<float>(2), 3.5f);
    EXPECT_EQ(event.Get<int>(3), 0);
}

TEST(GameEvent, TimeStampsComeBackWithinEightSeconds) {
    // A stamp repeats every 16 s and is taken as the time nearest to the local one. For 100.25 at
    // 108 the choices are 100.25, 7.75 s away, and 116.25, 8.25 s away. 15.99995 rounds up to 16
    // and so wraps to 0.
    const struct {
        float time;
        double local;
    } cases[] = {{15.99995f, 15}, {100.25f, 96}, {100.25f, 108}, {111.9f, 112.5}, {112.1f, 111.5}, {0, 7.9}};
    for (const auto& c : cases)
        EXPECT_NEAR(ConvertTimeStamp(MakeTimeStamp(c.time), c.local), c.time, 1.0 / 4096) << c.time;
    EXPECT_EQ(MakeTimeStamp(15.99995f), 0);
}

TEST(EventPacking, VectorsKeepTheirStepsAndSaturate) {
    // x and z have 22 bits in steps of 1/64, y has 20 bits in steps of 1/128, so the limits are
    // 2097151 / 64 and 524287 / 128. 0.007 is less than half of 1/64 and becomes 0, as does NAN.
    const struct {
        Vec3 position, kept;
    } positions[] = {{{1.015625f, -2.0078125f, -300}, {1.015625f, -2.0078125f, -300}},
                     {{1e9f, -1e9f, -infinity}, {32767.984375f, -4095.9921875f, -32767.984375f}},
                     {{NAN, 4095.9921875f, 0.007f}, {0, 4095.9921875f, 0}}};
    for (const auto& c : positions) EXPECT_EQ(UnpackPosition(PackPosition(c.position)), c.kept);
    // The first word has x in its low 22 bits and above it the low 10 bits of y, the second one z and the
    // high 10 bits of y.
    EXPECT_EQ(PackPosition({-1.0f / 64, 1025.0f / 128, 1.0f / 64}), (PackedPosition{0x7FFFFF, 0x400001}));

    // y has less range and coarser steps: 100.2 is kept as 100.25 in x but stops at 95.5 in y, and
    // -63.9 becomes -63.875 in x and -64 in y.
    const struct {
        float value, kept, keptY;
    } velocities[] = {{0.12f, 0.125f, 0.125f}, {-31.875f, -31.875f, -31.875f},
                      {31.96f, 32, 32},        {-63.9f, -63.875f, -64},
                      {63.99f, 64, 64},        {100.2f, 100.25f, 95.5f},
                      {-500, -191.5f, -95.5f}};
    for (const auto& c : velocities)
        EXPECT_EQ(UnpackVelocity(PackVelocity({c.value, c.value, -c.value})), Vec3(c.kept, c.keptY, -c.kept));

    uint8_t bytes[8] = {};
    PackVector40({1000, -7.05f, -20.5f}, bytes);
    PackVector24({-0.5f, 3, 9}, bytes + 5);
    EXPECT_EQ(UnpackVector40(bytes), Vec3(255.96875f, -7.05f, -20.5f));
    EXPECT_EQ(UnpackVector24(bytes + 5), Vec3(-0.5f, 3, 1.984375f));
    PackVector24({1.0f / 64, 0, 0}, bytes);
    // One step of x is bit 1 of the third byte. This fixes the layout, which the round trips above
    // leave open.
    EXPECT_EQ(bytes[2], 2);
}

TEST(EventPacking, OrientationsComeBack) {
    for (const Vec3& angles : {Vec3(0, 0, 0), Vec3(0.3f, 3.1f, -0.2f), Vec3(-1.2f, -1.6f, 2.9f)}) {
        const Quaternion q = EulerToQuaternion(angles.x, angles.y, angles.z);
        const Quaternion back = UnpackOrientation(PackOrientation(q));
        // q and -q are the same rotation, so the sign of the product does not matter.
        EXPECT_NEAR(std::fabs(q.w * back.w + q.x * back.x + q.y * back.y + q.z * back.z), 1, 1e-5);
    }
    // The top two bits name the largest component, here number 2, and 511 stands for 0 in the
    // three others.
    EXPECT_EQ(PackOrientation({0, 0, -1, 0}), 2u << 30 | 511u << 20 | 511u << 10 | 511u);
    // The largest component is computed from the other three. With these at their limit the
    // squares add up to more than 1, which must not lead to the root of a negative number.
    EXPECT_TRUE(std::isfinite(UnpackOrientation(0x3FFFFFFF).w));
}

TEST(EventPacking, LevelsAndRatios) {
    // The level has 31 steps: 0.5 * 31 = 15.5 becomes 16, hence 16 / 31. Levels are limited to 0
    // to 1, ratios to 0.25 to 4.
    const struct {
        float level, ratio, keptLevel, keptRatio;
    } cases[] = {{0.5f, 1, 16 / 31.0f, 1}, {-1, 0, 0, 0.25f}, {2, 9, 1, 4}};
    for (const auto& c : cases) {
        const LevelAndRatio back = UnpackLevelAndRatio(PackLevelAndRatio(2, c.level, 68, c.ratio).data());
        EXPECT_EQ(back.kind, 2);
        EXPECT_EQ(back.number, 68);
        EXPECT_FLOAT_EQ(back.level, c.keptLevel);
        EXPECT_NEAR(back.ratio, c.keptRatio, 0.004);
    }
}

LocationState MovingCar() {
    LocationState car;
    car.steering = -0.25f, car.throttle = 1, car.brake = 0.5f, car.engineSpeed = 700;
    car.partFlags = 0x2A005, car.driverShown = car.onPitLane = car.rainLight = true;
    car.wiperState = 2, car.rearFlap = 1, car.fadeDistance = 62, car.fadeAmount = 1;
    car.suspensionTravel = {0.01f, -0.02f, 0.5f, 0}, car.wheelSpin = {-100, 200, 500, 0.5f};
    car.velocity = {-60, 1, 5}, car.angularVelocity = {0.1f, -2, 0.5f}, car.acceleration = {-20, 0, 63};
    car.position = {1000.5f, 12.25f, -2000.75f}, car.angles = {0.05f, 2, -0.1f};
    return car;
}

TEST(LocationState, SurvivesItsPayloadAndTheNetworkForm) {
    const LocationState car = MovingCar();
    GameEvent event;
    ASSERT_TRUE(event.Init(Delivery::repeated, EventCategory::location, 5, LocationState::TypeOfGear(3),
                           LocationState::size, 17));
    car.Write(event);
    const std::vector<uint8_t> payload(event.payload.begin(), event.payload.begin() + LocationState::size);
    // The network form keeps the first 37 bytes and packs the rest into 12, 49 in all.
    PackLocationEvent(event);
    EXPECT_EQ(event.payloadLength, 49);
    EXPECT_TRUE(std::equal(payload.begin(), payload.begin() + 37, event.payload.begin()));
    UnpackLocationEvent(event);
    ASSERT_EQ(event.payloadLength, LocationState::size);

    const LocationState back = LocationState::Read(event);
    EXPECT_EQ(LocationState::GearOfType(event.type), 3);
    EXPECT_NEAR(back.steering, car.steering, 0.002);
    EXPECT_EQ(back.throttle, 1);
    EXPECT_NEAR(back.brake, car.brake, 0.01);
    EXPECT_EQ(back.engineSpeed, 700);
    EXPECT_EQ(back.partFlags, car.partFlags);
    EXPECT_TRUE(back.driverShown && back.onPitLane && back.rainLight);
    EXPECT_FALSE(back.headLights || back.pitLimiter || back.frontFlap || back.inPlace || back.warningLight);
    EXPECT_EQ(back.wiperState, 2);
    EXPECT_EQ(back.rearFlap, 1);
    EXPECT_EQ(back.fadeDistance, 62);
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_NEAR(back.suspensionTravel[i], car.suspensionTravel[i], 0.0003);
        EXPECT_NEAR(back.wheelSpin[i], car.wheelSpin[i], 0.01);
    }
    ExpectNear(back.velocity, car.velocity, 0.02f);
    ExpectNear(back.angularVelocity, car.angularVelocity, 0.01f);
    ExpectNear(back.acceleration, car.acceleration, 0.02f);
    ExpectNear(back.position, car.position, 0.01f);
    ExpectNear(back.angles, car.angles, 0.003f);

    GameEvent other;
    ASSERT_TRUE(other.Init(Delivery::repeated, EventCategory::location, 5, 18, LocationState::size));
    PackLocationEvent(other);
    EXPECT_EQ(other.payloadLength, LocationState::size);
}

TEST(LocationState, ShortFormKeepsThePlaceAndTheRestOfAStoredOne) {
    const LocationState car = MovingCar();
    const SimpleLocation simple = PackSimpleLocation(car);
    const LocationState fresh = LocationState::Read(ExpandSimpleLocation(9, simple, 2));
    ExpectNear(fresh.position, car.position, 0.01f);
    ExpectNear(fresh.angles, car.angles, 0.003f);
    // The short form drops the vertical speed: the car's 1 comes back as 0.
    ExpectNear(fresh.velocity, {-60, 0, 5}, 0.02f);
    EXPECT_TRUE(fresh.onPitLane && fresh.driverShown);

    GameEvent stored;
    ASSERT_TRUE(stored.Init(Delivery::repeated, EventCategory::location, 1, 9, LocationState::size, 9));
    LocationState before = car;
    // These two must be overwritten by the short form, while the part flags have to stay from the
    // stored event.
    before.position = {}, before.onPitLane = false;
    before.Write(stored);
    MergeSimpleLocation(simple, stored, 3);
    const LocationState merged = LocationState::Read(stored);
    EXPECT_EQ(stored.time, 3);
    ExpectNear(merged.position, car.position, 0.01f);
    EXPECT_EQ(merged.partFlags, car.partFlags);
    EXPECT_TRUE(merged.onPitLane);
}

}  // namespace
