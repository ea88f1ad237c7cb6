#include <cstdlib>
#include <functional>
#include <thread>

#include <gtest/gtest.h>
#include <sys/socket.h>

#include "RawPeer.h"
#include "TestCertificate.h"
#include "nfcommonlib/net/http/HttpGet.h"
#include "nfcommonlib/net/http/SimpleHTTP.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "support/TempFolder.h"

namespace {

// Answers each connection by the next reply, once the request has come.
class CHttpPeer {
public:
    using Answer = std::function<void(CRawPeer& peer)>;

    explicit CHttpPeer(std::vector<Answer> answers) : answers_(std::move(answers)) {
        EXPECT_TRUE(listener_.Open(platform::CSocket::Kind::Tcp) && listener_.Bind({kLoopback, 0}) &&
                    listener_.Listen());
        thread_ = std::thread([this] { Serve(); });
    }
    ~CHttpPeer() { Join(); }

    void Join() {
        if (thread_.joinable()) thread_.join();
    }
    int GetPort() const { return listener_.GetLocalAddress().port; }
    std::string Url(const std::string& path = "/", const std::string& host = "127.0.0.1") const {
        return "http://" + host + ":" + std::to_string(GetPort()) + path;
    }
    CWebAddress Address() const { return CWebAddress::FromSetting(Url()); }

    std::vector<std::string> requests;

    static Answer Text(std::string reply) {
        return [reply = std::move(reply)](CRawPeer& peer) { peer.Send(reply); };
    }

private:
    void Serve() {
        for (const Answer& answer : answers_) {
            if (!listener_.WaitReadable(kPatienceMs)) return;
            CRawPeer peer(listener_.Accept());
            requests.push_back(peer.ReceiveUntil("\r\n\r\n"));
            answer(peer);
        }
    }

    const std::vector<Answer> answers_;
    platform::CSocket listener_;
    std::thread thread_;
};

TEST(SplitUrl, TakesUrlsApart) {
    struct Case {
        const char* url;
        bool isSecure;
        const char* user;
        const char* host;
        int port;
        const char* path;
    };
    constexpr Case kCases[] = {
        {"http://host", false, "", "host", 80, "/"},
        {"HTTPS://host/a?b", true, "", "host", 443, "/a?b"},
        {"http://u:p@host:8000/a/b", false, "u:p", "host", 8000, "/a/b"},
        {"host?x=http://other/", false, "", "host", 80, "?x=http://other/"},
        {"http://host:x/", false, "", "host", 0, "/"},
        {"http://host:70000", false, "", "host", 0, "/"},
        {"", false, "", "", 80, "/"},
    };
    for (const Case& c : kCases) {
        const UrlParts parts = SplitUrl(c.url);
        EXPECT_TRUE(parts.isSecure == c.isSecure && parts.user == c.user && parts.host == c.host &&
                    parts.port == c.port && parts.path == c.path)
            << c.url;
    }
}

TEST(SimpleHTTP, GivesTheBodyOrTheReason) {
    struct Case {
        const char* reply;
        const char* body;
        const char* error;
    };
    constexpr Case kCases[] = {
        {"HTTP/1.0 200 OK\r\n\r\nnow playing", "now playing", ""},
        {"HTTP/1.1 206 Part\r\nContent-Length: 3\r\n\r\nabcdef", "abc", ""},
        {"HTTP/1.0 200 OK\nA: b\n\nx\r\ny\r\n", "x\r\ny\r\n", ""},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n0A;x=y\r\n0123456789\r\n0\r\nT: v\r\n\r\n",
         "abc0123456789", ""},
        {"HTTP/1.1 200 OK\r\ncontent-length: 0\r\n\r\n", "", ""},
        {"HTTP/1.0 404 Not Found\r\n\r\nnothing", "", "HTTP/1.0 404 Not Found"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 30\r\n\r\nabc", "abc", "connection closed before the end of the reply"},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n", "abc",
         "connection closed before the end of the reply"},
        {"HTTP/1.1 200 OK\r\nContent-Length: -5\r\n\r\nabc", "", "invalid length of the reply"},
        {"HTTP/1.0 200 OK\r\nA: b\r\n", "", "connection closed before the reply"},
        {"", "", "connection closed before the reply"},
        {"HTTP/1.0 302 Found\r\nA: b\r\n\r\n", "", "redirect without a location"},
    };
    for (const Case& c : kCases) {
        // Whole, and byte by byte.
        CHttpPeer peer({CHttpPeer::Text(c.reply), [&c](CRawPeer& client) {
                            client.socket.SetNoDelay(true);
                            for (const char character : std::string_view(c.reply)) {
                                if (client.socket.Send(BytesOf({&character, 1})) != 1) return;
                                std::this_thread::yield();
                            }
                        }});
        for (int i = 0; i < 2; ++i) {
            CSimpleHTTP_Options options;
            std::string body;
            EXPECT_EQ(CSimpleHTTP::Request(peer.Address(), body, &options), *c.error == '\0') << c.reply;
            EXPECT_EQ(body, c.body);
            EXPECT_EQ(options.sError, c.error);
        }
    }
}

