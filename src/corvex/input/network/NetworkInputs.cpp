#include "corvex/input/network/NetworkInputs.h"

#include <algorithm>

#include "corvex/composite/OutputRing.h"
#include "corvex/input/InputRowFader.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

struct Page {
    const char *title, *name;  // the name ends the keys
    int port;
};
struct StereoRow {
    Page page;
    const char* hostName;
    int hostPort;
};
constexpr StereoRow kStereoInputs[] = {{{"Main", "main", 6800}, "CVX Main In", 6900},
                                       {{"Aux 1", "aux1", 6810}, "CVX Aux 1", 6910},
                                       {{"Aux 2", "aux2", 6811}, "CVX Aux 2", 6911}};
constexpr Page kCompositeInputs[] = {{"MPX3", "mpx3", 6852}, {"MPX4", "mpx4", 6853}};

void SetUpPage(CNfBuilder& tree, const Page& page, tamberlink2::CLiveRecvNf& input, int rate, int channels) {
    const std::string suffix = std::string("_") + page.name;
    tree.SetGroupTitle(MakeTitle(page.title), ("tb2" + suffix).c_str());
    input.Setup(
        tree, {{.port = page.port, .outputRate = rate, .outputChannels = channels, .silenceWhenIdle = false}, suffix});
}

}  // namespace

void CNetworkInputs::Setup(CNfBuilder& tree, int sampleRate, const CompositeSets& compositeSets) {
    sampleRate_ = sampleRate;
    compositeSets_ = compositeSets;
    for (size_t i = 0; i < stereo_.size(); ++i) {
        const StereoRow& row = kStereoInputs[i];
        stereo_[i].host.SetSampleBits(24);
        stereo_[i].host.SetTimeCriticalApp();
        stereo_[i].host.StartServer(row.hostPort, {.name = row.hostName, .sampleRate = sampleRate});
        SetUpPage(tree, row.page, stereo_[i].live, sampleRate, 2);
    }
    for (size_t i = 0; i < composites_.size(); ++i) {
        SetUpPage(tree, kCompositeInputs[i], composites_[i], COutputRing::kCompositeFactor * sampleRate, 1);
    }
}

void CNetworkInputs::CreateAudioSets(CNfBuilder& tree) {
    const auto create = [&](const char* key, const char* title) {
        return tree.GetCurrentAudioList()->CreateAudioSet({.title = MakeTitle(title, key),
                                                           .groupTitle = MakeTitle("Tamberlink|TBL", "tamberlink"),
                                                           .sampleRate = sampleRate_,
                                                           .sampleWidth = 1});
    };
    auxSets_ = {create("aux_1", "Aux 1"), create("aux_2", "Aux 2")};
}

void CNetworkInputs::RequestStop() {
    for (StereoInput& input : stereo_) {
        input.host.RequestStop();
        input.live.RequestStop();
    }
    for (auto& input : composites_) input.RequestStop();
}

void CNetworkInputs::Stop() {
    for (StereoInput& input : stereo_) {
        input.host.Stop();
        input.live.Stop();
    }
    for (auto& input : composites_) input.Stop();
}

// --- Audio thread ---

// The composites are read here too: the MPX output does not resample, so they must run on the device's clock.
bool CNetworkInputs::ProcessBlock(int32_t* const* programme, int frames) {
    for (size_t i = 0; i < auxSets_.size(); ++i) {
        ClearScratch(2, frames);
        stereo_[1 + i].Read(scratch_.Get(), frames);
        auxSets_[i]->ApplyDelay(scratch_.Get(), frames);
    }
    const int samples = COutputRing::kCompositeFactor * frames;
    for (size_t i = 0; i < composites_.size(); ++i) {
        ClearScratch(1, samples);
        composites_[i].Read(scratch_.Get(), samples);
        compositeSets_[i]->ApplyDelay(scratch_.Get(), samples);
    }
    return PlayMain(programme, frames);
}

bool CNetworkInputs::PlayMain(int32_t* const* programme, int frames) {
    ClearScratch(2, frames);
    const bool isDelivering = stereo_[0].Read(scratch_.Get(), frames);
    if (isDelivering || softEnd_.HoldsSound()) softEnd_.Process(scratch_.Get(), frames);
    fader_.SetStep(kInputFadeStep);
    fader_.SetTarget(isDelivering ? CSeamlessMixer::kUnity : 0);
    fader_.Process(programme, scratch_.Get(), frames, 2);
    return isDelivering;
}

void CNetworkInputs::ClearScratch(int channels, int samples) {
    for (int c = 0; c < channels; ++c) std::fill_n(scratch_[c], samples, 0);
}

bool CNetworkInputs::StereoInput::Read(int32_t* const* pair, int frames) {
    const bool hasKwl = host.MixSet(pair[0], pair[1], frames) > 0;
    live.Read(pair, frames);
    return hasKwl || live.IsDelivering();
}
