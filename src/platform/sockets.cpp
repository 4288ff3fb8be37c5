/*
 * Wraps the host's IPv4 calls in non-blocking sockets that own their descriptors, and lets one
 * thread poll several of them. Failures of sends, receives, binds, accepts and connects are looked
 * up by errno in one table, so callers see SocketError values and not the host's numbers.
 * Addressed datagrams travel through a header that also carries this machine's own address. For
 * waiting, the list is built with Clear and Add, then comes Wait, then IsReady with the index that
 * Add gave. Other threads share only an eventfd and a flag with the waiting thread, and ring it
 * through Wake.
 */
#include "platform/sockets.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

namespace platform {

namespace {

struct ErrorRow {
    int number;
    SocketError error;
    const char* text;
};
// Searched from the top in both directions: by number in ErrorOf and by error in SocketErrorText.
// Where several rows share an error, the first one supplies the text. The number -1 stands for no
// errno value; that row is there to give `closed` a text, since Receive sets this error itself.
constexpr ErrorRow errorRows[] = {
    {0, SocketError::none, "No error."},
    {EAGAIN, SocketError::wouldBlock, "The operation would block."},
    {EINPROGRESS, SocketError::wouldBlock, "The operation would block."},
    {EINTR, SocketError::wouldBlock, "The operation would block."},
    {-1, SocketError::closed, "The peer has closed the connection."},
    {EMSGSIZE, SocketError::tooLong, "The datagram is too long."},
    {EFAULT, SocketError::fault, "A buffer is not valid."},
    {EINVAL, SocketError::invalid, "error code = WSAEINVAL"},
    {ENOTSOCK, SocketError::notSocket, "The descriptor is not a socket."},
    {EBADF, SocketError::notSocket, "The descriptor is not a socket."},
    {EOPNOTSUPP, SocketError::notSupported, "The socket does not support the operation."},
    {EAFNOSUPPORT, SocketError::familyNotSupported, "The address family is not supported."},
    {EADDRINUSE, SocketError::addressInUse, "The address is already in use."},
    {EADDRNOTAVAIL, SocketError::addressNotAvailable, "The address is not available on this machine."},
    {ENETDOWN, SocketError::networkDown, "The network is down."},
    {ENETRESET, SocketError::networkReset, "The network has dropped the connection."},
    {ECONNABORTED, SocketError::aborted, "The connection was aborted."},
    {ECONNRESET, SocketError::reset, "The connection was reset by the peer."},
    {ENOTCONN, SocketError::notConnected, "The socket is not connected."},
    {ESHUTDOWN, SocketError::shutDown, "The socket has been shut down."},
    {EPIPE, SocketError::shutDown, "The socket has been shut down."},
    {ETIMEDOUT, SocketError::timedOut, "The peer did not answer in time."},
    {ENOBUFS, SocketError::noBuffers, "No buffer space is available."},
    {ENOMEM, SocketError::noBuffers, "No buffer space is available."},
    {EMFILE, SocketError::noDescriptors, "No more socket descriptors are available."},
    {ENFILE, SocketError::noDescriptors, "No more socket descriptors are available."},
    {ECONNREFUSED, SocketError::refused, "The connection was refused."},
    {ENETUNREACH, SocketError::unreachable, "The host cannot be reached from here."},
    {EHOSTUNREACH, SocketError::unreachable, "The host cannot be reached from here."},
    {EACCES, SocketError::denied, "The operation is not permitted."},
    {EPERM, SocketError::denied, "The operation is not permitted."},
};

SocketError ErrorOf(int number) {
    for (const ErrorRow& row : errorRows)
        if (row.number == number) return row.error;
    return SocketError::other;
}

// Reads errno, so it must follow the host's call directly, before another call can change it.
SocketError Outcome(ssize_t result) { return result < 0 ? ErrorOf(errno) : SocketError::none; }
// A failed call returns -1, which as a size_t would be a huge count, so failure counts as 0 bytes.
Transfer Transferred(ssize_t result) { return {result < 0 ? 0 : size_t(result), Outcome(result)}; }

// An endpoint in the form that the host's calls take and fill.
struct HostAddress {
    explicit HostAddress(Endpoint endpoint = {}) {
        inet.sin_family = AF_INET;
        inet.sin_port = htons(endpoint.port);
        // Only the port is converted, because an Endpoint already keeps its address in the order
        // in which it travels.
        inet.sin_addr.s_addr = endpoint.address;
    }
    sockaddr* Pointer() { return reinterpret_cast<sockaddr*>(&inet); }
    Endpoint Get() const { return {inet.sin_addr.s_addr, ntohs(inet.sin_port)}; }

