// What comes from the network before it is a message of the game: frames over real sockets, and the texts of
// the web services.
#include "net/matchmaker.h"
#include "net/rawclient.h"
#include "net/serverlisting.h"
#include "net/servicedouble.h"
#include "net/transport/packet.h"
#include "net/web/httpfileserver.h"
#include "net/web/json.h"
#include "support/tempfolder.h"
#include "target.h"

namespace {

// An input is a row of pieces. Each has a byte of `PieceBits`, which tells how and as what it is sent, a byte
// for its length, and the payload.
enum PieceBits : uint8_t { kindBits = 0x0F, overUdp = 0x10, unframed = 0x20 };

// Writes one piece of a seed in the form that SendPieces reads. The length has a single byte, so a
// payload may have at most 255 bytes.
std::string Piece(NetMessageKind kind, const std::string& payload, uint8_t way = 0) {
    return std::string{char(int(kind) | way), char(payload.size())} + payload;
}

void SendPieces(std::string_view input, RawTcp& tcp, RawUdp& udp, uint16_t port) {
    // A piece needs its two leading bytes, so a single byte left at the end is dropped.
    for (ByteReader in(AsBytes(input)); in.Remaining() >= 2;) {
        const auto head = in.Get<uint8_t>();
        const size_t length = in.Get<uint8_t>();
        // A length beyond the end of the input is cut to what is left, and the piece is still
        // sent.
        std::string bytes(std::min(length, in.Remaining()), 0);
        in.Read(bytes.data(), bytes.size());
        // The low four bits name the kind, so an input can also use values that no seed has. An
        // unframed piece goes out just as it is, and its kind is not used.
        if (!(head & unframed)) bytes = Frame(head & kindBits, bytes);
        // The two sockets keep no common order: pieces sent by TCP stay in order among themselves,
        // but not against the datagrams.
        head& overUdp ? udp.Send(bytes, port) : tcp.Send(bytes);
    }
}

// Sends the input while the node's thread stands still. The node then finds all of it waiting, and the end of
// the stream.
void Deliver(std::string_view input, TestNode& node, RawTcp& tcp, RawUdp& udp) {
    node->SuspendThread();
    SendPieces(input, tcp, udp, node.Port());
    tcp.Poll();
    // Closed before the thread goes on, so that the end of the stream lies right behind the data.
    tcp.socket.Close();
    node->ResumeThread();
    // Waits until the node has noted the closing or has left its session. Either shows that it got
    // through the stream.
    Eventually([&] { return node.Count("closed: ") > 0 || node.IsIn(NetSessionState::none); });

    // The loop below takes out what the node has kept for the game until nothing is left. The
    // calls after it are made only to run them on the state that the input has left, and their
    // results are dropped.
    uint8_t buffer[2048];
    while (node->ReceiveAppData(buffer).result != NetResult::nothingReceived) continue;
    (void)node.Table(), (void)node->GetSyncResult(), (void)node.Manager().GetNodePing(1);
}

// Tries the transport on both sides of a connection and the two parsers that come before it. The
// readers for a host and a client build new nodes for each input, so nothing carries over. The
// other two read the bytes directly, without sockets.
class PacketTarget : public FuzzTarget {
  public:
    PacketTarget() {
        using enum NetMessageKind;
        // Shared by the seeds for both sides. The ping and the accumulated message go as
        // datagrams, the other two over TCP.
        const std::string traffic = Piece(ping, Hex("0000c03f"), overUdp) + Piece(pingAck, Hex("00000000")) +
                                    Piece(appData, "text") +
                                    Piece(accumulated, Hex("01 61 02 6263"), overUdp);
        // One seed that goes from joining through traffic to the closing of the connection, so
        // that a change in one piece still leaves the others around it. The handshake text goes
        // out without a frame, as a datagram.
        readers.push_back({"to a host",
                           {},
                           ToHost,
                           {Piece(implData, ImplData(1).substr(2)) +
                            Piece(NetMessageKind::joinRequest, std::string(17, 0)) +
                            Piece(nodeUpdate, Hex("06 20 5858 01 01")) + Piece(syncRequest, "abcd") +
                            traffic + Piece(appData, handshakeTag + "TCPReqnApp 1.0", overUdp | unframed) +
                            Piece(connectionClosed, "")}});
        // Two seeds, as a refusal and an acceptance are different ends of the same join.
        readers.push_back({"to a client",
                           {},
                           ToClient,
                           {Piece(nodeUpdate, Hex("05 40 48 00 00")) + Piece(nodeUpdate, Hex("04 20 05 01")) +
                                Piece(sessionUpdate, Hex("00000000 01 08 01 ab 0000 00000000")) +
                                Piece(joinAcknowledged, Hex("05 00")) +
                                Piece(syncResponse, Hex("01000000 0000000000002440 01 00")) + traffic +
                                Piece(nodeRemoved, Hex("05000000")),
                            Piece(joinRefused, Hex("05 00"))}});
        // The three forms are tried in turn, and a text counts as read when one of them takes it.
        // The later forms are tried only if the earlier ones refuse.
        readers.push_back({"handshake",
                           {"net/session/protocol"},
                           [](std::string_view text) {
                               return PortRequest::Read(text) || PortAnswer::Read(text) ||
                                      ReadPortRefusal(text);
                           },
                           {"TCPReqyApp 1.0", "TCPInfo 4000 127.0.0.1:4660", "TCPDeny2 (App 1.0)"}});
        readers.push_back({"packet header",
                           {},
                           [](std::string_view bytes) {
                               // Only a packet that takes the bytes is asked for its header, and
                               // the header counts as read when the result is above zero.
                               nTavik::RTNPacket packet;
                               return packet.SetData(AsBytes(bytes)) && packet.ReadHeader() > 0;
                           },
                           {std::string(32, 0)}});
    }

