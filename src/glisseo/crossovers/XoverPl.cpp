#include "glisseo/crossovers/XoverPl.h"

#include <algorithm>

#include "glisseo/fft/FirDesign.h"
#include "glisseo/math/SampleConversion.h"

namespace {

// Edges between the bands in Hz, for 2 bands and more.
constexpr double kEdges[][CXoverTemplate::kMaxBands - 1] = {{180},
                                                            {141, 1591},
                                                            {42, 250, 4454},
                                                            {42, 212, 994, 5079},
                                                            {40, 158, 551, 1929, 7436},
                                                            {40, 130, 378, 1098, 3183, 9536}};

}  // namespace

struct CXover_PL::KernelSets {
    std::array<Kernels, std::size(kEdges)> sets;

    explicit KernelSets(int sampleRate) {
        CFFT_Filter_Generator& generator = *CFFT_FilterGenMgr::GetGenerator(kOrder);
        for (size_t set = 0; set < sets.size(); ++set) {
            // A band is what its upper low-pass lets through and its lower one doesn't.
            std::vector<double> below(kBlock + 1);
            for (size_t band = 0; band <= set; ++band) {
                const std::vector<double> lowPass =
                    DesignFir(FirKind::LowPass, kBlock + 1, kEdges[set][band] / sampleRate, 0);
                std::vector<double> taps = lowPass;
                for (size_t i = 0; i < taps.size(); ++i) taps[i] -= below[i];
                sets[set][band] = generator.MakeKernel(taps);
                below = lowPass;
            }
        }
    }

    // Null for unusual rates.
    static const KernelSets* GetShared(int sampleRate) {
        static const KernelSets for44100(44100), for48000(48000);
        return sampleRate == 44100 ? &for44100 : sampleRate == 48000 ? &for48000 : nullptr;
    }
};

void CXover_PL::Init(int maximumBlock) {
    CXoverTemplate::Init(maximumBlock);
    KernelSets::GetShared(0);
    convolution_.SetOrder(kOrder);
    gains_.fill(1);
    NotifyCallback(0);
}

void CXover_PL::SetBands(int count, int sampleRate) {
    if ((count == bandCount_ && sampleRate == sampleRate_) || count < 2 || count > kMaxBands) return;
    const KernelSets* sets = KernelSets::GetShared(sampleRate);
    if (!sets) {
        if (!ownSets_ || sampleRate != sampleRate_) ownSets_ = std::make_shared<KernelSets>(sampleRate);
        sets = ownSets_.get();
    }
    bandCount_ = count;
    sampleRate_ = sampleRate;
    kernels_ = &sets->sets[static_cast<size_t>(count - 2)];
    for (size_t band = static_cast<size_t>(count); band < ready_.size(); ++band) ready_[band].fill(0);
}

void CXover_PL::NotifyCallback(int /*value*/) {
    convolution_.ClearHistory();
    delayedInput_.fill(0);
    input_.fill(0);
    for (Block& band : ready_) band.fill(0);
    position_ = 0;
}

void CXover_PL::SetBandGain(int band, double gain) {
    if (band >= 0 && band < kMaxBands) gains_[static_cast<size_t>(band)] = static_cast<float>(gain);
}

// The owner's answer is the delay of its equaliser with that of the filters here.
int CXover_PL::GetLatency() const {
    return kBlock + (callback_ ? Call(CXover_CallbackRecord::kLatency) : kBlock / 2);
}

void CXover_PL::SplitBlock() {
    position_ = 0;
    if (!kernels_) return;
    Call(CXover_CallbackRecord::kInput, input_.data(), kBlock);
    convolution_.FeedFloat(input_.data());

    // The top band is what the others leave of the input.
    const auto topBand = static_cast<size_t>(bandCount_ - 1);
    Block& top = ready_[topBand];
    std::copy(delayedInput_.begin(), delayedInput_.end(), top.begin());
    std::copy_n(input_.begin(), kBlock / 2, top.begin() + kBlock / 2);
    std::copy_n(input_.begin() + kBlock / 2, kBlock / 2, delayedInput_.begin());
    for (size_t band = 0; band < topBand; ++band) {
        convolution_.Multiply((*kernels_)[band].get());
        convolution_.OutputFloat(ready_[band].data());
        for (size_t i = 0; i < kBlock; ++i) top[i] -= ready_[band][i];
    }
}

// Calls deliver (done, position, piece) for each piece that doesn't cross the end of a block.
template <class Deliver>
void CXover_PL::Run(int count, const Deliver& deliver) {
    for (int done = 0, piece; done < count; done += piece) {
        piece = std::min(count - done, kBlock - position_);
        deliver(done, position_, piece);
        position_ += piece;
        if (position_ == kBlock) SplitBlock();
    }
}

void CXover_PL::ProcessFloat(float* input, float* const* bands, int count) {
    Run(count, [&](int done, int position, int piece) {
        std::copy_n(input + done, piece, input_.data() + position);
        for (size_t band = 0; band < static_cast<size_t>(bandCount_); ++band)
            for (int i = 0; i < piece; ++i)
                bands[band][done + i] = ready_[band][static_cast<size_t>(position + i)] * gains_[band];
    });
}

void CXover_PL::ProcessInt(const int32_t* input, int32_t* const* bands, int count) {
    Run(count, [&](int done, int position, int piece) {
        IntToFloat(input + done, input_.data() + position, piece);
        for (int i = 0; i < piece; ++i) {
            float rest = 0;  // what one band loses by truncation the next one gets
            for (size_t band = 0; band < static_cast<size_t>(bandCount_); ++band) {
                const float value = ready_[band][static_cast<size_t>(position + i)] * gains_[band] + rest;
                const int32_t sample = SaturateToInt32(value);
                rest = value - static_cast<float>(sample);
                bands[band][done + i] = sample;
            }
        }
    });
}
