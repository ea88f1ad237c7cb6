#pragma once

#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

// A station with a bit of everything. devtools/rds_stream sends it to other people's decoders, and the groups that they
// read rightly are the golden groups of the tests.
inline void SetUpDemoStation(RdsGenerator& rds) {
    StGen_SetRdsGroupOption(rds, false);
    StGen_SetPi(rds, 0xD314);
    StGen_SetPty(rds, 10);
    StGen_SetTp(rds, true);
    StGen_SetStereoFlag(rds, true);
    StGen_SetPsText(rds, "CORVEX", true);
    StGen_SetRtText(rds, "Now\\: \\+ARAda Quill\\- with \\+TIEvening Song\\-", true);
    StGen_SetRtEnabled(rds, true);
    StGen_SetPtyn(rds, "POP HITS");
    StGen_SetPtynEnabled(rds, true);
    StGen_SetAf(rds, 0, 178);
    StGen_SetAf(rds, 1, 173);
    StGen_SetAf(rds, 2, 25);
    StGen_SetSlowLabeling(rds, 0, 0xE0);
    StGen_SetSlowLabeling(rds, 3, 0x08);
    StGen_SetProgrammeItemNumber(rds, 13 << 11 | 20 << 6 | 30);
    StGen_SetEonPi(rds, 0, 0xD318);
    StGen_SetEonPs(rds, 0, "OTHER FM");
    StGen_SetEonPty(rds, 0, 1);
    StGen_SetEonTp(rds, 0, true);
    StGen_SetEonAfList(rds, 0, "4 105.3 104.8 95.0 5 105.3 99.9");
    StGen_SetEonSlotEnabled(rds, 0, true);
    StGen_SetEonEnabled(rds, true);
}

// Traffic announcements here and on the other network.
inline void StartDemoTraffic(RdsGenerator& rds) {
    StGen_SetTa(rds, true);
    StGen_SetEonTa(rds, 0, true);
}
