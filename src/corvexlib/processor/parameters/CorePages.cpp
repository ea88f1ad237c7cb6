#include "corvexlib/processor/parameters/CorePages.h"

#include "newframeworklib/tree/NfBuilder.h"

void DeclareCorePages(CCoreDeclarer& declarer, GlisseoSettings& settings) {
    const GlisseoNfInit& init = declarer.init;
    CGainRidingPages gainRiding(declarer, settings);
    if (!init.voiceOver) DeclareExpanders(declarer);
    gainRiding.DeclareInputAgc();
    if (init.wb1) gainRiding.DeclareWideband(0);
    declarer.Hook(&CGlisseoNfCallback::HookAfterWb1);
    if (!init.voiceOver) {
        DeclareMainEqualiser(declarer, gainRiding.GetAgcClipboard());
        declarer.Hook(&CGlisseoNfCallback::HookAfterMainPeq);
    }
    if (init.HasStereoEnhancer()) DeclareStereoEnhancer(declarer);
    declarer.tree.CancelBreaks();
    declarer.Hook(&CGlisseoNfCallback::HookAfterStereoEnhancer);

    DeclareMultiband(declarer);
    if (init.speechDetection) DeclareSpeech(declarer);
    if (init.wb2) gainRiding.DeclareWideband(1);
    if (init.wb3) gainRiding.DeclareWideband(2);
    DeclareBandMix(declarer);
    DeclareFinal(declarer);
    declarer.Finish();
}
