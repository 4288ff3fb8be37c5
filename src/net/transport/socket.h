// The sockets of the datagram transport. A connected one receives and sends on two threads of its own, and
// its user only ever exchanges packets with them.
#pragma once

#include "net/transport/sendscheduler.h"

namespace nTavik {

class SocketRecvThread : public tTavik::Thread {
  public:
    explicit SocketRecvThread(platform::Socket& connected);
    ~SocketRecvThread() override { Stop(); }

    PacketBuffer received{256};

  private:
    void Run();
    bool ReceiveInto(Packet& packet);  // false when nothing more waits

    platform::Socket& socket;
};

class SocketSendThread : public tTavik::Thread {
  public:
    explicit SocketSendThread(platform::Socket& connected);
    ~SocketSendThread() override;

    SendScheduler scheduler;
    PacketBuffer sent{256};

  private:
    void Run();
    bool SendPacket(const Packet& packet);

    platform::Socket& socket;
};

class Socket {
  public:
    virtual ~Socket() { Close(); }
    virtual bool Open() = 0;
    void Close();

    // Queues a packet; one without a destination gets the connected one. False before connecting.
    bool Send(Packet& packet);
    int Receive(Packet& packet);  // the oldest; gives its length, or -1 when there is none
    bool WaitForReceive(int ms) { return receiver && receiver->received.Wait(ms); }
    bool WaitForSend(int ms) { return sender && sender->sent.Wait(ms); }

    // A pause begins when the thread has finished its present round.
    void PauseReceive();
    void ResumeReceive();
    void PauseSend();
    void ResumeSend();

  protected:
    void ReadAddresses();
    bool StartReceiveThread();
    bool StartSendThread();

    platform::Socket handle;
    NetAddress local, remote;

  private:
    std::unique_ptr<SocketRecvThread> receiver;
    std::unique_ptr<SocketSendThread> sender;
};

class UDP : public Socket {
  public:
    UDP() { UDP::Open(); }
    bool Open() override;
    bool SetBroadcast(bool on);
    bool SendDatagram(Packet& packet);

  protected:
    bool broadcast = false;
};

class UDPClient : public UDP {
  public:
    // True when both threads run. With broadcast on, the address is not used.
    [[nodiscard]] bool Connect(uint16_t port, uint32_t address);  // first octet in the lowest bits
    [[nodiscard]] bool Connect(uint16_t port, std::string_view host);
    [[nodiscard]] bool Connect(NetAddress to) { return Connect(to.port, to.ToEndpoint().address); }
};

}  // namespace nTavik
