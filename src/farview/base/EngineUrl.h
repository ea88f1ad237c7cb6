#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace farview {

// A link to an engine. Any web page can hand one to this program, so it says where to connect and nothing else.
//
//     farview://[[user:]password@]host[:port][/...][?stream=lossless|lossy|none&title=text]
struct EngineUrl {
    std::string host;
    int port = 0;  // 0: none was given, or no number
    std::string password;
    std::string title;             // for the password prompt; one short line
    const char* audioOption = "";  // of the direct client

    // None for another scheme, and for a host that is neither a name nor an address.
    static std::optional<EngineUrl> Parse(std::string_view text, std::string_view scheme);

    std::string GetClientOptions() const;  // "host=studio port=7301 vorbis"
    bool IsThisComputer() const;
};

}  // namespace farview
