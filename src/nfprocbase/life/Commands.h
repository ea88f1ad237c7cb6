#pragma once

// The commands and values of the process host: callbackId of the parameters that it owns, and what it does with them.
namespace NfPbCommand {
enum : int {
    Sleep = 92992,  // idle, as Wake: no page has a button for it
    Wake = 92993,
    ApplyConfig = 92994,
    Password = 92995,       // callbackIndex: access level
    HttpWhitelist = 92996,  // callbackIndex: entry
    ForceCrash = 92997,     // this and the other Force... provoke faults, to see how the system copes
    ForceCrashGui = 92998,  // the remote GUI's matter
    PanelMonitorPower = 92999,
    ApplyMetaConfig = 93000,
    MonitorPowerMute = 93002,
    ForceRecovery = 93003,
    CancelRecovery = 93004,  // this and the next two are those of the recovery mode's tree
    ChoosePackage = 93005,
    RestoreBackup = 93006,
    DevUpdate = 93007,
    ForceTimerStall = 93008,
    ForceThreadStall = 93009,
    ForceHttpThreadStall = 93010,
    ForceMutexDeadlock = 93011,
    ForceCritSecDeadlock = 93012,
};
}
