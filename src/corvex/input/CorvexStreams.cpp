#include "corvex/input/CorvexStreams.h"

#include "corvex/input/CorvexInput.h"
#include "newframeworklib/tree/NfBuilder.h"

// They sense no silence themselves: CSilenceRule takes whatever falls silent off the air, by the limits of the page
// "Input".
void CCorvexStreams::Declare(CNfBuilder& tree, int sampleRate, CCorvexInput& input) {
    bassstreaming::StreamInputConfig config{.builder = &tree,
                                            .sampleRate = sampleRate,
                                            .maxBlockFrames = kMaxBlockFrames,
                                            .maxBufferMs = 15000,
                                            .name = "strm",
                                            .hasGain = true,
                                            .hasSilence = true,
                                            .hasGiveUp = true};
    tree.SetGroupTitle(MakeTitle("Primary Stream Receiver|Primary Stream|Pri Stream|Strm 1"), "stream");
    primary_.block.BuildParameters(config);

    config.keySuffix = "_s2";
    config.name = "strm_2";
    config.hasStandby = true;
    config.hasGiveUp = false;
    tree.SetGroupTitle(MakeTitle("Secondary Stream Receiver|Secondary Stream|Sec Stream|Strm 2"), "stream_s2");
    secondary_.block.BuildParameters(config);
    input.JoinStreams(primary_, secondary_);
}

void CCorvexStreams::RequestStop() {
    primary_.block.RequestStop();
    secondary_.block.RequestStop();
}

void CCorvexStreams::Stop() {
    primary_.block.Stop();
    secondary_.block.Stop();
}
