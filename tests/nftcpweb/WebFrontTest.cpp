#include <atomic>
#include <memory>
#include <random>
#include <stdexcept>
#include <thread>

#include <gtest/gtest.h>

#include "nftcpweb/WebTools.h"
#include "nftcpweb/server/WebConnection.h"
#include "support/WaitUntil.h"

namespace {

class WebFront : public testing::Test {
protected:
    WebFront() {
        options_.port = 0;
        options_.objectMgr = &tree_.builder;
    }

    CWebTree tree_;
    CNfHttp http_;
    CNfHttpOptions options_;
};

TEST_F(WebFront, OnlyListedAddressesGetIn) {
    options_.whitelistOn = true;
    options_.whitelistHint = " Ask the engineer.";
    ASSERT_TRUE(http_.Init(options_));
    const auto ask = [&](const char* address) { return Get(http_.GetPort(), address, "", "127.0.0.2"); };
    EXPECT_EQ(ask("/listparams").status, 403);
    EXPECT_EQ(ask("/parameter/CVX/io/gain=1").status, 403);
    EXPECT_EQ(ask("/").body, "Unauthorized access from 127.0.0.2. Ask the engineer.");
    EXPECT_NE(ask("/ip").body.find("<b>127.0.0.2</b>"), std::string::npos);
    EXPECT_EQ(tree_.gain->GetValue(), 9);
    EXPECT_EQ(Get(http_.GetPort(), "/listparams").status, 200);

    http_.SetEntries({IpWhitelistEntryFromText("127.0.0.2")});
    EXPECT_EQ(ask("/listparams").status, 200);
}

TEST_F(WebFront, TakesTheNextPortAndStops) {
    ASSERT_TRUE(http_.Init(options_));
    CNfHttp second;
    options_.port = http_.GetPort();
    ASSERT_TRUE(second.Init(options_));
    EXPECT_GT(second.GetPort(), options_.port);
    const int port = second.GetPort();
    second.PrimeKill();
    EXPECT_EQ(second.GetPort(), 0);
    second.Stop();
    EXPECT_EQ(Get(port, "/").status, 0);
    EXPECT_EQ(Get(http_.GetPort(), "/favicon.ico").body.size(), 1150U);
}

// Clients that never finish their request take no time from those who do.
TEST_F(WebFront, SlowClientsShutNobodyOut) {
    options_.whitelistOn = true;
    ASSERT_TRUE(http_.Init(options_));
    const char* const stranger = "127.0.0.2";
    std::vector<platform::CSocket> slow;
    for (int i = 0; i < 100; ++i) {  // more than there are threads
        slow.push_back(StartRequest(http_.GetPort(), "", stranger));
        slow.push_back(StartRequest(http_.GetPort(), "GET / HTTP/1.1\r\nX: ", stranger));
    }
    platform::CSocket slowOperator = StartRequest(http_.GetPort(), "GET /ip HTTP/1.1\r\n");
    std::vector<platform::CSocket> silent;  // from his computer, too
    for (int i = 0; i < 250; ++i) silent.push_back(StartRequest(http_.GetPort(), ""));
    EXPECT_EQ(Get(http_.GetPort(), "/ip").status, 200);
    // Their threads are free because they were cut off, not because their time was up: the operator still has time.
    const auto isCutOff = [](const platform::CSocket& socket) { return socket.WaitReadable(0); };
    EXPECT_TRUE(WaitUntil([&] { return std::ranges::count_if(slow, isCutOff) >= 190; }));
    EXPECT_FALSE(isCutOff(slowOperator));
    EXPECT_FALSE(std::ranges::all_of(slow, isCutOff));
    EXPECT_EQ(Get(http_.GetPort(), "/listparams", "", stranger).status, 403);

    // Nobody waits for the end of a stranger's form either.
    platform::CSocket dripping =
        StartRequest(http_.GetPort(), "POST / HTTP/1.1\r\nHost: x\r\nContent-Length: 1000000000\r\n\r\n", stranger);
    const uint8_t drop = 'x';
    EXPECT_TRUE(WaitUntil([&] { return dripping.Send({&drop, 1}) < 0; }));
}

// Answers "/mine" with what was posted.
class CEchoForm : public CNfHttpCustomHandler {
public:
    bool NfHttp_HandleRequest(CNfHttpRequest& request) override {
        if (request.path != "/mine") return false;
        std::vector<CNfHttpFormItem> items;
        const CNfHttpFormResult result = CNfHttp::ReadRequestFormData(request, 1024, items);
        request.contentType = "text/plain";
        request.body = std::to_string(result.count) + " [" + result.error + "]";
        for (const CNfHttpFormItem& item : items) {
            request.body += " " + item.fieldName + ":" + item.fileName + ":" + item.contentType + ":" + item.data;
        }
        return true;
    }
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override {
        title = "Mine & yours";
        path = "/mine";
        return true;
    }
};

TEST_F(WebFront, CustomHandlersReadPostedForms) {
    CEchoForm handler;
    CNfHttpRegistration registration;
    for (int i = 0; i < 2; ++i) registration.Enter(&http_, handler);
    ASSERT_TRUE(http_.Init(options_));
    const std::string main = Get(http_.GetPort(), "/").body;
    EXPECT_NE(main.find("<li><a href=\"http://127.0.0.1/mine\">Mine &amp; yours</a></li>\n<br></ul>"),
              std::string::npos)
        << main;

    const std::string multipart = "Content-Type: multipart/form-data; boundary=xyz\r\n";
    const std::string part =
        "--xyz\r\nContent-Disposition: form-data; name=\"uploaded_file\"; filename=\"a;b c.amx\"\r\n"
        "Content-Type: text/plain\r\n\r\nline 1\r\n\r\nline 2\r\n";
    const struct {
        std::string headers, body, answer;
    } cases[] = {
        {multipart, part + "--xyz--\r\n", "1 [] uploaded_file:a;b c.amx:text/plain:line 1\r\n\r\nline 2\r\n"},
        {multipart, part, "0 []"},
        {multipart, "--xyz\r\nContent-Disposition: form-data; filename=\"a\"\r\n\r\nx\r\n--xyz--\r\n", "0 []"},
        {"Content-Type: application/x-www-form-urlencoded\r\n", "a=1&b=2", "1 [] :::a=1&b=2"},
        {multipart, std::string(1025, 'x'), "0 [Maximum size (1 KB) exceeded]"},
    };
    for (const auto& c : cases) {
        const WebAnswer answer =
            Exchange(http_.GetPort(), "POST /mine HTTP/1.1\r\nHost: 127.0.0.1\r\n" + c.headers +
                                          "Content-Length: " + std::to_string(c.body.size()) + "\r\n\r\n" + c.body);
        EXPECT_EQ(answer.body, c.answer);
    }
    EXPECT_EQ(Exchange(http_.GetPort(), "POST /mine HTTP/1.1\r\nHost: studio-1\r\n" + multipart + "\r\n").status, 411);
    const std::string asking = "POST /mine HTTP/1.1\r\nHost: studio-1\r\nExpect: 100-continue\r\n" + multipart;
    EXPECT_EQ(Exchange(http_.GetPort(), asking + "Content-Length: 1\r\n\r\nx").status, 100) << "proxies wait for it";
    EXPECT_EQ(Exchange(http_.GetPort(), asking + "Content-Length: 1025\r\n\r\n").body,
              "0 [Maximum size (1 KB) exceeded]")
        << "refused before it is sent";
    // Whether or not the handler asks who sends the form.
    const std::string foreign = "POST /mine HTTP/1.1\r\nHost: studio-1\r\nOrigin: http://evil.example\r\n";
    EXPECT_EQ(Exchange(http_.GetPort(), foreign + "Content-Length: 1\r\n\r\nx").status, 403);
    registration.Leave();
    EXPECT_EQ(Get(http_.GetPort(), "/mine").status, 404);
}

TEST_F(WebFront, APageThatThrowsIsAnErrorAndNoMore) {
    struct CFailingPage : CNfHttpCustomHandler {
        bool NfHttp_HandleRequest(CNfHttpRequest&) override { throw std::runtime_error("as ordered"); }
    } page;
    CNfHttpRegistration registration;
    registration.Enter(&http_, page);
    ASSERT_TRUE(http_.Init(options_));
    EXPECT_EQ(Get(http_.GetPort(), "/mine").status, 500);
    registration.Leave();  // waits for nobody
    EXPECT_EQ(Get(http_.GetPort(), "/mine").status, 404);
}

// Pages read while settings change and handlers come and go; a removed handler is never entered again.
TEST_F(WebFront, PagesRunSideBySide) {
    ASSERT_TRUE(http_.Init(options_));
    std::atomic<bool> isOver{false};
    std::vector<std::thread> visitors;
    std::atomic<int> answered{0};
    for (const char* const page : {"/mine", "/listparams", "/", "/parameter/CVX/io/name"}) {
        visitors.emplace_back([&, page] {
            while (!isOver) answered += Get(http_.GetPort(), page).status != 0;
        });
    }
    for (int i = 0; i < 100 || answered < 20; ++i) {
        CEchoForm handler;
        CNfHttpRegistration registration;
        registration.Enter(&http_, handler);
        tree_.name->SetValueText(nullptr, std::string(static_cast<size_t>(i % 50), 'x'));
        tree_.gain->SetValue(nullptr, i % 100);
    }
    isOver = true;
    for (std::thread& visitor : visitors) visitor.join();
}

// Requests as nobody should send them. Whatever they are, the settings stay and the next visitor is served.
TEST_F(WebFront, HostileRequestsChangeNothing) {
    const std::string before = tree_.GetState();
    ASSERT_TRUE(http_.Init(options_));
    std::mt19937 random(20260);
    const auto pick = [&random](const auto& list) -> std::string { return list[random() % std::size(list)]; };
    const auto noise = [&random](size_t most) {
        std::string text(random() % most, ' ');
        for (char& c : text) c = static_cast<char>(random());
        return text;
    };
    const char* const methods[] = {"GET", "HEAD", "POST", "PUT", "OPTIONS", "DELETE", "TRACE", "get", "\x01"};
    const char* const paths[] = {"/parameter/CVX/io/gain=",
                                 "/direct_parameter/CVX/io/state=",
                                 "/parameter/CVX/io/",
                                 "/../../etc/passwd",
                                 "/parameter",
                                 "http://evil/parameter/",
                                 "/%2e%2e/%00=",
                                 "/listalarms",
                                 "*"};
    const char* const hosts[] = {
        "evil.example", "\"><script>alert(1)</script>",         "studio-1\" onload=\"x",
        "%s%s%n%n",     "studio-1:99999999999\r\nOrigin: %s%n", "127.0.0.1\r\nReferer: \"><script>"};
    const char* const extras[] = {"",
                                  "Content-Length: -1\r\n",
                                  "Content-Length: 99999999999999999999\r\n",
                                  "Transfer-Encoding: chunked\r\n",
                                  "Range: bytes=0-18446744073709551615\r\n",
                                  "Content-Length: 5\r\n"};
    int answered = 0;
    for (int i = 0; i < 1000; ++i) {
        std::string request = noise(300) + "\r\n\r\n";
        if (i % 10 != 0) {
            request = pick(methods) + " " + pick(paths) + (i % 3 == 0 ? noise(40) : "%s%n\"<b>") +
                      (i % 2 == 0 ? "?set=" + noise(20) : "") + " HTTP/1.1\r\nHost: " + pick(hosts) + "\r\n" +
                      pick(extras) + "\r\n" + (i % 4 == 0 ? noise(10) : "hello");
        }
        const WebAnswer answer = Exchange(http_.GetPort(), request);
        answered += answer.status != 0;
        EXPECT_EQ(answer.body.find("<script"), std::string::npos);
        ASSERT_EQ(tree_.GetState(), before) << request;
    }
    EXPECT_GT(answered, 500);
    EXPECT_EQ(Get(http_.GetPort(), "/parameter/CVX/io/gain%3f").body, "9");
}

}  // namespace
