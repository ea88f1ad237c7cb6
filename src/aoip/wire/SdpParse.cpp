#include <algorithm>
#include <utility>

#include "aoip/wire/Sdp.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

using Texts = std::vector<std::string>;
using Error = const char*;  // null: none

constexpr int kLowestRate = 32000, kHighestRate = 384000;

struct MediaSection {
    std::string line, connection, rtpmap, mid;
    Texts formats, sourceFilters;
    uint32_t group = 0;
};

struct Session {
    std::string origin, name, connection, type;
    std::optional<std::string> duplicates;  // the MIDs of a stream and its twin
    Texts sourceFilters;
    std::vector<MediaSection> media;
};

// Into trimmed pieces, without the empty ones. Quotes mean nothing.
Texts Split(std::string_view text, char separator) {
    Texts pieces;
    for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        end = std::min(text.find(separator, start), text.size());
        std::string piece(text.substr(start, end - start));
        TrimChars(piece, " \t\r");
        if (!piece.empty()) pieces.push_back(std::move(piece));
    }
    return pieces;
}

bool Take(std::string_view line, std::string_view prefix, std::string& rest) {
    if (line.starts_with(prefix)) rest = TrimmedCopy(line.substr(prefix.size()));
    return line.starts_with(prefix);
}

void ReadSessionLine(std::string_view line, Session& session) {
    std::string value;
    Take(line, "o=", session.origin);
    Take(line, "s=", session.name);
    Take(line, "c=", session.connection);
    Take(line, "a=type:", session.type);
    if (Take(line, "a=group:DUP", value)) session.duplicates = value;
    if (Take(line, "a=source-filter:", value)) session.sourceFilters.push_back(value);
}

void ReadMediaLine(std::string_view line, MediaSection& media) {
    std::string value;
    Take(line, "c=", media.connection);
    Take(line, "a=rtpmap:", media.rtpmap);
    Take(line, "a=mid:", media.mid);
    if (Take(line, "a=fmtp:", value)) media.formats.push_back(value);
    if (Take(line, "a=source-filter:", value)) media.sourceFilters.push_back(value);
}

Session ReadSession(const Texts& lines) {
    enum { kBeforeVersion, kInSession, kInAudio, kInOtherMedium } place = kBeforeVersion;
    Session session;
    for (const std::string& line : lines) {
        std::string rest;
        if (place == kBeforeVersion) {
            if (line.starts_with("v=")) place = kInSession;
        } else if (Take(line, "m=audio ", rest)) {
            session.media.push_back({.line = rest, .connection = session.connection});
            place = kInAudio;
        } else if (line.starts_with("m=")) {
            place = kInOtherMedium;
        } else if (place == kInSession) {
            ReadSessionLine(line, session);
        } else if (place == kInAudio) {
            ReadMediaLine(line, session.media.back());
        }
    }
    return session;
}

Error FindGroup(const Session& session, MediaSection& media) {
    std::string address;
    if (media.connection.empty()) return "c= tag missing";
    if (!Take(media.connection, "IN IP4 ", address)) return "source not ipv4";
    if (session.origin.empty()) return "o= tag missing";
    if (session.name.empty()) return "s= tag missing";
    media.group = ParseIpAddressMask(CutAtChar(address, '/'));
    if (media.group == 0) return "invalid multicast address";
    if (!IsMulticast(media.group) && session.type != "multicast")
        return session.type.empty() ? "a= session type missing" : "Only multicast supported";
    return media.line.find(" RTP/AVP ") == std::string::npos ? "Only RTP/AVP supported" : nullptr;
}

Error ReadFormat(const MediaSection& media, SxStreamAddress& stream) {
    if (media.rtpmap.empty()) return "rtpmap missing";
    const int port = LeadingNumber(media.line).value_or(0), payloadType = LeadingNumber(media.rtpmap).value_or(0);
    if (port < 1 || port > UINT16_MAX) return "port number missing";
    if (payloadType < 1 || payloadType > UINT8_MAX) return "payload type missing";
    const size_t blank = media.rtpmap.find(' ');
    if (blank == std::string::npos) return "rtp stream info missing";
    const Texts format = Split(media.rtpmap.substr(blank), '/');
    if (format.size() < 3) return "rtp stream info invalid";
    if (format[0] == "L20") return "L20 not supported";
    if (format[0] != "L24" && format[0] != "L16") return "Invalid bit depth";
    stream = {.group = media.group,
              .channels = LeadingNumber(format[2]).value_or(0),
              .sampleRate = LeadingNumber(format[1]).value_or(0),
              .port = static_cast<uint16_t>(port),
              .payloadType = static_cast<uint8_t>(payloadType),
              .bits = static_cast<uint8_t>(format[0] == "L24" ? 24 : 16)};
    if (stream.sampleRate < kLowestRate || stream.sampleRate > kHighestRate) return "sample rate unsupported";
    if (stream.channels < 1) return "invalid channel count";
    return stream.channels > kMaxStreamChannels ? "unsupported channel count" : nullptr;
}

// "97 fm_stereo_mpx; emphasis=50"
void ReadCompositeOptions(const MediaSection& media, int payloadType, SxSdpInfo& info) {
    info.isMpx = false;
    info.emphasisUs = 0;
    for (const std::string& format : media.formats) {
        const size_t blank = format.find(' ');
        if (LeadingNumber(format) != payloadType || blank == std::string::npos) continue;
        for (const std::string& option : Split(format.substr(blank), ';')) {
            const Texts words = Split(option, '=');
            if (!words.empty() && words[0] == "fm_stereo_mpx") info.isMpx = true;
            if (words.size() > 1 && words[0] == "emphasis") info.emphasisUs = LeadingNumber(words[1]).value_or(0);
        }
    }
}

