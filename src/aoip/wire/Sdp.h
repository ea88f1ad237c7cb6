#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "aoip/wire/StreamAddress.h"

// Session descriptions (RFC 4566) as AES67 equipment writes and reads them.

namespace aoip {

inline constexpr char kSdpPrefix[] = "AES67: ";  // begins the first line of a description that a channel keeps
inline constexpr char kSdpSeparator = '\xA7';    // between its lines where they are stored as one

// Of a description, each line end counted as one character. Two streams with their clocks and filters pass 1000.
inline constexpr size_t kLongestSdp = 4096;
// Of the fields that keep one: they repeat its name and write two characters for a line end.
inline constexpr size_t kLongestSdpField = 2 * kLongestSdp + 16;

struct SxSdpInfo {
    std::vector<std::string> lines;  // the prefix with the session name, then the description
    SxStreamPair stream;
    std::string sessionName;
    int32_t emphasisUs = 0;
    bool isMpx = false;

    std::string JoinLines() const;  // as one line
};

std::string UnfoldSdp(std::string oneLine);  // with CR LF in place of the separators

// Whether no address or description in a text that chooses a stream leads anywhere but to a multicast group. It may be
// a command's text, such as "ch=21", and have the lines of a description joined in any way.
bool NamesOnlyGroups(std::string_view text);

class CSxSDP_Parse {
public:
    // False for a description that cannot be used; true also for a text that is none. Separated: in one line.
    bool Parse(std::string_view text, SxSdpInfo& info, bool separated);

    bool IsSdp() const { return isSdp_; }
    bool HasError() const { return !error_.empty(); }
    const std::string& GetErrorText() const { return error_; }

private:
    bool Fail(std::string error);

    bool isSdp_ = false;
    std::string error_;
};

// What a sender says about itself.
struct SxSdpOffer {
    struct Media {
        Endpoint destination;
        uint32_t interfaceIp = 0;
        int payloadType = 0;
        bool operator==(const Media&) const = default;
    };
    struct PtpClock {
        uint64_t grandmaster = 0;
        int domain = 0;
        bool operator==(const PtpClock&) const = default;
    };

    int sessionNumber = 0;
    std::string name, hostName, information, identifier;
    int kind = kStreamStandard;
    int emphasisUs = 0;
    int packetSamples = 0;
    std::vector<Media> media;  // one, or a stream and its twin
    std::optional<PtpClock> ptp;

    bool operator==(const SxSdpOffer&) const = default;
};

std::string WriteSdp(const SxSdpOffer& offer, int version);

}  // namespace aoip
