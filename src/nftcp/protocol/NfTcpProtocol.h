#pragma once

#include <cstdint>

// The numbers of the remote-control protocol, for both ends. Integers that stand directly in a payload are big-endian;
// a "run" is a sequence of CSerialize items. C: sent by the client, E: by the engine.

enum NfTcpPackageType : int32_t {
    eNfTcp_StartMeterData = 0,               // C
    eNfTcp_StopMeterData = 1,                // C
    eNfTcp_Ping = 2,                         // C  kNfTcpPingMarker, run: a large package has arrived
    eNfTcp_PresetRecall = 3,                 // C  run, compressed where the link is
    eNfTcp_PresetStore = 4,                  // C  likewise
    eNfTcp_PresetDelete = 5,                 // C  run
    eNfTcp_MeterAck = 6,                     // C
    eNfTcp_SetAudioOptions = 7,              // C
    eNfTcp_ControlAudio = 8,                 // C
    eNfTcp_WatchParameter = 9,               // C  index, NfTcpWatchState
    eNfTcp_ParameterRequest = 10,            // C  run
    eNfTcp_ParameterText = 11,               // CE index, run: a command was run
    eNfTcp_Auth = 12,                        // C  kNfTcpAuthForm, digest
    eNfTcp_FileHeader = 13,                  // CE run
    eNfTcp_FileData = 14,                    // CE run
    eNfTcp_FrontPanelSettings = 15,          // C  NfTcpFrontPanelCode, run
    eNfTcp_HandshakeDone = 16,               // C  empty; ignored
    eNfTcp_CoreDescriptorRequest = 17,       // C  NfTcpCoreRequest, instance, core
    eNfTcp_ServerInfoAck = 18,               // C  one byte; ignored
    eNfTcp_AuthChallenge = 85,               // E  protocol level, challenge
    eNfTcp_MeterHistory = 88,                // E
    eNfTcp_MeterUpdate = 89,                 // E
    eNfTcp_PresetListUpdate = 90,            // E  manager index, its form, compressed where the link is
    eNfTcp_BenchmarkData = 91,               // E  filler
    eNfTcp_BenchmarkResult = 92,             // E  run
    eNfTcp_AudioNicam = 94,                  // E
    eNfTcp_AudioVorbisHeader = 97,           // E
    eNfTcp_AudioVorbisData = 98,             // E
    eNfTcp_ParameterTitle = 99,              // E  index, title form
    eNfTcp_AudioMetadata = 100,              // E
    eNfTcp_ParameterReply = 101,             // E  run
    eNfTcp_ParameterColour = 102,            // E  index, little-endian colour
    eNfTcp_AccessRefused = 103,              // E  NfTcpRefusal
    eNfTcp_ParameterFlag = 104,              // E  index, little-endian value and mask words
    eNfTcp_FrontPanelSettingsRequest = 105,  // E  NfTcpFrontPanelCode
    eNfTcp_ServerInfo = 106,                 // E  run
    eNfTcp_TitleUpdate = 107,                // E  run
    eNfTcp_ParameterBytes = 108,             // E  index, one byte, count, bytes
    eNfTcp_GraphTimeBase = 109,              // E
    eNfTcp_SxSrcListUpdate = 110,            // E  form of the change
    eNfTcp_AudioStatus = 111,                // E
    eNfTcp_Handshake = 170,                  // C  version, flags; E  the snapshot
    eNfTcp_HandshakeCompressed = 171,        // the same with compression
    eNfTcp_ParameterValue = 172,             // CE index, run
    eNfTcp_FileAck = 173,                    // CE run
    eNfTcp_PingRequest = 174,                // E  one byte
    eNfTcp_PingReply = 175,                  // C  the same byte
    eNfTcp_ClockSync = 176,                  // C  0; E  object time, tick count of its origin
    eNfTcp_ParameterFull = 177,              // E  index, descriptor
    eNfTcp_Backup = 178,                     // CE run
    eNfTcp_GraphData = 179,                  // CE
    eNfTcp_FileTransfer = 180,               // CE run
    eNfTcp_VisData = 181,                    // CE
};

