#include "nfprocbase/audio/device/NfPbAudioRuntimeStatus.h"

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

void CNfPbAudioRuntimeStatus::Declare(CNfBuilder& builder, const CStringAbbr& title, const std::string& keyPrefix,
                                      int lines, bool startsGroup) {
    const auto make = [this](const std::string& key) {
        auto parameter = CNfParameter::Create(&owner_);
        parameter->InitAsLabel(key.c_str());
        return parameter;
    };
    title_ = make(keyPrefix + "_runtime_title");
    title_->title = title;
    title_->Set(startsGroup ? NfFlag::GroupBreak : NfFlag::BreakBefore);
    builder.AddParameter(*title_);
    for (int i = 0; i < lines; ++i) {
        auto& line = lines_[static_cast<size_t>(i)];
        line = make(keyPrefix + "_runtimestatus" + (i > 0 ? std::to_string(i + 1) : ""));
        line->title.second = MakeTitle(("Runtime Status " + std::to_string(i + 1)).c_str());
        builder.AddParameter(*line);
    }
}

void CNfPbAudioRuntimeStatus::Show(size_t line, const CStringAbbr& text, uint32_t colour) {
    if (!lines_[line]) return;
    lines_[line]->SetTitle(&owner_, text);
    lines_[line]->SetColour(&owner_, colour);
}

void CNfPbAudioRuntimeStatus::ShowStream(const Stream& stream) {
    CStringAbbr rate, size, upTime = stream.upTime;
    rate.sprintf("Current Sample Rate: %.01f Hz", stream.rateHz);
    rate.sprintf_add("Current SR: %.01f Hz", stream.rateHz);
    size.sprintf("I/O Block Size: %i", stream.blockFrames);
    upTime.AppendToAll(", R=" + std::to_string(stream.restarts));
    ShowLines(stream, rate, size, upTime);
}

void CNfPbAudioRuntimeStatus::ShowStreamWithJitter(const Stream& stream) {
    CStringAbbr rate, size, counts;
    for (const char* const format :
         {"%.01f Hz, Jitter %.0f %%%%", "%.01f Hz, Jtr %.0f %%%%", "%.01f, Jtr %.0f %%%%", "%.01f, J %.0f %%%%"}) {
        rate.Add(FormatString(format, stream.rateHz, stream.jitterPercent));
    }
    size.sprintf("Buffer Size %i", stream.blockFrames);
    size.sprintf_add("BS %i", stream.blockFrames);
    counts.sprintf("Jtr W=%i H=%i R=%i", stream.jitterWarnings, stream.jitterHighs, stream.restarts);
    ShowLines(stream, rate, CStringAbbr::StringAbbrCat(size, &stream.upTime, ", "), counts);
}

void CNfPbAudioRuntimeStatus::ShowLines(const Stream& stream, const CStringAbbr& first, const CStringAbbr& second,
                                        const CStringAbbr& third) {
    if (stream.isStalled) {
        Show(0, MakeTitle("STALLED"), kAlarmColour);
        Show(1, {});
    } else {
        Show(0, first);
        Show(1, second);
    }
    Show(2, third);
}

void CNfPbAudioRuntimeStatus::ShowClosed() {
    Show(0, MakeTitle("Interface Closed|I/f Closed"));
    Show(1, {});
    Show(2, {});
}
