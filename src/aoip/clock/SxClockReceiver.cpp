#include "aoip/clock/SxClockReceiver.h"

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

namespace {

std::string Describe(const CSxMulticastSocket::Failure& failure, uint32_t interfaceIp) {
    using Step = CSxMulticastSocket::Step;
    if (failure.step == Step::Create) return FormatString("Could not create socket : %d", failure.code);
    if (failure.step == Step::Join) return FormatString("IP_ADD_MEMBERSHIP failed: %d", failure.code);
    return FormatString("Bind %s failed with error code : %d", FormatIpAddress(interfaceIp).c_str(), failure.code);
}

}  // namespace

bool CSxClockSocket::Open(const std::string& name, const CSxMulticastSocket::Setup& setup) {
    socket_.Close();
    name_ = name;
    setup_ = setup;
    errorText_.clear();
    std::string reason = "No Interface Address";
    if (setup.interfaceIp != 0) {
        const auto failure = socket_.Open(setup);
        if (!failure) return true;
        reason = Describe(*failure, setup.interfaceIp);
    }
    errorText_ = FormatString("SxClockSocket %s: %s", name.c_str(), reason.c_str());
    DebugPrintf("ERROR: %s\n", errorText_.c_str());
    return false;
}

void CSxClockSocket::Close() {
    socket_.Close();
    setup_ = {};
    errorText_.clear();
}

void CSxClockSocket::Heal(bool force) {
    if (setup_.interfaceIp != 0 && (force || !socket_.IsOpen())) Open(name_, setup_);
}

void CSxSequenceLog::Note(uint16_t sequence) {
    if (!expected_) {
        log_.Log(kLogInfo, "SxClock: %s. (seq %i)\n", begun_, sequence);
    } else if (sequence != *expected_) {
        log_.LogThrottled(throttle_, kLogInfo, "SxClock: %s. seq_errors=%i (expected %i, got %i)\n", broken_, ++errors_,
                          *expected_, sequence);
    }
    expected_ = sequence + 1;
}

}  // namespace aoip
