#include "aoip/texts/ClockTexts.h"

namespace aoip {

namespace {

StatusText DescribeSteering(const CSxClockStatus& status) {
    constexpr uint32_t kUnsettled = 0xF0FFA0;
    if (status.recent.resynced) return {Variants({"RESYNC"}), kUnsettled};
    const double errorMs = static_cast<double>(status.averageError) / kMediaSamplesPerMs;
    return {Variants({"%sSYNC%s\xB1%.*fms"}, status.recent.slowedDown ? " -" : "  ", status.recent.spedUp ? "+ " : "  ",
                     errorMs < 10 ? 1 : 0, errorMs),
            errorMs >= 2 ? kUnsettled : colour::kGood};
}

}  // namespace

StatusText ClockStatusText(const CSxClockStatus& status) {
    const bool isPtp = status.mode == kClockPtp;
    if (!status.hasCurrentPackets) {
        if (!isPtp) return {Variants({"Sonaplex Clock Missing", "SX Clock Missing", "No SX Clk"}), colour::kFault};
        return {Variants({status.isTwoStep ? "Waiting for sync" : "PTP Clock Missing"}), colour::kFault};
    }
    const StatusText steering = DescribeSteering(status);
    CStringAbbr text = isPtp ? Variants({"PTPv%i (%i-step) Clock: ", "PTPv%i (%i-step) Clk: ", "PTPv%i/%i: "},
                                        status.ptpVersion, status.isTwoStep ? 2 : 1)
                             : Variants({"Sonaplex Clock: ", "SX Clock: ", "SX: "});
    text.AppendToAll(steering.text.GetLongestText());
    return {text, steering.colour};
}

}  // namespace aoip
