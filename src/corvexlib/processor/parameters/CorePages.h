#pragma once

#include "corvexlib/processor/parameters/CoreDeclarer.h"

// The pages of the Intermediate and Expert levels, in the order of the signal. Which of them exist, and which of their
// rows, depends on the GlisseoNfInit; corvex/LocalProcessor.cpp has the engine's.

// The input AGC and the wideband compressors, whose side chains are alike and can be copied to each other.
class CGainRidingPages {
public:
    CGainRidingPages(CCoreDeclarer& declarer, GlisseoSettings& settings);

    void DeclareInputAgc();
    void DeclareWideband(int stage);  // 0 to 2
    CNfParameterCopyPasteMgr& GetAgcClipboard() { return agcClipboard_; }

private:
    void DeclareWidebandSwitch(int stage);
    void DeclareSideChain(std::span<const NfRow> rows, bool isFirst);

    CCoreDeclarer& declarer_;
    GlisseoSettings& settings_;
    CNfParameterCopyPasteMgr& agcClipboard_;
    CNfParameterCopyPasteMgr& sideChainClipboard_;
};

void DeclareExpanders(CCoreDeclarer& declarer);
void DeclareMainEqualiser(CCoreDeclarer& declarer, CNfParameterCopyPasteMgr& agcClipboard);
void DeclareStereoEnhancer(CCoreDeclarer& declarer);
void DeclareMultiband(CCoreDeclarer& declarer);  // set-up, AGC, compressors and thresholds
void DeclareSpeech(CCoreDeclarer& declarer);
void DeclareBandMix(CCoreDeclarer& declarer);
void DeclareFinal(CCoreDeclarer& declarer);  // with the bypass and the latency

// All of them that the product has.
void DeclareCorePages(CCoreDeclarer& declarer, GlisseoSettings& settings);
