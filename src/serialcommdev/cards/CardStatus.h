#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace serialcommdev {

// An audio coding mode as front and rear channels: "3/2", with a low-frequency channel "3/2L".
std::string AcmodName(int mode, bool withLfe);

// A programme as the incoming metadata describe it.
struct ProgramStatus {
    bool isPresent = false;
    int dialnorm = 0;
    int codingMode = -1;

    std::string GetCodingModeText() const { return AcmodName(codingMode, false); }
    bool IsStereo() const { return codingMode == 2; }
    bool IsMonoOrStereo() const { return isPresent && codingMode < 3; }
};

// What is known of a card at one moment.
struct CardStatus {
    static constexpr int32_t kUnread = -1;

    std::string cardLine = "QM424: Absent", fpgaLine = "FPGA: Absent", qm432Line = "QM432: Absent";
    int firmwareVersion = 0;  // times ten; 0: unknown
    int32_t fpgaVersion = 0;

    // Registers, as they were last read.
    int32_t aesInputs = kUnread;
    uint32_t frontPanel = 0, metadata = 0;
    uint32_t device12 = 0xBAADF00D;
    uint8_t frontPanelBitsSeen = 0;  // all buttons that were ever down

    int GetAesInputState() const;  // 1 to 4; 0 while unread
    bool HasProgramMetadata() const { return (metadata & 1) != 0; }
    ProgramStatus GetProgram(int slot) const;  // 0 to 7; the card reports the first two

    uint8_t GetFrontPanelBits() const { return frontPanel >> 12 & 15; }
    // The front-panel register's low byte, field by field: bit 4, bits 5 and 6, bits 0 to 3, bit 7.
    std::array<uint32_t, 4> GetFrontPanelValues() const {
        return {frontPanel >> 4 & 1, frontPanel >> 5 & 3, frontPanel & 15, frontPanel >> 7 & 1};
    }
};

}  // namespace serialcommdev
