#pragma once

#include <cstdint>
#include <span>
#include <string>

// What a client asks of the backup service in an eNfTcp_Backup package.
struct CNfTcpBackupRequest {
    static constexpr int32_t kStartBackup = 1;

    int32_t command = 0;
    int32_t argument = 0;
    std::string text;
};

// Fields that the payload lacks, or that follow damage in it, keep their values.
void DecodeBackupRequest(std::span<const uint8_t> payload, CNfTcpBackupRequest& request);
