#pragma once

#include "aoip/send/SxSend.h"
#include "aoip/texts/StatusText.h"

namespace aoip {

struct SendLineOptions {
    bool isCompactMargins = false;
    bool isSynchronous = false;  // it has no queue to tell of
    bool isHighRate = false;     // its modes have no names
};

StatusText SendStatusText(const SxSendStatus& status, int kind, bool isClipping);
std::vector<StatusText> SendStatisticsLines(const SxSendStatus& status, const SendLineOptions& options);

}  // namespace aoip
