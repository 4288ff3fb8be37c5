// The record of a car's damage and wear that other players get: little-endian, four wheel blocks of 21 bytes,
// then nine floats.
#include <cfloat>
#include <cstring>

#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Four blocks of 21 bytes put the floats at byte 84, and nine floats of 4 bytes end the record at
// 120. A field added to the wheel block shifts the floats, so both ends of the exchange have to
// change together.
constexpr size_t wheelBlock = 21, floatStart = 4 * wheelBlock;

// Packs a value into 16 bits over a range. Values beyond the range become its ends.
struct Packing {
    float low, high, scale;

    uint16_t Pack(double value) const {
        const float v = float(value);
        // The negated comparison also sends a NaN to 0, which a plain v < low would let through to
        // lrint. The scale is 65535 divided by the width of the range: for the tread, 300 gives
        // (300 + 100) * 59.577274 = 23830.9, so 23831 is stored and 300.0015 comes back.
        return !(v >= low) ? 0 : v > high ? 65535 : uint16_t(std::lrint((v - low) * scale));
    }
    double Unpack(uint16_t field) const { return double(float(field) / scale + low); }
};
constexpr Packing temperature{-100, 1000, 59.577274f}, brakeTemperature{-100, 5000, 12.85f};
constexpr Packing fraction{0, 1, 65535}, thickness{0, 0.1f, 655350}, bend{-0.1f, 1, 59577.2734375f};

void Put16(uint8_t* at, uint16_t value) { at[0] = uint8_t(value), at[1] = uint8_t(value >> 8); }
uint16_t Get16(const uint8_t* at) { return uint16_t(at[0] | at[1] << 8); }
// memcpy moves the bits as they lie in memory and needs no alignment. The floats are therefore
// little-endian only because the machine is.
void PutFloat(uint8_t* at, float value) { std::memcpy(at, &value, sizeof value); }
float GetFloat(const uint8_t* at) {
    float value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

}  // namespace

PackedVehicleState HighDetailVehicle::GetPackedState() const {
    PackedVehicleState state{};
    for (size_t i = 0; i < wheels.size(); ++i) {
        const HighDetailWheel& wheel = wheels[i];
        uint8_t* const block = state.data() + i * wheelBlock;
        block[0] = wheel.detached, block[1] = wheel.springDetached, block[2] = wheel.punctured;
        constexpr double perRadian = 5.729577951308232;
        // Field 0 is kept for a wheel that is not bent. It unpacks to -0.1, which SetPackedState
        // turns into -1, while a packed 0 would come back as a tiny bend above 0. The factor puts
        // the top of the range, 1, at 0.1745 rad, or 10 degrees.
        Put16(block + 3, wheel.bend == 0 ? 0 : bend.Pack(wheel.bend * perRadian));
        for (size_t zone = 0; zone < 3; ++zone)
            Put16(block + 5 + 2 * zone, temperature.Pack(wheel.treadTemperature[zone]));
        Put16(block + 11, temperature.Pack(wheel.carcassTemperature));
        Put16(block + 13, fraction.Pack(wheel.tireWear));
        Put16(block + 15, brakeTemperature.Pack(wheel.brakeTemperature));
        Put16(block + 17, thickness.Pack(wheel.discThickness));
        Put16(block + 19, thickness.Pack(wheel.discFailureThickness));
    }
    std::array<double, 9> values{tank.fuel};
    std::ranges::copy(aero.GetDamagedTerms(), values.begin() + 1);
    // A life beyond the range of a float would not survive the conversion below as a finite
    // number, and the receiver refuses non-finite floats.
    values.back() = std::min(condition.life, double(FLT_MAX));
    for (size_t i = 0; i < values.size(); ++i)
        PutFloat(state.data() + floatStart + i * sizeof(float), float(values[i]));
    return state;
}

void HighDetailVehicle::SetPackedState(const PackedVehicleState& state) {
    for (size_t i = 0; i < wheels.size(); ++i) {
        HighDetailWheel& wheel = wheels[i];
        const uint8_t* const block = state.data() + i * wheelBlock;
        // The wheel is attached or detached only when the record differs from the present state.
        // This and the tyre's setup come first, so that the temperatures and wear of the record
        // are written last.
        if (wheel.detached != (block[0] != 0)) SetWheelAttached(int(i), !block[0]);
        wheel.springDetached = block[1] != 0;
        if (block[2])
            PunctureTire(int(i));
        else if (wheel.punctured)
            SetupTire(int(i));
        const double amount = bend.Unpack(Get16(block + 3));
        SetWheelDamage(int(i), amount < 0 ? -1 : amount);
        for (size_t zone = 0; zone < 3; ++zone)
            wheel.treadTemperature[zone] = temperature.Unpack(Get16(block + 5 + 2 * zone));
        wheel.carcassTemperature = temperature.Unpack(Get16(block + 11));
        if (wheel.ringTire) wheel.ringTire->SetTemperatures(wheel.treadTemperature, wheel.carcassTemperature);
        SetTireWear(int(i), fraction.Unpack(Get16(block + 13)));
        wheel.brakeTemperature = brakeTemperature.Unpack(Get16(block + 15));
        wheel.discThickness = thickness.Unpack(Get16(block + 17));
        wheel.discFailureThickness = thickness.Unpack(Get16(block + 19));
    }
    // All nine floats are read before one of them is used, so a bad one leaves fuel, aerodynamics
    // and life alike untouched. The wheel blocks above are in force by then.
    std::array<double, 9> values;
    for (size_t i = 0; i < values.size(); ++i) {
        values[i] = double(GetFloat(state.data() + floatStart + i * sizeof(float)));
        if (!std::isfinite(values[i])) return;  // a sender's fault: the rest of the car stays as it is
    }
    tank.fuel = std::max(values[0], 0.0);
    CarAerodynamics::DamagedTerms terms;
    std::copy_n(values.begin() + 1, terms.size(), terms.begin());
    aero.SetDamagedTerms(terms);
    condition.life = values.back();
}
