#include "multiplayer/netplayerinfo.h"

#include "foundation/bytestream.h"
#include "foundation/text.h"

namespace {

constexpr size_t reservedSize = 4;
constexpr int readyBit = 1, kindShift = 1, driverChangeBit = 8, adminShift = 4;

// Reads into the memory that the text has already: the table of players is read anew ten times a second.
void ReadText(ByteReader& in, std::string& text, size_t longest) {
    std::array<char, NetPlayerInfo::longestName + 1> field;
    in.Read(field.data(), longest + 1);
    AssignPeerText(text, {field.data(), longest}, longest);
}

}  // namespace

void AssignPeerText(std::string& text, std::string_view received, size_t longest) {
    text.assign(received.substr(0, std::min(received.find('\0'), longest)));
    std::ranges::replace_if(
        text, [](uint8_t character) { return character < ' ' || character == 127; }, '?');
}

void NetPlayerInfo::VehiclePart::StoreVehicleFileName(std::string_view path) {
    file = CopyStringN(StripExtension(GetPathFileName(path)), longestVehicleFile);
}

std::string NetPlayerInfo::Write() const {
    ByteWriter out;
    out.PutText(name, longestName + 1);
    out.Put(uniqueId, nationality,
            uint8_t(ready * readyBit | int(kind) << kindShift | driverChangeRequested * driverChangeBit |
                    (adminLevel & 3) << adminShift));
    out.PutZeroes(reservedSize);
    out.Put(rateCode);
    if (vehicle.slot == noSlot) return out.bytes;
    out.Put(uint8_t(vehicle.slot));
    out.PutText(vehicle.file, longestVehicleFile + 1);
    out.PutText(vehicle.livery, longestName + 1);
    out.PutText(vehicle.helmet, longestName + 1);
    out.Put(vehicle.upgradeCode);
    return out.bytes;
}

bool NetPlayerInfo::Read(std::span<const uint8_t> bytes) {
    if (bytes.size() != headerSize && bytes.size() != fullSize) {
        *this = {};
        return false;
    }
    ByteReader in(bytes);
    ReadText(in, name, longestName);
    in.Get(uniqueId, nationality);
    const auto flags = in.Get<uint8_t>();
    ready = flags & readyBit;
    kind = PlayerKind(flags >> kindShift & 3);
    driverChangeRequested = flags & driverChangeBit;
    adminLevel = flags >> adminShift & 3;
    in.Skip(reservedSize);
    in.Get(rateCode);

    // A record may end here. The reader then gives zeroes, which mean no vehicle.
    vehicle.slot = in.Get<uint8_t>();
    if (in.Failed() || !HasSlot()) vehicle.slot = noSlot;
    ReadText(in, vehicle.file, longestVehicleFile);
    ReadText(in, vehicle.livery, longestName);
    ReadText(in, vehicle.helmet, longestName);
    in.Get(vehicle.upgradeCode);
    return true;
}
