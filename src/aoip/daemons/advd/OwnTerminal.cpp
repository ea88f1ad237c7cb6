#include "aoip/daemons/advd/OwnTerminal.h"

#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

CTaggedWriter BeginAdvertisement(AdvertisementType type, const CTaggedWriter& terminal) {
    constexpr int kProtocolVersion = 2;
    return CTaggedWriter("NEST")
        .AddNumber("PVER", ItemType::U16, kProtocolVersion)
        .AddNumber("ADVT", ItemType::U8, type)
        .AddMessage("TERM", terminal);
}

bool COwnTerminal::AdvdParseLine(std::string_view line) {
    if (line == "BEGIN" || line == "END") {
        isInBlock_ = line == "BEGIN";
    } else if (line.starts_with("SRC ")) {
        hasChanged_ |= ReadSource(line);
    } else if (line.starts_with("SET")) {
        ReadSettings(line);
        hasChanged_ = true;
    } else if (line.starts_with("IP ")) {
        ReadAddress(line);
        hasChanged_ = true;
    }
    return !isInBlock_ && std::exchange(hasChanged_, false);
}

bool COwnTerminal::ReadSource(std::string_view line) {
    enum StreamType { kStereo24 = 2, kStereo16, kSurround };
    constexpr int kChannelMask = 0x7FFF, kSurroundChannels = 6;
    const int number = FindNumber(line, "SRC", 0);
    if (number < 1 || number > kMaxTerminalSources) return false;
    OwnSource& source = sources[number - 1];
    source.id = 0;
    source.name = FindValue(line, "PSNM").value_or("").substr(0, kSourceNameBytes);
    source.label = FindValue(line, "LABL").value_or("").substr(0, kSourceLabelBytes);
    source.shareable = FindNumber(line, "SHAB", 0);
    source.forwardMode = FindNumber(line, "FASM", 1);
    source.backfeedType = FindNumber(line, "BASM", 1);
    if (FindNumber(line, "RTPE", 1) == 0) return true;

    int port = 0;
    source.address = ParseIpAddressPort(FindValue(line, "RTPA").value_or(""), port);
    const int channel = static_cast<int>(source.address & kChannelMask);
    if (channel < options_.firstExcluded || channel > options_.lastExcluded) source.id = channel;
    source.streamType = FindNumber(line, "NCHN", 2) >= kSurroundChannels ? kSurround
                        : FindNumber(line, "RTPB", 24) == 16             ? kStereo16
                                                                         : kStereo24;
    return true;
}

void COwnTerminal::ReadSettings(std::string_view line) {
    requestPort = static_cast<uint16_t>(FindNumber(line, "UDPC", requestPort));
    if (const auto text = FindValue(line, "ADIP")) group.ip = ParseIpAddressMask(*text);
    group.port = static_cast<uint16_t>(FindNumber(line, "UDPA", group.port));
    timeSlot = FindNumber(line, "ADTS", 0);
    allocationMode = FindNumber(line, "SACE", 0);
    advertisedName = platform::HostName().substr(0, kHostNameBytes);
    ReadAddress(line);
}

void COwnTerminal::ReadAddress(std::string_view line) {
    constexpr std::string_view kNameAlone = "IP hostname ";
    if (const std::optional<uint32_t> found = FindInterfaceAddress(line)) {
        address = *found;
        hardwareId = static_cast<uint16_t>(address);
    }
    const std::optional<std::string> name =
        line.starts_with(kNameAlone) ? std::string(line.substr(kNameAlone.size())) : FindValue(line, "hostname");
    if (name) hostName = name->substr(0, kHostNameBytes);
}

void COwnTerminal::AdvdInitTestSources() {
    constexpr int kSources = 8;
    AdvdParseLine("SET NIC_IPADDR:" + FormatIpAddress(options_.testInterface));
    for (int i = 0; i < kSources; ++i) {
        const uint32_t channel = options_.testBaseChannel + i;
        AdvdParseLine(FormatString("SRC %i PSNM:\"TEST %05u\" RTPE:1 RTPA:%s SHAB:%i", i + 1, channel,
                                   FormatIpAddress(StreamKindBase(kStreamStandard) + channel).c_str(),
                                   options_.testShareable));
    }
    hardwareId = static_cast<uint16_t>(sources[0].address);
}

}  // namespace aoip
