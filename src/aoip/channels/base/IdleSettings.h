#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "aoip/channels/base/ChannelPage.h"
#include "aoip/clock/SxClock.h"
#include "aoip/receive/SxRecvSocket.h"
#include "aoip/send/SxSend.h"

// Options that no program sets. The code reads these defaults; those that are functions lead to the folder idle.

namespace aoip {

class CSxSendChannelNf;

inline constexpr char kTakeConfirmText[] =
    "Taking a Sonaplex channel will cause a\nmomentary audio interruption on ALL outputs.\n\n"
    "Pressing any Take button applies to all channels,\nso you can take multiple channels at the same time.";

struct SxManagerIdleSettings {
    bool confirmsTake = false;
    std::string takeConfirmText = kTakeConfirmText;
};

struct SxRecvIdleSettings {
    bool showsPacketBuffers = false;
    int packetBuffers = 0, fewestPacketBuffers = 0, maxPacketBuffers = 32;
    const char* packetBufferKeySuffix = "_pktbuf";
    int fifoDefault = 49;                                        // raw; 30 ms
    std::function<std::unique_ptr<CSxRecvSocket>()> makeSocket;  // as in SxRecvSetup
    bool showsClockOnOverview = false;          // then the send manager's controls must be created before the overview
    bool retakesRoundRobin = false;             // one channel at a time, for engines with very many
    std::vector<platform::CEvent*> wakeEvents;  // set after every pass of the receive thread
    int priority = kTimeCriticalPriority;       // of that thread
};

struct SxSendIdleSettings {
    bool offers125us = false;
    bool isSynchronous = false;
    int maxClockJump = 4096;
    int fifoDefault = 43;  // raw; 20 ms
    bool offersPayloadTypeOverride = false;
    bool prefersRaw = true;
    std::string enableConfirmText =
        "Enabling or disabling a Sonaplex channel will cause a\nmomentary audio interruption on ALL outputs.\n\n"
        "Pressing any Take button applies to all channels,\nso you can take multiple channels at the same time.\n\n"
        "We recommend leaving all channels enabled\nbut leaving the channel number blank.";
    std::function<std::unique_ptr<CSxSendSocket>()> makeSocket;                 // as in SxSendSetup
    std::function<std::unique_ptr<CSxSend>(CSxSendChannelNf&)> makeFastSender;  // idle/MellanoxSend.h
    int priority = kTimeCriticalPriority;                                       // of the threads
};

// Of single channels.

struct SxChannelIdleOptions {
    std::string keySuffix;
    bool requiresClockSync = false;  // it converts no rate
    bool hasGainParameter = false, savesGain = true;
    CNfParameterAutoGrayList grayList;
    std::function<void(const CChannelPage&)> declareExtras;  // last on the page
    std::function<void(const StatusText&)> onStatus;         // after each one that was shown
};

struct SxRecvChannelIdleOptions {
    bool isCompactLoss = false;
    bool offersRateConversion = false, offersIgnoreTimestamps = false;
};

struct SxSendChannelIdleOptions {
    int fifoMin = 20, fifoDefaultOverride = 0;  // raw
    bool isFifoStorable = true;
    bool showsClockSyncLabel = false;
    bool optsOutOfSynchronous = false;
    bool detectsSilence = false;
    bool hasLevelReadout = false;
    int sendGroup = 0;                                            // lower groups are served first
    std::function<void(const CChannelPage&)> declareOwnControls;  // behind the stream mode
};

}  // namespace aoip
