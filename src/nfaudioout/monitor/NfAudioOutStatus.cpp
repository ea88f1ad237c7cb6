#include "nfaudioout/monitor/NfAudioOutStatus.h"

#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/monitor/AudioTransfer.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

// All variants get the same two numbers; they may leave the second out.
CStringAbbr WithNumbers(const char* formats, int first, int second = 0) {
    CStringAbbr text = MakeTitle(formats);
    for (std::string& variant : text.Variants) variant = FormatString(variant.c_str(), first, second);
    return text;
}

}  // namespace

void CNfAudioOutStatus::Declare(CNfBuilder& tree, const std::string& outputKey, const CStringAbbr& title,
                                const CNfAudioOutStatusOptions& options, bool hasSpareLine) {
    const bool isWanted[kLines] = {options.hasTitle, options.hasSource, true, true, options.hasBlockSize, hasSpareLine};
    bool isFirst = true;
    for (size_t line = 0; line < kLines; ++line) {
        if (!isWanted[line]) continue;
        const std::string key = outputKey + "_status" + std::to_string(line);
        auto label = NfMakeParameter(NfLabel(key.c_str(), ""));
        label->helpId = "monitor_out_status";
        if (line == kTitle) label->title = title;
        if (std::exchange(isFirst, false) && (options.startsGroup || options.breakBefore)) {
            label->Set(options.startsGroup ? NfFlag::GroupBreak : NfFlag::BreakBefore);
        }
        lines_[line] = tree.AddParameter(std::move(label));
    }
}

void CNfAudioOutStatus::Show(const CStringAbbr& source, CAudioTransfer& transfer, double rateHz) {
    const CStringAbbr shownSource = source.IsEmpty() ? MakeTitle("N/A") : source;
    Set(kSource, CStringAbbr::StringAbbrCat(MakeTitle("Current|Cur"), &shownSource, ": "));

    const CAudioTransfer::Report report = transfer.GetReport();
    CStringAbbr mode, rate = MakeTitle(FormatString("%.01f Hz", rateHz).c_str());
    CStringAbbr blocks =
        WithNumbers("Block size In: %i, Out: %i|BS In: %i, Out: %i|In %i Out %i", report.framesIn, report.framesOut);
    switch (report.mode) {
        case CAudioTransfer::Mode::None:
            mode = MakeTitle("Mode: N/A");
            rate = blocks = MakeTitle("");
            break;
        case CAudioTransfer::Mode::Direct:
            mode = MakeTitle("Mode: Synchronous|Mode: Sync");
            blocks = WithNumbers("Block size: %i|BS: %i", report.framesOut);
            break;
        case CAudioTransfer::Mode::Fifo:
            mode = WithNumbers("FIFO: %i Overruns, %i Underruns|FIFO: %i Over, %i Under|FIFO: %i O, %i U",
                               report.overruns, report.underruns);
            break;
        case CAudioTransfer::Mode::Resampler:
            transfer.GetResamplerTexts(mode, rate);
            break;
    }
    Set(kMode, mode);
    Set(kRate, rate);
    Set(kBlockSize, blocks);
}

void CNfAudioOutStatus::Set(Line line, CStringAbbr text) {
    text.SearchReplace("%", "%%");  // a title is a format
    if (lines_[line]) lines_[line]->SetTitle(nullptr, text);
}
