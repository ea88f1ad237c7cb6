#include "corvexlib/processor/GlisseoNfTaps.h"

#include "glisseo/math/SampleConversion.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

CStringAbbr Numbered(std::string titles, int index) {
    SearchReplace(titles, "{n}", std::to_string(index + 1));
    return MakeTitle(titles.c_str());
}

bool IsHeard(const CNfAudioSet* set) {
    return set && set->IsInUse();
}

void Push(CNfAudioSet* set, const GlisseoCoreEvent& event) {
    if (set) set->ApplyDelay(event.a, event.samples);
}

}  // namespace

CGlisseoNfTaps::CGlisseoNfTaps(const GlisseoNfInit& init)
    : init_(init), sums_(init.channels, init.maxBlock), preview_(1, init.maxBlock) {
    const CStringAbbr &previews = init.peqPreviewTitle, &sideChains = init.sidechainsTitle,
                      &bands = init.multibandTitle;
    const CStringAbbr gainRiding = MakeTitle("Gain Riding|Gain\nRiding|AGC");
    eqPreview_ = Create(MakeTitle("Main Parametric EQ Preview|Main PEQ Preview|Main PEQ"), previews, true);
    agcPreview_ = Create(MakeTitle("AGC Sidechain PEQ Preview|AGC SC PEQ Preview|AGC SC PEQ"), previews, true);
    agcSideChain_ = Create(MakeTitle("AGC Sidechain Audio|AGC SC Audio|AGC SC|AG SC|A SC"), sideChains);
    agcOutput_ = Create(MakeTitle("AGC Output Audio|AGC Output|AGC Out"), gainRiding);
    const bool exists[] = {init.wb1, init.wb2, init.wb3};
    for (int i = 0; i < kWidebandStages; ++i) {
        if (!exists[i]) continue;
        wideband_[i] = {
            Create(Numbered("WB{n} Sidechain PEQ Preview|WB{n} SC PEQ Preview|WB{n} SC PEQ", i), previews, true),
            Create(Numbered("WB{n} Sidechain Audio|WB{n} SC Audio|WB{n} SC", i), sideChains),
            Create(Numbered("WB{n} Output Audio|WB{n} Output|WB{n} Out", i), gainRiding)};
    }
    for (int i = 0; i < init.maxBands; ++i) bands_[i] = Create(Numbered("Solo Band {n}|Band {n}|B{n}", i), bands);
    postMultiband_ = Create(MakeTitle("Post Multiband|Post MB"), bands);
    postBassClipper_ = Create(MakeTitle("Post Bass Clipper|Post Bass Clip|Post BC"), bands);
}

CNfAudioSet* CGlisseoNfTaps::Create(const CStringAbbr& title, const CStringAbbr& group, bool isMono) const {
    const int channels = isMono ? 1 : init_.processedChannels;
    return init_.builder->GetCurrentAudioList()->CreateAudioSet({.title = title,
                                                                 .groupTitle = group,
                                                                 .type = channels == 1   ? eNfAudioSet_Mono
                                                                         : channels == 6 ? eNfAudioSet_5_1
                                                                                         : eNfAudioSet_Stereo,
                                                                 .sampleRate = init_.sampleRate,
                                                                 .sampleWidth = init_.samples24});
}

void CGlisseoNfTaps::SwitchPreviews(CGlisseoCore& core) const {
    core.SetPeqPreviewActive(IsHeard(eqPreview_));
    core.SetAgcPreview(IsHeard(agcPreview_));
    for (int i = 0; i < kWidebandStages; ++i) core.SetWidebandListen(i, IsHeard(wideband_[i].preview));
}

void CGlisseoNfTaps::Take(const GlisseoCoreEvent& event) {
    switch (event.code) {
        case GlisseoCoreEvent::kAgcPreview:
            return Push(agcPreview_, event);
        case GlisseoCoreEvent::kAgcSideChain:
            return Push(agcSideChain_, event);
        case GlisseoCoreEvent::kAgcOutput:
            return Push(agcOutput_, event);
        case GlisseoCoreEvent::kWidebandPreview:
            return Push(wideband_[event.index].preview, event);
        case GlisseoCoreEvent::kWidebandSideChain:
            return Push(wideband_[event.index].sideChain, event);
        case GlisseoCoreEvent::kWidebandOutput:
            return PushParts(wideband_[event.index].output, event);
        case GlisseoCoreEvent::kPostMultiband:
            return PushParts(postMultiband_, event);
        case GlisseoCoreEvent::kPostBassClipper:
            return Push(postBassClipper_, event);  // the low parts, which are what it works on
        case GlisseoCoreEvent::kBand:
            if (event.index < event.bands) return Push(bands_[event.index], event);
            if (bands_[event.index]) bands_[event.index]->PushSilence(event.samples);
            return;
        case GlisseoCoreEvent::kPeqPreview:
            FloatToInt(event.preview, preview_[0], event.samples, 32767);
            return eqPreview_->ApplyDelay(preview_.Get(), event.samples);
        default:
            return;
    }
}

// The sum of both tables, where the event has two.
void CGlisseoNfTaps::PushParts(CNfAudioSet* set, const GlisseoCoreEvent& event) {
    if (!event.b) return Push(set, event);
    if (!IsHeard(set)) return;
    for (int c = 0; c < event.channels; ++c) AddSamples(event.a[c], event.b[c], sums_[c], event.samples);
    set->ApplyDelay(sums_.Get(), event.samples);
}
