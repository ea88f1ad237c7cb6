#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "newframeworklib/vis/data/NfVisData.h"

class CSerialize;

// Makes the frames of a data stream small enough for a slow link; one object either encodes or decodes. Its owner
// guards it.
class CNfTcpVisDataCodec {
public:
    using Bytes = std::span<const uint8_t>;
    enum class Role { Encoder, Decoder };

    // Null for a kind that is no codec. A decoder writes the rate at which frames will come into the descriptor.
    static std::unique_ptr<CNfTcpVisDataCodec> Create(const CNfVisDataCodecConfig& config, CNfVisData& stream,
                                                      Role role);
    virtual ~CNfTcpVisDataCodec() = default;

    virtual void Reset() = 0;  // the next frame can be decoded without those before it
    // Every frame is accumulated, and encoded when the answer is true.
    virtual bool IsSkipping() const { return false; }
    virtual bool Accumulate(Bytes /*frame*/) { return false; }
    virtual void Encode(CSerialize& out, Bytes frame) = 0;
    virtual void WriteState(CSerialize& out) const = 0;  // for a decoder that joins now

    [[nodiscard]] virtual bool Decode(int itemId, Bytes bytes) = 0;  // false for an item that is not its own
    virtual Bytes DecodedData() const = 0;
};

// Four bits for each 16-bit value: the difference to the same value of the frame before, with a step that adapts. It
// has the tables of IMA ADPCM but not its arithmetic. Where the options cap the rate, frames are left out and the next
// one carries their peaks.
class CNfTcpVisDataCodec_ADPCM : public CNfTcpVisDataCodec {
public:
    CNfTcpVisDataCodec_ADPCM(const CNfVisDataCodecConfig& config, CNfVisData& stream, Role role);
    int GetSkipFactor() const { return skipFactor_; }

    void Reset() override;
    bool IsSkipping() const override { return skipFactor_ > 1; }
    bool Accumulate(Bytes frame) override;
    void Encode(CSerialize& out, Bytes frame) override;
    void WriteState(CSerialize& out) const override;
    bool Decode(int itemId, Bytes bytes) override;
    Bytes DecodedData() const override { return decoded_; }

private:
    struct Predictor {
        uint8_t Quantise(uint16_t value) const;
        void Follow(uint8_t code, int minStepIndex);

        int16_t value = 0;  // less 32768
        int8_t stepIndex = 0;
    };
    std::vector<uint16_t> ReadValues(Bytes frame) const;
    size_t GetCodedSize() const { return (predictors_.size() + 1) / 2; }
    bool ReadState(Bytes bytes);
    bool ReadCodes(Bytes bytes);

    std::vector<Predictor> predictors_;  // one for each value of a frame
    int minStepIndex_ = 0;
    int skipFactor_ = 0;
    bool isKeyFrameDue_ = true;
    std::vector<uint16_t> peaks_;
    int accumulated_ = 0;
    std::vector<uint8_t> decoded_;
};