TEST(SimpleHTTP, LimitsTheWholeRequest) {
    const auto trickle = [](CRawPeer& peer) {
        peer.Send("HTTP/1.0 200 OK\r\n\r\n");
        while (peer.socket.Send(BytesOf("0123456789")) > 0) platform::SleepMs(1);
    };
    CHttpPeer peer({trickle, trickle, [](CRawPeer& client) { client.IsClosedByPeer(); },
                    CHttpPeer::Text("HTTP/1.0 200 OK\r\n" + std::string(20000, 'x'))});
    CSimpleHTTP_Options options;
    std::string body;
    EXPECT_FALSE(CSimpleHTTP::Request(peer.Address(), body, &options));
    EXPECT_EQ(options.sError, "CSimpleHTTP_Options::iMaxSize Length Exceeded!");
    options.iMaxSize = 1 << 20;
    options.iTimeoutMs = 50;
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(CSimpleHTTP::Request(peer.Address(), body, &options));
        EXPECT_EQ(options.sError, "- timed out");
    }
    options.iTimeoutMs = 0;
    EXPECT_FALSE(CSimpleHTTP::Request(peer.Address(), body, &options));
    EXPECT_EQ(options.sError, "reply line too long");
}

TEST(SimpleHTTP, SendsWhatWasAskedForAndReportsHeaders) {
    CHttpPeer peer({CHttpPeer::Text("ICY 200 OK\r\nicy-br:128\r\nContent-Length: 5\r\n\r\n")});
    CSimpleHTTP_Options options;
    options.bHead = options.bKeepHeaders = options.bKeepReplyLine = true;
    options.sUserAgent = "Test";
    options.vHeaders = {"A: b", "Bad: x\r\nInjected: y"};
    std::string body;
    EXPECT_TRUE(CSimpleHTTP::Request(CWebAddress::FromSetting(" http://Aladdin:open%20sesame@127.0.0.1:" +
                                                              std::to_string(peer.GetPort()) + "?K\xC4"),
                                     body, &options));
    EXPECT_EQ(options.iReplyCode, 200);
    EXPECT_EQ(options.sReplyLine, "ICY 200 OK");
    EXPECT_EQ(options.vReplyHeaders, (std::vector<std::string>{"icy-br:128", "Content-Length: 5"}));
    peer.Join();
    EXPECT_EQ(
        peer.requests[0],
        "HEAD ?K%c3%84 HTTP/1.0\r\nHost:127.0.0.1:" + std::to_string(peer.GetPort()) +
            "\r\nAuthorization: Basic QWxhZGRpbjpvcGVuJTIwc2VzYW1l\r\nUser-Agent:Test\r\nAccept:*/*\r\nA: b\r\n\r\n");
    EXPECT_FALSE(CSimpleHTTP::Request(CWebAddress::FromSetting("http://127.0.0.1/a HTTP/1.0\r\nX: y"), body, &options));
    EXPECT_EQ(options.sError, "invalid URL");
}

