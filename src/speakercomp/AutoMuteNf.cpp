#include "speakercomp/AutoMuteNf.h"

#include <limits>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "platform/threads/Clock.h"

namespace speakercomp {
namespace {

constexpr NfChoiceRow kDelays[] = {{"Off", 0},
                                   {"5 seconds|5 secs|5s", 5},
                                   {"30 minutes|30 mins|30m", 1800},
                                   {"1 hour|1 hr|1h", 3600},
                                   {"2 hour|2 hr|2h", 7200},
                                   {"3 hour|3 hr|3h", 10800},
                                   {"4 hour|4 hr|4h", 14400},
                                   {"5 hour|5 hr|5h", 18000},
                                   {"6 hour|6 hr|6h", 21600}};
constexpr NfRow kAutoMute = {.key = "auto_mute",
                             .title = "Auto Mute",
                             .control = nfmultistring,
                             .max = std::numeric_limits<int>::max(),
                             .choices = kDelays,
                             .set = NfFlag::xPreset,
                             .helpId = "spk_auto_mute"};

}  // namespace

void CAutoMuteNf::Init(CNfParameter& volume, CNfBuilder& tree) {
    lastActivity_.offset = 0;
    lastActivity_.Set(platform::TickCount());
    delaySeconds_ = tree.AddParameter(NfMakeParameter(kAutoMute, this));
    volume_ = &volume;
    volume.AddCallback(this);
}

void CAutoMuteNf::Tick() {
    const int64_t idleMs = lastActivity_.GetAge(platform::TickCount());
    if (!volume_ || delaySeconds_->GetValue() == 0 || idleMs <= delaySeconds_->GetValue() * int64_t{1000}) return;
    if (const int volume = volume_->GetValue(); volume > 0) volume_->SetValue(this, volume - 1);
}

void CAutoMuteNf::Detach() {
    if (volume_) volume_->RemoveCallback(this);
    volume_ = nullptr;
}

void CAutoMuteNf::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void*) {
    const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    if (parameter && isChange && source != this) lastActivity_.Set(platform::TickCount());
}

}  // namespace speakercomp
