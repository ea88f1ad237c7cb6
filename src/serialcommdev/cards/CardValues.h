#pragma once

#include <array>
#include <cstdint>

// What the operator has chosen for a card. Parameters are bound to these fields, so any thread may change them at any
// time; they are read through NfCopyBound.
namespace serialcommdev {

// Of the processor card's FPGA and microcontroller.
struct QM424Values {
    uint8_t clockSource = 0;
    std::array<uint8_t, 5> inputSource{};
    bool masterBypass = false, encoderBypass = false, metadataBypass = false, motherboardBypass = false;

    uint8_t metadataSource = 0;
    uint8_t vancDid = 0x45, vancSdid = 0x01, vancLine = 8;
    bool vancAsync = false;

    bool aesNonAudio = true, aesValidity = true;  // flags of the encoded output
    bool sdiEmbed = false;
    std::array<uint8_t, 8> outputSource{0, 1, 2, 3, 4, 12, 13, 14};
    uint8_t simmSource = 0;
    bool qm440Buttons = false;
    bool cardSrcBypass = false;

    // Of the variant card.
    std::array<bool, 4> aesSrcBypass{}, auxSrcBypass{};
    uint8_t fanSpeed = 191;
    uint16_t videoDelayMs = 0;
    int16_t videoDelayUs = 0;
    std::array<bool, 4> asiInsertion{};
    std::array<uint16_t, 4> asiPid{};

    // Fields that no parameter sets, named after their register and first bit.
    struct Spare {
        uint8_t r8002Bit15 = 0, r8005Bit20 = 0, r8005Bit24 = 0;
        uint8_t r8006Bit8 = 0, r8006Bit9 = 0, r8006Bit11 = 0, r8006Bit12 = 0;
        uint8_t r8009Bit16 = 0, r8009Bit24 = 0, r8011Bit27 = 0;
    } spare;
};

// Of the processor card's two encoders.
struct QM432Values {
    enum Format : uint8_t { kDigital, kDigitalPlus, kPulseV1, kPulseV2, kPulseAac };
    static constexpr uint8_t kFiveOneMode = 7;  // "3/2L"

    struct Encoder {
        uint8_t format = kDigital;
        uint8_t digitalRate = 11, plusRate = 28, pulseRate = 20;  // places in the lists of rates
        uint8_t codingMode = kFiveOneMode;
        uint8_t dialnorm = 20;
        uint8_t lineMode = 0, rfMode = 0;
        uint8_t spare = 0;
    };
    std::array<Encoder, 2> encoders{};
};

// Of the management card.
struct QM468Values {
    bool use44100 = false;
    uint8_t fieldA = 0, fieldB = 0;  // two bits each, whose meaning only the card knows
    bool flipSampleRate = false, swap = false, resetChip = false;
    uint8_t clockMode = 0;
};

}  // namespace serialcommdev
