// The packets of the datagram transport. They pass between threads as copies, so they need no lock.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/sockets.h"

struct NetAddress {
    uint32_t address = 0;  // first octet in the highest bits
    uint16_t port = 0;

    [[nodiscard]] bool IsSet() const { return address != 0 && port != 0; }
    auto operator<=>(const NetAddress&) const = default;

    static NetAddress Of(platform::Endpoint endpoint) {
        return {__builtin_bswap32(endpoint.address), endpoint.port};
    }
    [[nodiscard]] platform::Endpoint ToEndpoint() const { return {__builtin_bswap32(address), port}; }
};

namespace nTavik {

class Packet {
  public:
    enum Kind : uint32_t { datagram = 1, stream = 2, reliable = 4 };
    static constexpr size_t capacity = 4096;
    static constexpr uint32_t normalPriority = 2;

    uint32_t kindFlags = 0;
    uint32_t priority = normalPriority;  // which send queue, 0 to 4
    NetAddress destination, sender;

    virtual ~Packet() = default;
    [[nodiscard]] virtual std::unique_ptr<Packet> Clone() const { return std::make_unique<Packet>(*this); }
    void CopyFrom(const Packet& other) { *this = other; }
    void Reset();

    // Kind flags other than 0 replace the packet's. False, with nothing changed, for too many bytes.
    bool SetData(std::span<const uint8_t> bytes, uint32_t flags = 0);
    [[nodiscard]] std::span<const uint8_t> GetData() const { return {data.data(), length}; }
    [[nodiscard]] size_t GetLength() const { return length; }
    [[nodiscard]] size_t GetCapacity() const { return capacity; }

    [[nodiscard]] virtual bool IsReliable() const { return false; }
    virtual void SetSequence(uint32_t) {}
    [[nodiscard]] virtual uint32_t GetSequence() const { return 0; }
    // Writes the header to the start of the data. Like `ReadHeader`, it gives the offset at which the header
    // ends.
    virtual size_t WriteHeader() { return 0; }
    virtual size_t ReadHeader() { return 0; }

  protected:
    std::array<uint8_t, capacity> data{};
    size_t length = 0;
};

class ReliablePacket : public Packet {
  public:
    enum Flag : uint32_t { acknowledgement = 1 };

    uint32_t reliableFlags = 0;

    ReliablePacket() { kindFlags = datagram | reliable; }
    std::unique_ptr<Packet> Clone() const override { return std::make_unique<ReliablePacket>(*this); }

    bool IsReliable() const override { return true; }
    void SetSequence(uint32_t number) override { sequence = number; }
    uint32_t GetSequence() const override { return sequence; }
    size_t WriteHeader() override;
    size_t ReadHeader() override;

  private:
    uint32_t sequence = 0;
};

// Bits 28 to 31 of the reliable flags are this packet's. What they and its numbers mean is up to its users.
class RTNPacket : public ReliablePacket {
  public:
    int32_t integer = 0;
    std::array<float, 3> reals{};

    std::unique_ptr<Packet> Clone() const override { return std::make_unique<RTNPacket>(*this); }
    size_t WriteHeader() override;
    size_t ReadHeader() override;
};

}  // namespace nTavik
