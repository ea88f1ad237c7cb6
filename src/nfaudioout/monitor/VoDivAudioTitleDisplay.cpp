#include "nfaudioout/monitor/VoDivAudioTitleDisplay.h"

#include "newframeworklib/params/NfParameter.h"

CVoDivAudio_VCTD::CVoDivAudio_VCTD(CNfParameter& shown, CNfParameter* mute)
    : shown_(shown), mute_(mute), baseTitle_(shown.GetTitle().first) {
    shown_.Set(NfFlag::ServerLink);  // so that clients get its titles
    if (mute_) mute_->AddCallback(this);
}

CVoDivAudio_VCTD::~CVoDivAudio_VCTD() {
    if (mute_) mute_->RemoveCallback(this);
}

void CVoDivAudio_VCTD::Show(const CStringAbbr& source) {
    const CGrabSimpleMutex grab(&lock_, "Show");
    source_ = source;
    CStringAbbr own = baseTitle_;
    if (mute_ && mute_->GetValue() != 0) own.StringAbbrCat_IfNotEmpty(MakeTitle("MUTE|M"), " - ");
    if (source.IsEmpty()) return shown_.SetTitle(this, own);

    CStringAbbr shownSource = source;
    shownSource.SearchReplace("%", "%%");  // a title is a format
    CStringAbbr title = CStringAbbr::StringAbbrCat(own, &shownSource, "\n");
    title += own;
    shown_.SetTitle(this, title);
}

void CVoDivAudio_VCTD::NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) {
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded) return;
    const CGrabSimpleMutex grab(&lock_, "Show");
    Show(source_);
}
