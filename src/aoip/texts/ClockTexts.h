#pragma once

#include "aoip/clock/SxClock.h"
#include "aoip/texts/StatusText.h"

namespace aoip {

StatusText ClockStatusText(const CSxClockStatus& status);

}  // namespace aoip