  private:
    // False means that the host or the connection could not be set up, and then the input has not
    // been sent. Otherwise the result is true, whatever the host made of it.
    static bool ToHost(std::string_view input) {
        TestNode host;
        if (!host.Host(8)) return false;
        RawClient peer(host);
        // Only a host that has accepted the connection reads it together with the datagrams.
        if (!host.Hears("Created new TCP Socket")) return false;
        Deliver(input, host, peer.tcp, peer.udp);
        return true;
    }
    // Plays the host's side of a join by hand up to the point where the client has a TCP
    // connection, and only then sends the input. The steps must keep this order, as each waits for
    // what the client does after the one before.
    static bool ToClient(std::string_view input) {
        RawUdp udp;
        RawListener listener;
        TestNode client;
        if (!client.BeginJoin(udp.Port())) return false;
        // Takes the client's first datagram before answering it.
        udp.Next();
        // Tells the client the port of `listener`, where it is to open its TCP connection, and the
        // address under which it was seen.
        udp.Send(PortAnswer{listener.Port(), Loopback(client.Port())}.Write(), client.Port());
        RawTcp tcp = listener.Next();
        tcp.NextFrame();
        // The client asks for the time first, so that a syncResponse in the input answers a
        // request that was really made.
        client->SendSyncRequest();
        Deliver(input, client, tcp, udp);
        return true;
    }
};

// Tries the texts of the web services: requests to the file server, and the answers that a list of
// servers, a single server and the registration service give. Only the registration needs a
// service on the other end.
class WebTarget : public FuzzTarget {
  public:
    WebTarget() {
        // The file that the seed of the first reader asks for, where %61 stands for the "a" in its
        // name. The seed also has a header that goes on in a second line.
        folder.Write("Served\\Mods\\example.kvn", "content");
        readers.push_back({"request",
                           {"net/web/httpre"},
                           [this](std::string_view text) { return Answer(text); },
                           {"GET /mods/ex%61mple.kvn HTTP/1.1\r\nHost: here\r\n there\r\n\r\n"}});
        // The line breaks between the fields mean nothing in JSON, but they give the mutator,
        // which works on lines, several of them to move and change.
        readers.push_back(
            {"server list",
             {"net/serverlisting"},
             ReadList,
             {R"([{"fields":{"lan_ip":"10.0.0.2","lan_query_port":1,"lan_join_port":2,"wan_ip":"1.2.3.4",)"
              "\n"
              R"("wan_query_port":3,"wan_join_port":4,"server_name":"A\u00e4","mod_name":"example",)"
              "\n"
              R"("track_name":"Larkfield","has_password":false,"is_closed":0,"mod_signature":"",)"
              "\n"
              R"("mod_id":"1","mod_version":"1.0","mod_status_code":"0","mod_status_msg":"",)"
              "\n"
              R"("version":"1.08","session":1,"cur_players":2,"max_players":8,"in_development":false}}])"}});
        readers.push_back({"server details",
                           {"net/serverlisting"},
                           [](std::string_view text) { return ServerDetails().FromJson(text); },
                           {ServerDetails().ToJson()}});
        readers.push_back({"query reply",
                           {},
                           [](std::string_view bytes) {
                               // The reply counts as read when it has left a name for the game in
                               // the fresh `details`.
                               ServerDetails details;
                               details.FromQueryReply(AsBytes(bytes));
                               return !details.gameName.empty();
                           },
                           {Hex("02000000 4142 00000000") + std::string(46, 1)}});
        readers.push_back({"registration", {}, Register, {"Welcome\n600000"}});
    }

