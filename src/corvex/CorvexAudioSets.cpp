#include "corvex/CorvexAudioSets.h"

#include <utility>

#include "corvex/composite/OutputRing.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"

void CCorvexAudioSets::Create(CNfBuilder& tree, int sampleRate, bool hasNetworkInputs) {
    CNfAudioList& list = *tree.GetCurrentAudioList();
    const auto createStereo = [&](const char* key, const char* titles) {
        return list.CreateAudioSet({.title = MakeTitle(titles, key),
                                    .groupTitle = MakeTitle("Program", "program"),
                                    .sampleRate = sampleRate,
                                    .sampleWidth = 1});
    };
    input_.set = createStereo("input", "Input");
    localProcessor_.set = createStereo("local_processor", "Local Processor|Local Proc");
    processed_ = createStereo("processed", "Processed Output|Processed");
    const auto createComposite = [&](const char* key, const char* titles, uint32_t flags = 0) {
        return list.CreateAudioSet({.title = MakeTitle(titles, key),
                                    .groupTitle = MakeTitle("Composite", "composite"),
                                    .type = eNfAudioSet_MPX,
                                    .sampleRate = sampleRate * COutputRing::kCompositeFactor,
                                    .sampleWidth = 1,
                                    .flags = kNfAudioRoutable | flags});
    };
    composite_ = createComposite("mpx_output", "MPX Output|MPX Out", kNfAudioDefaultSource);
    mpxInputs_ = {createComposite("mpx_in1", "MPX Input 1|MPX In 1"),
                  createComposite("mpx_in2", "MPX Input 2|MPX In 2")};
    if (hasNetworkInputs) networkComposites_ = {createComposite("mpx3", "MPX3"), createComposite("mpx4", "MPX4")};
}

void CCorvexAudioSets::SetPreEmphasis(int microseconds) {
    if (std::exchange(preEmphasisUs_, microseconds) == microseconds) return;
    for (CNfAudioSet* const set :
         {composite_, mpxInputs_[0], mpxInputs_[1], networkComposites_[0], networkComposites_[1]}) {
        if (set) set->SetMetadata(kNfAudioPreEmphasis, microseconds);
    }
}

void CCorvexAudioSets::PushMpxInput(int index, const int32_t* composite, int frames) {
    mpxInputs_[index]->ApplyDelay(&composite, frames * COutputRing::kCompositeFactor);
}

void CCorvexAudioSets::PushOutputs(const int32_t* const* processed, const int32_t* composite, int frames) {
    processed_->ApplyDelay(processed, frames);
    composite_->ApplyDelay(&composite, frames * COutputRing::kCompositeFactor);
}

// The limiter runs only for listeners; the set's clock goes on without them.
void CCorvexAudioSets::LimitedSet::Push(const int32_t* const* programme, int frames) {
    if (set->IsInUse())
        set->ApplyDelay(limiter.Process(programme, frames), frames);
    else
        set->PushSilence(frames);
}
