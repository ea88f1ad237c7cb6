#include "aoip/daemons/advd/Advertiser.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

namespace {

constexpr int kFullIntervalMs = 150000, kPieceIntervalMs = 50, kSourcesPerPiece = 8;
constexpr int kSettleMs = 250;  // the lines of one change may come one by one

CTaggedWriter DescribeSource(const OwnSource& source) {
    CTaggedWriter message("INDI");
    message.AddNumber("PSID", ItemType::U32, source.id)
        .AddNumber("SHAB", ItemType::U8, source.shareable)
        .AddNumber("FSID", ItemType::U32, source.address)
        .AddNumber("FAST", ItemType::U8, source.streamType)
        .AddNumber("FASM", ItemType::U8, source.forwardMode)
        .AddNumber("BSID", ItemType::U32, kBackfeedBase | source.id)
        .AddNumber("BAST", ItemType::U8, source.backfeedType)
        .AddNumber("BASM", ItemType::U8, 0)
        .AddNumber("LPID", ItemType::U32, source.id)
        .AddNumber("STPL", ItemType::U8, 0)
        .AddText("PSNM", source.name, kSourceNameBytes);
    if (!source.label.empty()) message.AddText("LABL", source.label, kSourceLabelBytes);
    return message;
}

}  // namespace

CAdvertiser::CAdvertiser(const AdvdContext& context, uint32_t firstVersion)
    : context_(context), version_(firstVersion) {
    full_.Set(kFullIntervalMs);
}

void CAdvertiser::OnChange() {
    NextVersion();
    hasStarted_ = true;
    full_.Set(std::clamp(full_.GetRemainingMs(), 0, kSettleMs));
}

// Seeded by address, terminals that are switched on together still advertise at different moments.
void CAdvertiser::OnNewInterface() {
    constexpr int kLatestFirstMs = 10000;
    random_.seed(context_.own.address);
    random_.discard(2);  // the first numbers of neighbouring seeds lie close together
    periodic_.Set(RandomMs(0, kLatestFirstMs));
    isInterfaceNew_ = true;
}

void CAdvertiser::NextVersion() {
    ++version_;
    nextSource_ = 0;
}

void CAdvertiser::HandleRequest(const CTaggedMessage& message, uint32_t sender) {
    if (message.code != "READ" || !message.Find("ADVD") || !IsForUs(message)) return;
    const bool isAccepted = std::exchange(takesRequest_, false);
    if (isAccepted) full_.Set(0);
    if (context_.options.debugsAdvertising) {
        context_.console.Print("%s %s Full req from %s %s\n", TimeText().c_str(), kAdvdName,
                               FormatIpAddress(sender).c_str(), isAccepted ? "accepted" : "ignored");
    }
}

// A request may ask for whoever has a certain source.
bool CAdvertiser::IsForUs(const CTaggedMessage& request) const {
    const std::optional<uint64_t> wanted[] = {request.GetNumber("PSID", ItemType::U32),
                                              request.GetNumber("QIDE", ItemType::U32)};
    if (!wanted[0] && !wanted[1]) return true;
    for (const OwnSource& source : context_.own.sources) {
        if (source.id == 0 || (wanted[0] != source.id && wanted[1] != source.id)) continue;
        if (context_.options.debugsAdvertising)
            context_.console.Print("%s adv request for PSID=0x%X\n", kAdvdName, source.id);
        return true;
    }
    return false;
}

void CAdvertiser::Run() {
    if (!hasStarted_) return;
    if (periodic_.HasPassed()) {
        const bool isNew = NeedsNewVersion();
        if (isNew) NextVersion();
        SendAdvertisement(isNew || full_.HasPassed() ? kFull : kShort);
        takesRequest_ = true;
    } else if (full_.HasPassed()) {
        SendAdvertisement(kFull);
    }
}

bool CAdvertiser::NeedsNewVersion() {
    COwnTerminal& own = context_.own;
    const bool isRenamed = !own.hostName.empty() && std::exchange(own.advertisedName, own.hostName) != own.hostName;
    return std::exchange(isInterfaceNew_, false) || isRenamed;
}

int CAdvertiser::GetIdleMs() const {
    return hasStarted_ ? std::min(periodic_.GetRemainingMs(), full_.GetRemainingMs()) : kFullIntervalMs;
}

void CAdvertiser::SendAdvertisement(AdvertisementType type) {
    CTaggedWriter message = BeginAdvertisement(type, DescribeTerminal(type));
    if (type == kFull) {
        AddSources(message);
        full_.Set(nextSource_ != 0 ? kPieceIntervalMs : kFullIntervalMs);
    } else if (context_.options.debugsAdvertising) {
        context_.console.Print("%s adv short\n", kAdvdName);
    }
    context_.send(message, context_.own.group);
    periodic_.Set(ChoosePeriodMs());
}

void CAdvertiser::AddSources(CTaggedWriter& message) {
    const int first = nextSource_;
    int room = kSourcesPerPiece;
    for (; nextSource_ < kMaxTerminalSources; ++nextSource_) {
        const OwnSource& source = context_.own.sources[nextSource_];
        if (source.id == 0) continue;
        if (room-- == 0) break;
        message.AddMessage(SourceTag(nextSource_ + 1), DescribeSource(source));
    }
    if (context_.options.debug) context_.console.Print("%s adv full %d-%d\n", kAdvdName, first, nextSource_ - 1);
    nextSource_ %= kMaxTerminalSources;
}

CTaggedWriter CAdvertiser::DescribeTerminal(AdvertisementType type) const {
    const COwnTerminal& own = context_.own;
    CTaggedWriter message("INDI");
    message.AddNumber("ADVV", ItemType::U32, version_)
        .AddNumber("HWID", ItemType::U16, own.hardwareId)
        .AddNumber("INIP", ItemType::U32, own.address)
        .AddNumber("UDPC", ItemType::U16, own.requestPort)
        .AddNumber("NUMS", ItemType::U16, std::ranges::count_if(own.sources, &OwnSource::id));
    if (type == kFull) message.AddText("ATRN", own.advertisedName, kHostNameBytes);
    return message;
}

int CAdvertiser::ChoosePeriodMs() {
    constexpr int kSlotMs = 10, kSlots = 1000, kShortestMs = 5000, kLongestMs = 15000;
    const int slot = context_.own.timeSlot;
    if (slot < 1 || slot > kSlots) return RandomMs(kShortestMs, kLongestMs);
    const TickMs now = platform::TickCount();
    const int present = static_cast<int>(now / kSlotMs % kSlots);
    const int ahead = (slot - 1 - present - 1 + kSlots) % kSlots + 1;
    return ahead * kSlotMs - static_cast<int>(now % kSlotMs);
}

}  // namespace aoip
