#pragma once

#include <array>
#include <cstdint>
#include <vector>

class CNfPbAudioList;

inline constexpr char kCompositeChannelKey[] = "mpx_out_1", kProcessedChannelKey[] = "pgm_out_l";
inline constexpr int kLowestCompositeRateHz = 4 * 44100;  // of a device that carries stereo and RDS

// The channels between the engine and its sound device, inputs before outputs. Blocks have one row for each, in this
// order.
void AddCorvexChannels(CNfPbAudioList& list);

// The first row of each set in such a block.
class CCorvexRows {
public:
    void Find(const CNfPbAudioList& list);
    void SilenceOutputs(int32_t* const* rows, int frames) const;

    int input1 = 0, input2 = 0, mpxInputs = 0;
    int processed = 0, composite = 0, pilot = 0;
    std::array<int, 3> monitors{};  // headphones, speaker, aux

private:
    struct Output {
        int row, rateShift;
    };
    std::vector<Output> outputs_;
};
