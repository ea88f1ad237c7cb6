#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "nfcommonlib/net/packages/Package.h"

inline constexpr int32_t kNfTcpUpdateFileKind = 0x33E0229;  // of a software package on its way to the engine

namespace NfTcpBackup {
inline constexpr int32_t kFileKind = 0x33E022A;  // of the archive, in both directions
// Commands of the engine's answers. A restore's result has the argument 1 when it was accepted, else a reason.
enum : int32_t { kPreparing = 2, kRestoreResult = 4, kBackupFailed = 5 };
}  // namespace NfTcpBackup

// What a client asks of the backup service in an eNfTcp_Backup package; the answers have the same form.
struct CNfTcpBackupRequest {
    static constexpr int32_t kStartBackup = 1;

    int32_t command = 0;
    int32_t argument = 0;
    std::string text;
};

// Fields that the payload lacks, or that follow damage in it, keep their values.
void DecodeBackupRequest(std::span<const uint8_t> payload, CNfTcpBackupRequest& request);
SimpleComm::CPackage EncodeBackupRequest(const CNfTcpBackupRequest& request);