TEST(SimpleHTTP, FollowsRedirectsWithoutGivingCredentialsAway) {
    CHttpPeer other({CHttpPeer::Text("HTTP/1.0 200 OK\r\n\r\nthere")});
    CHttpPeer peer({CHttpPeer::Text("HTTP/1.0 301 Moved\r\nlocation: /b/c\r\n\r\n"),
                    CHttpPeer::Text("HTTP/1.0 302 Found\r\nLocation: d?e\r\n\r\n"),
                    CHttpPeer::Text("HTTP/1.0 302 Found\r\nLocation: " + other.Url("/f") + "\r\n\r\n")});
    CSimpleHTTP_Options options;
    options.vHeaders = {"Cookie: secret", "A: b"};
    std::string body;
    EXPECT_TRUE(CSimpleHTTP::Request(CWebAddress::FromSetting("u:p@127.0.0.1:" + std::to_string(peer.GetPort()) + "/a"),
                                     body, &options))
        << options.sError;
    EXPECT_EQ(body, "there");
    peer.Join();
    other.Join();
    EXPECT_TRUE(peer.requests[2].starts_with("GET /b/d?e HTTP/1.0\r\n"));
    EXPECT_NE(peer.requests[2].find("Authorization: Basic dTpw\r\n"), std::string::npos);
    EXPECT_NE(peer.requests[2].find("Cookie: secret\r\n"), std::string::npos);
    EXPECT_EQ(other.requests[0], "GET /f HTTP/1.0\r\nHost:127.0.0.1:" + std::to_string(other.GetPort()) +
                                     "\r\nReferer: " + peer.Url() +
                                     "\r\nSec-Fetch-Site: cross-site\r\nUser-Agent:CSimpleHTTP\r\nAccept:*/*"
                                     "\r\nA: b\r\n\r\n");

    CHttpPeer circle(std::vector(11, CHttpPeer::Text("HTTP/1.0 302 Found\r\nLocation: /\r\n\r\n")));
    EXPECT_FALSE(CSimpleHTTP::Request(circle.Address(), body, &options));
    EXPECT_EQ(options.sError, "too many redirects");
}

TEST(WebAddress, ServersGetUtf8) {
    EXPECT_EQ(CWebAddress::FromSetting("http://h/K\xC4\xA7").GetParts().path, "/K\u00C4\u00A7");
}

TEST(WebAddress, ASecurePortStaysOneWhateverItsPlaylistsSay) {
    const CWebAddress playlist = CWebAddress::FromSetting("https://me:pw@radio.example:8443/live.m3u");
    const auto named = [&](const char* entry) { return playlist.Named(entry, false).GetUrl(); };
    EXPECT_EQ(named("http://radio.example:8443/live"), "https://me:pw@radio.example:8443/live");
    EXPECT_EQ(named("http://radio.example:8000/live"), "http://radio.example:8000/live");
}

// A stream server could else have the engine call its own web pages, to which this machine is a trusted caller.
TEST(SimpleHTTP, ServersElsewhereCannotSendItHere) {
    CHttpPeer peer({CHttpPeer::Text("HTTP/1.0 200 OK\r\n\r\nlocal")});
    const CWebAddress elsewhere = CWebAddress::FromSetting("http://radio.example/live");
    CSimpleHTTP_Options options;
    std::string body;
    for (const std::string host : {"127.0.0.1", "127.9.9.9", "localhost", "0.0.0.0", "2130706433", "127.1"}) {
        const CWebAddress named = elsewhere.Named(peer.Url("/parameter/Sys/x=1", host), false);
        const CWebAddress further = named.Named("/by/a/local/server", true);
        for (const CWebAddress& address : {named, further, further.WithPath("/7.html")}) {
            EXPECT_FALSE(CSimpleHTTP::Request(address, body, &options));
            EXPECT_EQ(options.sError, "another server's reply leads to this machine") << address.GetUrl();
        }
    }
    const CWebAddress here = CWebAddress::FromSetting("http://127.0.0.1:1/");
    EXPECT_TRUE(CSimpleHTTP::Request(here.Named(peer.Url(), true), body, &options)) << options.sError;
}

// What came may be half a title.
TEST(SimpleHTTP, AConnectionThatIsResetGivesNoWholeReply) {
    CHttpPeer peer({[](CRawPeer& client) {
        client.Send("HTTP/1.0 200 OK\r\n\r\nnow pl");
        const linger reset = {.l_onoff = 1, .l_linger = 0};
        setsockopt(client.socket.GetDescriptor(), SOL_SOCKET, SO_LINGER, &reset, sizeof reset);
    }});
    CSimpleHTTP_Options options;
    std::string body;
    EXPECT_FALSE(CSimpleHTTP::Request(peer.Address(), body, &options));
    EXPECT_EQ(options.sError, "connection closed before the end of the reply");
}

