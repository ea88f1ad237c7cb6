#pragma once

#include "aoip/receive/SxRecv.h"
#include "aoip/texts/StatusText.h"

namespace aoip {

enum class RecvState {
    Good,
    BufferWarning,
    NoData,
    PacketWarning,
    Unsupported,
    Idle,  // no channel, or no interface

    // --- Idle: no program switches these on. Of a stream with a twin ---
    BackupMismatch,
    BackupWarning
};

// Who sends a stream: a name from its SDP, or name and host from its advertisement. No name: unknown.
struct SxSource {
    std::string name, host;
    bool isFromSdp = false;
};

struct RecvLineOptions {
    int kind = kStreamStandard;
    int emphasisUs = 0;
    bool isCompactLoss = false, isCompactMargins = false;
};

RecvState GetRecvState(const SxRecvStatus& status);
StatusText RecvStatusText(const SxRecvStatus& status, int kind);
CStringAbbr DescribeStream(const SxRecvStatus& status, int kind, int emphasisUs);  // empty without packets
std::vector<StatusText> RecvStatisticsLines(const SxRecvStatus& status, const RecvLineOptions& options);

// The address text is that of both streams. The two titles are empty for an unknown source.
CStringAbbr ChannelAndSourceTitle(const std::string& addressText, const SxSource& source);
CStringAbbr SourceNameTitle(const SxSource& source);
std::string SourceText(const std::string& addressText, const SxSource& source, bool isLongForm);  // one line
CStringAbbr SummaryWithSource(const CStringAbbr& title, const std::string& addressText, const SxSource& source);

}  // namespace aoip