    sockaddr_in inet{};
    // Both input and output for getsockname and getpeername: it gives them the room and comes back
    // with the length used.
    socklen_t size = sizeof inet;
};

std::pair<int, int> LevelAndName(Socket::Option option) {
    switch (option) {
        case Socket::Option::noDelay:
            return {IPPROTO_TCP, TCP_NODELAY};
        case Socket::Option::keepAlive:
            return {SOL_SOCKET, SO_KEEPALIVE};
        case Socket::Option::broadcast:
            return {SOL_SOCKET, SO_BROADCAST};
        default:
            return {SOL_SOCKET, SO_REUSEADDR};
    }
}

// Passed to accept4 as well, because on Linux an accepted socket doesn't take over these flags
// from the listening one.
constexpr int socketFlags = SOCK_NONBLOCK | SOCK_CLOEXEC;

// A datagram as the host's calls take it: its bytes, its peer's address, and a note with the address of this
// machine that it came to or leaves from.
struct DatagramHeader {
    // The message points at this object's own piece and note, which is why copying is ruled out.
    // It also points at the caller's bytes and peer, so both must outlive the header.
    DatagramHeader(uint8_t* bytes, size_t size, HostAddress& peer) : piece{bytes, size} {
        message.msg_name = peer.Pointer();
        message.msg_namelen = peer.size;
        message.msg_iov = &piece;
        message.msg_iovlen = 1;
        message.msg_control = note;
        message.msg_controllen = sizeof note;
    }
    DatagramHeader(const DatagramHeader&) = delete;
    DatagramHeader& operator=(const DatagramHeader&) = delete;

    void SetOwnAddress(uint32_t address) {
        if (address == anyAddress) {
            // Without a note, the host picks the sending address by its routes.
            message.msg_controllen = 0;
            return;
        }
        in_pktinfo info{};
        // The interface index stays 0, so just the source address is prescribed and not the
        // interface.
        info.ipi_spec_dst.s_addr = address;
        cmsghdr* const head = CMSG_FIRSTHDR(&message);
        head->cmsg_level = IPPROTO_IP;
        head->cmsg_type = IP_PKTINFO;
        // The length leaves out the padding at the end, whereas the note's room includes it. On
        // 64-bit Linux that is 16 + 12 = 28 bytes in a room of 32.
        head->cmsg_len = CMSG_LEN(sizeof info);
        std::memcpy(CMSG_DATA(head), &info, sizeof info);
    }
    uint32_t GetOwnAddress() {
        cmsghdr* const head = CMSG_FIRSTHDR(&message);
        // If the host delivered no such note, the address is unknown and reads as anyAddress.
        if (!head || head->cmsg_level != IPPROTO_IP || head->cmsg_type != IP_PKTINFO) return anyAddress;
        in_pktinfo info;
        std::memcpy(&info, CMSG_DATA(head), sizeof info);
        // For a received datagram this is the local address, even where the datagram itself was
        // addressed to a broadcast address. It can therefore serve as `from` in a reply through
        // SendTo.
        return info.ipi_spec_dst.s_addr;
    }