TEST(SimpleHTTP, EndsWhenItsThreadIsStopped) {
    CHttpPeer peer({[](CRawPeer& client) { client.IsClosedByPeer(); }});
    struct Handler : CSimpleThreadHandler {
        void ThreadProc(CSimpleThread& thread) override {
            options.thread = &thread;
            std::string body;
            EXPECT_FALSE(CSimpleHTTP::Request(CWebAddress::FromSetting(url), body, &options));
        }
        std::string url;
        CSimpleHTTP_Options options;
    } handler;
    handler.url = peer.Url();
    handler.options.iPollMs = 60'000;
    CSimpleThread thread("SimpleHTTP::thread", &handler);
    thread.Start();
    platform::SleepMs(20);
    EXPECT_TRUE(thread.StopWithTimeout(kPatienceMs));
    thread.Stop();
}

TEST(HttpGet, SendsTheWholeUrlToAProxy) {
    CHttpPeer proxy({CHttpPeer::Text("HTTP/1.0 200 OK\r\n\r\nbody")});
    CHttpGet client(4096, "http://u:p@127.0.0.1:" + std::to_string(proxy.GetPort()));
    client.Connect(CWebAddress::FromSetting("http://far.example/x"), 1, "GET");
    EXPECT_TRUE(WaitUntil([&] { return client.Run() != CHttpGet::Result::Busy; }));
    EXPECT_EQ(client.GetAvailable(), 4);
    proxy.Join();
    EXPECT_EQ(proxy.requests[0],
              "GET http://far.example/x HTTP/1.1\r\nHost:far.example\r\nProxy-Authorization: Basic dTpw\r\n\r\n");
}

class SecureHttp : public CTempFolderTest {};

TEST_F(SecureHttp, TrustsOnlyTheCertificateOfTheHost) {
    const auto localhost = MakeTlsServer("localhost", folder_);
    const auto stranger = MakeTlsServer("localhost");
    ASSERT_EQ(setenv("SSL_CERT_DIR", folder_.c_str(), 1), 0);
    const std::string content(100'000, 's');

    struct Case {
        SSL_CTX* server;
        const char* host;
        const char* error;
        bool saysGoodbye = true;  // before it closes the connection, as many servers don't
    };
    for (const Case& c : {Case{localhost.get(), "localhost", ""}, Case{localhost.get(), "localhost", "", false},
                          Case{localhost.get(), "127.0.0.1", "certificate is for another host"},
                          Case{stranger.get(), "localhost", "self-signed certificate"}}) {
        platform::CSocket listener;
        ASSERT_TRUE(listener.Open(platform::CSocket::Kind::Tcp) && listener.Bind({kLoopback, 0}) && listener.Listen());
        std::thread server([&] {
            const platform::CSocket socket = listener.Accept();
            SSL* const ssl = SSL_new(c.server);
            SSL_set_fd(ssl, socket.GetDescriptor());
            char request[1000];
            if (SSL_accept(ssl) == 1 && SSL_read(ssl, request, sizeof request) > 0) {
                const std::string reply = "HTTP/1.0 200 OK\r\n\r\n" + content;
                SSL_write(ssl, reply.data(), static_cast<int>(reply.size()));
                if (c.saysGoodbye) SSL_shutdown(ssl);
            }
            SSL_free(ssl);
        });
        CSimpleHTTP_Options options;
        options.iMaxSize = 1 << 20;
        std::string body;
        const std::string url =
            std::string("https://") + c.host + ":" + std::to_string(listener.GetLocalAddress().port);
        EXPECT_EQ(CSimpleHTTP::Request(CWebAddress::FromSetting(url), body, &options), *c.error == '\0');
        EXPECT_EQ(options.sError, c.error);
        EXPECT_EQ(body.size(), *c.error == '\0' ? content.size() : 0);
        server.join();
    }
}

}  // namespace
