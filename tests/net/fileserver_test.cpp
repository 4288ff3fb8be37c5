/*
 * Runs the HTTP file server on the loopback address and checks its answers from outside, through
 * curl for whole requests and through raw sockets where the exact bytes or the timing matter. The
 * fixture lays out a fresh folder and default settings for each test. A test changes the settings
 * first, then starts the server, and only after that asks for its port and sends requests.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "loopback.h"
#include "net/web/httpserverthread.h"
#include "support/tempfolder.h"

namespace {

struct FileServer : testing::Test {
    void SetUp() override {
        folder.Write("secret.txt", "secret");
        folder.Write("Root\\index.html", "front");
        folder.Write("Root\\Pkg\\index.html", "inner");
        folder.Write("Root\\A b.GIF", "gif");
        folder.Write("Root\\empty", "");
        settings.address = "127.0.0.1";
        // Written as "Root" but given as "root": files are found whatever the case of their names,
        // as "/pkg/" also shows.
        settings.documentRoot = folder.Path() + "root";
        settings.sizeLimit = 1;
        // Long enough that no time limit ends a request, except where a test shortens it.
        settings.limits.requestTime = settings.limits.pieceTime = 600;
    }
    // Requests a path. Gives the body of the answer, then its status and type.
    std::string Curl(const std::string& path) {
        // Without --path-as-is curl would resolve "/../" itself and the server would never see it.
        // The address stands in single quotes for the shell, so a path must not contain one.
        const std::string command = "curl -s --noproxy '*' --path-as-is -w ' %{http_code} %{content_type}' " +
                                    ("'http://127.0.0.1:" + std::to_string(server.GetPort()) + path + "'");
        std::string output;
        FILE* pipe = popen(command.c_str(), "r");
        // Reading byte by byte into an int keeps zero bytes and tells a 0xFF byte from the end.
        for (int c; (c = std::fgetc(pipe)) != EOF;) output += char(c);
        pclose(pipe);
        return output;
    }
    // Sends the pieces one after the other, then gives what came back until the server closed the
    // connection.
    std::string Ask(const std::vector<std::string>& pieces) {
        RawTcp peer(server.GetPort());
        for (const std::string& piece : pieces) peer.Send(piece);
        return peer.Ends() ? peer.received : "(no end)";
    }

    TempFolder folder;
    HttpFileServer::Settings settings;
    // Declared last, so it is destroyed before the folder that it serves.
    wTavik::HTTP_ServerThread server;
};

TEST_F(FileServer, ServesRegularFilesBelowItsRootAndNothingElse) {
    // One byte below 1 MiB, which a size limit of 1 still lets through. With the extra "x" the
    // file has exactly 1 MiB and is refused.
    std::string package(1048575, '\0');
    // A period of 251 fits no power-of-two block, so a lost or repeated block would change the
    // content.
    for (size_t i = 0; i < package.size(); ++i) package[i] = char(i % 251);
    folder.Write("Root\\mod.kvmod", package);
    folder.Write("Root\\large.kvmod", package + "x");
    // The links lead to things that exist, so a 404 means refusal and not absence. Opening a pipe
    // that nobody writes to could block the server.
    std::filesystem::create_symlink("../secret.txt", "Root/link");
    std::filesystem::create_directory_symlink("..", "Root/up");
    mkfifo("Root/pipe", 0600);
    ASSERT_TRUE(server.StartServer(settings));

    EXPECT_EQ(Curl("/"), "front 200 text/html");
    EXPECT_EQ(Curl("/pkg/"), "inner 200 text/html");
    // %41 is "A" and the plus sign is a space, which gives "A b.GIF".
    EXPECT_EQ(Curl("/%41+b.GIF"), "gif 200 text/plain");
    EXPECT_EQ(Curl("/empty"), " 200 text/plain");
    EXPECT_TRUE(Curl("/mod.kvmod") == package + " 200 application/zip");
    // Refused for their form alone: two dots anywhere, even as %2e, a coded backslash or zero
    // byte, and escapes that are cut short or not hexadecimal.
    for (const char* path :
         {"/../secret.txt", "/%2e%2e/secret.txt", "/a..b", "/pkg%5cindex.html", "/empty%00", "/%4", "/%zz"})
        EXPECT_TRUE(Curl(path).ends_with(" 400 text/html")) << path;
    // Well formed, but not a regular file below the root within the size limit. "/Pkg" is a folder
    // asked for without its final slash.
    for (const char* path :
         {"/missing", "/large.kvmod", "/link", "/up/secret.txt", "/pipe", "/Pkg", "//etc/passwd"})
        EXPECT_TRUE(Curl(path).ends_with(" 404 text/html")) << path;

    server.StopServer();
    settings.documentRoot = "";
    ASSERT_TRUE(server.StartServer(settings));
    EXPECT_TRUE(Curl((folder.folder / "secret.txt").string()).ends_with(" 404 text/html"));
}

TEST_F(FileServer, AnswersOneRequestToTheByte) {
    ASSERT_TRUE(server.StartServer(settings));
    // The cuts fall inside the version and inside line ends, and one header runs on over a second
    // line. The GET that follows gets no answer.
    EXPECT_EQ(Ask({"HEAD / HT", "TP/1.1\r\nA: b\r\n\t c\r", "\n\r\nGET /empty HTTP/1.0\r\n\r\n"}),
              "HTTP/1.0 200 OK\r\nContent-Length: 5\r\nContent-Type: text/html\r\n\r\nfront");
    // Apart from the third, none of these ends in a blank line, so the server has to refuse at the
    // first error and not wait for the rest.
    const std::string bad[] = {"GET / http",
                               "GET /\r",
                               "GET empty HTTP/1.0\r\n\r\n",
                               "GET / HTTP/1.0\r\nA:b",
                               "GET / HTTP/" + std::string(20, '9'),
                               "GET / HTTP/1.0\r\nA: " + std::string(100000, 'x')};
    for (const std::string& request : bad)
        EXPECT_EQ(Ask({request}),
                  "HTTP/1.0 400 Bad Request\r\nContent-Length: 89\r\nContent-Type: text/html\r\n\r\n"
                  "<html><head><title>Bad Request</title></head><body><h1>400 Bad Request</h1></body></html>")
            << request.substr(0, 40);
}

TEST_F(FileServer, IsNotHeldByIdlePeers) {
    settings.limits.connectionsPerAddress = 2;
    ASSERT_TRUE(server.StartServer(settings));
    RawTcp first(server.GetPort()), second(server.GetPort()), third(server.GetPort());
    // The two idle peers use up the limit for this address, so the third is closed without having
    // sent anything.
    EXPECT_TRUE(third.Ends());
    second.Send("GET / HTTP/1.0\r\n\r\n");
    EXPECT_TRUE(second.Ends() && second.received.ends_with("front"));
    server.StopServer();
    // Stopping the server also closes a connection that never sent a request.
    EXPECT_TRUE(first.Ends());

    settings.limits.requestTime = 0.05;
    ASSERT_TRUE(server.StartServer(settings));
    // An unfinished request that runs out of time is closed without an answer, hence "" and not
    // "(no end)".
    EXPECT_EQ(Ask({"GET /"}), "");
}

TEST_F(FileServer, SaysWhenItsPortIsTaken) {
    // Has to live until the end of the test, as it holds the port.
    RawListener squatter;
    settings.port = squatter.Port();
    EXPECT_FALSE(server.StartServer(settings));
    EXPECT_FALSE(server.IsRunning());
}

}  // namespace
