#include <climits>

#include <gtest/gtest.h>

#include "farview/base/Arguments.h"
#include "farview/base/EngineUrl.h"
#include "farview/client/ClientOptions.h"

namespace farview {
namespace {

TEST(EngineUrl, SaysWhereToConnectAndNothingElse) {
    const struct {
        const char *url, *options, *password;
    } cases[] = {
        {"farview://pw%40x%3A@10.0.0.1:7301/?stream=lossy", "host=10.0.0.1 port=7301 vorbis", "pw@x:"},
        {" FARVIEW://user:a:b@Studio-A/// ", "host=Studio-A", "a:b"},
        {"farview://k%C3%B6ln@tx/a/path?x=1&stream=none", "host=tx noaudio", "k\xF6ln"},
        {"farview://tx:x?stream=lossless%20ini_file=/etc/passwd&ini_file=x&fp", "host=tx", ""},
        {"farview://%22%20ini_file=%22/home/me/.profile@tx", "host=tx", "\" ini_file=\"/home/me/.profile"},
        {"farview://tx:7301%20install=/tmp", "host=tx", ""},
        {"farview://tx:73oo", "host=tx", ""},
    };
    for (const auto& [text, options, password] : cases) {
        const std::optional<EngineUrl> url = EngineUrl::Parse(text, "Farview");
        ASSERT_TRUE(url) << text;
        EXPECT_EQ(url->GetClientOptions(), options);
        EXPECT_EQ(url->password, password);
    }
    for (const char* refused : {"http://tx", "farview:tx", "farview://", "farview://pw@", "farview://tx%20ini_file=x",
                                "farview://tx ini_file=x", "farview://tx%22", "farview://tx%09fp", "farview://tx%00",
                                "farview://tx%0A[x]", "farview://a@b@tx", "farview://tx:70000", "farview://tx:-1"}) {
        EXPECT_FALSE(EngineUrl::Parse(refused, "Farview")) << refused;
    }
    EXPECT_EQ(EngineUrl::Parse("farview://tx?title=Hill%0Atop", "Farview").value().title, "Hill top");
}

TEST(Arguments, NeitherLinkNorPasswordCanAddAnOption) {
    Arguments read = ReadArguments({"host=tx:1", "PASSWORD=a\" fp \"", "ini_file=my file.ini"});
    EXPECT_EQ(read.options, "host=tx:1 ini_file=\"my file.ini\"");
    EXPECT_EQ(read.password, "a\" fp \"");
    EXPECT_FALSE(read.url);

    for (const std::string name : {"", "url="}) {
        read = ReadArguments({"run", name + "farview://tx/?a=\" fp", "install=/tmp", "silent"});
        EXPECT_EQ(read.options, "run");
        EXPECT_EQ(read.url, "farview://tx/?a=\" fp");
    }
    EXPECT_EQ(FindSecret("password=abc"), 9u);
    EXPECT_EQ(FindSecret("url=farview://abc@tx"), 14u);
    EXPECT_EQ(FindSecret("farview://tx"), std::nullopt);
}

TEST(ClientOptions, FrontPanelsAudioAndRetries) {
    const CNfTcpConnectInfo panel = ReadConnectInfo("host fp", "");
    EXPECT_EQ(std::tuple(panel.host, panel.port, panel.frontPanel, panel.forcedBandwidth, panel.audioCodecWish),
              std::tuple("127.0.0.1", 7300, true, INT_MAX, 2));
    const CNfTcpConnectInfo remote = ReadConnectInfo("host=tx fp424 force_bw=9000 vorbis nicam", "");
    EXPECT_EQ(std::tuple(remote.forcedBandwidth, remote.audioCodecWish), std::tuple(9000, 3));
    EXPECT_EQ(ReadConnectInfo("host=127.0.0.1", "").forcedBandwidth, 0) << "a tunnel ends there too";

    EXPECT_EQ(ReadRetrySeconds("host"), 0);
    EXPECT_EQ(ReadRetrySeconds("retry=20"), 20);
    EXPECT_EQ(ReadRetrySeconds("retry=0"), std::nullopt);
    EXPECT_EQ(ReadDisplayMode("resolution=1024,768").value().refreshHz, 60);
    EXPECT_FALSE(ReadDisplayMode("resolution=319,240"));
}

}  // namespace
}  // namespace farview