constexpr int kNfTcpDefaultPort = 7300;
constexpr const char* kNfTcpLocalHost = "127.0.0.1";
constexpr uint32_t kNfTcpClientVersion = 782, kNfTcpOldestClientVersion = 779;
constexpr uint32_t kNfTcpProtocolLevel = 516, kNfTcpOldestProtocolLevel = 512;
constexpr uint32_t kNfTcpFrontPanelFlag = 1;  // in the flags of a handshake request
constexpr uint8_t kNfTcpAuthForm = 1;
constexpr uint32_t kNfTcpPingMarker = 0xF59485F3;
constexpr int kNfTcpMeterAckThreshold = 5;

enum class NfTcpRefusal : uint32_t { ClientTooOld = 888850, WrongPassword, BlankPassword };
enum NfTcpWatchState : uint32_t { kNfTcpShown, kNfTcpHidden };
enum NfTcpCoreRequest : uint8_t { kNfTcpPresetApplied = 1, kNfTcpRecallBackup };  // the first: in the client
enum NfTcpFrontPanelCode : uint32_t { kNfTcpSendSettings, kNfTcpReloadSettings };

// Requests for a parameter by its name, and their answers.
enum NfTcpRequestCode : int {
    kNfTcpUnknownRequest = 1,
    kNfTcpGet = 323,
    kNfTcpGetAnswer,
    kNfTcpSet,
    kNfTcpSetAnswer,
    kNfTcpStep,
};
enum NfTcpRequestStatus : int { kNfTcpNotDone = 0, kNfTcpNotFound = 1, kNfTcpDone = 3 };

// Whose title a title update carries.
enum NfTcpTitleOwner : int {
    kNfTcpInstanceTitle = 1,
    kNfTcpCoreTitle,  // sub-index: the core
    kNfTcpVisListTitle,
    kNfTcpAudioListTitle,
    kNfTcpAudioSetTitle,
    kNfTcpGraphTraceTitle,  // sub-index: the trace
};

// --- Items of the runs -----------------------------------------------------------------------------------------------

namespace NfTcpBenchmarkTag {
enum : int { Padding = 0, ForcedRate = 117, Rate = 610, MeterAckThreshold = 611 };
}
namespace NfTcpServerInfoTag {
enum : int { Product = 1200, Version = 1201, HostName = 1202, Location = 1203 };
}
namespace NfTcpPresetTag {
enum : int { Manager = 200, Name = 206, Factory = 214 };
}
namespace NfTcpRequestTag {
enum : int { Name = 23, Value = 27, Code = 33, Id = 34, Status = 35 };
}
namespace NfTcpTitleTag {
enum : int { Owner = 1, Index = 2, SubIndex = 3, Title = 4 };
}
namespace NfTcpFrontPanelTag {
enum : int { Setting = 100 };
}

// The snapshot, in the order in which it is written. A count is followed by that many of the item after it.
namespace NfTcpSnapshotTag {
enum : int {
    ProductInfo = 300,
    InstanceCount = 102,
    InstanceTitle = 301,
    ParameterCount = 100,
    Parameter = 304,
    GraphManager = 1240,
    VisCount = 701,
    VisKind = 703,
    Vis = 700,
    VisListCount = 702,
    VisListMembers = 705,  // their number; the indexes follow without tags
    VisListTitles = 710,
    VisListTitle = 711,
    VisListData = 716,            // a run with VisListCount and one VisListData for each list
    UserInterfaceSettings = 717,  // a run of items with the same number
    PresetManagerCount = 201,
    PresetManager = 306,
    CoreCount = 302,  // once for each instance
    Core = 303,
    AudioModel = 800,
    BitmapCount = 308,
    Bitmap = 1100,
    OnlineHelp = 990,
    SourceList = 980,
    AccessLevel = 311,
    VisDataCount = 312,
    VisData = 313,
    ParameterCountAgain = 310,
};
}
