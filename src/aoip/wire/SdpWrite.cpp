#include <algorithm>

#include "aoip/wire/Sdp.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

// A name must not begin a line of its own.
std::string OneLine(std::string text) {
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < ' '; }, ' ');
    return text;
}

void AppendPacketTime(std::string& text, int samples, int rate) {
    const int us = static_cast<int>(int64_t{samples} * 1'000'000 / rate);
    AppendFormat(text, "a=framecount:%i\na=ptime:%i", samples, us / 1000);
    if (us % 1000 != 0) AppendFormat(text, ".%03i", us % 1000);
    text += '\n';
}

void AppendClock(std::string& text, const SxSdpOffer::PtpClock& clock) {
    text += "a=ts-refclk:ptp=IEEE1588-2008:";
    for (int shift = 56; shift >= 0; shift -= 8) {
        AppendFormat(text, "%02X%c", static_cast<unsigned>(clock.grandmaster >> shift & 0xFF), shift > 0 ? '-' : ':');
    }
    AppendFormat(text, "%i\n", clock.domain);
}

void AppendMedia(std::string& text, const SxSdpOffer& offer, const SxSdpOffer::Media& media) {
    const std::string group = FormatIpAddress(media.destination.ip);
    const int rate = StreamKindSampleRate(offer.kind);
    AppendFormat(text, "m=audio %i RTP/AVP %i\n", media.destination.port, media.payloadType);
    AppendFormat(text, "c=IN IP4 %s/127\n", group.c_str());
    AppendFormat(text, "a=source-filter: incl IN IP4 %s %s\n", group.c_str(),
                 FormatIpAddress(media.interfaceIp).c_str());
    AppendFormat(text, "a=rtpmap:%i L%i/%i/%i\n", media.payloadType, StreamKindSampleBits(offer.kind), rate,
                 StreamKindChannels(offer.kind));
    if (IsMpxStreamKind(offer.kind)) {
        AppendFormat(text, "a=fmtp:%i fm_stereo_mpx", media.payloadType);
        if (offer.emphasisUs != 0) AppendFormat(text, "; emphasis=%i", offer.emphasisUs);
        text += '\n';
    }
    if (offer.packetSamples > 0) AppendPacketTime(text, offer.packetSamples, rate);
    if (offer.ptp) AppendClock(text, *offer.ptp);
    text += "a=mediaclk:direct=0\na=sync-time:0\n";
}

}  // namespace

std::string WriteSdp(const SxSdpOffer& offer, int version) {
    const char* const id = offer.identifier.c_str();
    const bool isDual = offer.media.size() > 1;
    std::string text = FormatString("v=0\no=- %i %i IN IP4 %s\n", offer.sessionNumber, version,
                                    FormatIpAddress(offer.media.at(0).interfaceIp).c_str());
    text += "s=" + OneLine(offer.name + " @ " + offer.hostName) + "\ni=" + OneLine(offer.information);
    text += "\nt=0 0\na=type:multicast\n";
    if (isDual) AppendFormat(text, "a=group:DUP %s_a %s_b\n", id, id);
    for (size_t i = 0; i < offer.media.size(); ++i) {
        AppendMedia(text, offer, offer.media[i]);
        if (isDual) AppendFormat(text, "a=mid:%s_%c\n", id, i == 0 ? 'a' : 'b');
    }
    return text;
}

}  // namespace aoip