  private:
    bool Answer(std::string_view text) const {
        HttpRequestParser parser;
        for (const char byte : text) {
            // The parser takes one byte at a time. Only the first complete request is answered,
            // and what follows it in the input is not looked at.
            if (parser.Consume(byte) != HttpRequestParser::Result::complete) continue;
            platform::ConfinedFile file;
            const HttpReply reply = server.HandleRequest(parser.request, file);
            // ToBuffers stands first so that a reply with any status is written out, not just one
            // that is ok.
            return !reply.ToBuffers().empty() && reply.status == HttpReply::ok;
        }
        return false;
    }
    static bool ReadList(std::string_view text) {
        using namespace wTavik;
        JSON_Parser parser;
        // Each step gives null when the one before it found nothing, so a text of another shape
        // ends in false. Of the list, only the first entry is read.
        const JSON_Array* const entries = parser.ParseJson(Widen(text)) ? parser.Get<JSON_Array>(0) : nullptr;
        const JSON_Object* const entry = entries ? entries->Get<JSON_Object>(0) : nullptr;
        const JSON_Object* const fields = entry ? entry->Get<JSON_Object>("fields") : nullptr;
        return fields && ServerListing::FromFields(*fields);
    }
    // The service first answers with the host's own address, which begins with a digit, and then to the
    // registration. The input is used for both answers.
    static bool Register(std::string_view answer) {
        // Service and matchmaker are new for each input, so an earlier registration has no
        // influence.
        ServiceDouble service;
        Matchmaker matchmaker;
        matchmaker.SetEndpoint({"127.0.0.1", service.Port(), 600});
        matchmaker.GetAdvertisedListing()->lanAddress = platform::loopbackAddress;
        matchmaker.Advertise(true);
        // The seed "Welcome\n600000" is sent as "1Welcome\n600000" here and unchanged in the
        // second answer.
        service.Answer("1" + std::string(answer));
        service.Answer(std::string(answer));
        // Ends when the matchmaker has given up or has a status to show. Still advertising after
        // that counts as accepted.
        Eventually([&] { return !matchmaker.IsAdvertising() || !matchmaker.GetAdvertiseStatus().empty(); });
        return matchmaker.IsAdvertising();
    }

    // Declared before `server`, whose initializer asks for the path, and therefore also destroyed
    // after it.
    TempFolder folder;
    // Answer hands its requests straight to HandleRequest, so they do not pass through a socket.
    HttpFileServer server{{.address = "", .documentRoot = folder.Path() + "Served"}};
};

}  // namespace

std::unique_ptr<FuzzTarget> MakePacketTarget() { return std::make_unique<PacketTarget>(); }
// The constructor also writes the file to be served, which lasts as long as the target.
std::unique_ptr<FuzzTarget> MakeWebTarget() { return std::make_unique<WebTarget>(); }
