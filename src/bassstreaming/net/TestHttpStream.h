#pragma once

#include <cstdint>
#include <optional>
#include <string>

class CSimpleThread;
class CWebAddress;
struct CSimpleHTTP_Options;

namespace bassstreaming {

// Finds out whether an address has a stream without listening to it: by a HEAD request or, where the server cannot
// answer one, by its status page. Blocks for up to two requests of five seconds.
class CTestHttpStream {
public:
    virtual ~CTestHttpStream() = default;

    // True when the stream is usable, or the server has only refused HEAD. The fields tell the details.
    [[nodiscard]] bool Test(const CWebAddress& address, uint32_t bindAddress);

    std::string userAgent;            // empty: that of the HTTP client
    CSimpleThread* thread = nullptr;  // that runs the test: it ends early when this is asked to stop

    bool refusesHead = false;
    int bitrateKbps = 0;
    std::string server;
    std::string name;    // of the station, or what is known in its place
    std::string status;  // what is wrong
    std::string contentType;

private:
    CSimpleHTTP_Options MakeOptions() const;
    // Whether the stream is up; none when the page does not tell.
    std::optional<bool> ProbeShoutcast1(const CWebAddress& address);
    std::optional<bool> ProbeXspf(const CWebAddress& address);

    uint32_t bindAddress_ = 0;
};

}  // namespace bassstreaming
