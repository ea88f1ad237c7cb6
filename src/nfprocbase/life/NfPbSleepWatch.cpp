#include "nfprocbase/life/NfPbSleepWatch.h"

void CNfPbSleepWatch::ThreadProc(CSimpleThread& thread) {
    constexpr uint32_t kLookAgainMs = 60000;
    bool isConnected = false;
    do {
        isConnected = (isConnected || watch_.Connect(thread.GetStopEvent())) && watch_.Serve();
    } while (thread.WaitForStop(kLookAgainMs));
    watch_.Disconnect();
}
