#include "nfguivis/analysers/rta/RtaFilterBank.h"

#include <algorithm>
#include <cmath>

#include "nfguivis/analysers/rta/RtaFilterDesign.h"

namespace nfgui {
namespace {

constexpr double kAntiAliasEdge = 2700.0 / 48000;
constexpr double kUsableShare = 0.33;  // of a stream's rate
constexpr int kLowPassOrder = 8;

// Steep filters ring long, which in the lowest bands would be seconds.
int ChooseOrder(int thirdOfOctave, bool isLight) {
    constexpr int kLowestOrder = 6;
    constexpr int kSteeperFrom[] = {4, 7, 11, 14, 16};
    const auto steps = std::ranges::count_if(kSteeperFrom, [=](int third) { return thirdOfOctave >= third; });
    const int order = kLowestOrder + 2 * static_cast<int>(steps);
    return isLight ? std::min(order - 2, 12) : order;
}

void Decimate(std::span<const float> from, std::span<float> to) {
    const size_t factor = from.size() / to.size();
    for (size_t i = 0; i < to.size(); ++i) to[i] = from[i * factor];
}

}  // namespace

void CRTA_IIR_Band::Process(std::span<const float> samples) {
    filtered_.resize(samples.size());
    bandPass_.ProcessFloat(samples.data(), filtered_.data(), static_cast<int>(samples.size()));
    for (const float sample : filtered_) {
        squareSum_ += sample * sample;
        if (++squareCount_ < integrationLength_) continue;
        float power = squareSum_ / static_cast<float>(squareCount_);
        for (float& stage : smoothed_) power = stage = (stage + power) / 2;
        squareSum_ = 0;
        squareCount_ = 0;
    }
}

float CRTA_IIR_Band::GetAmplitude() const {
    return std::sqrt(smoothed_.back());
}

CRtaFilterBank::CRtaFilterBank(const CEqBands& bands, int bandCount, int sampleRate, int blockOrder, bool isLight)
    : antiAlias_(blockOrder),
      antiAliasKernel_(CFFT_FilterGenMgr::GetGenerator(blockOrder)->DesignLowPass(kAntiAliasEdge, 1)),
      filtered_(size_t{1} << blockOrder) {
    for (size_t i = 0; i < streams_.size(); ++i) {
        streams_[i].samples.resize(filtered_.size() / kFirstDecimation >> i);
        if (i > 0) streams_[i].lowPass = DesignRtaLowPass(kLowPassOrder, kUsableShare / (1 << i));
    }
    const auto rateOf = [sampleRate](size_t stream) {
        return static_cast<double>(sampleRate) / (kFirstDecimation << stream);
    };
    const int perOctave = bands.GetBandsPerOctave();
    for (int i = 0; i < bandCount && bands.GetBand(i).upperEdge < kAntiAliasEdge * sampleRate; ++i) {
        const EqBand band = bands.GetBand(i);
        size_t stream = streams_.size() - 1;
        while (stream > 0 && band.upperEdge > kUsableShare * rateOf(stream)) --stream;
        bands_.emplace_back(DesignRtaBandPass(ChooseOrder(i * 3 / perOctave, isLight), band.lowerEdge / rateOf(stream),
                                              band.upperEdge / rateOf(stream)),
                            perOctave == 3 ? 5 : 10);
        streamOfBand_.push_back(stream);
    }
}

void CRtaFilterBank::Process(const float* block) {
    antiAlias_.FeedFloat(block);
    antiAlias_.Multiply(antiAliasKernel_.get());
    antiAlias_.OutputFloat(filtered_.data());
    std::vector<float>& first = streams_.front().samples;
    Decimate(filtered_, first);
    for (Stream& stream : std::span(streams_).subspan(1)) {
        stream.lowPass.ProcessFloat(first.data(), filtered_.data(), static_cast<int>(first.size()));
        Decimate(std::span(filtered_).first(first.size()), stream.samples);
    }
    for (size_t i = 0; i < bands_.size(); ++i) bands_[i].Process(streams_[streamOfBand_[i]].samples);
}

}  // namespace nfgui
