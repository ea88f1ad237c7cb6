#include "aoip/daemons/advd/SourceAllocation.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/Registry.h"

namespace aoip {

namespace {

constexpr Tag kRequesterTag = 0xFFFFFFFE, kSenderTag = 0xFFFFFFFF;
constexpr uint32_t kFirstBackfeedBlock = kBackfeedBase >> 16, kLastBackfeedBlock = 0xEFC3;

std::string IdText(uint64_t id) {
    return FormatString("%08X%08X", static_cast<uint32_t>(id >> 32), static_cast<uint32_t>(id));
}

}  // namespace

std::optional<uint64_t> CSourceAllocation::AllocHandleRequest(const CTaggedMessage& message) {
    const uint64_t requester = message.GetNumber(kRequesterTag).value_or(0);
    std::optional<Tag> code;
    bool needsAnswer = false;
    for (const CTaggedMessage::Item& item : message.items) {
        const std::optional<int> number = SourceNumberOf(item.tag);
        const std::optional<CTaggedMessage> request = number ? item.GetMessage() : std::nullopt;
        if (!request) continue;
        if (!code) code = message.code == "NEST" ? request->code : message.code;
        const std::optional<uint64_t> owner = request->GetNumber("BUSY");
        if (!owner) continue;
        if (*code == "READ") return requester;
        if (*code == "WRIN") needsAnswer |= SetAddressed(*number, *request, *owner, requester);
    }
    return needsAnswer ? std::optional(requester) : std::nullopt;
}

// A request names its source by channel, or else by the number in its tag.
bool CSourceAllocation::SetAddressed(int number, const CTaggedMessage& request, uint64_t owner, uint64_t requester) {
    const std::optional<uint64_t> id = request.GetNumber("PSID");
    bool needsAnswer = false;
    for (int i = 0; i < kMaxTerminalSources; ++i) {
        if (id ? *id != 0 && *id == context_.own.sources[i].id : i + 1 == number)
            needsAnswer |= AllocSet(i, owner, requester);
    }
    return needsAnswer;
}

// True when the state has changed, or the requester must learn that it has not.
bool CSourceAllocation::AllocSet(int index, uint64_t owner, uint64_t requester) {
    const uint32_t block = context_.own.sources[index].address >> 16;
    if (block >= kFirstBackfeedBlock && block <= kLastBackfeedBlock) {
        Trace(index, IdText(owner != 0 ? owner : requester) + " tried to allocate backfeed");
        return false;
    }
    if (owner != 0) return Allocate(index, owner, requester);
    Release(index, requester);
    return true;
}

bool CSourceAllocation::Allocate(int index, uint64_t owner, uint64_t requester) {
    Reservation& reservation = reservations_[index];
    const bool isRenewal = reservation.owner == owner;
    if (context_.own.sources[index].shareable != 0) {
        Trace(index, IdText(owner) + " tried to allocate shareable source");
    } else if (reservation.owner != 0 && !isRenewal) {
        Trace(index, IdText(requester) + " tried to allocate object allocated by " + IdText(reservation.owner));
    } else {
        reservation = {owner, platform::TickCount() + context_.options.allocationTimeoutMs};
        Trace(index, "allocated by " + IdText(owner) + (isRenewal ? " renewed" : ""));
        return !isRenewal;
    }
    return true;
}

// The last 16 bits of an id tell the parts of one console apart; any of them may release.
void CSourceAllocation::Release(int index, uint64_t requester) {
    const uint64_t owner = reservations_[index].owner;
    if (requester >> 16 != owner >> 16)
        return Trace(index, IdText(requester) + " tried to relese object allocated by " + IdText(owner));
    reservations_[index] = {};
    Trace(index, "released by " + IdText(owner));
}

bool CSourceAllocation::AllocExpire() {
    bool hasAnyExpired = false;
    for (int i = 0; i < kMaxTerminalSources; ++i) {
        Reservation& reservation = reservations_[i];
        if (reservation.owner == 0 || static_cast<int32_t>(platform::TickCount() - reservation.expiry) <= 0) continue;
        Trace(i, "allocated by " + IdText(reservation.owner) + " timed out");
        reservation = {};
        hasAnyExpired = true;
    }
    return hasAnyExpired;
}

void CSourceAllocation::Run() {
    const bool hasAnyExpired = AllocExpire();
    const int mode = context_.own.allocationMode;
    const bool isPeriodic = mode == 1 || (mode == 0 && std::ranges::any_of(reservations_, &Reservation::owner));
    const bool isDue = !std::exchange(hasSentStatus_, true) || hasAnyExpired || (isPeriodic && status_.HasPassed());
    if (isDue) AllocSendStatus(kPeriodicAllocation, 0);
    if (isDue || !isPeriodic) status_.Set(context_.options.allocationPeriodMs);
    for (int i = 0; i < kMaxTerminalSources; ++i) Mirror(i);
}

// The protocol lists the sources of the block between these two, 239.194, although AllocSet lets nobody reserve them.
bool CSourceAllocation::IsListed(int index) const {
    const OwnSource& source = context_.own.sources[index];
    return source.id != 0 && source.address >> 16 != kFirstBackfeedBlock && source.address >> 16 != kLastBackfeedBlock;
}

void CSourceAllocation::AllocSendStatus(AdvertisementType type, uint64_t requester) {
    constexpr int kSourcesPerMessage = 32;
    const COwnTerminal& own = context_.own;
    for (int i = 0; i < kMaxTerminalSources;) {
        CTaggedWriter message =
            BeginAdvertisement(type, CTaggedWriter("INDI").AddNumber("HWID", ItemType::U16, own.hardwareId));
        int listed = 0;
        for (; i < kMaxTerminalSources && listed < kSourcesPerMessage; ++i) {
            if (!IsListed(i)) continue;
            message.AddMessage(SourceTag(i + 1), CTaggedWriter("INDI")
                                                     .AddNumber("PSID", ItemType::U32, own.sources[i].id)
                                                     .AddNumber("BUSY", ItemType::U64, reservations_[i].owner));
            ++listed;
        }
        message.AddNumber(kSenderTag, ItemType::U64, 0).AddNumber(kRequesterTag, ItemType::U64, requester);
        if (listed > 0) context_.send(message, own.group);
    }
}

// For other programs on this machine. Each write rewrites a file, so only changes are written.
void CSourceAllocation::Mirror(int index) {
    const Reservation reservation = reservations_[index];
    if (mirrored_[index] ? *mirrored_[index] == reservation : !IsListed(index) && reservation.owner == 0) return;
    mirrored_[index] = reservation;
    const platform::RegistryKey key{
        platform::RegistryRoot::LocalMachine,
        FormatString(R"(System\CurrentControlSet\Services\veltraadvd\SourceAllocation\%04d)", index)};
    (void)(platform::CreateRegistryKey(key, true) && platform::WriteRegistryValue(key, "SWID", reservation.owner) &&
           platform::WriteRegistryValue(key, "Expire", reservation.expiry));
}

void CSourceAllocation::Trace(int index, const std::string& text) {
    if (context_.options.debugsAllocation)
        context_.console.Print("%s S%03d %s\n", TimeText().c_str(), index + 1, text.c_str());
}

}  // namespace aoip