// "incl IN IP4 239.1.2.3 10.0.0.5 10.0.0.6" (RFC 4570)
std::vector<uint32_t> ListSources(const Texts& filters, uint32_t group) {
    constexpr size_t kGroupWord = 3;
    std::vector<uint32_t> sources;
    for (const std::string& filter : filters) {
        const Texts words = Split(filter, ' ');
        if (words.size() <= kGroupWord || words[0] != "incl") continue;
        if (words[kGroupWord] != "*" && ParseIpAddressMask(words[kGroupWord]) != group) continue;
        for (size_t i = kGroupWord + 1; i < words.size(); ++i) {
            if (const uint32_t source = ParseIpAddressMask(words[i])) sources.push_back(source);
        }
    }
    return sources;
}

// One, or a stream and its twin.
std::vector<const MediaSection*> ChooseMedia(const Session& session) {
    if (!session.duplicates) return {&session.media.front()};
    std::vector<const MediaSection*> chosen;
    for (const std::string& mid : Split(*session.duplicates, ' ')) {
        const auto found = std::ranges::find(session.media, mid, &MediaSection::mid);
        if (found != session.media.end() && chosen.size() < 2) chosen.push_back(&*found);
    }
    return chosen;
}

Error ReadStreams(Session& session, SxSdpInfo& info) {
    const std::vector<const MediaSection*> chosen = ChooseMedia(session);
    if (session.duplicates && chosen.size() < 2) return "DUP needs two MIDs";
    for (MediaSection& media : session.media) {
        if (const Error error = FindGroup(session, media)) return error;
    }
    for (size_t i = 0; i < chosen.size(); ++i) {
        const MediaSection& media = *chosen[i];
        SxStreamAddress& stream = i == 0 ? info.stream : info.stream.twin;
        if (const Error error = ReadFormat(media, stream)) return error;
        ReadCompositeOptions(media, stream.payloadType, info);
        const Texts& filters = media.sourceFilters.empty() ? session.sourceFilters : media.sourceFilters;
        stream.sources = ListSources(filters, media.group);
    }
    const SxStreamAddress &first = info.stream, &second = info.stream.twin;
    const bool areAlike =
        first.channels == second.channels && first.sampleRate == second.sampleRate && first.bits == second.bits;
    return session.duplicates && !areAlike ? "DUP audio format mismatch" : nullptr;
}

}  // namespace

bool NamesOnlyGroups(std::string_view text) {
    const auto isOpen = [](uint32_t address) { return address == 0 || IsMulticast(address); };
    std::string firstLine(text);
    CutAtLineEnd(firstLine);
    for (const std::string& address : {std::string(text), firstLine, GetOptionString(text, "ch")}) {
        const EndpointPair pair = ParseSxStreamAddressPair(address, kStreamStandard);
        if (!isOpen(pair.ip) || !isOpen(pair.twin.ip)) return false;
    }
    // Without a copy of what follows, since a client may send a text that says "c=" a hundred thousand times.
    const auto skipBlanks = [](std::string_view from) {
        return from.substr(std::min(from.find_first_not_of(' '), from.size()));
    };
    constexpr std::string_view kIpv4 = "IN IP4";
    for (size_t at = text.find("c="); at != text.npos; at = text.find("c=", at + 1)) {
        const std::string_view connection = skipBlanks(text.substr(at + 2));
        if (!connection.starts_with(kIpv4)) continue;
        const std::string_view address = skipBlanks(connection.substr(kIpv4.size()));
        if (!isOpen(ParseIpAddressMask(address.substr(0, address.find_first_not_of("0123456789."))))) return false;
    }
    return true;
}

std::string SxSdpInfo::JoinLines() const {
    std::string joined;
    for (std::string line : lines) {
        std::ranges::replace(line, kSdpSeparator, ' ');
        if (!joined.empty()) joined += kSdpSeparator;
        joined += line;
    }
    return joined;
}

std::string UnfoldSdp(std::string oneLine) {
    SearchReplace(oneLine, std::string(1, kSdpSeparator), "\r\n");
    return oneLine;
}

bool CSxSDP_Parse::Parse(std::string_view text, SxSdpInfo& info, bool separated) {
    info = {};
    error_.clear();
    isSdp_ = true;
    Texts lines = Split(text, separated ? kSdpSeparator : '\n');
    if (!lines.empty() && lines.front().starts_with(TrimmedCopy(kSdpPrefix))) lines.erase(lines.begin());
    size_t length = 0;  // with line ends, the last one's too
    for (const std::string& line : lines) length += line.size() + 1;
    if (length > kLongestSdp + 1) return Fail(FormatString("SDP too long, only %i characters fit", int{kLongestSdp}));
    Session session = ReadSession(lines);
    isSdp_ = !session.media.empty();
    if (!isSdp_) return true;
    if (const Error error = ReadStreams(session, info)) return Fail(error);
    lines.insert(lines.begin(), kSdpPrefix + session.name);
    info.lines = std::move(lines);
    info.sessionName = session.name;
    return true;
}

bool CSxSDP_Parse::Fail(std::string error) {
    error_ = std::move(error);
    return false;
}

}  // namespace aoip
