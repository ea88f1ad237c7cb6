#include "aoip/clock/SxClockVeltra.h"

#include "aoip/wire/Variants.h"
#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

bool CSxClockVeltra::Open(std::string& errorText, const SxClockNetworks& networks, platform::CEvent* wake) {
    sequenceLog_.Reset();
    const bool isOpen = socket_.Open("_sock", {kGroup, networks[0], wake});
    errorText = socket_.GetErrorText();
    return isOpen;
}

void CSxClockVeltra::Poll() {
    if (const auto datagram = socket_.Receive()) HandleDatagram(*datagram, socket_.GetSender().ip);
}

void CSxClockVeltra::HandleDatagram(Bytes datagram, uint32_t sourceIp) {
    constexpr size_t kPacketBytes = 36, kSequenceAt = 2, kTimestampAt = 4, kPriorityAt = 27;
    if (datagram.size() != kPacketBytes) return;
    lastPacket_.Set(platform::TickCount());
    sourceIp_ = sourceIp;
    priority_ = datagram[kPriorityAt];
    const auto sequence = ReadField<uint16_t>(datagram, kSequenceAt);
    listener_.OnMasterTime({sequence, ReadField<uint32_t>(datagram, kTimestampAt), sourceIp});
    sequenceLog_.Note(sequence);
}

std::vector<SxClockLine> CSxClockVeltra::GetStatusLines() const {
    if (!lastPacket_.IsYoungerThan(platform::TickCount(), kStreamTimeoutMs)) return {{Variants({"No Packets"}), false}};
    return {
        {Variants({"Source: %s (Prio %i)", "Src: %s (Prio %i)"}, FormatIpAddress(sourceIp_).c_str(), priority_), true}};
}

bool CSxClockVeltra::IsReceiving() const {
    return lastPacket_.IsYoungerThan(platform::TickCount(), kSilentAfterMs);
}

}  // namespace aoip