    iovec piece;
    // Starts zeroed, so a note that the host never filled has type 0 and fails the check in
    // GetOwnAddress.
    alignas(cmsghdr) char note[CMSG_SPACE(sizeof(in_pktinfo))]{};
    msghdr message{};
};

}  // namespace

const char* SocketErrorText(SocketError error) {
    for (const ErrorRow& row : errorRows)
        if (row.error == error) return row.text;
    return "WSAGetLastError() returned an unknown value.";
}

// --- Socket ---------------------------------------------------------------------------------------

Socket& Socket::operator=(Socket&& other) noexcept {
    // Moving a socket onto itself would otherwise close the very handle that it should keep.
    if (this != &other) {
        Close();
        handle = std::exchange(other.handle, -1);
    }
    return *this;
}

// If the host gives no socket, the handle is -1, both setsockopt calls fail without effect, and
// the caller finds out through IsOpen.
Socket Socket::Datagram() {
    Socket made(socket(AF_INET, SOCK_DGRAM | socketFlags, 0));
    // A small datagram takes near 1 KB of this room, and a full field sends in bursts. The host may give
    // less.
    const int room = 2 << 20;
    setsockopt(made.handle, SOL_SOCKET, SO_RCVBUF, &room, sizeof room);
    const int on = 1;
    // Asks the host to attach the local address to each datagram. Without it, ReceiveFrom would
    // report anyAddress in `at`.
    setsockopt(made.handle, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);
    return made;
}

Socket Socket::Stream() { return Socket(socket(AF_INET, SOCK_STREAM | socketFlags, 0)); }

void Socket::Close() {
    // The handle becomes -1 before the descriptor is closed, so a second Close or the destructor
    // does nothing. Closing a number twice could hit a descriptor that has since been given to
    // something else.
    if (IsOpen()) close(std::exchange(handle, -1));
}

// Shutting down the writing side lets queued bytes go out first, followed by the end of the
// stream.
void Socket::Finish() {
    shutdown(handle, SHUT_WR);
    // Unread bytes are taken off first, since closing would otherwise reset the stream. A peer that never
    // stops sending is reset all the same.
    constexpr int maxReads = 64;
    uint8_t discarded[4096];
    // Stops at the first read without bytes, be it for lack of data, the end of the stream or an
    // error. It never waits, and takes off at most 64 * 4096 = 262144 bytes.
    for (int i = 0; i < maxReads && Receive(discarded).count > 0; ++i) {
    }
}

bool Socket::SetOption(Option option, bool on) {
    const auto [level, name] = LevelAndName(option);
    const int value = on;
    return setsockopt(handle, level, name, &value, sizeof value) == 0;
}

// A failed query also reads as false.
bool Socket::GetOption(Option option) const {
    const auto [level, name] = LevelAndName(option);
    int value = 0;
    socklen_t size = sizeof value;
    return getsockopt(handle, level, name, &value, &size) == 0 && value != 0;
}

// On failure the result is anyAddress with port 0, as is also the case for GetPeer.
Endpoint Socket::GetLocal() const {
    HostAddress address;
    getsockname(handle, address.Pointer(), &address.size);
    return address.Get();
}

Endpoint Socket::GetPeer() const {
    HostAddress address;
    getpeername(handle, address.Pointer(), &address.size);
    return address.Get();
}

SocketError Socket::Bind(Endpoint local) {
    HostAddress address(local);
    return Outcome(bind(handle, address.Pointer(), address.size));
}

SocketError Socket::Listen() { return Outcome(listen(handle, SOMAXCONN)); }

SocketError Socket::Accept(Socket& accepted) {
    const int descriptor = accept4(handle, nullptr, nullptr, socketFlags);
    // The error is taken before the assignment below, which closes whatever `accepted` held and
    // might change errno. After a failure the descriptor is -1, so `accepted` ends up not open.
    const SocketError error = Outcome(descriptor);
    accepted = Socket(descriptor);
    return error;
}

SocketError Socket::Connect(Endpoint peer) {
    HostAddress address(peer);
    return Outcome(connect(handle, address.Pointer(), address.size));
}

SocketError Socket::TakeError() {
    int number = 0;
    socklen_t size = sizeof number;
    // Reading SO_ERROR also clears it, so the outcome of a connection can be fetched just once. If
    // the query itself fails, its own errno is reported.
    return ErrorOf(getsockopt(handle, SOL_SOCKET, SO_ERROR, &number, &size) == 0 ? number : errno);
}

Transfer Socket::Send(std::span<const uint8_t> bytes) {
    // MSG_NOSIGNAL turns a broken stream into EPIPE, reported as shutDown. Otherwise SIGPIPE would
    // by default end the process.
    return Transferred(send(handle, bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

Transfer Socket::SendTo(std::span<const uint8_t> bytes, Endpoint to, uint32_t from) {
    HostAddress address(to);
    // The cast is needed because iovec has no const form; sendmsg only reads the bytes.
    DatagramHeader header(const_cast<uint8_t*>(bytes.data()), bytes.size(), address);
    header.SetOwnAddress(from);
    return Transferred(sendmsg(handle, &header.message, MSG_NOSIGNAL));
}

Transfer Socket::Receive(std::span<uint8_t> buffer) {
    const ssize_t count = recv(handle, buffer.data(), buffer.size(), 0);
    // For a stream, 0 bytes means that the peer has ended it, unless the buffer was empty and
    // nothing could be asked for.
    return count == 0 && !buffer.empty() ? Transfer{0, SocketError::closed} : Transferred(count);
}

Transfer Socket::ReceiveFrom(std::span<uint8_t> buffer) {
    HostAddress address;
    DatagramHeader header(buffer.data(), buffer.size(), address);
    Transfer transfer = Transferred(recvmsg(handle, &header.message, 0));
    // The host returns the part that fitted and drops the rest, so the count is replaced by an
    // error. The sender's address is still reported.
    if (header.message.msg_flags & MSG_TRUNC) transfer = {0, SocketError::tooLong};
    transfer.from = address.Get();
    transfer.at = header.GetOwnAddress();
    return transfer;
}

// --- SocketWaiter ---------------------------------------------------------------------------------

SocketWaiter::SocketWaiter() : alarm(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) { Clear(); }
SocketWaiter::~SocketWaiter() { close(alarm); }

// The alarm takes slot 0, so every poll also listens for Wake.
void SocketWaiter::Clear() { watched.assign(1, {alarm, POLLIN, 0}); }

size_t SocketWaiter::Add(const Socket& socket, bool forReading, bool forWriting) {
    const short events = short((forReading ? POLLIN : 0) | (forWriting ? POLLOUT : 0));
    // A socket with nothing to wait for goes in as -1, which poll skips. Under its real handle, an
    // error or hang-up would still be reported and end each wait at once.
    watched.push_back({events != 0 ? socket.handle : -1, events, 0});
    // Leaves the alarm out of the count: after the first Add the list holds 2 entries and the
    // index is 0. IsReady adds the 1 back.
    return watched.size() - 2;
}

// Follows poll's rule for the time: 0 returns at once and a negative number waits without limit.
void SocketWaiter::Wait(int ms) {
    if (poll(watched.data(), watched.size(), ms) <= 0 || watched[0].revents == 0) return;
    eventfd_t rings;
    // The alarm is emptied before the flag falls. The other way round, a Wake in between could set
    // the flag and have its ring read away here, leaving the flag up with no ring, and later calls
    // would no longer write.
    eventfd_read(alarm, &rings);
    ringing = false;
}

bool SocketWaiter::IsReady(size_t index) const { return watched[index + 1].revents != 0; }

void SocketWaiter::Wake() {
    // Only the call that raises the flag writes, so many calls before a wait cost one ring. The
    // ring stays in the eventfd until it is read, so a Wake that comes before Wait isn't lost.
    if (!ringing.exchange(true)) eventfd_write(alarm, 1);
}

}  // namespace platform
