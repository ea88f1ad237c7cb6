#include "nfprocbase/audio/rates/NfPbAudioChannelRates.h"

#include <algorithm>

#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/asio/MultiASIOHost.h"

bool CNfPbAudioChannelRates::Init(const CNfPbAudioList& channels, CMultiASIO_V2_host& connections, int deviceRateHz,
                                  int blockFrames) {
    Clear();
    const int deviceShift = GetSampleRateShift(deviceRateHz);
    if (deviceShift < 0 || blockFrames % (1 << deviceShift) != 0) return false;
    deviceShift_ = deviceShift;
    for (int i = 0; i < channels.GetChannelCount(); ++i) {
        extraShift_ = std::max(extraShift_, channels.GetChannel(i)->rateShift - deviceShift);
    }

    const int maxSamples = std::max(512, blockFrames << extraShift_);
    designs_.Init(deviceRateHz);
    scratch_.resize(static_cast<size_t>(maxSamples));
    for (int i = 0; i < channels.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *channels.GetChannel(i);
        const bool isConnected = connections.GetChannel(i)->asioChannel >= 0;
        if (!isConnected || channel.rateShift == deviceShift) continue;
        const CNfPbAudioSRC_Design* const design = channel.isInput
                                                       ? designs_.GetConverter(deviceShift, channel.rateShift)
                                                       : designs_.GetConverter(channel.rateShift, deviceShift);
        if (!design) return false;
        (channel.isInput ? inputs_ : outputs_)
            .push_back({static_cast<size_t>(i), std::max(channel.rateShift - deviceShift, 0),
                        std::make_unique<CNfPbAudioASIO_SRC>(maxSamples, *design)});
    }
    return true;
}

void CNfPbAudioChannelRates::Clear() {
    inputs_.clear();
    outputs_.clear();
    designs_.Clear();
    deviceShift_ = -1;
    extraShift_ = 0;
}

void CNfPbAudioChannelRates::Convert(std::vector<Converter>& converters, int32_t* const* rows, int frames) {
    for (const Converter& entry : converters) {
        entry.converter->Process(rows[entry.row], frames << entry.extraShift, scratch_.data());
    }
}
